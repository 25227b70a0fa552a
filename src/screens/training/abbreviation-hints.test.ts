// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { html, setMarkup } from '../../lib/markup'
import { bindTrainingAbbreviationHints, renderTrainingTextWithAbbreviationHints } from './abbreviation-hints'

/**
 * Replaces the whole body, so each call starts with new, unbound elements. Returns the hints in
 * document order, or an empty array if the text has none.
 */
function renderHints(text: string | null): HTMLElement[] {
  setMarkup(document.body, renderTrainingTextWithAbbreviationHints(text))
  return [...document.querySelectorAll<HTMLElement>('[data-training-abbreviation]')]
}

test.each([
  ['HR/RPE', ['HR', 'RPE']],
  ['Работа на уровне АнП, HR 150-160, rpe 7', ['АнП', 'HR', 'rpe']],
  ['ТР ТР', ['ТР', 'ТР']],
  ['RPE7 7RPE ИТОГ HRV', []],
  ['<b>RPE</b> & "ИТ"', ['RPE', 'ИТ']],
  ['', []],
  [null, []],
])('%s: renders hints for %j and keeps the text unchanged', (text, expected) => {
  const hints = renderHints(text)
  expect(hints.map(hint => hint.textContent)).toEqual(expected)
  // The row with `<b>` passes only if the text is escaped, because parsed tags would be missing
  // from `textContent`.
  expect(document.body.textContent).toBe(text ?? '')
  for (const hint of hints) {
    expect(hint.getAttribute('aria-label')).toBe(`${hint.textContent}: ${hint.dataset['explanation']}`)
  }
})

test('a hint opens by a tap or the space key, hides the event from enclosing elements, and closes on blur', () => {
  const [hint] = renderHints('RPE 7')
  const onEnclosing = vi.fn()
  document.body.addEventListener('click', onEnclosing)
  bindTrainingAbbreviationHints(document)
  // The second call reaches the same hint again. That adds nothing, because `addEventListener`
  // ignores a listener that is already registered for the same event.
  bindTrainingAbbreviationHints(document.body)

  hint?.click()
  expect(hint?.getAttribute('aria-expanded')).toBe('true')
  // The focus matters because a hint closes on blur, and an element without focus can't lose it.
  expect(document.activeElement).toBe(hint)
  expect(onEnclosing).not.toHaveBeenCalled()

  hint?.blur()
  expect(hint?.getAttribute('aria-expanded')).toBe('false')

  // Without `cancelable`, `defaultPrevented` would stay false even after `preventDefault()`, and
  // the last check couldn't tell the two keys apart.
  const tab = new KeyboardEvent('keydown', { key: 'Tab', cancelable: true })
  const space = new KeyboardEvent('keydown', { key: ' ', cancelable: true })
  hint?.dispatchEvent(tab)
  expect(hint?.getAttribute('aria-expanded')).toBe('false')
  hint?.dispatchEvent(space)
  expect(hint?.getAttribute('aria-expanded')).toBe('true')
  expect([tab.defaultPrevented, space.defaultPrevented]).toEqual([false, true])
})

test('the Tab key stops only at the first visible hint of each abbreviation', () => {
  setMarkup(
    document.body,
    html`<details><summary>План</summary>${renderTrainingTextWithAbbreviationHints('RPE 6')}</details>
      ${renderTrainingTextWithAbbreviationHints('RPE 7, HR 150, RPE 8')}`,
  )
  bindTrainingAbbreviationHints(document)
  const hints = [...document.querySelectorAll<HTMLElement>('[data-training-abbreviation]')]
  // The RPE in the closed `<details>` keeps its rendered 0 and doesn't count as the first one. So
  // RPE 7 and HR get 0, and RPE 8 gets -1.
  expect(hints.map(({ tabIndex }) => tabIndex)).toEqual([0, 0, 0, -1])
})
