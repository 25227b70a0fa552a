import type { NutritionCanteenOrderView } from '../../../types/nutrition'
import { compareText } from '../../compare-text'
import { todayValue } from '../../dates'

type KitchenMeal = NutritionCanteenOrderView['meals'][number]

/** People come to the hatch before the hour of their meal. */
const EARLY_MS = 3_600_000

/**
 * The meal that is handed out now, or within the hour. One that somebody has skipped is over once a later one was
 * handed out, or has begun.
 */
export function getDueNutritionMeal(
  { meals, serviceDate }: Pick<NutritionCanteenOrderView, 'meals' | 'serviceDate'>,
  now = new Date(),
): KitchenMeal | null {
  const near = listWaitingMeals({ meals }).filter(meal => isNear(serviceDate, meal.serviceTime, now))
  return near.sort(byLatest)[0] ?? null
}

export function listWaitingMeals({ meals }: Pick<NutritionCanteenOrderView, 'meals'>): KitchenMeal[] {
  const lastIssued = getLastIssuedMeal({ meals })
  return meals.filter(meal => !isIssued(meal) && meal.serviceTime >= (lastIssued?.serviceTime ?? ''))
}

export function getLastIssuedMeal({ meals }: Pick<NutritionCanteenOrderView, 'meals'>): KitchenMeal | null {
  return meals.filter(isIssued).sort(byLatest)[0] ?? null
}

/** The menu that an athlete eats from today: an update can take its place until the first meal is handed out. */
export function isBeingServed(
  orders: readonly NutritionCanteenOrderView[],
  { orderId }: Pick<NutritionCanteenOrderView, 'orderId'>,
): boolean {
  return orders.some(order => order.orderId === orderId && order.isPublished && order.meals.some(isIssued))
}

export function isIssued({ progress }: KitchenMeal): boolean {
  return progress.issueStatus === 'issued'
}

function byLatest(left: KitchenMeal, right: KitchenMeal): number {
  return compareText(right.serviceTime, left.serviceTime)
}

function isNear(date: string, time: string, now: Date): boolean {
  return date === todayValue(now) && new Date(`${date}T${time}`).getTime() <= now.getTime() + EARLY_MS
}
