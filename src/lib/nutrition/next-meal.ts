import type { NutritionCanteenOrderView } from '../../types/nutrition'
import { todayValue } from '../dates'

type KitchenMeal = NutritionCanteenOrderView['meals'][number]

/** People come to the hatch before the hour of their meal. */
const EARLY_MS = 3_600_000

/** What the athlete comes for next. `isDue`: now, or within the hour. */
export interface NextNutritionMeal {
  meal: KitchenMeal
  isDue: boolean
}

/** A meal that somebody has skipped is over once a later one was handed out, or has begun. */
export function getNextNutritionMeal(
  { meals, serviceDate }: Pick<NutritionCanteenOrderView, 'meals' | 'serviceDate'>,
  now = new Date(),
): NextNutritionMeal | null {
  const issued = meals.filter(isIssued).map(({ serviceTime }) => serviceTime)
  const lastIssued = issued.sort().at(-1) ?? ''
  const waiting = meals.filter(meal => !isIssued(meal) && meal.serviceTime >= lastIssued)
  const inOrder = waiting.sort((left, right) => (left.serviceTime < right.serviceTime ? -1 : 1))
  const due = inOrder.filter(({ serviceTime }) => isNear(serviceDate, serviceTime, now)).at(-1)
  const meal = due ?? inOrder[0]
  return meal ? { meal, isDue: due !== undefined } : null
}

export function isIssued({ progress }: KitchenMeal): boolean {
  return progress.issueStatus === 'issued'
}

function isNear(date: string, time: string, now: Date): boolean {
  return date === todayValue(now) && new Date(`${date}T${time}`).getTime() <= now.getTime() + EARLY_MS
}
