/*
 * Tests the validation of a daily target, the choice of the target version for a menu, and the
 * text for the sum of a nutrient. Each part starts from one complete fixture, and each case
 * changes only what it is about, so an unexpected result points to that change.
 */
import { expect, it } from 'vitest'
import type {
  NutritionCoachDay,
  NutritionDailyTargetInput,
  NutritionDailyTargetProjection,
  NutritionDailyTargetVersion,
} from '../../../types/nutrition'
import {
  formatNutritionAggregateValue,
  getPublishedNutritionDailyTargetVersionId,
  validateNutritionDailyTargetInputForMobile,
} from './daily-targets'

const DAY = '2026-03-11'
const VALUES = { energyKcal: 2300, proteinG: 108, carbohydrateG: 325, fatG: 63, fiberG: null, sodiumMg: null }
/**
 * Valid as it stands: fiber and sodium may be null, and so may the body mass and the note.
 */
const INPUT: NutritionDailyTargetInput = {
  athleteId: 'anna',
  dayContext: 'travel',
  privateCoachNote: null,
  referenceBodyMass: null,
  targetDate: DAY,
  values: VALUES,
}
const withBodyMass = (valueKg: number, observedDate = DAY, source = 'coach_entered') => ({
  referenceBodyMass: { observedDate, source, valueKg },
})
/**
 * Merges the nutrients here because the test spreads a change only at the top level, where a
 * partial `values` would replace all the others.
 */
const withValues = (values: Partial<NutritionDailyTargetInput['values']>) => ({
  values: { ...VALUES, ...values },
})

// The values sit close to the limits. 250.0005 has a fourth decimal, 1,000,000.001 exceeds only
// the maximum, and the note has 12 × 50 = 600 characters. The observed date 2026-02-30 is earlier
// than the target date, so it fails only because it doesn't exist.
it.each<[string | null, Partial<NutritionDailyTargetInput>]>([
  [null, withValues({ energyKcal: 250.125, fiberG: 0, sodiumMg: 1_000_000 })],
  ['неверный формат', { targetDate: '0000-01-01' }],
  ['не существует', { targetDate: '2026-02-30' }],
  ['Выберите контекст', { dayContext: 'toString' }],
  ['положительными числами', withValues({ energyKcal: 0 })],
  ['положительными числами', withValues({ energyKcal: Number.NaN })],
  ['положительными числами', withValues({ energyKcal: 250.0005 })],
  ['клетчатки и натрия', withValues({ sodiumMg: 1_000_000.001 })],
  [null, withBodyMass(20)],
  ['от 20 до 250 кг', withBodyMass(19.99)],
  ['от 20 до 250 кг', withBodyMass(72.345)],
  ['не может быть позже', withBodyMass(72.34, '2026-03-12')],
  ['не может быть позже', withBodyMass(72, '2026-02-30')],
  ['Выберите источник', withBodyMass(72, DAY, 'scales')],
  ['500 символов', { privateCoachNote: 'сгонка веса '.repeat(50) }],
  ['небезопасное ограничение воды', { privateCoachNote: 'вода: 0 мл' }],
])('returns the error %j for the input %j', (error, change) => {
  const message = validateNutritionDailyTargetInputForMobile({ ...INPUT, ...change })
  if (error === null) expect(message).toBeNull()
  else expect(message).toContain(error)
})

const VERSION: NutritionDailyTargetVersion = { ...INPUT, id: 'v3', version: 3, status: 'published' }
const ENTRY: NutritionDailyTargetProjection = {
  athleteId: 'anna',
  target: { id: 't', targetDate: DAY, currentVersion: 3, publishedVersion: 3, versions: [VERSION] },
  publishedVersion: VERSION,
  capabilities: { canCancel: true, canCreate: false, canPublish: false, canRevise: true },
  comparison: null,
}

// Null means that there is certainly no published target, undefined that the data doesn't answer
// the question. The optional last element changes the date of the loaded day, while the test still
// asks for `DAY`.
it.each<[string, string | null | undefined, Partial<NutritionDailyTargetProjection>, string?]>([
  ['a published target', 'v3', {}],
  ['no target', null, { target: null }],
  ['an unpublished target', null, { publishedVersion: null }],
  ['a cancelled target', undefined, { publishedVersion: { ...VERSION, status: 'cancelled' } }],
  ['a target for another athlete', undefined, { athleteId: 'boris' }],
  ['data for another date', undefined, {}, '2026-03-12'],
])('with %s, the target version for a menu is %s', (_case, id, change, date = DAY) => {
  const day: NutritionCoachDay = {
    role: 'coach',
    date,
    facilities: [],
    orders: [],
    dailyTargets: [{ ...ENTRY, ...change }],
  }
  expect(getPublishedNutritionDailyTargetVersionId(day, 'anna', DAY)).toBe(id)
})

/**
 * Two of the three sources have no protein value, so 42 is only the sum of what is known.
 */
const proteinG = { exactValue: null, knownSubtotal: 42, unknownSourceCount: 2 }
const partialSum = { completeness: 'partial', nutrients: { proteinG }, sourceCount: 3 }
const format = (changes: object, key: 'proteinG' | 'fatG' = 'proteinG') =>
  formatNutritionAggregateValue({ ...partialSum, ...changes }, key, 'г')

it('marks the sum of a nutrient as partial unless the exact sum is known', () => {
  // An exact value wins even though the aggregate is still called partial.
  expect(format({})).toBe('частично: 42 г; без данных — 2')
  expect(format({ nutrients: { proteinG: { ...proteinG, exactValue: 96.5 } } })).toBe('96,5 г')
})

it('shows "no data" without sources, without known values or for a missing nutrient', () => {
  // The first two cases still contain the 42 g, which must not be shown.
  expect([format({ sourceCount: 0 }), format({ completeness: 'unavailable' }), format({}, 'fatG')]).toEqual(
    Array(3).fill('нет данных'),
  )
})
