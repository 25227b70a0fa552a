import type { NutritionDailyTarget, NutritionDay, NutritionOrder } from '../../types/nutrition'

const MAX_FACILITIES = 20
const MAX_ORDERS = 40
const MAX_VERSIONS = 3

export function compactNutritionSnapshotForStorage(nutrition: NutritionDay | null): NutritionDay | null {
  const day = nutrition && truncateLists(nutrition)
  // Keeps all versions in the day of an athlete or a canteen, because only a coach's orders and targets have
  // several.
  if (!day || day.role === 'athlete' || day.role === 'canteen') return day
  return {
    ...day,
    orders: day.orders.map(entry => ({ ...entry, order: compactNutritionOrderVersions(entry.order) })),
    dailyTargets: (day.dailyTargets ?? []).map(entry => ({
      ...entry,
      target: entry.target && compactNutritionDailyTargetVersions(entry.target),
    })),
  }
}

export function compactNutritionDailyTargetVersions(target: NutritionDailyTarget): NutritionDailyTarget {
  return { ...target, versions: keepVersions(target) }
}

export function compactNutritionOrderVersions(order: NutritionOrder): NutritionOrder {
  return { ...order, versions: keepVersions(order) }
}

/**
 * Shortens the lists. Adds the complete number of orders, because the canteen must see that some are missing.
 */
function truncateLists<Day extends NutritionDay>(day: Day): Day {
  const { facilities, orderCount = 0, orders } = day
  return {
    ...day,
    facilities: facilities.slice(0, MAX_FACILITIES),
    orders: orders.slice(0, MAX_ORDERS),
    ...(orders.length > MAX_ORDERS && { orderCount: Math.max(orderCount, orders.length) }),
  }
}

/**
 * Returns up to three versions, newest first: the current one, the published one and the newest of the
 * others.
 */
function keepVersions<Version extends { version: number }>(document: {
  currentVersion: number
  publishedVersion: number | null
  versions: readonly Version[]
}): Version[] {
  const newestFirst = [...document.versions].sort((left, right) => right.version - left.version)
  const kept = new Set([document.currentVersion])
  if (document.publishedVersion !== null) kept.add(document.publishedVersion)
  for (const { version } of newestFirst) {
    if (kept.size >= MAX_VERSIONS) break
    kept.add(version)
  }
  return newestFirst.filter(({ version }) => kept.has(version))
}
