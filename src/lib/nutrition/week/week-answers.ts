/*
 * Turns untyped JSON into the planner's week and template types. A week must first match the
 * requested identity; then its days are rebuilt, and a damaged order is kept as one without
 * versions instead of being dropped. Templates are filtered one by one, so a bad one doesn't cost
 * the rest of the list.
 */
import type { NutritionOrder } from '../../../types/nutrition'
import type {
  NutritionWeek,
  NutritionWeekIdentity,
  NutritionWeeklyTemplate,
} from '../../../types/nutrition-week'
import { isRecord } from '../../guards'
import { readText } from '../order/order-version'
import { nutritionWeekKey } from './week'

/** The server's week; null when it is not the one that was asked for. */
export function readNutritionWeek(answer: unknown, asked: NutritionWeekIdentity): NutritionWeek | null {
  if (!isRecord(answer) || !Array.isArray(answer.days)) return null
  const { athleteId, canteenId, startDate } = asked
  if (nutritionWeekKey(answer as unknown as NutritionWeekIdentity) !== nutritionWeekKey(asked)) return null
  const { facilities } = answer
  // An entry whose order is null or undefined is a day without an order. Any other value, even {
  // order: undefined }, goes through readOrder and stays an order.
  return {
    athleteId,
    canteenId,
    startDate,
    ...(Array.isArray(facilities) && { facilities: facilities.filter(isRecord) as never[] }),
    days: answer.days.filter(isRecord).map(({ date, order }) => ({
      date: String(date),
      order: (order ?? null) === null ? null : { order: readOrder(isRecord(order) ? order.order : null) },
    })),
  }
}

/** An order that cannot be read has no versions: nobody may plan over it. */
function readOrder(order: unknown): NutritionOrder {
  const { currentVersion, id, versions, ...fields } = isRecord(order) ? order : {}
  // One bad version spoils the whole order: currentVersion 3 with versions [{ version: 3 }, {}]
  // gives currentVersion 0 and an empty list.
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

export function readNutritionTemplates(answer: unknown): NutritionWeeklyTemplate[] {
  return Array.isArray(answer) ? answer.filter(isNutritionTemplate) : []
}

export function isNutritionTemplate(value: unknown): value is NutritionWeeklyTemplate {
  // An empty days list passes, because every is true for it.
  return (
    isRecord(value) &&
    [value.id, value.name, value.canteenId].every(text => typeof text === 'string') &&
    Array.isArray(value.days) &&
    value.days.every(day => isRecord(day) && isRecord(day.menu))
  )
}
