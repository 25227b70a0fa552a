import type { NutritionCanteenOrderView } from '../../../types/nutrition'
import { compareText } from '../../compare-text'
import { todayValue } from '../../dates'

type CanteenMeal = NutritionCanteenOrderView['meals'][number]

/** A meal is due this long before its service time, because some athletes come early. */
const DUE_BEFORE_MS = 3_600_000

/**
 * Returns the meal that the canteen issues now: the last of today's meals that have started or start within
 * the hour. Returns null if this meal has been issued. An earlier meal that was skipped is never due again.
 */
export function getDueNutritionMeal(
  { meals, serviceDate }: Pick<NutritionCanteenOrderView, 'meals' | 'serviceDate'>,
  now = new Date(),
): CanteenMeal | null {
  const dueMeals = listMealsToIssue({ meals }).filter(meal => isDueBy(serviceDate, meal.serviceTime, now))
  return dueMeals.sort(compareLatestFirst)[0] ?? null
}

/**
 * Returns the meals that have not been issued, except for skipped ones: those before the last issued meal.
 */
export function listMealsToIssue({ meals }: Pick<NutritionCanteenOrderView, 'meals'>): CanteenMeal[] {
  const lastIssued = getLastIssuedMeal({ meals })
  return meals.filter(meal => !isIssued(meal) && meal.serviceTime >= (lastIssued?.serviceTime ?? ''))
}

export function getLastIssuedMeal({ meals }: Pick<NutritionCanteenOrderView, 'meals'>): CanteenMeal | null {
  return meals.filter(isIssued).sort(compareLatestFirst)[0] ?? null
}

/**
 * True if the canteen has issued a meal of the active version. From then on it can't accept a newer version
 * of the order.
 */
export function hasOrderIssuedMeal(
  orders: readonly NutritionCanteenOrderView[],
  { orderId }: Pick<NutritionCanteenOrderView, 'orderId'>,
): boolean {
  return orders.some(order => order.orderId === orderId && order.isPublished && order.meals.some(isIssued))
}

export function isIssued({ progress }: CanteenMeal): boolean {
  return progress.issueStatus === 'issued'
}

function compareLatestFirst(left: CanteenMeal, right: CanteenMeal): number {
  return compareText(right.serviceTime, left.serviceTime)
}

function isDueBy(date: string, time: string, now: Date): boolean {
  return date === todayValue(now) && new Date(`${date}T${time}`).getTime() <= now.getTime() + DUE_BEFORE_MS
}
