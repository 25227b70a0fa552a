/*
 * The checks descend from the week to its days, meals and dishes, and one failure at any depth
 * rejects the whole week. The identity of the week comes first, because the days are then compared
 * with it. The checks return booleans and change nothing, so a week that passes is used exactly as
 * it was stored.
 */
import { isRecord } from '../../lib/guards'
import { isLocalText, isNutritionMealKindValue } from '../../lib/nutrition/type-guards'
import { getWeekStartError, nutritionWeekDates, nutritionWeeklyDraftKey } from '../../lib/nutrition/week/week'
import {
  MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL,
  MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH,
  MOBILE_NUTRITION_MAX_MEALS,
  MOBILE_NUTRITION_MAX_RESTRICTION_NOTES_INPUT_LENGTH,
} from '../../types/nutrition'
import type {
  NutritionCoachDraft,
  NutritionCoachDraftItem,
  NutritionCoachDraftMeal,
} from '../../types/nutrition-draft'
import type { NutritionWeekIdentity, NutritionWeekWorkspace } from '../../types/nutrition-week'
import { areBooleans, isText } from '../valid-fields'
import { hasValidDishFields } from './draft-shapes'

/**
 * Validates weeks of menus in local storage. Days may be unfinished: times, weights and allergens are checked
 * only when the week is saved on the server.
 */

const MAX_DAYS = 7
const MAX_RESTRICTIONS = 30

/**
 * A week without days passes, since every is true for an empty list. Saving relies on this: an
 * empty week is how a stored one gets deleted.
 */
export function isNutritionWeekWorkspace(value: unknown): value is NutritionWeekWorkspace {
  // isIdentity has to succeed before nutritionWeekDates is called, which needs a valid start date.
  if (!isRecord(value) || !isRecord(value.drafts) || !isIdentity(value)) return false
  const { drafts, mutationIntent, templateMutationIntent } = value
  const dates = nutritionWeekDates(value.startDate)
  // The keys must be dates of this week: with the start 2026-03-09, a draft under 2026-04-01
  // rejects the week.
  const days = Object.entries(drafts)
  return (
    days.length <= MAX_DAYS &&
    days.every(([date, draft]) => dates.includes(date) && isDay(draft, value, date)) &&
    isIntentOrNull(mutationIntent) &&
    (templateMutationIntent === undefined || isIntentOrNull(templateMutationIntent))
  )
}

/**
 * isText alone does not exclude an empty id, hence the second test of each id. Boolean turns the
 * empty string that the chain could yield into false.
 */
function isIdentity<Value extends object>(value: Value): value is Value & NutritionWeekIdentity {
  const { athleteId, canteenId, startDate } = value as Record<string, unknown>
  return Boolean(isText(athleteId) && athleteId && isText(canteenId) && canteenId && isStart(startDate))
}

/**
 * The text check comes first because getWeekStartError expects a string. Its null means that there
 * is no error.
 */
const isStart = (value: unknown): boolean => isText(value) && getWeekStartError(value) === null

/**
 * Undefined is rejected, so a caller with an optional intent must allow for it itself, as the
 * check of templateMutationIntent does.
 */
export function isIntentOrNull(value: unknown): boolean {
  return value === null || (isRecord(value) && isText(value.fingerprint) && isText(value.idempotencyKey))
}

/**
 * A day repeats the ids and the date of its week, and its key is derived from them. All four must
 * agree: a draft with the serviceDate 2026-03-10 that is stored under 2026-03-09 is refused.
 */
function isDay(value: unknown, week: NutritionWeekIdentity, date: string): boolean {
  if (!isRecord(value)) return false
  // The cast lets the compiler check the field names, but leaves the values unknown, so each still
  // needs its own test.
  const draft = value as Record<keyof NutritionCoachDraft, unknown>
  const { athleteId, canteenId } = week
  return (
    draft.athleteId === athleteId &&
    draft.canteenId === canteenId &&
    draft.serviceDate === date &&
    draft.key === nutritionWeeklyDraftKey(athleteId, canteenId, date) &&
    isLocalText(draft.restrictionNotes, MOBILE_NUTRITION_MAX_RESTRICTION_NOTES_INPUT_LENGTH) &&
    isListUpTo(draft.kitchenRestrictionCodes, MAX_RESTRICTIONS, isText) &&
    (draft.inheritedRestrictionCodes === undefined ||
      isListUpTo(draft.inheritedRestrictionCodes, MAX_RESTRICTIONS, isText)) &&
    areBooleans(draft.allergensConfirmed, draft.recipesConfirmed, draft.restrictionsConfirmed) &&
    areBooleans(draft.hasVersionConflict) &&
    isVersion(draft.baseVersion) &&
    (draft.conflictServerVersion === null || isVersion(draft.conflictServerVersion)) &&
    [draft.pendingMutationFingerprint, draft.pendingMutationId, draft.sourceOrderId].every(isTextOrNull) &&
    isListUpTo(draft.meals, MOBILE_NUTRITION_MAX_MEALS, isMeal)
  )
}

/**
 * The service time only has to be text. Its format is not checked, so that a half-typed time does
 * not cost the week.
 */
function isMeal(value: unknown): boolean {
  if (!isRecord(value)) return false
  const { id, items, kind, label, note, serviceTime } = value as Record<
    keyof NutritionCoachDraftMeal,
    unknown
  >
  return (
    [id, note, serviceTime].every(isText) &&
    isLocalText(label, MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH) &&
    isNutritionMealKindValue(kind) &&
    isListUpTo(items, MOBILE_NUTRITION_MAX_ITEMS_PER_MEAL, isDish)
  )
}

function isDish(value: unknown): boolean {
  if (!isRecord(value)) return false
  const dish = value as Record<keyof NutritionCoachDraftItem, unknown>
  // A missing snapshot counts as null, and anything else fails: a stored dish may refer to a
  // catalog recipe by its version id, but not contain a copy of it.
  return (
    [dish.id, dish.portionGrams].every(isText) &&
    hasValidDishFields(dish) &&
    (dish.catalogRecipeSnapshot ?? null) === null &&
    isTextOrNull(dish.catalogRecipeVersionId ?? null)
  )
}

function isTextOrNull(value: unknown): boolean {
  return value === null || isText(value)
}

/**
 * Number.isInteger rejects text such as '3' as well as NaN. It does not narrow the type, so Number
 * is there for the compiler. Zero is valid.
 */
function isVersion(value: unknown): boolean {
  return Number.isInteger(value) && Number(value) >= 0
}

/**
 * The limit is inclusive: 30 restrictions pass and 31 fail. The length is compared first, so the
 * entries of an overlong list are not examined.
 */
function isListUpTo(value: unknown, most: number, isValid: (entry: unknown) => boolean): boolean {
  return Array.isArray(value) && value.length <= most && value.every(isValid)
}
