/*
 * Checks which meal is offered next at a given time, depending on the meals already issued, and
 * whether it is due.
 */
import { expect, it } from 'vitest'
import type { NutritionCanteenOrderView } from '../../types/nutrition'
import { getNextNutritionMeal } from './next-meal'

const DAY = '2026-03-11'

// At 07:45 the hour ahead reaches 08:45, so breakfast at 08:30 is due; at 07:00 it reaches only
// 08:00. If several meals are due, the latest wins.
it.each([
  ['07:00', '', 'breakfast', false],
  ['07:45', '', 'breakfast', true],
  ['12:40', '', 'lunch', true],
  ['12:40', 'breakfast', 'lunch', true],
  ['12:40', 'breakfast lunch', 'dinner', false],
  ['12:40', 'lunch', 'dinner', false],
  ['23:30', 'breakfast', 'dinner', true],
  ['23:30', 'dinner', undefined, undefined],
])('at %s, after %j, somebody comes for %s', (time, issued, id, isDue) => {
  // The meals are deliberately out of order, so the result depends on sorting by time.
  const meals = [
    ['dinner', '19:00'],
    ['breakfast', '08:30'],
    ['lunch', '13:00'],
  ].map(([meal, serviceTime]) => ({
    id: meal,
    serviceTime,
    progress: { issueStatus: issued.includes(meal as string) ? 'issued' : 'pending' },
  })) as NutritionCanteenOrderView['meals']
  const next = getNextNutritionMeal({ meals, serviceDate: DAY }, new Date(`${DAY}T${time}`))
  expect([next?.meal.id, next?.isDue]).toEqual([id, isDue])
})
