import type {
  NutritionAthleteDay,
  NutritionCanteenDay,
  NutritionCoachDay,
  NutritionCoachOrderProjection,
  NutritionDay,
  NutritionOrder,
  NutritionOrderVersion,
} from '../../../types/nutrition'
import type { UserRole } from '../../../types/session'
import type { MobileDataSnapshot } from '../../../types/snapshot'
import { createId } from '../../ids'
import { isCoachRole } from '../../selection'

interface DayOfRole {
  coach: NutritionCoachDay
  admin: NutritionCoachDay
  canteen: NutritionCanteenDay
  athlete: NutritionAthleteDay
}

/** Since when the day's meals are known: the rest of the copy may be newer. */
export function getNutritionSavedAt({
  nutrition,
  savedAt,
}: Pick<MobileDataSnapshot, 'nutrition' | 'savedAt'>): string | null {
  return nutrition?.savedAt ?? savedAt
}

/** The stored day when it is the one asked for and was made for this role; coaches and administrators share theirs. */
export function getMatchingNutritionDay<Role extends UserRole>(
  nutrition: NutritionDay | null,
  role: Role,
  date: string,
): DayOfRole[Role] | null {
  return isDayOf(nutrition, role) && nutrition.date === date ? nutrition : null
}

/** The newest version stands in when the order names one that it does not hold. */
export function getCurrentNutritionOrderVersion({
  currentVersion,
  versions,
}: Pick<NutritionOrder, 'currentVersion' | 'versions'>): NutritionOrderVersion | null {
  const current = versions.find(({ version }) => version === currentVersion)
  return current ?? [...versions].sort((left, right) => right.version - left.version)[0] ?? null
}

/** The kitchen cooks a version of it, whatever has been written since. */
export function isNutritionOrderInForce({
  publishedVersion,
  versions,
}: Pick<NutritionOrder, 'publishedVersion' | 'versions'>): boolean {
  return versions.some(({ version }) => version === publishedVersion)
}

export function getNutritionCoachOrderById(
  nutrition: NutritionDay | null,
  orderId: string | null | undefined,
): NutritionCoachOrderProjection | null {
  if (!orderId || !isDayOf(nutrition, 'coach')) return null
  return nutrition.orders.find(({ order }) => order.id === orderId) ?? null
}

/** Whose recipes an order is cooked from, as coaches and canteens see it. */
export function getNutritionOrderCanteenId(nutrition: NutritionDay | null, orderId: string): string | null {
  if (isDayOf(nutrition, 'canteen')) {
    return nutrition.orders.find(order => order.orderId === orderId)?.canteenId ?? null
  }
  return getNutritionCoachOrderById(nutrition, orderId)?.order.canteenId ?? null
}

/** Names the coach's draft of a menu for a day that has no order yet. */
export function getNewNutritionDraftKey(athleteId: string, serviceDate: string): string {
  return `new:${athleteId}:${serviceDate}`
}

/** For a row that the server has not seen yet. */
export function createNutritionDraftEntityId(prefix: 'item' | 'meal'): string {
  return createId(prefix)
}

function isDayOf<Role extends UserRole>(
  nutrition: NutritionDay | null,
  role: Role,
): nutrition is DayOfRole[Role] {
  if (!nutrition) return false
  return isCoachRole(role) ? isCoachRole(nutrition.role) : nutrition.role === role
}
