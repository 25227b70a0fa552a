/*
 * Decides whether a nutrition day can be shown, and repairs what can be repaired.
 * `keepSoundNutritionDay` first checks the fields that all roles share, then branches by role:
 * orders or their progress pass through the readers, and damaged daily targets are dropped. The
 * constants above it are nested field checks, built from the inside out.
 */
import { isRecord } from '../../lib/guards'
import {
  readNutritionAthleteOrder,
  readNutritionCanteenOrder,
  readNutritionMealProgress,
} from '../../lib/nutrition/order-views'
import type {
  NutritionAggregate,
  NutritionAthleteDailyTarget,
  NutritionCoachDay,
  NutritionDailyComparison,
  NutritionDailyTarget,
  NutritionDailyTargetProjection,
  NutritionDailyTargetVersion,
  NutritionDay,
  NutritionOrder,
} from '../../types/nutrition'
import { hasFields, isListOf, isMissingOr, isText, keepSound } from '../sound-fields'

/**
 * Entries must hold an order with a list of versions. One that fails costs the whole day, since
 * dropping it would hide an order.
 */
const hasDocuments = hasFields<NutritionCoachDay>({
  orders: isListOf(
    hasFields<{ order: unknown }>({ order: hasFields<NutritionOrder>({ versions: isListOf(isRecord) }) }),
  ),
})
const isPlainDay = hasFields<NutritionDay>({
  role: isText,
  facilities: isListOf(isRecord),
  orders: isListOf(isRecord),
})

const hasNutrients = hasFields<NutritionAggregate>({ nutrients: isRecord })
const isComparison = hasFields<NutritionDailyComparison>({
  target: isRecord,
  planned: hasNutrients,
  actual: hasNutrients,
})
const hasValues = hasFields<NutritionDailyTargetVersion>({ values: isRecord })
/**
 * A comparison may be missing, but a damaged one makes the whole target invalid.
 */
const isAthleteTarget = hasFields<NutritionAthleteDailyTarget>({
  values: isRecord,
  comparison: isMissingOr(isComparison),
})
const isTargetProjection = hasFields<NutritionDailyTargetProjection>({
  target: isMissingOr(hasFields<NutritionDailyTarget>({ versions: isListOf(hasValues) })),
  publishedVersion: isMissingOr(hasValues),
  capabilities: isRecord,
  comparison: isMissingOr(isComparison),
})

/**
 * A day without what its screen takes for granted is no day. A damaged target is left out alone, and no order ever is:
 * somebody waits for that meal.
 */
export function keepSoundNutritionDay(day: NutritionDay | null): NutritionDay | null {
  // Must come first, because the branches below call `map` on `orders`.
  if (!day || !isPlainDay(day)) return null
  if (day.role === 'canteen') return { ...day, orders: day.orders.map(readNutritionCanteenOrder) }
  if (day.role === 'athlete') {
    const dailyTarget = isAthleteTarget(day.dailyTarget) ? day.dailyTarget : null
    return { ...day, dailyTarget, orders: day.orders.map(readNutritionAthleteOrder) }
  }
  // Every role other than canteen and athlete ends up here and needs the coach's order documents.
  if (!hasDocuments(day)) return null
  const orders = day.orders.map(entry => ({
    ...entry,
    progress: readNutritionMealProgress(entry.progress),
    publishedProgress: readNutritionMealProgress(entry.publishedProgress),
  }))
  return { ...day, dailyTargets: keepSound(day.dailyTargets, isTargetProjection), orders }
}
