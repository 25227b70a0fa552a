/*
 * Lists competitions and the plans that connect athletes to them, and stores how a competition
 * went. The athlete filter decides how much a caller sees in both lists. A result is tied to a
 * competition plan and not to the competition itself, and each save merges the new fields into the
 * result stored for that plan.
 */
import { Hono } from 'hono'
import {
  COMPETITION_RESULT_LIMITS,
  MAX_RESULT_NOTE_LENGTH,
} from '../../src/lib/training/competitions/competitions'
import { mergeResultParts } from '../../src/lib/training/competitions/result-parts'
import { type AuthenticatedEnv, readAthleteFilter, requireCoach } from '../access'
import { Refusal } from '../http-error'
import { readInput } from '../input'
import type { Server } from '../server'

export function competitionRoutes({ records, respondIdempotently }: Server): Hono<AuthenticatedEnv> {
  const routes = new Hono<AuthenticatedEnv>()

  routes.get('/competitions', c => {
    const athleteId = readAthleteFilter(c, records)
    // Competitions carry no athlete here, so the athlete's competitions are found through the
    // plans. Without a filter, the set isn't used and all competitions are returned.
    const competitionIds = new Set(
      records.list('competition-plan', { athleteId }).map(plan => plan.competitionId),
    )
    return c.json({
      competitions: records.list('competition').filter(({ id }) => !athleteId || competitionIds.has(id)),
    })
  })

  routes.get('/competition-plans', c => {
    const athleteId = readAthleteFilter(c, records)
    return c.json({ competitionPlans: records.list('competition-plan', { athleteId }).reverse() })
  })

  routes.post('/competition-results', async c => {
    requireCoach(c, 'Only coach or admin accounts can save competition results')
    const input = await readInput(c)
    // Accepts only names from the shared table of limits, so a field can't be read without its
    // range.
    const readResultValue = (name: keyof typeof COMPETITION_RESULT_LIMITS) => {
      const { min, max } = COMPETITION_RESULT_LIMITS[name]
      return input.numberOrNull(name, min, max)
    }
    return respondIdempotently(c, () => {
      const competitionPlanId = input.text('competitionPlanId')
      if (!records.find('competition-plan', competitionPlanId)) {
        throw new Refusal(404, 'Competition plan was not found')
      }
      const storedResult = records.find('competition-result', competitionPlanId)
      // The plan ID is also the ID of the result. A plan therefore has one result, and the lookup
      // above finds what earlier steps have stored.
      const enteredResult = {
        id: competitionPlanId,
        competitionPlanId,
        finalPlace: readResultValue('finalPlace'),
        matchesCount: readResultValue('matchesCount'),
        weightAtWeighIn: readResultValue('weightAtWeighIn'),
        weightAfter: readResultValue('weightAfter'),
        performanceNotes: input.optionalText('performanceNotes', MAX_RESULT_NOTE_LENGTH),
        coachNotes: input.optionalText('coachNotes', MAX_RESULT_NOTE_LENGTH),
      }
      // Coaches enter a result in several steps. An empty field keeps the value that was entered before.
      const result = records.save(
        'competition-result',
        mergeResultParts(storedResult ? [storedResult] : [], enteredResult),
      )
      return { result }
    })
  })

  return routes
}
