import { Hono } from 'hono'
import { athleteInScope, type SignedIn } from '../../access'
import { readAskedDay } from '../../input'
import { createAthleteDay, createCanteenDay, createCoachDay } from '../../nutrition/day'
import type { Server } from '../../server'

export function nutritionRoutes(server: Server): Hono<SignedIn> {
  const { records, today } = server
  const routes = new Hono<SignedIn>()

  routes.get('/nutrition/day', c => {
    const date = readAskedDay(c, 'date') ?? today()
    const { role, id } = c.get('user')
    if (role === 'canteen') return c.json({ nutrition: createCanteenDay(records, date, id) })
    const athleteId = athleteInScope(c, records)
    const nutrition =
      role === 'athlete'
        ? createAthleteDay(records, date, athleteId ?? '')
        : createCoachDay(records, date, role, athleteId)
    return c.json({ nutrition })
  })

  return routes
}
