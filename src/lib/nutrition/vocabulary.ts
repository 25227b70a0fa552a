/*
 * Maps the codes of meals, kitchen restrictions, nutrients, recipes and daily targets to Russian
 * labels, and derives the checks of unknown values from the same tables. A new meal, restriction
 * or recipe source in its table is therefore accepted by its check without another edit. The
 * tables typed as Record must have a label for each code of their union, or they don't compile.
 * The restriction table works the other way round: its keys define the type.
 */
import type { NutritionMealKind, NutritionNutrientKey } from '../../types/nutrition'
import type { NutritionRecipeSourceType, NutritionRecipeStatus } from '../../types/nutrition-recipe'
import { isOneOf } from '../guards'

/** Codes with the texts that the user sees. Forms list the options in the order of these tables. */

export const NUTRITION_MEAL_KIND_LABELS: Record<NutritionMealKind, string> = {
  breakfast: 'Завтрак',
  morning_snack: 'Утренний перекус',
  lunch: 'Обед',
  afternoon_snack: 'Дневной перекус',
  dinner: 'Ужин',
  evening_snack: 'Вечерний перекус',
  custom: 'Приём пищи',
}

/**
 * Object.keys keeps the order of the table, because none of the keys looks like an integer. The
 * cast is needed because it returns plain strings.
 */
const MEAL_KINDS = Object.keys(NUTRITION_MEAL_KIND_LABELS) as NutritionMealKind[]

export function parseNutritionMealKind(value: unknown): NutritionMealKind | null {
  return isOneOf(MEAL_KINDS, value) ? value : null
}

export const NUTRITION_KITCHEN_RESTRICTION_LABELS = {
  dairy_free: 'Без молочных продуктов',
  egg_free: 'Без яиц',
  fish_free: 'Без рыбы',
  gluten_free: 'Без глютена',
  lactose_free: 'Без лактозы',
  peanut_free: 'Без арахиса',
  pork_free: 'Без свинины',
  sesame_free: 'Без кунжута',
  shellfish_free: 'Без морепродуктов',
  soy_free: 'Без сои',
  tree_nut_free: 'Без орехов',
  vegetarian: 'Вегетарианское питание',
} as const

export type NutritionKitchenRestrictionCode = keyof typeof NUTRITION_KITCHEN_RESTRICTION_LABELS

export const NUTRITION_KITCHEN_RESTRICTION_CODES = Object.keys(
  NUTRITION_KITCHEN_RESTRICTION_LABELS,
) as NutritionKitchenRestrictionCode[]

/**
 * Comparing with === accepts an unknown value without a cast; null or a number simply matches no
 * code.
 */
export function isNutritionKitchenRestrictionCode(value: unknown): value is NutritionKitchenRestrictionCode {
  return NUTRITION_KITCHEN_RESTRICTION_CODES.some(code => code === value)
}

/**
 * True if the list contains only known codes, each of them once. With any other list a menu can't be saved or
 * sent, because an unknown code may be a restriction that this version of the app can't check.
 */
export function isNutritionRestrictionList(codes: unknown): codes is NutritionKitchenRestrictionCode[] {
  // An empty list passes. ['soy_free', 'soy_free'] fails, because the set has size 1 and the list
  // has length 2.
  return (
    Array.isArray(codes) &&
    codes.every(isNutritionKitchenRestrictionCode) &&
    new Set(codes).size === codes.length
  )
}

/**
 * Calls `build` once for each code, in the order of the table. The cast holds because the entries
 * come from the full list of codes, so no key can be absent.
 */
export function createRecordByRestriction<Result>(
  build: (code: NutritionKitchenRestrictionCode) => Result,
): Record<NutritionKitchenRestrictionCode, Result> {
  const entries = NUTRITION_KITCHEN_RESTRICTION_CODES.map(code => [code, build(code)])
  return Object.fromEntries(entries) as Record<NutritionKitchenRestrictionCode, Result>
}

export const NUTRITION_RECIPE_NUTRIENT_LABELS: Record<NutritionNutrientKey, string> = {
  energyKcal: 'Ккал',
  proteinG: 'Белки, г',
  carbohydrateG: 'Углеводы, г',
  fatG: 'Жиры, г',
  fiberG: 'Клетчатка, г',
  sodiumMg: 'Натрий, мг',
}

export const NUTRITION_RECIPE_STATUS_LABELS: Record<NutritionRecipeStatus, string> = {
  draft: 'Черновик',
  verified: 'Проверено',
  retired: 'Выведено',
}

export const NUTRITION_RECIPE_SOURCE_LABELS: Record<NutritionRecipeSourceType, string> = {
  canteen_recipe: 'Технологическая карта столовой',
  manufacturer_label: 'Маркировка производителя',
  laboratory: 'Лабораторный анализ',
  reference_database: 'Справочная база',
  manual: 'Ручной источник',
}

export function isNutritionRecipeSourceType(value: unknown): value is NutritionRecipeSourceType {
  // Object.hasOwn ignores inherited keys; with the `in` operator, "toString" would pass as a
  // source type.
  return typeof value === 'string' && Object.hasOwn(NUTRITION_RECIPE_SOURCE_LABELS, value)
}

/**
 * `as const` keeps the values as literal types, so a union of codes can be derived from the list.
 */
export const NUTRITION_DAILY_TARGET_CONTEXT_OPTIONS = [
  { value: 'rest_recovery', label: 'Восстановление' },
  { value: 'single_session', label: 'Одна тренировка' },
  { value: 'double_session', label: 'Две тренировки' },
  { value: 'competition', label: 'Соревнование' },
  { value: 'travel', label: 'Дорога' },
  { value: 'other', label: 'Другой режим' },
] as const

export const NUTRITION_DAILY_TARGET_REFERENCE_SOURCE_OPTIONS = [
  { value: 'coach_entered', label: 'Введено тренером' },
] as const
