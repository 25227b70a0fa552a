/*
 * Serves coaches the list of athletes, sorted by full name in Russian order.
 */
import { Hono } from 'hono'
import { type AuthenticatedEnv, requireCoach } from '../access'
import type { Server } from '../server'

export function teamRoutes({ records }: Server): Hono<AuthenticatedEnv> {
  const routes = new Hono<AuthenticatedEnv>()

  routes.get('/coach/athletes', c => {
    requireCoach(c)
    // Taking `id` and `serviceCode` out of the rest object keeps them out of the response.
    const athletes = records
      .list('athlete')
      .map(({ id, serviceCode, ...athlete }) => athlete)
      .sort((left, right) => left.fullName.localeCompare(right.fullName, 'ru'))
    return c.json({ athletes })
  })

  return routes
}
