import { Hono } from 'hono'
import { requireCoach, type SignedIn } from '../access'
import type { Server } from '../server'

/** What coaches see of the team as a whole. */
export function teamRoutes({ records }: Server): Hono<SignedIn> {
  const routes = new Hono<SignedIn>()

  routes.get('/coach/athletes', c => {
    requireCoach(c)
    const athletes = records
      .list('athlete')
      .map(({ id, serviceCode, ...athlete }) => athlete)
      .sort((one, other) => one.fullName.localeCompare(other.fullName, 'ru'))
    return c.json({ athletes })
  })

  return routes
}
