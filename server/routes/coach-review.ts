/*
 * Turns the day data that a coach's client sends into a review, stores it under the athlete and
 * the date, and returns the stored record. `reviewDay` computes the review directly in the server
 * process, so the status route can answer with fixed values. The payload is stored along with the
 * review that was derived from it.
 */
import { setTimeout } from 'node:timers/promises'
import { Hono } from 'hono'
import { createId } from '../../src/lib/ids'
import { type AuthenticatedEnv, requireCoach, requireCoachedAthleteId } from '../access'
import { reviewDay } from '../day-review'
import { Refusal } from '../http-error'
import { readInput } from '../input'
import type { Server } from '../server'

/** Lets coaches request and list automatic reviews of an athlete's day. */
export function coachReviewRoutes({ records, reviewDelayMs, timestamp }: Server): Hono<AuthenticatedEnv> {
  const routes = new Hono<AuthenticatedEnv>()

  routes.get('/coach/ai-day-reviews', c => {
    requireCoach(c)
    return c.json({ reviews: records.list('ai-review') })
  })

  routes.get('/coach/ai-day-review/status', c => {
    requireCoach(c)
    return c.json({ status: { configured: false, source: 'server-rules' } })
  })

  routes.post('/coach/athletes/:athleteId/ai-day-review', async c => {
    const athleteId = requireCoachedAthleteId(c, records)
    const input = await readInput(c)
    const entryDate = input.day('entryDate')
    const dayPayload = input.rawRecordOrNull('dayPayload')
    if (!dayPayload) throw new Refusal(400, 'dayPayload is required')
    const review = reviewDay(dayPayload)
    // The review is already computed here, so the delay only postpones the save and the response.
    // `generatedAt` is read after the wait.
    if (reviewDelayMs > 0) await setTimeout(reviewDelayMs)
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
