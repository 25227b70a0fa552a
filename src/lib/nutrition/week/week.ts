import type { NutritionWeekIdentity } from '../../../types/nutrition-week'
import { addDays, normalizeDateValue } from '../../dates'

export const nutritionWeekKey = (week: NutritionWeekIdentity): string =>
  JSON.stringify([week.athleteId, week.canteenId, week.startDate])

const DAYS_OF_WEEK = 7

export function isNutritionWeekDate(text: string): boolean {
  return normalizeDateValue(text) !== null
}

/** Any day may begin a week. Throws what to tell the coach about a start that makes none. */
export function nutritionWeekDates(startDate: string): string[] {
  if (!isNutritionWeekDate(startDate)) throw new Error('Укажите корректную дату начала недели.')
  const dates = Array.from({ length: DAYS_OF_WEEK }, (_, offset) => addDays(startDate, offset))
  if (!dates.every(isNutritionWeekDate)) throw new Error('Неделя выходит за поддерживаемый диапазон дат.')
  return dates
}

/** The Monday of the week in which a day lies. */
export function getNutritionWeekStart(date: string): string {
  const weekday = new Date(`${date}T12:00:00Z`).getUTCDay()
  return addDays(date, -((weekday + DAYS_OF_WEEK - 1) % DAYS_OF_WEEK))
}

/** What is wrong with a day as the start of a week; null when nothing is. */
export function findFaultOfWeekStart(startDate: string): string | null {
  try {
    nutritionWeekDates(startDate)
    return null
  } catch (error) {
    return error instanceof Error ? error.message : String(error)
  }
}

/** Days of the week planner are kept with their week, not among the menus of single days. */
const WEEK_DRAFT_PREFIX = 'week:'

export function isNutritionWeekDraftKey(key: string): boolean {
  return key.startsWith(WEEK_DRAFT_PREFIX)
}

export function nutritionWeeklyDraftKey(athleteId: string, canteenId: string, serviceDate: string): string {
  return `${WEEK_DRAFT_PREFIX}${athleteId}:${canteenId}:${serviceDate}`
}
