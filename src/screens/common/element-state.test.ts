// @vitest-environment happy-dom
import { beforeEach, expect, it } from 'vitest'
import { hasActiveEditableControl } from '../../lib/forms'
import { html, setMarkup } from '../../lib/markup'
import { captureKeptForm, rememberParts, restoreParts } from './element-state'

let starts = ['spring', 'autumn']
let version = 1

beforeEach(() => {
  document.body.replaceChildren()
  starts = ['spring', 'autumn']
  version = 1
  draw()
})

function draw(): void {
  const kept = rememberParts(document.body)
  setMarkup(
    document.body,
    html`<button data-keep="filter">Все</button><details data-keep="day 17"><summary>17</summary></details>
      <form data-keep="result ${version}">
        <select name="start">${starts.map(start => html`<option value="${start}">${start}</option>`)}</select>
        <input name="place" value="${version}"><textarea name="notes">old</textarea>
        <input type="checkbox" name="done" checked><input type="radio" name="side" value="left"><input type="radio" name="side" value="right">
      </form>`,
  )
  restoreParts(document.body, kept)
}

const form = () => document.querySelector('form') as HTMLFormElement
const find = <Found extends HTMLElement = HTMLInputElement>(selector: string) =>
  document.querySelector(selector) as Found
const read = () => [...new FormData(form())].map(([name, value]) => `${name}=${value}`).join(' ')

function fillIn(): void {
  find<HTMLSelectElement>('select').value = 'autumn'
  find('textarea').value = 'new'
  find('[name=done]').checked = false
  find('[value=right]').checked = true
}

it('leaves what was opened, typed, ticked and chosen as it was', () => {
  fillIn()
  find<HTMLDetailsElement>('details').open = true
  draw()
  expect(read()).toBe('start=autumn place=1 notes=new side=right')
  expect(find<HTMLDetailsElement>('details').open).toBe(true)
})

it('gives a named button the focus back, and draws the page under it', () => {
  find('button').focus()
  expect(hasActiveEditableControl()).toBe(false)
  draw()
  expect(document.activeElement).toBe(find('button'))
})

it('begins afresh with a new version of the record', () => {
  fillIn()
  version = 2
  draw()
  expect(read()).toBe('start=spring place=2 notes=old done=on')
})

it('puts no other choice in the place of one that is gone', () => {
  fillIn()
  starts = ['spring']
  draw()
  expect(find<HTMLSelectElement>('select').value).toBe('')
})

it('keeps a choice that was left as offered beside what was typed', () => {
  find('textarea').value = 'new'
  starts = ['winter', 'spring']
  draw()
  expect(read()).toContain('start=spring')
})

it('lets what was typed on the way go on with the new version', () => {
  const forget = captureKeptForm(document.body, form())
  find('textarea').value = 'newer'
  forget('result 2')
  version = 2
  draw()
  expect(read()).toContain('notes=newer')
})

it('forgets what has arrived, and keeps what was typed since', () => {
  fillIn()
  const forget = captureKeptForm(document.body, form())
  draw()
  find('textarea').value = 'newer'
  forget()
  expect(read()).toContain('notes=newer')
  find('textarea').value = 'new'
  forget()
  expect(read()).toBe('start=spring place=1 notes=old done=on')
})
