import type { NutritionOrder } from '../../../types/nutrition'
import type {
  NutritionWeek,
  NutritionWeekIdentity,
  NutritionWeeklyTemplate,
} from '../../../types/nutrition-week'
import { isRecord } from '../../guards'
import { readText } from '../order/order-version'
import { nutritionWeekKey } from './week'

/**
 * Parses the week in a response of the server. Returns null if it is for another athlete, canteen or start
 * date than requested.
 */
export function readNutritionWeek(response: unknown, requested: NutritionWeekIdentity): NutritionWeek | null {
  if (!isRecord(response) || !Array.isArray(response.days)) return null
  const { athleteId, canteenId, startDate } = requested
  if (nutritionWeekKey(response as unknown as NutritionWeekIdentity) !== nutritionWeekKey(requested))
    return null
  const { facilities } = response
  return {
    athleteId,
    canteenId,
    startDate,
    ...(Array.isArray(facilities) && { facilities: facilities.filter(isRecord) as never[] }),
    days: response.days.filter(isRecord).map(({ date, order }) => ({
      date: String(date),
      order: (order ?? null) === null ? null : { order: readOrder(isRecord(order) ? order.order : null) },
    })),
  }
}

/**
 * Returns an order without versions if a required field is invalid. The week planner locks such a day, so
 * that the coach can't overwrite the order.
 */
function readOrder(order: unknown): NutritionOrder {
  const { currentVersion, id, versions, ...fields } = isRecord(order) ? order : {}
  const isReadable =
    readText(id) !== '' &&
    Number.isInteger(currentVersion) &&
    Array.isArray(versions) &&
    versions.every(version => isRecord(version) && Number.isInteger(version.version))
  return {
    ...fields,
    id: readText(id),
    currentVersion: isReadable ? currentVersion : 0,
    versions: isReadable ? versions : [],
  } as NutritionOrder
}

export function readNutritionTemplates(response: unknown): NutritionWeeklyTemplate[] {
  return Array.isArray(response) ? response.filter(isNutritionTemplate) : []
}

export function isNutritionTemplate(value: unknown): value is NutritionWeeklyTemplate {
  return (
    isRecord(value) &&
    [value.id, value.name, value.canteenId].every(text => typeof text === 'string') &&
    Array.isArray(value.days) &&
    value.days.every(day => isRecord(day) && isRecord(day.menu))
  )
}
