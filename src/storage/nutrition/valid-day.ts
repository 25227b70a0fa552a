/*
 * Repairs a nutrition day whose parts may have the wrong shape. After a check of the day itself,
 * the role selects one of three paths, and a role other than canteen or athlete takes the coach's
 * path. Damaged facilities and targets are dropped, while orders are mapped one to one, so their
 * number and sequence stay the same.
 */
import { isRecord } from '../../lib/guards'
import {
  readNutritionAthleteOrder,
  readNutritionCanteenOrder,
  readNutritionMealProgress,
} from '../../lib/nutrition/day/order-views'
import type {
  NutritionAggregate,
  NutritionAthleteDailyTarget,
  NutritionCoachOrderProjection,
  NutritionDailyComparison,
  NutritionDailyTarget,
  NutritionDailyTargetProjection,
  NutritionDailyTargetVersion,
  NutritionDay,
  NutritionOrder,
} from '../../types/nutrition'
import { filterValid, hasFields, isListOf, isMissingOr, isText } from '../valid-fields'

/**
 * Looks only at the versions of the order. Damaged progress does not make a document unreadable,
 * because readProjection handles it separately.
 */
const isDocument = hasFields<NutritionCoachOrderProjection>({
  order: hasFields<NutritionOrder>({ versions: isListOf(isRecord) }),
})
/**
 * The orders must be an array because each path calls map on it. Its entries are not checked here,
 * so one bad order does not cost the whole day.
 */
const isPlainDay = hasFields<NutritionDay>({ role: isText, orders: Array.isArray })

const hasNutrients = hasFields<NutritionAggregate>({ nutrients: isRecord })
const isComparison = hasFields<NutritionDailyComparison>({
  target: isRecord,
  planned: hasNutrients,
  actual: hasNutrients,
})
const hasValues = hasFields<NutritionDailyTargetVersion>({ values: isRecord })
/**
 * A comparison may be missing, but a malformed one makes the whole target invalid, not just the
 * comparison.
 */
const isAthleteTarget = hasFields<NutritionAthleteDailyTarget>({
  values: isRecord,
  comparison: isMissingOr(isComparison),
})
/**
 * One version without values is enough to fail the target, and with it the projection, which then
 * disappears from dailyTargets.
 */
const isTargetProjection = hasFields<NutritionDailyTargetProjection>({
  target: isMissingOr(hasFields<NutritionDailyTarget>({ versions: isListOf(hasValues) })),
  publishedVersion: isMissingOr(hasValues),
  capabilities: isRecord,
  comparison: isMissingOr(isComparison),
})

/**
 * Removes invalid targets and canteens, but never an order, because somebody is waiting for the meal. Returns
 * null if the day has no list of orders.
 */
export function removeInvalidNutrition(day: NutritionDay | null): NutritionDay | null {
  if (!day || !isPlainDay(day)) return null
  const facilities = filterValid(day.facilities, isRecord)
  if (day.role === 'canteen') {
    return { ...day, facilities, orders: day.orders.map(readNutritionCanteenOrder) }
  }
  if (day.role === 'athlete') {
    // An athlete has a single target instead of a list, so an invalid one becomes null.
    const dailyTarget = isAthleteTarget(day.dailyTarget) ? day.dailyTarget : null
    return { ...day, dailyTarget, facilities, orders: day.orders.map(readNutritionAthleteOrder) }
  }
  // With three entries of which the second has no versions, the result still has three, with the
  // placeholder in the middle. Damaged orders share that one object, so it must not be changed in
  // place.
  const orders = day.orders.map(entry => (isDocument(entry) ? readProjection(entry) : UNREADABLE_PROJECTION))
  return { ...day, dailyTargets: filterValid(day.dailyTargets, isTargetProjection), facilities, orders }
}

function readProjection(projection: NutritionCoachOrderProjection): NutritionCoachOrderProjection {
  return {
    ...projection,
    progress: readNutritionMealProgress(projection.progress),
    publishedProgress: readNutritionMealProgress(projection.publishedProgress),
  }
}

/**
 * The placeholder for a damaged order, whose athlete is not known. Without a placeholder, nobody would notice
 * the order.
 */
const UNREADABLE_PROJECTION: NutritionCoachOrderProjection = {
  order: {
    id: '',
    athleteId: '',
    canteenId: '',
    serviceDate: '',
    currentVersion: 0,
    publishedVersion: null,
    versions: [],
  },
  progress: [],
  publishedProgress: [],
}
