// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { html, setMarkup } from './markup'
import { type NumberRange, numberInput, validateNumberFields } from './number-fields'

// 72,3 fails because 72.3 / 0.5 is 144.6 steps, not a whole number. In 1,2,3 only the first comma
// becomes a point, so the text can't be parsed. The empty field passes because it isn't required.
it.each<[string, NumberRange, string]>([
  ['', { min: 1 }, ''],
  ['23,33', { min: 0, step: 0.01 }, ''],
  ['4.75', { min: 1, step: 'any' }, ''],
  ['1000', { min: 0, max: 1000, step: 0.5 }, ''],
  ['1000,5', { min: 0, max: 1000, step: 0.5 }, 'A number from 0 to 1000 in steps of 0.5'],
  ['72,3', { min: 0, step: 0.5 }, 'A number from 0 in steps of 0.5'],
  ['0', { min: 1, max: 10 }, 'A whole number from 1 to 10'],
  ['2,5', { min: 1, max: 10 }, 'A whole number from 1 to 10'],
  ['1,2,3', { min: 0, step: 'any' }, 'A number from 0'],
])('validates the input "%s" in the range %j with the message "%s"', (typed, range, fault) => {
  // The range reaches the validation only through these attributes, which are read back as text.
  setMarkup(document.body, html`<input ${numberInput(range)} value="${typed}">`)
  validateNumberFields(document)
  expect(document.querySelector('input')?.validationMessage).toBe(fault)
})
