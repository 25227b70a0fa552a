/*
 * Returns the personal plans of one athlete for a week, with one entry for each date, even if
 * there is no plan.
 */
import { Hono } from 'hono'
import { type AuthenticatedEnv, readAthleteFilter } from '../../access'
import { Refusal } from '../../http-error'
import type { Server } from '../../server'
import { listWeekDatesOrThrow } from './week'

/** Lets athletes who eat at home, and their coaches, load the menus that a coach has written for them. */
export function personalPlanRoutes({ records }: Server): Hono<AuthenticatedEnv> {
  const routes = new Hono<AuthenticatedEnv>()

  routes.get('/nutrition/athlete-plan/week', c => {
    const athleteId = readAthleteFilter(c, records)
    // The filter can come back empty, but a week always belongs to one athlete.
    if (!athleteId) throw new Refusal(400, 'athleteId is required')
    const { startDate = '' } = c.req.query()
    const days = listWeekDatesOrThrow(startDate).map(date => {
      const [plan] = records.list('athlete-plan', { athleteId, day: date })
      // Picks the published version by its number. If none matches, `published` is null, so an
      // unpublished draft doesn't reach the response.
      const version = plan?.versions.find(candidate => candidate.version === plan.publishedVersion)
      const published = version ? { menu: version.menu } : null
      return { date, plan: plan ? { published, archivedAt: plan.archivedAt } : null }
    })
    return c.json({ nutritionPlanWeek: { athleteId, startDate, role: c.get('user').role, days } })
  })

  return routes
}
