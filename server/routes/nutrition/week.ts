import { Hono } from 'hono'
import { nutritionWeekDates } from '../../../src/lib/nutrition/week/week'
import type { MobileUser } from '../../../src/types/session'
import { requireCoach, requireTeamAthlete, type SignedIn } from '../../access'
import { type Input, readInput } from '../../input'
import { addOrderVersion, createEmptyOrder, findOrderAt, findVersion } from '../../nutrition/order'
import type { Records, ServerOrder } from '../../records'
import { Refusal } from '../../refusal'
import type { Server } from '../../server'

/** Seven days of one athlete's orders at one canteen. */
interface Week {
  athleteId: string
  canteenId: string
  startDate: string
}

export function nutritionWeekRoutes(server: Server): Hono<SignedIn> {
  const { records, once } = server
  const routes = new Hono<SignedIn>()

  routes.get('/nutrition/week', c => {
    requireCoach(c)
    const { athleteId = '', canteenId = '', startDate = '' } = c.req.query()
    const dates = listWeekDates(startDate)
    const week = findWeek(records, athleteId, canteenId, startDate)
    return c.json({ nutritionWeek: createWeek(records, week, dates) })
  })

  routes.post('/nutrition/week/drafts', async c => {
    const coach = requireCoach(c)
    const input = await readInput(c)
    return once(c, () => {
      const startDate = input.text('startDate')
      const dates = listWeekDates(startDate)
      const week = findWeek(records, input.text('athleteId'), input.text('canteenId'), startDate)
      saveDays(server, coach, week, dates, input.inputs('days'))
      return { nutritionWeek: createWeek(records, week, dates) }
    })
  })

  return routes
}

export function listWeekDates(startDate: string): string[] {
  try {
    return nutritionWeekDates(startDate)
  } catch (error) {
    throw new Refusal(400, error instanceof Error ? error.message : 'startDate must begin a week')
  }
}

function findWeek(records: Records, athleteId: string, canteenId: string, startDate: string): Week {
  if (!records.find('canteen', canteenId)) throw new Refusal(404, 'Canteen was not found')
  return { athleteId: requireTeamAthlete(athleteId, records), canteenId, startDate }
}

function createWeek(records: Records, week: Week, dates: readonly string[]): object {
  const days = dates.map(date => {
    const order = findOrderAt(records, { ...week, serviceDate: date })
    return { date, order: order && { order } }
  })
  return { ...week, facilities: records.list('canteen'), days }
}

/** All days or none: whoever refuses one of them takes the others back too. */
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
    const place = { athleteId, canteenId, serviceDate }
    const order = findOrderAt(server.records, place)
    expectDraft(order, day)
    addOrderVersion(server, coach, order ?? createEmptyOrder(place), day)
  }
}

/** What the kitchen has been sent is changed on the day's own screen, where the coach sees what that means. */
function expectDraft(order: ServerOrder | null, day: Input): void {
  const isExpected =
    (order?.id ?? null) === (day.note('expectedOrderId') || null) &&
    (order?.currentVersion ?? null) === day.wholeOrNull('expectedVersion', 1, 1_000_000)
  if (!isExpected || (order && findVersion(order, order.currentVersion)?.status !== 'draft')) {
    throw new Refusal(409, 'Неделя изменилась после того, как вы её открыли. Обновите её и сравните версии.')
  }
}
