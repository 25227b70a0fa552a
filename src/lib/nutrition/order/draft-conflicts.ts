import type {
  NutritionDay,
  NutritionMenuItem,
  NutritionOrder,
  NutritionOrderVersion,
} from '../../../types/nutrition'
import type { NutritionCoachDraft, NutritionCoachDraftItem } from '../../../types/nutrition-draft'
import { isCoachRole } from '../../selection'
import { getCurrentNutritionOrderVersion } from '../day/day-rules'
import { splitNutritionDraftList } from '../draft-text'
import { addRestrictions } from '../safety/known-restrictions'
import { normalizeLocalComparableText } from '../type-guards'
import { isSameNutritionMenu } from '../week/week-days'
import { invalidateMenuConfirmations, mapItems } from './draft-confirmations'
import { createNutritionCoachDraftFromOrder } from './order-draft'
import { readNutritionOrderVersion } from './order-version'

/** A locked draft can't be saved until the coach has compared it with the newer version on the server. */

type Drafts = Readonly<Record<string, NutritionCoachDraft>>

interface NutritionDraftConflict {
  draft: NutritionCoachDraft
  /** All drafts, including the locked one. */
  drafts: Record<string, NutritionCoachDraft>
  /** True if the server has no newer version than the draft. False if this is unknown. */
  isUpToDate: boolean
}

/**
 * Locks a draft after the server has refused its save because of a newer version, or if the outcome of the
 * save is unknown. The draft keeps what the coach has typed since `submitted` was sent. If `freshDay`
 * contains the newer version, links the draft to this order, unless another draft belongs to it.
 */
export function lockNutritionDraft(
  drafts: Drafts,
  submitted: NutritionCoachDraft,
  freshDay: NutritionDay | null,
): NutritionDraftConflict {
  const currentDraft = findNutritionDraft(drafts, submitted.key) ?? submitted
  const orders = freshDay ? findOrders(freshDay, currentDraft) : null
  const order = orders?.length === 1 ? orders[0] : undefined
  const isOutdated = order !== undefined && order.currentVersion > currentDraft.baseVersion
  const canUseOrderKey = order && (order.id === currentDraft.key || !Object.hasOwn(drafts, order.id))
  const lockedDraft = { ...currentDraft, conflictServerVersion: null, hasVersionConflict: true }
  const draft =
    isOutdated && canUseOrderKey
      ? {
          ...lockedDraft,
          conflictServerVersion: order.currentVersion,
          key: order.id,
          sourceOrderId: order.id,
        }
      : lockedDraft
  return {
    draft,
    drafts: replaceNutritionDraft(drafts, submitted.key, draft),
    isUpToDate: order ? !isOutdated : orders?.length === 0 && currentDraft.sourceOrderId === null,
  }
}

/**
 * Removes locked drafts that equal a newer version of their order on the server. The coach's save has
 * succeeded in this case, although its result could not be loaded.
 */
export function removeSavedNutritionDrafts(drafts: Drafts, day: NutritionDay | null): Drafts {
  const isSavedOnServer = (draft: NutritionCoachDraft): boolean => {
    const orders = draft.hasVersionConflict && draft.pendingMutationId && day ? findOrders(day, draft) : null
    return Boolean(
      orders?.some(
        order =>
          order.currentVersion > draft.baseVersion &&
          isSameNutritionMenu(draft, createNutritionCoachDraftFromOrder(order)),
      ),
    )
  }
  const remaining = Object.entries(drafts).filter(([, draft]) => !isSavedOnServer(draft))
  return remaining.length < Object.keys(drafts).length ? Object.fromEntries(remaining) : drafts
}

/**
 * Makes the draft the next version of an order that another coach has changed in the meantime. Adds the
 * restrictions and allergens of the other coach, and invalidates the confirmations of the menu. The dishes
 * stay confirmed, unless a restriction was added or a dish got a new allergen.
 */
export function rebaseNutritionDraft(draft: NutritionCoachDraft, order: NutritionOrder): NutritionCoachDraft {
  const current = getCurrentNutritionOrderVersion(order)
  const version = current && readNutritionOrderVersion(current)
  const dishes = version ? listDishes(version) : []
  const base = order.versions.find(candidate => candidate.version === draft.baseVersion)
  const baseDishes = base ? listDishes(readNutritionOrderVersion(base)) : []
  const menu = mapItems(draft, item => {
    const merged = mergeAllergens(item, dishes)
    // Compares the rows only for drafts of an existing order. Two new menus for the same date have the same
    // row IDs, although their dishes have nothing in common.
    const needsNewCheck = draft.baseVersion > 0 && hasNewAllergens(item, dishes, baseDishes)
    return needsNewCheck ? { ...merged, allergensConfirmed: false } : merged
  })
  return {
    ...addRestrictions(
      invalidateMenuConfirmations(menu, ['allergens', 'recipes', 'restrictions']),
      version?.kitchenRestrictionCodes ?? [],
    ),
    baseVersion: order.currentVersion,
    conflictServerVersion: null,
    hasVersionConflict: false,
    pendingMutationFingerprint: null,
    pendingMutationId: null,
    sourceOrderId: order.id,
  }
}

/**
 * Adds the allergens that the other coach has declared for the same dish. Compares the names, because a coach
 * may write another dish into the same row. Uses the row ID only if several dishes have this name.
 */
function mergeAllergens(
  item: NutritionCoachDraftItem,
  dishes: readonly NutritionMenuItem[],
): NutritionCoachDraftItem {
  // A dish from the catalog has exactly the allergens of its recipe.
  if (item.catalogRecipeVersionId) return item
  const name = normalizeLocalComparableText(item.name)
  const namesakes = dishes.filter(dish => normalizeLocalComparableText(dish.name) === name)
  const inSameRow = namesakes.filter(({ id }) => id === item.id)
  const declared = splitNutritionDraftList(item.allergens, ',')
  const added = listMissingAllergens(declared, inSameRow.length > 0 ? inSameRow : namesakes)
  if (added.length === 0) return item
  return { ...item, allergens: [...declared, ...new Set(added)].join(', '), allergensConfirmed: false }
}

/**
 * True if the other coach has added an allergen to the dish in the same row, and this dish doesn't declare
 * it. Also checks a dish from the catalog or with another name, to which `mergeAllergens` adds nothing.
 */
function hasNewAllergens(
  { allergens, id }: NutritionCoachDraftItem,
  dishes: readonly NutritionMenuItem[],
  baseDishes: readonly NutritionMenuItem[],
): boolean {
  const isOfRow = (dish: NutritionMenuItem): boolean => dish.id === id
  const known = [allergens, ...baseDishes.filter(isOfRow).flatMap(dish => dish.allergens)]
  return listMissingAllergens(splitNutritionDraftList(known.join(), ','), dishes.filter(isOfRow)).length > 0
}

/** Returns the allergens of the dishes that are not among the known ones. */
function listMissingAllergens(known: readonly string[], dishes: readonly NutritionMenuItem[]): string[] {
  const names = new Set(known.map(normalizeLocalComparableText))
  return dishes
    .flatMap(({ allergens }) => splitNutritionDraftList(allergens.join(), ','))
    .filter(allergen => !names.has(normalizeLocalComparableText(allergen)))
}

function listDishes({ menu }: NutritionOrderVersion): NutritionMenuItem[] {
  return menu.meals.flatMap(({ items }) => items)
}

/**
 * Removes the draft with this key and adds `draft`, which may have another key. If `draft` is null, only
 * removes the old one.
 */
export function replaceNutritionDraft(
  drafts: Drafts,
  key: string,
  draft: NutritionCoachDraft | null,
): Record<string, NutritionCoachDraft> {
  const { [key]: _replaced, ...others } = drafts
  return draft ? { ...others, [draft.key]: draft } : others
}

/**
 * Returns the draft with this key, or null. Checks own properties only, because the key comes from the page
 * or the server and could be "constructor".
 */
export function findNutritionDraft(drafts: Drafts, key: string): NutritionCoachDraft | null {
  return Object.hasOwn(drafts, key) ? (drafts[key] ?? null) : null
}

/**
 * Returns the orders of the day to which the draft can belong. Returns null if this is unknown, because the
 * day has another date or was not loaded by a coach.
 */
function findOrders(day: NutritionDay, draft: NutritionCoachDraft) {
  if (day.role === 'athlete' || day.role === 'canteen' || !isCoachRole(day.role)) return null
  if (day.date !== draft.serviceDate) return null
  const orders = day.orders.map(({ order }) => order)
  return draft.sourceOrderId === null
    ? orders.filter(
        ({ athleteId, canteenId, serviceDate }) =>
          athleteId === draft.athleteId && canteenId === draft.canteenId && serviceDate === draft.serviceDate,
      )
    : orders.filter(({ id }) => id === draft.sourceOrderId)
}
