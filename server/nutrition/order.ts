import { createId } from '../../src/lib/ids'
import { validateNutritionCoachDraftForSave } from '../../src/lib/nutrition/order/draft-validation'
import { createNutritionCoachDraftFromOrder } from '../../src/lib/nutrition/order/order-draft'
import type { NutritionOrder } from '../../src/types/nutrition'
import type { MobileUser } from '../../src/types/session'
import { Refusal } from '../http-error'
import type { Input } from '../input'
import type { MealProgress, Records, ServerOrder, ServerOrderVersion } from '../records'
import type { Server } from '../server'
import { readMenu } from './menu'
import { withCatalogRecipes } from './recipe'

/** Identifies an order: an athlete has at most one for each canteen and day. */
type OrderKey = Pick<ServerOrder, 'athleteId' | 'canteenId' | 'serviceDate'>

export function findOrderByKey(
  records: Records,
  { athleteId, canteenId, serviceDate }: OrderKey,
): ServerOrder | null {
  const orders = records.list('nutrition-order', { athleteId, day: serviceDate })
  return orders.find(order => order.canteenId === canteenId) ?? null
}

/** Returns an order without versions. Doesn't store it. */
export function createEmptyOrder(key: OrderKey): ServerOrder {
  return { id: createId('order'), ...key, currentVersion: 0, publishedVersion: null, versions: [] }
}

/**
 * Adds the menu from the request as the next draft and saves the order. Earlier drafts and sent versions are
 * superseded, so that the canteen can't accept them any more. The active version stays active until the
 * canteen accepts a newer one.
 */
export function saveNextOrderVersion(
  server: Server,
  coach: MobileUser,
  order: ServerOrder,
  input: Input,
): ServerOrder {
  const { records } = server
  const draft = createVersion(server, coach, order, input)
  const earlierVersions = order.versions.map(version =>
    version.status === 'draft' || version.status === 'sent' ? { ...version, status: 'superseded' } : version,
  )
  const changed = { ...order, currentVersion: draft.version, versions: [draft, ...earlierVersions] }
  const errorMessage = validateNutritionCoachDraftForSave(createNutritionCoachDraftFromOrder(changed))
  if (errorMessage) throw new Refusal(400, errorMessage)
  return records.save('nutrition-order', changed)
}

/** Finds a version of an order or of a daily target by its number. */
export function findVersion<Version extends { version: number }>(
  { versions }: { versions: Version[] },
  number: number | null,
): Version | undefined {
  return versions.find(({ version }) => version === number)
}

export function findMealProgress(
  records: Records,
  order: Pick<NutritionOrder, 'id'>,
  mealId: string,
): MealProgress | null {
  return records.find('meal-progress', `${order.id}:${mealId}`)
}

export function withVersionStatus(order: ServerOrder, version: number, status: string): ServerOrder {
  const versions = order.versions.map(old => (old.version === version ? { ...old, status } : old))
  return { ...order, versions }
}

function createVersion(
  { records, timestamp }: Server,
  coach: MobileUser,
  order: ServerOrder,
  input: Input,
): ServerOrderVersion {
  const confirmations = input.inputOrNull('confirmations')
  if (!confirmations) throw new Refusal(400, 'confirmations is required')
  const flags = {
    restrictionsConfirmed: confirmations.boolean('restrictionsConfirmed'),
    recipesConfirmed: confirmations.boolean('recipesConfirmed'),
    allergensConfirmed: confirmations.boolean('allergensConfirmed'),
  }
  const isConfirmed = Object.values(flags).every(Boolean)
  const version = order.currentVersion + 1
  return {
    id: `${order.id}-v${version}`,
    version,
    status: 'draft',
    confirmations: {
      ...flags,
      confirmedByCoachUserId: isConfirmed ? coach.id : null,
      confirmedAt: isConfirmed ? timestamp() : null,
    },
    menu: withCatalogRecipes(records, order.canteenId, readMenu(input)),
    kitchenRestrictionCodes: input.textList('kitchenRestrictionCodes'),
    restrictionNotes: input.textList('restrictionNotes'),
    dailyTargetVersionId: readDailyTargetVersionId(records, order, input),
  }
}

/**
 * Returns the version of the daily target for which the coach has written the menu. The app omits this field
 * if it doesn't know the target. In this case the new version keeps the target of the previous one.
 */
function readDailyTargetVersionId(records: Records, order: ServerOrder, input: Input): string | null {
  if (!input.has('dailyTargetVersionId')) {
    return findVersion(order, order.currentVersion)?.dailyTargetVersionId ?? null
  }
  const id = input.optionalText('dailyTargetVersionId') || null
  const targets = records.list('nutrition-target', { athleteId: order.athleteId, day: order.serviceDate })
  if (id && !targets.some(({ versions }) => versions.some(version => version.id === id))) {
    throw new Refusal(400, 'dailyTargetVersionId must name a target of this athlete and day')
  }
  return id
}
