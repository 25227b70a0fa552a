import type { NutritionWeekIdentity } from '../../../types/nutrition-week'
import { addDays, normalizeDateValue } from '../../dates'

/** The week planner is the screen on which a coach plans seven days for one athlete and one canteen. */

export const nutritionWeekKey = (week: NutritionWeekIdentity): string =>
  JSON.stringify([week.athleteId, week.canteenId, week.startDate])

const DAYS_OF_WEEK = 7

/** True for every valid date, because a week may start on any weekday. */
export function isNutritionWeekDate(text: string): boolean {
  return normalizeDateValue(text) !== null
}

/**
 * Returns the seven dates of a week, which may start on any weekday. Throws an error with a message for the
 * user if `startDate` is invalid.
 */
export function nutritionWeekDates(startDate: string): string[] {
  if (!isNutritionWeekDate(startDate)) throw new Error('Укажите корректную дату начала недели.')
  const dates = Array.from({ length: DAYS_OF_WEEK }, (_, offset) => addDays(startDate, offset))
  if (!dates.every(isNutritionWeekDate)) throw new Error('Неделя выходит за поддерживаемый диапазон дат.')
  return dates
}

/** Returns the Monday on or before a date. */
export function getNutritionWeekStart(date: string): string {
  const weekday = new Date(`${date}T12:00:00Z`).getUTCDay()
  return addDays(date, -((weekday + DAYS_OF_WEEK - 1) % DAYS_OF_WEEK))
}

/** Returns an error message for the user if `startDate` can't start a week, otherwise null. */
export function getWeekStartError(startDate: string): string | null {
  try {
    nutritionWeekDates(startDate)
    return null
  } catch (error) {
    return error instanceof Error ? error.message : String(error)
  }
}

/**
 * The beginning of the keys of drafts in the week planner. They are stored with their week, separately from
 * the drafts of single days.
 */
const WEEK_DRAFT_PREFIX = 'week:'

export function isNutritionWeekDraftKey(key: string): boolean {
  return key.startsWith(WEEK_DRAFT_PREFIX)
}

export function nutritionWeeklyDraftKey(athleteId: string, canteenId: string, serviceDate: string): string {
  return `${WEEK_DRAFT_PREFIX}${athleteId}:${canteenId}:${serviceDate}`
}
