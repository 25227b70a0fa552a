/*
 * Tests the guards for texts, identifiers, dates, amounts and lists, and the sort order of stored
 * drafts. The guards for single values share one table, and the functions that need limits or a
 * second argument have tests of their own below it.
 */
import { expect, it } from 'vitest'
import {
  getNutritionDraftStorageOrder,
  hasLocalMaximumDecimals,
  isIsoStorageTimestamp,
  isLocalAmount,
  isLocalBoundedText,
  isLocalCacheOwner,
  isLocalNutritionIdentifier,
  isLocalRecipeTextList,
  isLocalText,
  isStrictIsoTimestamp,
  isValidLocalDate,
  sameLocalTextArray,
} from './type-guards'

/**
 * Added to the invalid values of each row, so a guard must also cope with input that isn't a text.
 */
const INVALID_TYPES = [null, undefined, 5, [], {}, true]

// Guards with parameters are wrapped to fix their limits. The texts of 161 and 101 letters are too
// long for an owner and an identifier. 2028 is a leap year and 2026 is not, which decides the two
// dates of 29 February.
it.each<[string, (value: unknown) => boolean, unknown[], unknown[]]>([
  ['a text of at most 2 characters', value => isLocalText(value, 2), ['', 'ab'], ['abc']],
  ['a text that is not empty', value => isLocalText(value, 2, true), ['a'], ['']],
  [
    'a text of at most 3 characters that is not only white space',
    value => isLocalBoundedText(value, 1, 3),
    [' a '],
    ['   ', ' ab '],
  ],
  ['the ID of an owner', isLocalCacheOwner, ['u 1'], ['', ' u1', 'u'.repeat(161)]],
  ['an identifier', isLocalNutritionIdentifier, ['r:1._-'], ['', '-r1', 'r 1', 'r1\n', 'r'.repeat(101)]],
  [
    'a date that exists',
    isValidLocalDate,
    ['2028-02-29'],
    ['2026-02-29', '2026-2-01', '2026-02-01T00:00:00Z'],
  ],
  [
    'a date or timestamp in ISO 8601',
    isIsoStorageTimestamp,
    ['2026-03-11', '2026-03-11T08:00:00+03:00'],
    ['5', 'March 11', '2026-02-30'],
  ],
  [
    'a timestamp in the format of toISOString',
    isStrictIsoTimestamp,
    ['2026-03-11T08:00:00.000Z'],
    ['2026-03-11', '2026-03-11T08:00:00Z', '2026-03-11T08:00:00.000+00:00'],
  ],
])('accepts only %s', (_name, check, valid, invalid) => {
  expect(valid.map(check)).toEqual(valid.map(() => true))
  // Compares whole lists of results, so a failure shows the position of each value that was judged
  // wrongly.
  expect([...invalid, ...INVALID_TYPES].map(check)).toEqual([...invalid, ...INVALID_TYPES].map(() => false))
})

it('accepts an amount only between its limits', () => {
  // Both limits belong to the range, and the text "5" is not converted to a number.
  const amounts = [0, 10, -1, 11, '5', Number.NaN]
  expect(amounts.map(value => isLocalAmount(value, 0, 10))).toEqual([true, true, false, false, false, false])
})

it('accepts a number only with the allowed decimals, apart from rounding errors', () => {
  expect([0.1 + 0.2, 1.25, 1.255].map(value => hasLocalMaximumDecimals(value, 2))).toEqual([
    true,
    true,
    false,
  ])
})

it('accepts a list of texts only if they are different, not empty and not too many', () => {
  // In order: valid, a duplicate, a blank text, three texts where two are allowed, and a text
  // instead of a list.
  const lists = [['a', 'b'], ['a', 'a'], ['a', ' '], ['a', 'b', 'c'], 'ab']
  expect(lists.map(list => isLocalRecipeTextList(list, 2))).toEqual([true, false, false, false, false])
})

it('compares lists of texts including their order', () => {
  expect(sameLocalTextArray(['a', 'b'], ['a', 'b'])).toBe(true)
  expect(sameLocalTextArray(['b', 'a'], ['a', 'b'])).toBe(false)
})

it('sorts a stored draft by its timestamp, or by its position if the timestamp is invalid', () => {
  // 1970-01-01 is 0 milliseconds, a valid order that must not be mistaken for a missing one.
  // "soon" is no date, so the position 7 is used.
  expect([getNutritionDraftStorageOrder('1970-01-01', 7), getNutritionDraftStorageOrder('soon', 7)]).toEqual([
    0, 7,
  ])
})
