import { todayValue } from '../../lib/dates'
import type { NutritionDay } from '../../types/nutrition'
import type { MobileDataSnapshot } from '../../types/snapshot'

/**
 * The snapshot with a day's nutrition in place of the former one. Today's stays beside another day's: in the dining
 * hall there may be no network.
 */
export function enterNutritionDay(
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

/** The snapshot with the nutrition that it has, whatever else is read: it stays as old as it is. */
export function keepNutritionDay(data: MobileDataSnapshot): MobileDataSnapshot {
  const { nutrition, savedAt } = data
  return { ...data, nutrition: nutrition && { savedAt, ...nutrition } }
}

/** The snapshot with today's nutrition back in its place, when that is the day asked for. */
export function reopenNutritionDay(data: MobileDataSnapshot, date: string): MobileDataSnapshot {
  const { nutrition, todaysNutrition } = data
  const isBeside = nutrition?.date !== date && todaysNutrition?.date === date
  return isBeside ? { ...data, nutrition: todaysNutrition, todaysNutrition: null } : data
}
