// @vitest-environment happy-dom
import { beforeEach, expect, it } from 'vitest'
import { html, setMarkup } from '../../lib/markup'
import { type AnswerOption, bindAnswerScales, renderAnswerScale } from './answer-scale'

/**
 * All values are digits, so the steps show the values, not the labels. The middle label has no
 * number prefix, but only the first and last labels appear as the ends.
 */
const OPTIONS: AnswerOption[] = [
  ['0', '0 — none'],
  ['1', 'mild'],
  ['2', '2 — severe'],
]

let form: HTMLFormElement
let select: HTMLSelectElement

// Builds a new form for each test, so no answer or listener carries over.
beforeEach(() => {
  setMarkup(
    document.body,
    html`<form><label>Pain
      <select required><option value=""></option>${OPTIONS.map(([value, label]) => html`<option value="${value}">${label}</option>`)}</select>
      ${renderAnswerScale(OPTIONS)}
    </label></form>`,
  )
  form = document.querySelector('form') as HTMLFormElement
  select = document.querySelector('select') as HTMLSelectElement
  bindAnswerScales(form)
})

const tap = (value: string) => document.querySelector<HTMLElement>(`[data-answer="${value}"]`)?.click()
const listActiveSteps = () => [...document.querySelectorAll('.is-active')].map(step => step.textContent)

// The second tap adds no events, because the select already has the value 2. The form hears the
// events of the select because they bubble.
it('answers with one tap, which triggers the events of the select unless this answer is already selected', () => {
  const events: string[] = []
  for (const event of ['input', 'change']) form.addEventListener(event, ({ type }) => events.push(type))
  tap('2')
  tap('2')
  expect([select.value, listActiveSteps(), events]).toEqual(['2', ['2'], ['input', 'change']])
  expect(document.querySelector('small')?.textContent).toBe('none – severe')
})

it('ignores taps while the select is disabled', () => {
  select.disabled = true
  tap('2')
  expect([select.value, listActiveSteps()]).toEqual(['', []])
})

it.each<[string, string[], () => void]>([
  ['was used itself', ['1'], () => setValue('1', 'change')],
  ['was restored after a render', ['1'], () => setValue('1', 'restore')],
  ['was reset with its form', [], () => form.reset()],
])('shows the value of the select after it %s', async (_case, expected, change) => {
  // Starts from another answer, so the test fails if the scale keeps its old step.
  tap('2')
  change()
  // After a reset, the scale updates in a timeout. This later timeout lets it finish first.
  await new Promise(resolve => setTimeout(resolve))
  expect(listActiveSteps()).toEqual(expected)
})

/**
 * Setting the value from code triggers no event, so the scale learns of it only through the event
 * sent to the form.
 */
function setValue(value: string, event: string): void {
  select.value = value
  form.dispatchEvent(new Event(event))
}
