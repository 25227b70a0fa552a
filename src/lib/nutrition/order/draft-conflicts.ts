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
import { normalizeLocalComparableText } from '../shapes'
import { isSameNutritionMenu } from '../week/week-days'
import { changeItems, withdrawOfMenu } from './draft-confirmations'
import { createNutritionCoachDraftFromOrder } from './order-draft'
import { readNutritionOrderVersion } from './order-version'

type Drafts = Readonly<Record<string, NutritionCoachDraft>>

/** A draft that may not be saved as it is, among the others. */
interface NutritionDraftConflict {
  draft: NutritionCoachDraft
  drafts: Record<string, NutritionCoachDraft>
  /** The day that was looked at holds nothing newer than the draft. */
  isUpToDate: boolean
}

/**
 * Locks a menu whose save has met a newer one, or whose outcome is unknown, with whatever was typed meanwhile. With
 * the fresh day in hand it moves to the order that stands against it, unless another draft of that order is there.
 */
export function attachNutritionConflict(
  drafts: Drafts,
  submitted: NutritionCoachDraft,
  freshDay: NutritionDay | null,
): NutritionDraftConflict {
  const held = readNutritionDraft(drafts, submitted.key) ?? submitted
  const orders = freshDay ? findOrders(freshDay, held) : null
  const order = orders?.length === 1 ? orders[0] : undefined
  const isOutdated = order !== undefined && order.currentVersion > held.baseVersion
  const hasPlace = order && (order.id === held.key || !Object.hasOwn(drafts, order.id))
  const marked = { ...held, conflictServerVersion: null, hasVersionConflict: true }
  const draft =
    isOutdated && hasPlace
      ? { ...marked, conflictServerVersion: order.currentVersion, key: order.id, sourceOrderId: order.id }
      : marked
  return {
    draft,
    drafts: replaceNutritionDraft(drafts, submitted.key, draft),
    isUpToDate: order ? !isOutdated : orders?.length === 0 && held.sourceOrderId === null,
  }
}

/**
 * For a fresh day of the server: a locked menu that stands there word for word is the coach's own save, whose outcome
 * nobody could look at then. It leaves, and the order is all there is to go on with.
 */
export function forgetArrivedNutritionDrafts(drafts: Drafts, day: NutritionDay | null): Drafts {
  const hasArrived = (draft: NutritionCoachDraft): boolean => {
    const orders = draft.hasVersionConflict && draft.pendingMutationId && day ? findOrders(day, draft) : null
    return Boolean(
      orders?.some(
        order =>
          order.currentVersion > draft.baseVersion &&
          isSameNutritionMenu(draft, createNutritionCoachDraftFromOrder(order)),
      ),
    )
  }
  const left = Object.entries(drafts).filter(([, draft]) => !hasArrived(draft))
  return left.length < Object.keys(drafts).length ? Object.fromEntries(left) : drafts
}

/**
 * The draft as the version after the order's present one, to be confirmed anew as a whole. No restriction and no
 * allergen goes that the other coach has written in meanwhile, and no dish stays ticked that was looked at without it.
 */
export function continueNutritionDraftOver(
  draft: NutritionCoachDraft,
  order: NutritionOrder,
): NutritionCoachDraft {
  const current = getCurrentNutritionOrderVersion(order)
  const version = current && readNutritionOrderVersion(current)
  const dishes = version ? listDishes(version) : []
  const base = order.versions.find(one => one.version === draft.baseVersion)
  const baseDishes = base ? listDishes(readNutritionOrderVersion(base)) : []
  const menu = changeItems(draft, item => {
    const merged = takeOverAllergens(item, dishes)
    // Two new menus of one day have the same row ids, although their dishes have nothing in common.
    const isWarned = draft.baseVersion > 0 && hasNewAllergens(item, dishes, baseDishes)
    return isWarned ? { ...merged, allergensConfirmed: false } : merged
  })
  return {
    ...addRestrictions(
      withdrawOfMenu(menu, ['allergens', 'recipes', 'restrictions']),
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
 * A dish is known by its name: whoever cooks something else writes it into the same row. The row decides between two of
 * one name. What was taken from the catalog has the allergens of its recipe.
 */
function takeOverAllergens(
  item: NutritionCoachDraftItem,
  dishes: readonly NutritionMenuItem[],
): NutritionCoachDraftItem {
  if (item.catalogRecipeVersionId) return item
  const name = normalizeLocalComparableText(item.name)
  const namesakes = dishes.filter(dish => normalizeLocalComparableText(dish.name) === name)
  const same = namesakes.filter(({ id }) => id === item.id)
  const own = splitNutritionDraftList(item.allergens, ',')
  const added = listMissingAllergens(own, same.length > 0 ? same : namesakes)
  if (added.length === 0) return item
  return { ...item, allergens: [...own, ...new Set(added)].join(', '), allergensConfirmed: false }
}

/**
 * True if the current version declares an allergen in the dish's row that neither the dish nor the base version has
 * there. The dish may have another name by now, or come from the catalog.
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

/** The drafts with another in the place of one, or without that one. */
export function replaceNutritionDraft(
  drafts: Drafts,
  key: string,
  draft: NutritionCoachDraft | null,
): Record<string, NutritionCoachDraft> {
  const { [key]: _replaced, ...others } = drafts
  return draft ? { ...others, [draft.key]: draft } : others
}

/** Keys come from the page and the server: "constructor" names no draft. */
export function readNutritionDraft(drafts: Drafts, key: string): NutritionCoachDraft | null {
  return Object.hasOwn(drafts, key) ? (drafts[key] ?? null) : null
}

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
