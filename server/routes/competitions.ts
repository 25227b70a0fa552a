import { Hono } from 'hono'
import { COMPETITION_RESULT_LIMITS, LONGEST_RESULT_NOTE } from '../../src/lib/training/starts/competitions'
import { joinParts } from '../../src/lib/training/starts/result-parts'
import { athleteInScope, requireCoach, type SignedIn } from '../access'
import { readInput } from '../input'
import { Refusal } from '../refusal'
import type { Server } from '../server'

export function competitionRoutes({ records, once }: Server): Hono<SignedIn> {
  const routes = new Hono<SignedIn>()

  routes.get('/competitions', c => {
    const athleteId = athleteInScope(c, records)
    const planned = new Set(records.list('competition-plan', { athleteId }).map(plan => plan.competitionId))
    return c.json({
      competitions: records.list('competition').filter(({ id }) => !athleteId || planned.has(id)),
    })
  })

  routes.get('/competition-plans', c => {
    const athleteId = athleteInScope(c, records)
    return c.json({ competitionPlans: records.list('competition-plan', { athleteId }).reverse() })
  })

  routes.post('/competition-results', async c => {
    requireCoach(c, 'Only coach or admin accounts can save competition results')
    const input = await readInput(c)
    const readFigure = (name: keyof typeof COMPETITION_RESULT_LIMITS) => {
      const { min, max } = COMPETITION_RESULT_LIMITS[name]
      return input.numberOrNull(name, min, max)
    }
    return once(c, () => {
      const competitionPlanId = input.text('competitionPlanId')
      if (!records.find('competition-plan', competitionPlanId)) {
        throw new Refusal(404, 'Competition plan was not found')
      }
      const known = records.find('competition-result', competitionPlanId)
      const entered = {
        id: competitionPlanId,
        competitionPlanId,
        finalPlace: readFigure('finalPlace'),
        matchesCount: readFigure('matchesCount'),
        weightAtWeighIn: readFigure('weightAtWeighIn'),
        weightAfter: readFigure('weightAfter'),
        performanceNotes: input.note('performanceNotes', LONGEST_RESULT_NOTE),
        coachNotes: input.note('coachNotes', LONGEST_RESULT_NOTE),
      }
      const result = records.save('competition-result', joinParts(known ? [known] : [], entered))
      return { result }
    })
  })

  return routes
}
