import { expect, it } from 'vitest'
import { nutritionWeekDates } from './week'

it('a week begins on any day that exists', () => {
  const dates = nutritionWeekDates('2026-12-30')
  expect([dates.length, dates[0], dates[6]]).toEqual([7, '2026-12-30', '2027-01-05'])
  expect(() => nutritionWeekDates('2026-02-30')).toThrow('Укажите корректную дату начала недели.')
  expect(() => nutritionWeekDates('9999-12-26')).toThrow('Неделя выходит за поддерживаемый диапазон дат.')
})
