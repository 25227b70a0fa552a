import { html, type Markup, type MarkupValue } from '../../lib/markup'
import {
  getTrainingAbbreviationExplanation,
  TRAINING_ABBREVIATION_PATTERN,
} from '../../lib/training/plans/training-abbreviations'

/**
 * Renders a text in which every training abbreviation is a button that shows its explanation. Don't use this
 * inside a `<summary>` or a button: screen readers don't find a button inside another control.
 */
export function renderTrainingTextWithAbbreviationHints(value: string | number | null | undefined): Markup {
  const text = String(value ?? '')
  const parts: MarkupValue[] = []
  let renderedLength = 0
  for (const match of text.matchAll(TRAINING_ABBREVIATION_PATTERN)) {
    const [, before = '', abbreviation = ''] = match
    const explanation = getTrainingAbbreviationExplanation(abbreviation)
    if (!explanation) continue
    const start = match.index + before.length
    parts.push(text.slice(renderedLength, start), renderHint(abbreviation, explanation))
    renderedLength = start + abbreviation.length
  }
  return html`${parts}${text.slice(renderedLength)}`
}

/**
 * Binds the abbreviation hints in `scope`. Lets the Tab key stop only at the first hint of each abbreviation,
 * because "RPE" can occur at every exercise. May be called several times for the same elements.
 */
export function bindTrainingAbbreviationHints(scope: ParentNode): void {
  const reachableAbbreviations = new Set<string | null>()
  for (const hint of scope.querySelectorAll<HTMLElement>('[data-training-abbreviation]')) {
    hint.addEventListener('click', openHint)
    hint.addEventListener('keydown', openHintByKey)
    hint.addEventListener('blur', closeHint)
    if (hint.closest('details:not([open])')) continue
    hint.tabIndex = reachableAbbreviations.has(hint.textContent) ? -1 : 0
    reachableAbbreviations.add(hint.textContent)
  }
}

function renderHint(abbreviation: string, explanation: string): Markup {
  return html`<span class="mobile-training-abbreviation" role="button" tabindex="0" aria-expanded="false" aria-label="${abbreviation}: ${explanation}" data-explanation="${explanation}" data-training-abbreviation>${abbreviation}</span>`
}

function openHintByKey(event: KeyboardEvent): void {
  if (event.key === 'Enter' || event.key === ' ') openHint(event)
}

/**
 * Shows the explanation. Stops the event, so that an enclosing summary or button doesn't react to the same
 * tap.
 */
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
