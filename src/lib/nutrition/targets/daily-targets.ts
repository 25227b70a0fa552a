/*
 * Validates the daily target that a coach enters, finds the target that applies to an athlete, and
 * formats sums of nutrients. Validation stops at the first error, in the order date, context,
 * nutrients, body mass, note. The nutrient table supplies the limits for it, while the texts of
 * the errors repeat some limits as plain numbers. The lookups work on one loaded day and keep no
 * state.
 */
import type {
  NutritionAggregate,
  NutritionDailyTarget,
  NutritionDailyTargetInput,
  NutritionDailyTargetProjection,
  NutritionDailyTargetVersion,
  NutritionDay,
  NutritionNutrientKey,
  NutritionReferenceBodyMass,
} from '../../../types/nutrition'
import { normalizeDateValue } from '../../dates'
import { isOneOf } from '../../guards'
import { getMatchingNutritionDay } from '../day/day-rules'
import { formatNutritionNumber } from '../formats'
import {
  NUTRITION_RECIPE_NUTRIENT_KEYS,
  NUTRITION_RECIPE_NUTRIENT_MAXIMUMS,
  NUTRITION_RECIPE_REQUIRED_NUTRIENT_KEYS,
} from '../nutrients'
import { containsUnsafeNutritionText } from '../safety/unsafe-text'
import { hasLocalMaximumDecimals, isLocalAmount } from '../type-guards'
import {
  NUTRITION_DAILY_TARGET_CONTEXT_OPTIONS,
  NUTRITION_DAILY_TARGET_REFERENCE_SOURCE_OPTIONS,
} from '../vocabulary'

/**
 * Counted in UTF-16 units, as `length` does. The error in `findNoteError` spells out the 500, so
 * change both together.
 */
export const MAX_PRIVATE_NOTE_LENGTH = 500
/**
 * Both limits are allowed values. The error in `findBodyMassError` names them as plain numbers.
 */
export const MIN_REFERENCE_KG = 20
export const MAX_REFERENCE_KG = 250

const NUTRIENT_NAMES: Record<NutritionNutrientKey, { label: string; unit: string }> = {
  energyKcal: { label: 'Энергия', unit: 'ккал' },
  proteinG: { label: 'Белки', unit: 'г' },
  carbohydrateG: { label: 'Углеводы', unit: 'г' },
  fatG: { label: 'Жиры', unit: 'г' },
  fiberG: { label: 'Клетчатка', unit: 'г' },
  sodiumMg: { label: 'Натрий', unit: 'мг' },
}

/** The nutrients of a daily target, in the order in which they are shown and checked. */
export const NUTRITION_DAILY_TARGET_NUTRIENTS = NUTRITION_RECIPE_NUTRIENT_KEYS.map(key => ({
  key,
  ...NUTRIENT_NAMES[key],
  isRequired: isOneOf(NUTRITION_RECIPE_REQUIRED_NUTRIENT_KEYS, key),
  max: NUTRITION_RECIPE_NUTRIENT_MAXIMUMS[key],
}))

export function getNutritionCoachDailyTarget(
  nutrition: NutritionDay | null,
  athleteId: string | null,
): NutritionDailyTargetProjection | null {
  // Passes the day's own date, so a caller that needs a certain date has to compare it first, as
  // `getPublishedNutritionDailyTargetVersionId` does.
  const day = nutrition && getMatchingNutritionDay(nutrition, 'coach', nutrition.date)
  if (!Array.isArray(day?.dailyTargets)) return null
  return day.dailyTargets.find(entry => entry.athleteId === athleteId) ?? null
}

/**
 * Returns the ID of the published target for which the coach writes a menu. Returns null if the athlete has
 * no published target for this date. Returns undefined if the app doesn't know it: the server then keeps the
 * target of the previous version of the menu.
 */
export function getPublishedNutritionDailyTargetVersionId(
  nutrition: NutritionDay | null,
  athleteId: string,
  targetDate: string,
): string | null | undefined {
  // Data for another date says nothing about this one, so it leads to undefined and not to null.
  const entry = nutrition?.date === targetDate ? getNutritionCoachDailyTarget(nutrition, athleteId) : null
  if (!entry) return undefined
  const { publishedVersion, target } = entry
  // An entry without a target is a definite answer, unlike a missing entry.
  if (!target) return null
  if (target.targetDate !== targetDate) return undefined
  if (!publishedVersion) return null
  // A version with another status, such as a cancelled one, gives undefined, not null.
  return publishedVersion.status === 'published' ? publishedVersion.id : undefined
}

export function getCurrentNutritionDailyTargetVersion(
  target: NutritionDailyTarget | null,
): NutritionDailyTargetVersion | null {
  // Searches by version number because the position in the list need not match it. The current
  // version may be a different one from the published version.
  return target?.versions.find(({ version }) => version === target.currentVersion) ?? null
}

/** Returns an error message for the first invalid field, or null. */
export function validateNutritionDailyTargetInputForMobile(input: NutritionDailyTargetInput): string | null {
  const { dayContext, privateCoachNote, referenceBodyMass, targetDate } = input
  // Checks only the form: 2026-02-30 passes here and is rejected by the next line.
  if (!DATE_PATTERN.test(targetDate)) return 'Дата суточной цели имеет неверный формат.'
  if (!normalizeDateValue(targetDate)) return 'Дата суточной цели не существует.'
  if (!NUTRITION_DAILY_TARGET_CONTEXT_OPTIONS.some(({ value }) => value === dayContext)) {
    return 'Выберите контекст тренировочного дня.'
  }
  // `??` moves on only after null or undefined, so each check must return null, not an empty text,
  // if it finds no error. Without a body mass the second part is null and the note is still
  // checked.
  return (
    findNutrientError(input) ??
    (referenceBodyMass && findBodyMassError(referenceBodyMass, targetDate)) ??
    findNoteError(privateCoachNote)
  )
}

/**
 * The fixed width with leading zeros lets dates be compared as texts. The year 0000 is excluded.
 */
const DATE_PATTERN = /^(?!0000-)\d{4}-\d{2}-\d{2}$/

function findNutrientError({ values }: NutritionDailyTargetInput): string | null {
  const invalidNutrient = NUTRITION_DAILY_TARGET_NUTRIENTS.find(({ isRequired, key, max }) => {
    const value = values[key]
    // Null means "not filled in", which is an error only for a required nutrient.
    if (value === null) return isRequired
    // Zero is valid for fiber but not for energy. NaN, which the form produces for an unreadable
    // number, fails `isLocalAmount`.
    return !isLocalAmount(value, 0, max) || !hasLocalMaximumDecimals(value, 3) || (isRequired && value === 0)
  })
  if (!invalidNutrient) return null
  return invalidNutrient.isRequired
    ? 'Заполните энергию, белки, углеводы и жиры положительными числами.'
    : 'Проверьте необязательные значения клетчатки и натрия.'
}

function findBodyMassError(
  { observedDate, source, valueKg }: NutritionReferenceBodyMass,
  targetDate: string,
): string | null {
  const isInRange = isLocalAmount(valueKg, MIN_REFERENCE_KG, MAX_REFERENCE_KG)
  if (!isInRange || !hasLocalMaximumDecimals(valueKg, 2)) {
    return 'Референсный вес должен быть от 20 до 250 кг с точностью до 0,01 кг.'
  }
  // The comparison works on texts, so it relies on the two checks before it. The same day is
  // allowed. A malformed or nonexistent date gets the same message as a late one.
  if (!DATE_PATTERN.test(observedDate) || !normalizeDateValue(observedDate) || observedDate > targetDate) {
    return 'Дата референсного веса не может быть позже даты суточной цели.'
  }
  const isKnownSource = NUTRITION_DAILY_TARGET_REFERENCE_SOURCE_OPTIONS.some(({ value }) => value === source)
  return isKnownSource ? null : 'Выберите источник референсного веса.'
}

function findNoteError(note: string | null): string | null {
  // Runs before the search for unsafe texts, so the patterns never see a note that is too long. A
  // null note passes both checks.
  if (note && note.length > MAX_PRIVATE_NOTE_LENGTH) {
    return 'Личная заметка тренера не должна превышать 500 символов.'
  }
  return containsUnsafeNutritionText(note)
    ? 'Заметка содержит небезопасное ограничение воды, автоматическую сгонку веса или медицинское обещание.'
    : null
}

/** Returns the sum of a nutrient. Returns null if the aggregate has no data, even if it contains a number. */
export function getNutritionSum(
  { completeness, nutrients, sourceCount }: NutritionAggregate,
  key: NutritionNutrientKey,
): NutritionAggregate['nutrients'][NutritionNutrientKey] | null {
  // `?? null` covers a nutrient that is missing from the aggregate.
  return sourceCount > 0 && completeness !== 'unavailable' ? (nutrients[key] ?? null) : null
}

/** Formats the sum of a nutrient. Marks it as partial if the values of some dishes are unknown. */
export function formatNutritionAggregateValue(
  aggregate: NutritionAggregate,
  key: NutritionNutrientKey,
  unit: string,
): string {
  const sum = getNutritionSum(aggregate, key)
  if (!sum) return 'нет данных'
  const { exactValue, knownSubtotal, unknownSourceCount } = sum
  // Tests the type because an exact sum of 0 is a known result. Without an exact value, a subtotal
  // of 42 with 2 unknown sources becomes "частично: 42 г; без данных — 2".
  return typeof exactValue === 'number'
    ? `${formatNutritionNumber(exactValue)} ${unit}`
    : `частично: ${formatNutritionNumber(knownSubtotal)} ${unit}; без данных — ${formatNutritionNumber(unknownSourceCount)}`
}
