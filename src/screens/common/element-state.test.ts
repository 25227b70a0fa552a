// @vitest-environment happy-dom
import { beforeEach, expect, it } from 'vitest'
import { hasActiveEditableControl } from '../../lib/forms'
import { html, setMarkup } from '../../lib/markup'
import { captureElementStates, createFormReset, restoreElementStates } from './element-state'

/**
 * The tests change this list and `version` between renders to imitate newer data.
 */
let competitions = ['spring', 'autumn']
/**
 * Is both the value of `place` and part of the form's key: raising it to 2 turns "result 1" into
 * "result 2".
 */
let version = 1

// Empties the page first, because `render` would otherwise carry input from the previous test into
// the new form.
beforeEach(() => {
  document.body.replaceChildren()
  competitions = ['spring', 'autumn']
  version = 1
  render()
})

function render(): void {
  const states = captureElementStates(document.body)
  setMarkup(
    document.body,
    html`<button data-keep="filter">Все</button><details data-keep="day 17"><summary>17</summary></details>
      <form data-keep="result ${version}">
        <select name="start">${competitions.map(start => html`<option value="${start}">${start}</option>`)}</select>
        <input name="place" value="${version}"><textarea name="notes">old</textarea>
        <input type="checkbox" name="done" checked><input type="radio" name="side" value="left"><input type="radio" name="side" value="right">
      </form>`,
  )
  restoreElementStates(document.body, states)
}

/**
 * Looks the form up on each call, because `render` replaces it.
 */
const form = () => document.querySelector('form') as HTMLFormElement
const find = <Found extends HTMLElement = HTMLInputElement>(selector: string) =>
  document.querySelector(selector) as Found
/**
 * `FormData` leaves out unchecked boxes, so a missing `done` means that it was unchecked.
 */
const readForm = () => [...new FormData(form())].map(([name, value]) => `${name}=${value}`).join(' ')

function changeForm(): void {
  find<HTMLSelectElement>('select').value = 'autumn'
  find('textarea').value = 'new'
  find('[name=done]').checked = false
  find('[value=right]').checked = true
}

it('restores open sections and changed controls after a render', () => {
  changeForm()
  find<HTMLDetailsElement>('details').open = true
  render()
  expect(readForm()).toBe('start=autumn place=1 notes=new side=right')
  expect(find<HTMLDetailsElement>('details').open).toBe(true)
})

it('restores the focus of a button with a data-keep attribute, which does not delay renders', () => {
  find('button').focus()
  expect(hasActiveEditableControl()).toBe(false)
  render()
  expect(document.activeElement).toBe(find('button'))
})

// The input was captured under "result 1", and no state exists for "result 2", so the new form
// keeps its defaults.
it('does not restore input if the record has a new version', () => {
  changeForm()
  version = 2
  render()
  expect(readForm()).toBe('start=spring place=2 notes=old done=on')
})

// "autumn" is not found, so the selected index becomes -1 and the value is empty.
it('selects nothing if the selected option no longer exists', () => {
  changeForm()
  competitions = ['spring']
  render()
  expect(find<HTMLSelectElement>('select').value).toBe('')
})

// The changed text makes the capture include the untouched select too. Without that, "winter", now
// first, would be selected.
it('keeps the preselected option if another field of the form was changed', () => {
  find('textarea').value = 'new'
  competitions = ['winter', 'spring']
  render()
  expect(readForm()).toContain('start=spring')
})

it('keeps input that was typed during the request if the saved record has a new version', () => {
  const resetSentForm = createFormReset(document.body, form())
  find('textarea').value = 'newer'
  // The text differs from what was sent, so the form stays filled and its key becomes "result 2",
  // which the next render looks for.
  resetSentForm('result 2')
  version = 2
  render()
  expect(readForm()).toContain('notes=newer')
})

it('resets a sent form only if it has not been changed since', () => {
  changeForm()
  const resetSentForm = createFormReset(document.body, form())
  render()
  find('textarea').value = 'newer'
  resetSentForm()
  expect(readForm()).toContain('notes=newer')
  // Typing the sent text again makes the changes equal to those captured, so the second call
  // resets the form.
  find('textarea').value = 'new'
  resetSentForm()
  expect(readForm()).toBe('start=spring place=1 notes=old done=on')
})
