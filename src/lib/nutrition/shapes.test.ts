/*
 * Runs the checks from `./shapes` on values that they must accept or reject. The table covers the
 * checks of a single text, identifier or date, and the last test covers amounts, lists and the
 * order of drafts.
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
} from './shapes'

/**
 * Values of a wrong type, which each check in the table has to reject without throwing.
 */
const UNSOUND = [null, undefined, 5, [], {}, true]

// Each row holds a name, the check, the accepted values and the rejected ones. For a bounded text,
// " ab " fails with a maximum of 3 because the outer spaces count, while three spaces fail
// although their length fits.
it.each<[string, (value: unknown) => boolean, unknown[], unknown[]]>([
  ['a text', value => isLocalText(value, 2), ['', 'ab'], ['abc']],
  ['a required text', value => isLocalText(value, 2, true), ['a'], ['']],
  ['a bounded text', value => isLocalBoundedText(value, 1, 3), [' a '], ['   ', ' ab ']],
  ['an owner', isLocalCacheOwner, ['u 1'], ['', ' u1', 'u'.repeat(161)]],
  ['an identifier', isLocalNutritionIdentifier, ['r:1._-'], ['', '-r1', 'r 1', 'r1\n', 'r'.repeat(101)]],
  ['a day', isValidLocalDate, ['2028-02-29'], ['2026-02-29', '2026-2-01', '2026-02-01T00:00:00Z']],
  [
    'a moment',
    isIsoStorageTimestamp,
    ['2026-03-11', '2026-03-11T08:00:00+03:00'],
    ['5', 'March 11', '2026-02-30'],
  ],
  [
    'a canonical moment',
    isStrictIsoTimestamp,
    ['2026-03-11T08:00:00.000Z'],
    ['2026-03-11', '2026-03-11T08:00:00Z', '2026-03-11T08:00:00.000+00:00'],
  ],
])('knows %s', (_name, check, sound, unsound) => {
  expect(sound.map(check)).toEqual(sound.map(() => true))
  expect([...unsound, ...UNSOUND].map(check)).toEqual([...unsound, ...UNSOUND].map(() => false))
})

it('checks amounts and lists', () => {
  const amounts = [0, 10, -1, 11, '5', Number.NaN]
  expect(amounts.map(value => isLocalAmount(value, 0, 10))).toEqual([true, true, false, false, false, false])
  // 0.1 + 0.2 gives 0.30000000000000004 and still passes as two decimals, but 1.255 really has
  // three.
  expect([0.1 + 0.2, 1.25, 1.255].map(value => hasLocalMaximumDecimals(value, 2))).toEqual([
    true,
    true,
    false,
  ])
  const lists = [['a', 'b'], ['a', 'a'], ['a', ' '], ['a', 'b', 'c'], 'ab']
  expect(lists.map(list => isLocalRecipeTextList(list, 2))).toEqual([true, false, false, false, false])
  expect(sameLocalTextArray(['a', 'b'], ['a', 'b'])).toBe(true)
  expect(sameLocalTextArray(['b', 'a'], ['a', 'b'])).toBe(false)
  expect([getNutritionDraftStorageOrder('1970-01-01', 7), getNutritionDraftStorageOrder('soon', 7)]).toEqual([
    0, 7,
  ])
})
