import type {
  NutritionAthleteOrderView,
  NutritionCanteenOrderView,
  NutritionMeal,
  NutritionMealProgress,
} from '../../../types/nutrition'
import { isRecord } from '../../guards'
import { parseNutritionMealIntakeStatus } from '../formats'
import { readNutritionMeal, readNutritionRestrictions, readRecords, readText } from '../order/order-version'

/**
 * Returns an order as the canteen may see it, with safe default values for missing or invalid fields. Removes
 * the coach's notes to the athlete, even if the server has sent them.
 */
export function readNutritionCanteenOrder(
  received: NutritionCanteenOrderView | null,
): NutritionCanteenOrderView {
  const source = toRecord(received)
  const { athleteServiceCode: code, pendingUpdateVersion } = source
  return {
    ...readCommonFields(source),
    canteenId: readText(source.canteenId),
    isPublished: source.isPublished === true,
    pendingUpdateVersion: typeof pendingUpdateVersion === 'number' ? pendingUpdateVersion : null,
    athleteServiceCode: typeof code === 'number' ? String(code) : readText(code),
    kitchenRestrictionCodes: readNutritionRestrictions(source.kitchenRestrictionCodes),
    meals: readRecords(source.meals).map(meal => ({
      ...withoutNutritionNotes(readNutritionMeal(meal)),
      progress: { issueStatus: readProgress(meal).issueStatus },
    })),
  }
}

/** Returns an order as the athlete sees it, with safe default values for missing or invalid fields. */
export function readNutritionAthleteOrder(
  received: NutritionAthleteOrderView | null,
): NutritionAthleteOrderView {
  const source = toRecord(received)
  return {
    ...readCommonFields(source),
    meals: readRecords(source.meals).map(meal => ({
      ...readNutritionMeal(meal),
      progress: readProgress(meal),
    })),
  }
}

/**
 * Parses the progress of the meals in one version of an order: which of them were issued, and how much the
 * athlete has eaten.
 */
export function readNutritionMealProgress(progress: unknown): NutritionMealProgress[] {
  return readRecords(progress).map(entry => ({
    mealId: readText(entry.mealId),
    ...readProgress({ progress: entry }),
  }))
}

/**
 * True if neither the ID nor a meal of the order was valid. The screen shows a message instead of leaving the
 * order out, because an athlete is waiting for the meals.
 */
export function isUnreadableNutritionOrder({ meals, orderId }: OrderView): boolean {
  return orderId === '' && meals.length === 0
}

function toRecord<View extends OrderView>(received: View | null): View {
  return isRecord(received) ? received : ({} as View)
}

type OrderView = NutritionCanteenOrderView | NutritionAthleteOrderView

function readCommonFields({ orderId, serviceDate, status, version, versionId }: OrderView) {
  return {
    orderId: readText(orderId),
    versionId: readText(versionId),
    version: typeof version === 'number' ? version : 0,
    serviceDate: readText(serviceDate),
    status: readText(status),
  }
}

function readProgress({
  progress,
}: Record<string, unknown>): NutritionAthleteOrderView['meals'][number]['progress'] {
  const { intakeStatus, issueStatus } = isRecord(progress) ? progress : {}
  return {
    issueStatus: readText(issueStatus) || 'pending',
    intakeStatus: parseNutritionMealIntakeStatus(intakeStatus),
  }
}

/**
 * Removes the coach's notes to the athlete from a meal and its dishes. They may mention an illness or a
 * weight cut, so the canteen must not see them.
 */
export function withoutNutritionNotes(meal: NutritionMeal): NutritionMeal {
  return { ...meal, note: null, items: meal.items.map(item => ({ ...item, note: null })) }
}
