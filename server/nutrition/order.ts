import { createId } from '../../src/lib/ids'
import { validateNutritionCoachDraftForSave } from '../../src/lib/nutrition/order/draft-faults'
import { createNutritionCoachDraftFromOrder } from '../../src/lib/nutrition/order/order-draft'
import type { NutritionOrder } from '../../src/types/nutrition'
import type { MobileUser } from '../../src/types/session'
import type { Input } from '../input'
import type { MealProgress, Records, ServerOrder, ServerOrderVersion } from '../records'
import { Refusal } from '../refusal'
import type { Server } from '../server'
import { readMenu } from './menu'
import { resolveCatalogDishes } from './recipe'

type OrderPlace = Pick<ServerOrder, 'athleteId' | 'canteenId' | 'serviceDate'>

/** An athlete has one order a day at a canteen. */
export function findOrderAt(
  records: Records,
  { athleteId, canteenId, serviceDate }: OrderPlace,
): ServerOrder | null {
  const orders = records.list('nutrition-order', { athleteId, day: serviceDate })
  return orders.find(order => order.canteenId === canteenId) ?? null
}

/** Not stored before it has a version. */
export function createEmptyOrder(place: OrderPlace): ServerOrder {
  return { id: createId('order'), ...place, currentVersion: 0, publishedVersion: null, versions: [] }
}

/**
 * Saves what the coach has written as the order's next draft. Only the menu in force outlives it: a version that
 * waits for the kitchen must not be cooked once the coach has thought again.
 */
export function addOrderVersion(
  server: Server,
  coach: MobileUser,
  order: ServerOrder,
  input: Input,
): ServerOrder {
  const { records } = server
  const draft = createVersion(server, coach, order, input)
  const earlier = order.versions.map(version =>
    version.status === 'draft' || version.status === 'sent' ? { ...version, status: 'superseded' } : version,
  )
  const changed = { ...order, currentVersion: draft.version, versions: [draft, ...earlier] }
  const fault = validateNutritionCoachDraftForSave(createNutritionCoachDraftFromOrder(changed))
  if (fault) throw new Refusal(400, fault)
  return records.save('nutrition-order', changed)
}

/** Orders and daily targets are versioned alike. */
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

export function setOrderVersionStatus(order: ServerOrder, version: number, status: string): ServerOrder {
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
  const given = {
    restrictionsConfirmed: confirmations.flag('restrictionsConfirmed'),
    recipesConfirmed: confirmations.flag('recipesConfirmed'),
    allergensConfirmed: confirmations.flag('allergensConfirmed'),
  }
  const isConfirmed = Object.values(given).every(Boolean)
  const version = order.currentVersion + 1
  return {
    id: `${order.id}-v${version}`,
    version,
    status: 'draft',
    confirmations: {
      ...given,
      confirmedByCoachUserId: isConfirmed ? coach.id : null,
      confirmedAt: isConfirmed ? timestamp() : null,
    },
    menu: resolveCatalogDishes(records, order.canteenId, readMenu(input)),
    kitchenRestrictionCodes: input.texts('kitchenRestrictionCodes'),
    restrictionNotes: input.texts('restrictionNotes'),
    dailyTargetVersionId: readTargetLink(records, order, input),
  }
}

/** The daily target that the menu is made for; a phone that does not know it says nothing, and the link stays. */
function readTargetLink(records: Records, order: ServerOrder, input: Input): string | null {
  if (!input.has('dailyTargetVersionId')) {
    return findVersion(order, order.currentVersion)?.dailyTargetVersionId ?? null
  }
  const id = input.note('dailyTargetVersionId') || null
  const targets = records.list('nutrition-target', { athleteId: order.athleteId, day: order.serviceDate })
  if (id && !targets.some(({ versions }) => versions.some(version => version.id === id))) {
    throw new Refusal(400, 'dailyTargetVersionId must name a target of this athlete and day')
  }
  return id
}
