import type { NutritionOrder } from '../../../types/nutrition'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type {
  NutritionWeek,
  NutritionWeekIdentity,
  NutritionWeekWorkspace,
} from '../../../types/nutrition-week'
import { getCurrentNutritionOrderVersion } from '../day/day-rules'
import { parseNutritionPortion, splitNutritionDraftList } from '../draft-text'
import { withdrawNutritionConfirmations } from '../order/draft-confirmations'
import { createDefaultNutritionCoachDraft, createNutritionCoachDraftFromOrder } from '../order/order-draft'
import {
  beginWithRestrictions,
  hasBegunHere,
  type KnownRestrictions,
  listMenusBeside,
  matchKnownRestrictions,
  takeOverRestrictions,
} from '../safety/known-restrictions'
import { nutritionWeekDates, nutritionWeeklyDraftKey } from './week'

/** A week on the page: what the coach has changed, over what the server has. */
export interface OpenNutritionWeek {
  workspace: NutritionWeekWorkspace | null
  response: NutritionWeek | null
  restrictions?: KnownRestrictions | null
  /** What stands unsaved on the screen of single days. */
  dayMenus?: readonly NutritionCoachDraft[]
}

/** The menu that the page shows for a day; null for a day outside the open week. */
export function getNutritionWeekDayDraft(week: OpenNutritionWeek, date: string): NutritionCoachDraft | null {
  const { response, workspace } = week
  if (!workspace || !nutritionWeekDates(workspace.startDate).includes(date)) return null
  const draft = workspace.drafts[date] ?? createUneditedDay(workspace, response, date)
  return hasBegunHere(draft) ? beginWithRestrictions(draft, ...readOtherMenus(week, workspace, draft)) : draft
}

/** The day for other food than it has: also a menu that was begun takes over what the others forbid by now. */
export function beginNutritionWeekDay(week: OpenNutritionWeek, date: string): NutritionCoachDraft | null {
  const draft = getNutritionWeekDayDraft(week, date)
  return (
    draft && week.workspace && takeOverRestrictions(draft, ...readOtherMenus(week, week.workspace, draft))
  )
}

/** What is known of the athlete's other menus, and those that stand on this phone alone. */
function readOtherMenus(
  { dayMenus = [], restrictions }: OpenNutritionWeek,
  workspace: NutritionWeekWorkspace,
  draft: NutritionCoachDraft,
): [KnownRestrictions | null, NutritionCoachDraft[]] {
  const typed = [...Object.values(workspace.drafts), ...dayMenus]
  return [matchKnownRestrictions(restrictions, workspace), listMenusBeside(draft, typed, workspace)]
}

/** The day as the server has it, or a blank one. */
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

/** What the kitchen has been sent is changed on the day's own screen. */
export function isNutritionWeekDayLocked(
  { response }: Pick<OpenNutritionWeek, 'response'>,
  date: string,
): boolean {
  const order = getNutritionWeekOrder(response, date)
  return order !== null && getCurrentNutritionOrderVersion(order)?.status !== 'draft'
}

/** The day was changed on the phone, and by somebody else on the server since. */
export function isNutritionWeekDayStale(week: OpenNutritionWeek, date: string): boolean {
  const order = getNutritionWeekOrder(week.response, date)
  const draft = getNutritionWeekDayDraft(week, date)
  if (!order || !draft) return false
  return draft.sourceOrderId !== order.id || draft.baseVersion !== order.currentVersion
}

/** The server takes no week with such a day: the coach decides first what becomes of their changes. */
export function isNutritionWeekDayUndecided(week: OpenNutritionWeek, date: string): boolean {
  const isChanged = Object.hasOwn(week.workspace?.drafts ?? {}, date)
  return isChanged && (isNutritionWeekDayStale(week, date) || isNutritionWeekDayLocked(week, date))
}

export function countNamedDishes({ meals }: Pick<NutritionCoachDraft, 'meals'>): number {
  return meals.reduce((count, { items }) => count + items.filter(({ name }) => name.trim()).length, 0)
}

/** The same food under the same conditions, however it was typed and whatever its rows are called. */
export function isSameNutritionMenu(left: NutritionCoachDraft, right: NutritionCoachDraft): boolean {
  return describeMenu(left) === describeMenu(right)
}

/** Nothing would be lost with `draft`: a figure that was typed and taken back has only withdrawn confirmations. */
export function addsNothingToNutritionMenu(draft: NutritionCoachDraft, menu: NutritionCoachDraft): boolean {
  const isSame = isSameNutritionMenu(
    withdrawNutritionConfirmations(draft),
    withdrawNutritionConfirmations(menu),
  )
  return isSame && countConfirmations(draft) <= countConfirmations(menu)
}

function countConfirmations({ meals, ...draft }: NutritionCoachDraft): number {
  const items = meals.flatMap(meal => meal.items)
  const ofItems = items.flatMap(item => [item.allergensConfirmed, item.recipeConfirmed])
  const ofMenu = [draft.allergensConfirmed, draft.recipesConfirmed, draft.restrictionsConfirmed]
  return [...ofMenu, ...ofItems].filter(Boolean).length
}

function describeMenu(draft: NutritionCoachDraft): string {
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
