import type { NutritionOrder } from '../../../types/nutrition'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type {
  NutritionWeek,
  NutritionWeekIdentity,
  NutritionWeekWorkspace,
} from '../../../types/nutrition-week'
import { getCurrentNutritionOrderVersion } from '../day/day-rules'
import { parseNutritionPortion, splitNutritionDraftList } from '../draft-text'
import { invalidateAllConfirmations } from '../order/draft-confirmations'
import { createDefaultNutritionCoachDraft, createNutritionCoachDraftFromOrder } from '../order/order-draft'
import {
  canInheritRestrictions,
  inheritNewRestrictions,
  inheritRestrictionsOfAllMenus,
  type KnownRestrictions,
  listOtherUnsavedMenus,
  matchKnownRestrictions,
} from '../safety/known-restrictions'
import { nutritionWeekDates, nutritionWeeklyDraftKey } from './week'

/** The week that is open in the week planner: the coach's unsaved changes and the version on the server. */
export interface OpenNutritionWeek {
  workspace: NutritionWeekWorkspace | null
  response: NutritionWeek | null
  restrictions?: KnownRestrictions | null
  /** Unsaved menus from the screen for single days. */
  dayMenus?: readonly NutritionCoachDraft[]
}

/**
 * Returns the menu that the week planner shows for a day, with the restrictions that it inherits. Returns
 * null for a date outside the open week.
 */
export function getNutritionWeekDayDraft(week: OpenNutritionWeek, date: string): NutritionCoachDraft | null {
  const { response, workspace } = week
  if (!workspace || !nutritionWeekDates(workspace.startDate).includes(date)) return null
  const draft = workspace.drafts[date] ?? createUneditedDay(workspace, response, date)
  return canInheritRestrictions(draft)
    ? inheritNewRestrictions(draft, ...collectOtherRestrictions(week, workspace, draft))
    : draft
}

/**
 * Returns the current menu of a day, for callers that replace its dishes, for example with those of a
 * template. Unlike `getNutritionWeekDayDraft`, always adds the restrictions of the athlete's other unsaved
 * menus.
 */
export function getNutritionWeekDayToReplace(
  week: OpenNutritionWeek,
  date: string,
): NutritionCoachDraft | null {
  const draft = getNutritionWeekDayDraft(week, date)
  return (
    draft &&
    week.workspace &&
    inheritRestrictionsOfAllMenus(draft, ...collectOtherRestrictions(week, week.workspace, draft))
  )
}

/** Returns what a menu can inherit: the athlete's loaded restrictions, and the other unsaved menus. */
function collectOtherRestrictions(
  { dayMenus = [], restrictions }: OpenNutritionWeek,
  workspace: NutritionWeekWorkspace,
  draft: NutritionCoachDraft,
): [KnownRestrictions | null, NutritionCoachDraft[]] {
  const unsavedMenus = [...Object.values(workspace.drafts), ...dayMenus]
  return [
    matchKnownRestrictions(restrictions, workspace),
    listOtherUnsavedMenus(draft, unsavedMenus, workspace),
  ]
}

/** Returns the day without unsaved changes: as it is on the server, or an empty menu. */
export function createUneditedDay(
  { athleteId, canteenId }: NutritionWeekIdentity,
  response: NutritionWeek | null,
  date: string,
): NutritionCoachDraft {
  const key = nutritionWeeklyDraftKey(athleteId, canteenId, date)
  const order = getNutritionWeekOrder(response, date)
  return order
    ? { ...createNutritionCoachDraftFromOrder({ ...order, athleteId, canteenId, serviceDate: date }), key }
    : createDefaultNutritionCoachDraft(key, athleteId, canteenId, date)
}

export function getNutritionWeekOrder(response: NutritionWeek | null, date: string): NutritionOrder | null {
  return response?.days.find(day => day.date === date)?.order?.order ?? null
}

/**
 * True if the menu was sent to the canteen or can't be read. It can then be changed only on the screen for a
 * single day.
 */
export function isNutritionWeekDayLocked(
  { response }: Pick<OpenNutritionWeek, 'response'>,
  date: string,
): boolean {
  const order = getNutritionWeekOrder(response, date)
  return order !== null && getCurrentNutritionOrderVersion(order)?.status !== 'draft'
}

/** True if the server has another version of the order than the one that the coach has edited. */
export function isNutritionWeekDayOutdated(week: OpenNutritionWeek, date: string): boolean {
  const order = getNutritionWeekOrder(week.response, date)
  const draft = getNutritionWeekDayDraft(week, date)
  if (!order || !draft) return false
  return draft.sourceOrderId !== order.id || draft.baseVersion !== order.currentVersion
}

/**
 * True if the coach has changed a day that was also changed or sent on the server. The week can't be saved
 * until the coach has decided which version to keep.
 */
export function isNutritionWeekDayUndecided(week: OpenNutritionWeek, date: string): boolean {
  const isChanged = Object.hasOwn(week.workspace?.drafts ?? {}, date)
  return isChanged && (isNutritionWeekDayOutdated(week, date) || isNutritionWeekDayLocked(week, date))
}

export function countNamedDishes({ meals }: Pick<NutritionCoachDraft, 'meals'>): number {
  return meals.reduce((count, { items }) => count + items.filter(({ name }) => name.trim()).length, 0)
}

/**
 * True if the dishes, restrictions, notes and confirmations of two menus are the same. IDs and different ways
 * to write a number or list don't matter.
 */
export function isSameNutritionMenu(left: NutritionCoachDraft, right: NutritionCoachDraft): boolean {
  return toComparableText(left) === toComparableText(right)
}

/**
 * True if `draft` can be discarded without losing anything that `menu` doesn't contain. It may have fewer
 * confirmations, because typing a value and deleting it again invalidates them.
 */
export function canDiscardNutritionDraft(draft: NutritionCoachDraft, menu: NutritionCoachDraft): boolean {
  const isSame = isSameNutritionMenu(invalidateAllConfirmations(draft), invalidateAllConfirmations(menu))
  return isSame && countConfirmations(draft) <= countConfirmations(menu)
}

function countConfirmations({ meals, ...draft }: NutritionCoachDraft): number {
  const items = meals.flatMap(meal => meal.items)
  const itemConfirmations = items.flatMap(item => [item.allergensConfirmed, item.recipeConfirmed])
  const menuConfirmations = [draft.allergensConfirmed, draft.recipesConfirmed, draft.restrictionsConfirmed]
  return [...menuConfirmations, ...itemConfirmations].filter(Boolean).length
}

function toComparableText(draft: NutritionCoachDraft): string {
  return JSON.stringify([
    [draft.allergensConfirmed, draft.recipesConfirmed, draft.restrictionsConfirmed],
    [...draft.kitchenRestrictionCodes].sort(),
    splitNutritionDraftList(draft.restrictionNotes, '\n'),
    draft.meals.map(({ items, kind, label, note, serviceTime }) => [
      kind,
      label.trim(),
      note.trim(),
      serviceTime,
      items.map(item => [
        item.name.trim(),
        item.note.trim(),
        parseNutritionPortion(item.portionGrams) ?? item.portionGrams.trim(),
        splitNutritionDraftList(item.allergens, ','),
        item.recipeReference.trim(),
        item.recipeVersion.trim(),
        item.catalogRecipeVersionId || null,
        item.allergensConfirmed,
        item.recipeConfirmed,
      ]),
    ]),
  ])
}
