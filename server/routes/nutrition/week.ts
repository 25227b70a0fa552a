import { Hono } from 'hono'
import { nutritionWeekDates } from '../../../src/lib/nutrition/week/week'
import type { MobileUser } from '../../../src/types/session'
import { type AuthenticatedEnv, requireCoach, requireTeamAthleteId } from '../../access'
import { Refusal } from '../../http-error'
import { type Input, readInput } from '../../input'
import { createEmptyOrder, findOrderByKey, findVersion, saveNextOrderVersion } from '../../nutrition/order'
import type { Records, ServerOrder } from '../../records'
import type { Server } from '../../server'

/** Identifies the menus of seven days for one athlete at one canteen. */
interface Week {
  athleteId: string
  canteenId: string
  startDate: string
}

export function nutritionWeekRoutes(server: Server): Hono<AuthenticatedEnv> {
  const { records, respondIdempotently } = server
  const routes = new Hono<AuthenticatedEnv>()

  routes.get('/nutrition/week', c => {
    requireCoach(c)
    const { athleteId = '', canteenId = '', startDate = '' } = c.req.query()
    const dates = listWeekDatesOrThrow(startDate)
    const week = requireWeek(records, athleteId, canteenId, startDate)
    return c.json({ nutritionWeek: buildWeekResponse(records, week, dates) })
  })

  routes.post('/nutrition/week/drafts', async c => {
    const coach = requireCoach(c)
    const input = await readInput(c)
    return respondIdempotently(c, () => {
      const startDate = input.text('startDate')
      const dates = listWeekDatesOrThrow(startDate)
      const week = requireWeek(records, input.text('athleteId'), input.text('canteenId'), startDate)
      saveDays(server, coach, week, dates, input.inputList('days'))
      return { nutritionWeek: buildWeekResponse(records, week, dates) }
    })
  })

  return routes
}

export function listWeekDatesOrThrow(startDate: string): string[] {
  try {
    return nutritionWeekDates(startDate)
  } catch (error) {
    throw new Refusal(400, error instanceof Error ? error.message : 'startDate must begin a week')
  }
}

function requireWeek(records: Records, athleteId: string, canteenId: string, startDate: string): Week {
  if (!records.find('canteen', canteenId)) throw new Refusal(404, 'Canteen was not found')
  return { athleteId: requireTeamAthleteId(athleteId, records), canteenId, startDate }
}

function buildWeekResponse(records: Records, week: Week, dates: readonly string[]): object {
  const days = dates.map(date => {
    const order = findOrderByKey(records, { ...week, serviceDate: date })
    return { date, order: order && { order } }
  })
  return { ...week, facilities: records.list('canteen'), days }
}

/**
 * Saves the menus of the given days. The caller runs this in a transaction, so that an error in one day
 * leaves all days unchanged.
 */
function saveDays(
  server: Server,
  coach: MobileUser,
  week: Week,
  dates: readonly string[],
  days: readonly Input[],
): void {
  const remaining = new Set(dates)
  for (const day of days) {
    const serviceDate = day.day('serviceDate')
    if (!remaining.delete(serviceDate)) throw new Refusal(400, 'Each day of the week can be saved once')
    const { athleteId, canteenId } = week
    const orderKey = { athleteId, canteenId, serviceDate }
    const order = findOrderByKey(server.records, orderKey)
    requireUnchangedDraft(order, day)
    saveNextOrderVersion(server, coach, order ?? createEmptyOrder(orderKey), day)
  }
}

/**
 * Throws a 409 if the order has changed since the coach loaded the week, or if it was already sent to the
 * canteen. Coaches change a sent menu on the screen of its day, which shows the consequences.
 */
function requireUnchangedDraft(order: ServerOrder | null, day: Input): void {
  const isExpected =
    (order?.id ?? null) === (day.optionalText('expectedOrderId') || null) &&
    (order?.currentVersion ?? null) === day.integerOrNull('expectedVersion', 1, 1_000_000)
  if (!isExpected || (order && findVersion(order, order.currentVersion)?.status !== 'draft')) {
    throw new Refusal(409, 'Неделя изменилась после того, как вы её открыли. Обновите её и сравните версии.')
  }
}
