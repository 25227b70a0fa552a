import { todayValue } from '../../lib/dates'
import type { NutritionDay } from '../../types/nutrition'
import type { MobileDataSnapshot } from '../../types/snapshot'

/**
 * Returns the snapshot with the nutrition data of another day. Today's data is kept in `todaysNutrition`,
 * because there may be no connection in the dining hall.
 */
export function withNutritionDay(
  data: MobileDataSnapshot,
  date: string,
  nutrition: NutritionDay | null,
): MobileDataSnapshot {
  const today = todayValue()
  if (date === today) return { ...data, nutrition, todaysNutrition: null }
  const former = data.nutrition?.date === today ? data.nutrition : data.todaysNutrition
  const todaysNutrition = former?.date === today ? { savedAt: data.savedAt, ...former } : null
  return { ...data, nutrition, todaysNutrition }
}

/**
 * Stores in the nutrition data when it was loaded. Call this before a refresh of all other data changes
 * `savedAt` of the snapshot.
 */
export function withNutritionTimestamp(data: MobileDataSnapshot): MobileDataSnapshot {
  const { nutrition, savedAt } = data
  return { ...data, nutrition: nutrition && { savedAt, ...nutrition } }
}

/** Returns the snapshot with `todaysNutrition` as its nutrition data, if `date` is today. */
export function restoreTodaysNutrition(data: MobileDataSnapshot, date: string): MobileDataSnapshot {
  const { nutrition, todaysNutrition } = data
  const isBeside = nutrition?.date !== date && todaysNutrition?.date === date
  return isBeside ? { ...data, nutrition: todaysNutrition, todaysNutrition: null } : data
}
