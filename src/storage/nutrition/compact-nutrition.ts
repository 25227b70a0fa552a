import type { NutritionDailyTarget, NutritionDay, NutritionOrder } from '../../types/nutrition'

const MOST_FACILITIES = 20
const MOST_ORDERS = 40
const MOST_VERSIONS = 3

export function compactNutritionSnapshotForStorage(nutrition: NutritionDay | null): NutritionDay | null {
  const day = nutrition && cutLists(nutrition)
  // Only a coach's day carries whole documents with their versions.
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

/** Whoever reads a copy that was cut has to know it: a kitchen would cook for fewer than come. */
function cutLists<Day extends NutritionDay>(day: Day): Day {
  const { facilities, orderCount = 0, orders } = day
  return {
    ...day,
    facilities: facilities.slice(0, MOST_FACILITIES),
    orders: orders.slice(0, MOST_ORDERS),
    ...(orders.length > MOST_ORDERS && { orderCount: Math.max(orderCount, orders.length) }),
  }
}

/** The current version, the published one and the newest of the others, newest first. */
function keepVersions<Version extends { version: number }>(document: {
  currentVersion: number
  publishedVersion: number | null
  versions: readonly Version[]
}): Version[] {
  const newestFirst = [...document.versions].sort((left, right) => right.version - left.version)
  const kept = new Set([document.currentVersion])
  if (document.publishedVersion !== null) kept.add(document.publishedVersion)
  for (const { version } of newestFirst) {
    if (kept.size >= MOST_VERSIONS) break
    kept.add(version)
  }
  return newestFirst.filter(({ version }) => kept.has(version))
}
