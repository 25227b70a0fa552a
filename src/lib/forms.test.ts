// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import {
  parseNumber,
  readCheckbox,
  readNumber,
  readOptionalNumber,
  readString,
  readStringList,
} from './forms'
import { html, toFragment } from './markup'

/**
 * Each field stands for one case. The hidden field with the ID `sets` has another name, so a
 * lookup that also matches IDs would wrongly find its value 7. Disabled fields must be ignored, as
 * in a browser submission.
 */
const form = toFragment(html`<form>
  <input type="hidden" name="plan" value=" plan-1 ">
  <input type="hidden" name="former" value="plan-0" disabled>
  <input type="hidden" id="sets" name="other" value="7">
  <input name="sets" value=" 3 ">
  <input name="empty" value="  ">
  <input name="words" value="три">
  <input name="comma" value="72,5">
  <input name="point" value="72.5">
  <input name="both" value="1,072.5">
  <input type="checkbox" name="done" checked>
  <input type="checkbox" name="skipped">
  <input type="checkbox" name="sealed" checked disabled>
  <input type="checkbox" name="areas" value="knee" checked>
  <input type="checkbox" name="areas" value="hip">
  <input type="checkbox" name="areas" value="back" checked>
</form>`).querySelector('form') as HTMLFormElement

// Surrounding spaces are removed. Disabled and missing fields give an empty text, and `areas`
// gives its first checked value.
it.each([
  ['plan', 'plan-1'],
  ['former', ''],
  ['sets', '3'],
  ['empty', ''],
  ['missing', ''],
  ['areas', 'knee'],
])('reads the text of "%s" as the browser would submit it: "%s"', (name, text) => {
  expect(readString(form, name)).toBe(text)
})

// The fallback is -1. It appears only for text that isn't a number, while an empty or missing
// field gives 0. The optional variant returns null in all these cases.
it.each([
  ['sets', 3, 3],
  ['empty', 0, null],
  ['missing', 0, null],
  ['words', -1, null],
  ['comma', 72.5, 72.5],
  ['point', 72.5, 72.5],
  ['both', -1, null],
])('reads the field "%s" as the number %s, and as the optional number %s', (name, number, optionalNumber) => {
  expect(readNumber(form, name, -1)).toBe(number)
  expect(readOptionalNumber(form, name)).toBe(optionalNumber)
})

// No-break spaces and narrow no-break spaces also separate groups. The first group must not be a
// lone zero.
it.each([
  ['2 450', 2450],
  ['2\u00a0450,5', 2450.5],
  ['-1\u202f234\u202f567.25', -1234567.25],
  ['12 5', null],
  ['1234 567', null],
  ['1 23 456', null],
  ['2  450', null],
  ['0 450', null],
])('parses "%s" as %s: spaces are valid only between groups of three digits', (text, number) => {
  expect(parseNumber(text)).toBe(number)
})

// `areas` reads as false although two of its boxes are checked. Its values come from
// `readStringList`, which leaves out the unchecked `hip`.
it('reads only checkboxes that are checked and enabled', () => {
  expect(['done', 'skipped', 'sealed', 'areas'].map(name => readCheckbox(form, name))).toEqual([
    true,
    false,
    false,
    false,
  ])
  expect(readStringList(form, 'areas')).toEqual(['knee', 'back'])
})
