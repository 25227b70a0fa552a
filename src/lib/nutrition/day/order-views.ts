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
 * An order as its kitchen may see it, with every field of its kind. What the coach writes to the athlete stays between
 * the two, whatever the server sends along: it may speak of an illness or of a weight cut.
 */
export function readNutritionCanteenOrder(
  received: NutritionCanteenOrderView | null,
): NutritionCanteenOrderView {
  const source = readSource(received)
  const { athleteServiceCode: code, pendingUpdateVersion } = source
  return {
    ...readIdentity(source),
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

/** An order as its athlete sees it, with every field of its kind. */
export function readNutritionAthleteOrder(
  received: NutritionAthleteOrderView | null,
): NutritionAthleteOrderView {
  const source = readSource(received)
  return {
    ...readIdentity(source),
    meals: readRecords(source.meals).map(meal => ({
      ...readNutritionMeal(meal),
      progress: readProgress(meal),
    })),
  }
}

/** How far the meals of one version are, as its coach sees it. */
export function readNutritionMealProgress(progress: unknown): NutritionMealProgress[] {
  return readRecords(progress).map(entry => ({
    mealId: readText(entry.mealId),
    ...readProgress({ progress: entry }),
  }))
}

/** An order of which nothing could be read: somebody waits for it all the same, and is to be told of. */
export function isUnreadableNutritionOrder({ meals, orderId }: OrderView): boolean {
  return orderId === '' && meals.length === 0
}

function readSource<View extends OrderView>(received: View | null): View {
  return isRecord(received) ? received : ({} as View)
}

type OrderView = NutritionCanteenOrderView | NutritionAthleteOrderView

function readIdentity({ orderId, serviceDate, status, version, versionId }: OrderView) {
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

/** What the coach writes to the athlete may speak of an illness or of a weight cut: no kitchen gets it. */
export function withoutNutritionNotes(meal: NutritionMeal): NutritionMeal {
  return { ...meal, note: null, items: meal.items.map(item => ({ ...item, note: null })) }
}
