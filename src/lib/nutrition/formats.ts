import type { NutritionIntakeStatus } from '../../types/nutrition'
import { isFiniteNumber, isOneOf } from '../guards'
import {
  isNutritionKitchenRestrictionCode,
  NUTRITION_DAILY_TARGET_CONTEXT_OPTIONS,
  NUTRITION_KITCHEN_RESTRICTION_LABELS,
  NUTRITION_MEAL_KIND_LABELS,
  parseNutritionMealKind,
} from './vocabulary'

const numberFormat = new Intl.NumberFormat('ru-RU', { maximumFractionDigits: 3 })

/** Formats a number in Russian, for example "72,5". Returns a dash if the value is not a number. */
export function formatNutritionNumber(value: unknown): string {
  return isFiniteNumber(value) ? numberFormat.format(value) : '—'
}

export const formatNutritionRecipeNutrient = (value: number | null): string => formatNutritionNumber(value)

/** For example "4 480 г". */
export function formatNutritionPortion(portionGrams: number): string {
  return `${formatNutritionNumber(portionGrams)} г`
}

export function getNutritionMealKindLabel(kind: unknown): string {
  return NUTRITION_MEAL_KIND_LABELS[parseNutritionMealKind(kind) ?? 'custom']
}

/**
 * Returns the label that the coach has given the meal. Without a label, returns the name of its kind, such as
 * "Обед" (lunch).
 */
export function getNutritionMealTitle({ kind, label }: { kind: unknown; label: string }): string {
  return label || getNutritionMealKindLabel(kind)
}

const ORDER_STATUS_LABELS = new Map([
  ['draft', 'Черновик'],
  ['sent', 'Отправлено'],
  ['accepted', 'Принято'],
  ['superseded', 'Заменено'],
])

export function getNutritionOrderStatusLabel(status: string): string {
  return ORDER_STATUS_LABELS.get(status) ?? 'Отменено'
}

export function getNutritionKitchenRestrictionLabel(code: unknown): string {
  return isNutritionKitchenRestrictionCode(code)
    ? NUTRITION_KITCHEN_RESTRICTION_LABELS[code]
    : 'Неподдерживаемое ограничение — обновите приложение'
}

/**
 * True if this version of the app doesn't know one of the codes. The canteen can't accept or issue such an
 * order until the app has been updated.
 */
export function hasUnsupportedNutritionKitchenRestriction(codes: readonly unknown[]): boolean {
  return !codes.every(isNutritionKitchenRestrictionCode)
}

export function getNutritionDailyTargetContextLabel(context: unknown): string {
  return (
    NUTRITION_DAILY_TARGET_CONTEXT_OPTIONS.find(({ value }) => value === context)?.label ?? 'Другой режим'
  )
}

const INTAKE_STATUSES: readonly NutritionIntakeStatus[] = ['full', 'partial', 'none']

export function parseNutritionMealIntakeStatus(value: unknown): NutritionIntakeStatus | null {
  return isOneOf(INTAKE_STATUSES, value) ? value : null
}

export function getNutritionIntakeStatusLabel(status: unknown): string {
  if (status === 'full') return 'Съедено полностью'
  return status === 'partial' ? 'Съедено частично' : 'Не съедено'
}
