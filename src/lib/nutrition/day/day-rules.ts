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

interface DayByRole {
  coach: NutritionCoachDay
  admin: NutritionCoachDay
  canteen: NutritionCanteenDay
  athlete: NutritionAthleteDay
}

/** Returns when the nutrition day was stored. The other data in the snapshot may be newer. */
export function getNutritionSavedAt({
  nutrition,
  savedAt,
}: Pick<MobileDataSnapshot, 'nutrition' | 'savedAt'>): string | null {
  return nutrition?.savedAt ?? savedAt
}

/**
 * Returns the stored day if it has this date and was loaded for this role, otherwise null. Coaches and
 * administrators can use each other's days.
 */
export function getMatchingNutritionDay<Role extends UserRole>(
  nutrition: NutritionDay | null,
  role: Role,
  date: string,
): DayByRole[Role] | null {
  return isDayForRole(nutrition, role) && nutrition.date === date ? nutrition : null
}

/**
 * Returns the current version of an order. If the order doesn't contain this version, returns the newest one.
 */
export function getCurrentNutritionOrderVersion({
  currentVersion,
  versions,
}: Pick<NutritionOrder, 'currentVersion' | 'versions'>): NutritionOrderVersion | null {
  const current = versions.find(({ version }) => version === currentVersion)
  return current ?? [...versions].sort((left, right) => right.version - left.version)[0] ?? null
}

/**
 * True if the canteen has accepted a version of the order. This version stays active until the canteen
 * accepts a newer one.
 */
export function hasActiveNutritionVersion({
  publishedVersion,
  versions,
}: Pick<NutritionOrder, 'publishedVersion' | 'versions'>): boolean {
  return versions.some(({ version }) => version === publishedVersion)
}

export function getNutritionCoachOrderById(
  nutrition: NutritionDay | null,
  orderId: string | null | undefined,
): NutritionCoachOrderProjection | null {
  if (!orderId || !isDayForRole(nutrition, 'coach')) return null
  return nutrition.orders.find(({ order }) => order.id === orderId) ?? null
}

/**
 * Returns the canteen that cooks the order. Returns null for an athlete's day, which doesn't contain the
 * canteens.
 */
export function getNutritionOrderCanteenId(nutrition: NutritionDay | null, orderId: string): string | null {
  if (isDayForRole(nutrition, 'canteen')) {
    return nutrition.orders.find(order => order.orderId === orderId)?.canteenId ?? null
  }
  return getNutritionCoachOrderById(nutrition, orderId)?.order.canteenId ?? null
}

/**
 * Returns the key of the draft for a day that has no order yet. Drafts of an existing order have the ID of
 * the order as their key.
 */
export function getNewNutritionDraftKey(athleteId: string, serviceDate: string): string {
  return `new:${athleteId}:${serviceDate}`
}

/** Creates the ID of a new dish or meal. */
export function createNutritionDraftEntityId(prefix: 'item' | 'meal'): string {
  return createId(prefix)
}

function isDayForRole<Role extends UserRole>(
  nutrition: NutritionDay | null,
  role: Role,
): nutrition is DayByRole[Role] {
  if (!nutrition) return false
  return isCoachRole(role) ? isCoachRole(nutrition.role) : nutrition.role === role
}
