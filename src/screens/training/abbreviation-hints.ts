import { html, type Markup, type MarkupValue } from '../../lib/markup'
import {
  getTrainingAbbreviationExplanation,
  TRAINING_ABBREVIATION_PATTERN,
} from '../../lib/training/plans/training-abbreviations'

/**
 * The text with every training abbreviation in it turned into a hint that explains itself. Not for the text of
 * a summary or a button: a screen reader finds no control inside another.
 */
export function renderTrainingTextWithAbbreviationHints(value: string | number | null | undefined): Markup {
  const text = String(value ?? '')
  const parts: MarkupValue[] = []
  let shown = 0
  for (const match of text.matchAll(TRAINING_ABBREVIATION_PATTERN)) {
    const [, before = '', abbreviation = ''] = match
    const explanation = getTrainingAbbreviationExplanation(abbreviation)
    if (!explanation) continue
    const start = match.index + before.length
    parts.push(text.slice(shown, start), renderHint(abbreviation, explanation))
    shown = start + abbreviation.length
  }
  return html`${parts}${text.slice(shown)}`
}

/**
 * Safe to call again for a page whose parts were bound before. Keyboards stop at the first hint of each abbreviation: a
 * session says "RPE" at every exercise.
 */
export function bindTrainingAbbreviationHints(scope: ParentNode): void {
  const explained = new Set<string | null>()
  for (const hint of scope.querySelectorAll<HTMLElement>('[data-training-abbreviation]')) {
    hint.addEventListener('click', openHint)
    hint.addEventListener('keydown', openHintByKey)
    hint.addEventListener('blur', closeHint)
    if (hint.closest('details:not([open])')) continue
    hint.tabIndex = explained.has(hint.textContent) ? -1 : 0
    explained.add(hint.textContent)
  }
}

function renderHint(abbreviation: string, explanation: string): Markup {
  return html`<span class="mobile-training-abbreviation" role="button" tabindex="0" aria-expanded="false" aria-label="${abbreviation}: ${explanation}" data-explanation="${explanation}" data-training-abbreviation>${abbreviation}</span>`
}

function openHintByKey(event: KeyboardEvent): void {
  if (event.key === 'Enter' || event.key === ' ') openHint(event)
}

/** A hint often stands inside a summary or a button, which must not react to the same tap. */
function openHint(event: Event): void {
  const hint = event.currentTarget
  if (!(hint instanceof HTMLElement)) return
  event.preventDefault()
  event.stopPropagation()
  hint.setAttribute('aria-expanded', 'true')
  hint.focus({ preventScroll: true })
}

function closeHint(event: FocusEvent): void {
  if (event.currentTarget instanceof HTMLElement) event.currentTarget.setAttribute('aria-expanded', 'false')
}
