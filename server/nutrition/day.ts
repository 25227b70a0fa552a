/*
 * Builds the view of one nutrition day for each kind of user from the same stored orders, targets
 * and meal progress. Coaches get whole orders, while canteens and athletes get reduced views of
 * single versions. An order has up to two versions that matter outside the coach's view: the
 * published one, which is active, and a sent one, which waits for the canteen. Progress belongs to
 * the published version alone, so every view obtains it through `findVersionProgress`. Nothing is
 * written here.
 */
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

/**
 * Returns what a coach sees of a day: menus and daily targets, including drafts. Without `athleteId`, returns
 * those of the whole team.
 */
export function createCoachDay(
  records: Records,
  date: string,
  role: 'coach' | 'admin',
  athleteId: string | null,
): NutritionCoachDay {
  const stored = listOrders(records, date, athleteId)
  // The two lists differ while a newer version is in preparation. With current version 3 and
  // published version 2, `progress` is empty and `publishedProgress` holds what was recorded for
  // version 2.
  const orders = stored.map(order => ({
    order,
    progress: listMealProgress(records, order, order.currentVersion),
    publishedProgress: listMealProgress(records, order, order.publishedVersion),
  }))
  const targets = records.list('nutrition-target', { athleteId, day: date })
  const athletes = records.list('athlete').filter(({ id }) => !athleteId || id === athleteId)
  // Goes through the athletes, not the targets, so that an athlete without a target also gets an
  // entry, in which only `canCreate` is true.
  const dailyTargets = athletes.map(({ id }) => {
    const target = targets.find(candidate => candidate.athleteId === id) ?? null
    // The current version may be a draft while an older one is still published. With draft 3 over
    // published 2, the coach can publish and cancel. Once 3 is published, `canPublish` is false,
    // but `canCancel` stays true.
    const currentVersion = target && findVersion(target, target.currentVersion)
    const publishedVersion = target && findVersion(target, target.publishedVersion)
    const athleteOrders = stored.filter(order => order.athleteId === id)
    return {
      athleteId: id,
      target,
      publishedVersion: publishedVersion ?? null,
      capabilities: {
        canCreate: !target,
        canRevise: target !== null,
        canPublish: currentVersion?.status === 'draft',
        canCancel: currentVersion?.status === 'draft' || target?.publishedVersion != null,
      },
      comparison: publishedVersion ? compareWithTarget(records, athleteOrders, publishedVersion) : null,
    }
  })
  return { role, date, facilities: listCanteens(records, stored), orders, dailyTargets }
}

/** Returns the orders for the canteen of the account, without the names of the athletes. */
export function createCanteenDay(records: Records, date: string, accountId: string): NutritionCanteenDay {
  // For an account without a staff record this is undefined, which matches no canteen, so both
  // lists below are empty.
  const canteenId = records.find('canteen-staff', accountId)?.canteenId
  // Reads canteen orders only and not through `listOrders`, because personal plans are no work for
  // a canteen.
  const orders = records
    .list('nutrition-order', { day: date })
    .filter(order => order.canteenId === canteenId)
    .flatMap(order => createCanteenViews(records, order))
  const facilities = records.list('canteen').filter(({ id }) => id === canteenId)
  return { role: 'canteen', date, facilities, orders }
}

/** Returns the athlete's own menus and daily target, without drafts. */
export function createAthleteDay(records: Records, date: string, athleteId: string): NutritionAthleteDay {
  const stored = listOrders(records, date, athleteId)
  const orders = stored.flatMap(order => {
    // The published version wins even if a newer one has been sent. A sent version is shown only
    // as long as nothing is published; an order with neither is left out.
    const version = findVersion(order, order.publishedVersion) ?? findSentVersion(order)
    return version ? [createAthleteView(records, order, version)] : []
  })
  // Takes the first target of the day. Without one, or if it has no published version,
  // `dailyTarget` is null.
  const [target] = records.list('nutrition-target', { athleteId, day: date })
  const publishedVersion = target && findVersion(target, target.publishedVersion)
  const dailyTarget =
    target && publishedVersion
      ? {
          versionId: publishedVersion.id,
          targetDate: target.targetDate,
          dayContext: publishedVersion.dayContext,
          version: publishedVersion.version,
          values: publishedVersion.values,
          comparison: compareWithTarget(records, stored, publishedVersion),
        }
      : null
  return { role: 'athlete', date, facilities: listCanteens(records, stored), orders, dailyTarget }
}

/** Returns the orders for canteens, followed by the personal plans of athletes who eat at home. */
function listOrders(records: Records, day: string, athleteId: string | null): ServerOrder[] {
  // Archived plans stay in the records but must not show up in a day or count in its comparison.
  const plans = records.list('athlete-plan', { athleteId, day }).filter(({ archivedAt }) => !archivedAt)
  return [...records.list('nutrition-order', { athleteId, day }), ...plans]
}

function listCanteens(records: Records, orders: readonly ServerOrder[]): NutritionCanteen[] {
  // A personal plan carries a canteen ID of its own kind. The extra entry gives that ID a name,
  // and is added only if the orders contain such a plan.
  const plan = orders.find(({ canteenId }) => isPersonalNutritionId(canteenId))
  return [...records.list('canteen'), ...(plan ? [{ id: plan.canteenId, name: 'Личный план' }] : [])]
}

/**
 * Returns the active version of the order and the newer version that the canteen has to accept, if there is
 * one. Drafts are visible to coaches only.
 */
function createCanteenViews(records: Records, order: NutritionOrder): NutritionCanteenOrderView[] {
  const publishedVersion = findVersion(order, order.publishedVersion)
  const sentVersion = findSentVersion(order)
  // The default also covers an athlete who is not in the records: the empty object has no
  // `serviceCode`, so the view shows a dash.
  const { serviceCode = '—' } = records.find('athlete', order.athleteId) ?? {}
  // With version 2 published and version 3 sent, this gives two views: 2 with
  // `pendingUpdateVersion` 3, and 3 with null. The comparisons by identity below work because both
  // versions come from the same `versions` array.
  return [publishedVersion, sentVersion]
    .filter(version => version !== undefined)
    .map(version => ({
      orderId: order.id,
      versionId: version.id,
      version: version.version,
      status: version.status,
      canteenId: order.canteenId,
      serviceDate: order.serviceDate,
      isPublished: version === publishedVersion,
      pendingUpdateVersion: version === publishedVersion ? (sentVersion?.version ?? null) : null,
      athleteServiceCode: serviceCode,
      kitchenRestrictionCodes: version.kitchenRestrictionCodes,
      meals: version.menu.meals.map(meal => {
        // A meal without progress counts as pending. The canteen gets neither the notes nor what
        // the athlete has eaten.
        const { issueStatus = 'pending' } = findVersionProgress(records, order, version, meal) ?? {}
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
      // Unlike the canteen, athletes also get the notes and their own intake, which is null until
      // it is recorded.
      const { issueStatus = 'pending', intakeStatus = null } =
        findVersionProgress(records, order, version, meal) ?? {}
      return { ...meal, progress: { issueStatus, intakeStatus } }
    }),
  }
}

function findSentVersion({ versions }: NutritionOrder): NutritionOrderVersion | undefined {
  // One result is enough: `saveNextOrderVersion` supersedes versions that were sent earlier.
  return versions.find(({ status }) => status === 'sent')
}

function listMealProgress(
  records: Records,
  order: NutritionOrder,
  number: number | null,
): NutritionMealProgress[] {
  const version = findVersion(order, number)
  if (!version) return []
  return version.menu.meals.flatMap(meal => {
    const progress = findVersionProgress(records, order, version, meal)
    // Meals without progress are left out here, whereas the views for canteens and athletes fill
    // in `pending`.
    if (!progress) return []
    const { mealId, issueStatus, intakeStatus } = progress
    return [{ mealId, issueStatus, intakeStatus }]
  })
}

/**
 * Returns the progress of a meal. Only meals of the active version can be issued. A newer version may contain
 * meals with the same IDs, so this returns null for it.
 */
function findVersionProgress(
  records: Records,
  order: NutritionOrder,
  { version }: NutritionOrderVersion,
  meal: NutritionMeal,
): MealProgress | null {
  // The key of a progress record consists of the order ID and the meal ID, without a version.
  // Without this check, a meal issued in version 2 would also appear as issued in version 3. If
  // nothing is published, the number is compared with null and the result is null.
  return version === order.publishedVersion ? findMealProgress(records, order, meal.id) : null
}
