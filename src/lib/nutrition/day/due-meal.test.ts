/*
 * Checks which meal is due at a given time on the service date, depending on the meal issued last.
 */
import { expect, it } from 'vitest'
import type { NutritionCanteenOrderView } from '../../../types/nutrition'
import { getDueNutritionMeal } from './due-meal'

const DAY = '2026-03-11'

// At 07:45 the limit is 08:45, which includes breakfast at 08:30. At 23:30 lunch and dinner are
// both due, and the later one wins.
it.each([
  ['07:00', 'none', 'nothing'],
  ['07:45', 'none', 'breakfast'],
  ['12:40', 'none', 'lunch'],
  ['12:40', 'breakfast', 'lunch'],
  ['12:40', 'lunch', 'nothing'],
  ['23:30', 'breakfast', 'dinner'],
  ['23:30', 'dinner', 'nothing'],
])('at %s, if the last issued meal is %s, the canteen has to issue %s', (time, issued, id) => {
  // The meals are deliberately unsorted, so the result can't rest on list order.
  const meals = [
    ['dinner', '19:00'],
    ['breakfast', '08:30'],
    ['lunch', '13:00'],
  ].map(([meal, serviceTime]) => ({
    id: meal,
    serviceTime,
    progress: { issueStatus: issued.includes(meal as string) ? 'issued' : 'pending' },
  })) as NutritionCanteenOrderView['meals']
  expect(getDueNutritionMeal({ meals, serviceDate: DAY }, new Date(`${DAY}T${time}`))?.id ?? 'nothing').toBe(
    id,
  )
})
