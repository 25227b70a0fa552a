import { setTimeout } from 'node:timers/promises'
import { Hono } from 'hono'
import { createId } from '../../src/lib/ids'
import { requireCoach, requireCoachedAthlete, type SignedIn } from '../access'
import { reviewDay } from '../day-review'
import { readInput } from '../input'
import { Refusal } from '../refusal'
import type { Server } from '../server'

/** The reviews of a day that the coach asks for. */
export function coachReviewRoutes({ records, reviewTime, timestamp }: Server): Hono<SignedIn> {
  const routes = new Hono<SignedIn>()

  routes.get('/coach/ai-day-reviews', c => {
    requireCoach(c)
    return c.json({ reviews: records.list('ai-review') })
  })

  routes.get('/coach/ai-day-review/status', c => {
    requireCoach(c)
    return c.json({ status: { configured: false, source: 'server-rules' } })
  })

  routes.post('/coach/athletes/:athleteId/ai-day-review', async c => {
    const athleteId = requireCoachedAthlete(c, records)
    const input = await readInput(c)
    const entryDate = input.day('entryDate')
    const dayPayload = input.recordOrNull('dayPayload')
    if (!dayPayload) throw new Refusal(400, 'dayPayload is required')
    const review = reviewDay(dayPayload)
    if (reviewTime > 0) await setTimeout(reviewTime)
    return c.json({
      review: records.save('ai-review', {
        id: createId('review'),
        athleteId,
        entryDate,
        generatedAt: timestamp(),
        source: 'server-rules',
        ...review,
        dayPayload,
      }),
    })
  })

  return routes
}
