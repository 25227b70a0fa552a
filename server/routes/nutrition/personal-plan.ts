import { Hono } from 'hono'
import { athleteInScope, type SignedIn } from '../../access'
import { Refusal } from '../../refusal'
import type { Server } from '../../server'
import { listWeekDates } from './week'

/** What a coach has published to an athlete alone; no kitchen cooks it. */
export function personalPlanRoutes({ records }: Server): Hono<SignedIn> {
  const routes = new Hono<SignedIn>()

  routes.get('/nutrition/athlete-plan/week', c => {
    const athleteId = athleteInScope(c, records)
    if (!athleteId) throw new Refusal(400, 'athleteId is required')
    const { startDate = '' } = c.req.query()
    const days = listWeekDates(startDate).map(date => {
      const [plan] = records.list('athlete-plan', { athleteId, day: date })
      const version = plan?.versions.find(candidate => candidate.version === plan.publishedVersion)
      const published = version ? { menu: version.menu } : null
      return { date, plan: plan ? { published, archivedAt: plan.archivedAt } : null }
    })
    return c.json({ nutritionPlanWeek: { athleteId, startDate, role: c.get('user').role, days } })
  })

  return routes
}
