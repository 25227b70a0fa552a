/*
 * Checks the seven-day range at its edges: a new year, an impossible date and the last supported
 * year.
 */
import { expect, it } from 'vitest'
import { nutritionWeekDates } from './week'

it('lists seven dates from any weekday, also across the end of a year', () => {
  const dates = nutritionWeekDates('2026-12-30')
  expect([dates.length, dates[0], dates[6]]).toEqual([7, '2026-12-30', '2027-01-05'])
})

it('rejects a start date that does not exist, and a week that ends after the year 9999', () => {
  expect(() => nutritionWeekDates('2026-02-30')).toThrow('Укажите корректную дату начала недели.')
  // The start itself is valid, but six days later is 10000-01-01.
  expect(() => nutritionWeekDates('9999-12-26')).toThrow('Неделя выходит за поддерживаемый диапазон дат.')
})
