import { withoutNutritionNotes } from '../../src/lib/nutrition/day/order-views'
import { isPersonalNutritionId } from '../../src/lib/nutrition/day/personal-plan'
import type {
  NutritionAthleteDay,
  NutritionAthleteOrderView,
  NutritionCanteen,
  NutritionCanteenDay,
  NutritionCanteenOrderView,
  NutritionCoachDay,
  NutritionMeal,
  NutritionMealProgress,
  NutritionOrder,
  NutritionOrderVersion,
} from '../../src/types/nutrition'
import type { MealProgress, Records, ServerOrder } from '../records'
import { compareWithTarget } from './comparison'
import { findMealProgress, findVersion } from './order'

/** Each role sees its own side of the same orders. */
export function createCoachDay(
  records: Records,
  date: string,
  role: 'coach' | 'admin',
  athleteId: string | null,
): NutritionCoachDay {
  const stored = listOrders(records, date, athleteId)
  const orders = stored.map(order => ({
    order,
    progress: readProgress(records, order, order.currentVersion),
    publishedProgress: readProgress(records, order, order.publishedVersion),
  }))
  const targets = records.list('nutrition-target', { athleteId, day: date })
  const athletes = records.list('athlete').filter(({ id }) => !athleteId || id === athleteId)
  const dailyTargets = athletes.map(({ id }) => {
    const target = targets.find(candidate => candidate.athleteId === id) ?? null
    const current = target && findVersion(target, target.currentVersion)
    const published = target && findVersion(target, target.publishedVersion)
    const own = stored.filter(order => order.athleteId === id)
    return {
      athleteId: id,
      target,
      publishedVersion: published ?? null,
      capabilities: {
        canCreate: !target,
        canRevise: target !== null,
        canPublish: current?.status === 'draft',
        canCancel: current?.status === 'draft' || target?.publishedVersion != null,
      },
      comparison: published ? compareWithTarget(records, own, published) : null,
    }
  })
  return { role, date, facilities: listFacilities(records, stored), orders, dailyTargets }
}

/** A kitchen knows its own orders and nobody's name. */
export function createCanteenDay(records: Records, date: string, accountId: string): NutritionCanteenDay {
  const canteenId = records.find('canteen-staff', accountId)?.canteenId
  const orders = records
    .list('nutrition-order', { day: date })
    .filter(order => order.canteenId === canteenId)
    .flatMap(order => createKitchenViews(records, order))
  const facilities = records.list('canteen').filter(({ id }) => id === canteenId)
  return { role: 'canteen', date, facilities, orders }
}

export function createAthleteDay(records: Records, date: string, athleteId: string): NutritionAthleteDay {
  const stored = listOrders(records, date, athleteId)
  const orders = stored.flatMap(order => {
    const version = findVersion(order, order.publishedVersion) ?? findSentVersion(order)
    return version ? [createAthleteView(records, order, version)] : []
  })
  const [target] = records.list('nutrition-target', { athleteId, day: date })
  const published = target && findVersion(target, target.publishedVersion)
  const dailyTarget =
    target && published
      ? {
          versionId: published.id,
          targetDate: target.targetDate,
          dayContext: published.dayContext,
          version: published.version,
          values: published.values,
          comparison: compareWithTarget(records, stored, published),
        }
      : null
  return { role: 'athlete', date, facilities: listFacilities(records, stored), orders, dailyTarget }
}

/** Orders of the canteens, then personal plans, which stand among them as if they were orders. */
function listOrders(records: Records, day: string, athleteId: string | null): ServerOrder[] {
  const plans = records.list('athlete-plan', { athleteId, day }).filter(({ archivedAt }) => !archivedAt)
  return [...records.list('nutrition-order', { athleteId, day }), ...plans]
}

function listFacilities(records: Records, orders: readonly ServerOrder[]): NutritionCanteen[] {
  const plan = orders.find(({ canteenId }) => isPersonalNutritionId(canteenId))
  return [...records.list('canteen'), ...(plan ? [{ id: plan.canteenId, name: 'Личный план' }] : [])]
}

/** The version in force and, beside it, a newer one that waits to be accepted. Drafts stay with the coach. */
function createKitchenViews(records: Records, order: NutritionOrder): NutritionCanteenOrderView[] {
  const published = findVersion(order, order.publishedVersion)
  const waiting = findSentVersion(order)
  const { serviceCode = '—' } = records.find('athlete', order.athleteId) ?? {}
  return [published, waiting]
    .filter(version => version !== undefined)
    .map(version => ({
      orderId: order.id,
      versionId: version.id,
      version: version.version,
      status: version.status,
      canteenId: order.canteenId,
      serviceDate: order.serviceDate,
      isPublished: version === published,
      pendingUpdateVersion: version === published ? (waiting?.version ?? null) : null,
      athleteServiceCode: serviceCode,
      kitchenRestrictionCodes: version.kitchenRestrictionCodes,
      meals: version.menu.meals.map(meal => {
        const { issueStatus = 'pending' } = findProgress(records, order, version, meal) ?? {}
        return { ...withoutNutritionNotes(meal), progress: { issueStatus } }
      }),
    }))
}

function createAthleteView(
  records: Records,
  order: NutritionOrder,
  version: NutritionOrderVersion,
): NutritionAthleteOrderView {
  return {
    orderId: order.id,
    versionId: version.id,
    version: version.version,
    serviceDate: order.serviceDate,
    status: version.status,
    meals: version.menu.meals.map(meal => {
      const { issueStatus = 'pending', intakeStatus = null } =
        findProgress(records, order, version, meal) ?? {}
      return { ...meal, progress: { issueStatus, intakeStatus } }
    }),
  }
}

function findSentVersion({ versions }: NutritionOrder): NutritionOrderVersion | undefined {
  return versions.find(({ status }) => status === 'sent')
}

function readProgress(
  records: Records,
  order: NutritionOrder,
  number: number | null,
): NutritionMealProgress[] {
  const version = findVersion(order, number)
  if (!version) return []
  return version.menu.meals.flatMap(meal => {
    const progress = findProgress(records, order, version, meal)
    if (!progress) return []
    const { mealId, issueStatus, intakeStatus } = progress
    return [{ mealId, issueStatus, intakeStatus }]
  })
}

/** Only the menu in force is served; a newer version has the same meals, and nothing of it has been issued. */
function findProgress(
  records: Records,
  order: NutritionOrder,
  { version }: NutritionOrderVersion,
  meal: NutritionMeal,
): MealProgress | null {
  return version === order.publishedVersion ? findMealProgress(records, order, meal.id) : null
}
