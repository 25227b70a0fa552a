/*
 * Serves the nutrition of one day, today unless the query names a date, in a shape that depends on
 * the role of the user.
 */
import { Hono } from 'hono'
import { type AuthenticatedEnv, readAthleteFilter } from '../../access'
import { readDayQuery } from '../../input'
import { createAthleteDay, createCanteenDay, createCoachDay } from '../../nutrition/day'
import type { Server } from '../../server'

export function nutritionRoutes(server: Server): Hono<AuthenticatedEnv> {
  const { records, today } = server
  const routes = new Hono<AuthenticatedEnv>()

  routes.get('/nutrition/day', c => {
    const date = readDayQuery(c, 'date') ?? today()
    const { role, id } = c.get('user')
    // Answered before `readAthleteFilter` runs, so an athlete filter in the query has no effect on
    // what canteen staff get.
    if (role === 'canteen') return c.json({ nutrition: createCanteenDay(records, date, id) })
    const athleteId = readAthleteFilter(c, records)
    const nutrition =
      role === 'athlete'
        ? createAthleteDay(records, date, athleteId ?? '')
        : createCoachDay(records, date, role, athleteId)
    return c.json({ nutrition })
  })

  return routes
}
