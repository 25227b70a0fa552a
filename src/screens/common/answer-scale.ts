import { onEach } from '../../lib/hooks'
import { html, type Markup } from '../../lib/markup'

export type AnswerOption = [value: string, label: string]

/** The events after which a select of the form can have a different value. */
const VALUE_EVENTS = ['input', 'change', 'restore', 'kaldrin-draft-discarded']

/** The number at the start of a label, for example in "0 — no pain". */
const NUMBER_PREFIX = /^\d+ — /

/**
 * Renders an answer scale: the options of a select as steps, so that one tap answers a question. Insert it
 * after the select, in the same label. The select stays the form control for the keyboard, screen readers and
 * drafts.
 */
export function renderAnswerScale(options: readonly AnswerOption[]): Markup {
  const hasNumbers = options.every(([value]) => /^\d+$/.test(value))
  const ends = [options[0], options.at(-1)].map(option => option?.[1].replace(NUMBER_PREFIX, ''))
  return html`
    ${hasNumbers && html`<small aria-hidden="true">${ends.join(' – ')}</small>`}
    <span class="answer-scale" aria-hidden="true" data-answer-scale>${options.map(
      ([value, label]) => html`<span data-answer="${value}">${hasNumbers ? value : label}</span>`,
    )}</span>`
}

/**
 * Connects the answer scales of a form to their selects. A scale has no state of its own: it always shows the
 * value of its select. Call this after the draft of the form was restored.
 */
export function bindAnswerScales(form: HTMLFormElement): void {
  const showAnswers = () => {
    for (const step of form.querySelectorAll<HTMLElement>('[data-answer]')) {
      step.classList.toggle('is-active', step.dataset['answer'] === findSelect(step)?.value)
    }
  }
  for (const event of VALUE_EVENTS) form.addEventListener(event, showAnswers)
  // Waits, because the browser resets the controls after this event.
  form.addEventListener('reset', () => setTimeout(showAnswers))
  onEach(form, 'data-answer-scale', 'click', (scale, event) => {
    // Prevents the label from focusing the select, which would open its list on some phones.
    event.preventDefault()
    const step = event.target instanceof Element && event.target.closest<HTMLElement>('[data-answer]')
    const select = findSelect(scale)
    if (step && select) selectAnswer(select, step.dataset['answer'] ?? '')
  })
  showAnswers()
}

/** Sets the value of the select, with the same events as if the user had used the select itself. */
function selectAnswer(select: HTMLSelectElement, value: string): void {
  if (select.matches(':disabled') || select.value === value) return
  select.value = value
  for (const event of ['input', 'change']) select.dispatchEvent(new Event(event, { bubbles: true }))
}

function findSelect(part: HTMLElement): HTMLSelectElement | null {
  return part.closest('label')?.querySelector('select') ?? null
}
