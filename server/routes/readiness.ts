import { type Context, Hono } from 'hono'
import { isReportedIsoTimestamp } from '../../src/lib/reported-time'
import type { ReadinessAnswers, ReadinessEntry, ReadinessObservationContext } from '../../src/types/readiness'
import { requireAthlete, requireCoachedAthlete, type SignedIn } from '../access'
import { type Input, readAskedDay, readInput } from '../input'
import { adaptPlan } from '../plan-adaptation'
import { createReadinessEntry, getEntryId } from '../readiness-entry'
import { Refusal } from '../refusal'
import type { Server } from '../server'

/** As many as the longest chart shows. */
const RECENT_ENTRIES = 30
const ATHLETES_ONLY = 'Only athlete accounts have readiness entries'

export function readinessRoutes(server: Server): Hono<SignedIn> {
  const { records, today, once } = server
  const routes = new Hono<SignedIn>()
  const findEntry = (athleteId: string, day = '') => records.find('readiness', getEntryId(athleteId, day))

  routes.get('/readiness/today', c => c.json({ entry: findEntry(requireAthlete(c, ATHLETES_ONLY), today()) }))

  routes.get('/readiness/day', c =>
    c.json({ entry: findEntry(requireAthlete(c, ATHLETES_ONLY), readAskedDay(c, 'date')) }),
  )

  routes.get('/readiness/recent', c => {
    const athleteId = requireAthlete(c, ATHLETES_ONLY)
    return c.json({ entries: records.list('readiness', { athleteId, limit: RECENT_ENTRIES }) })
  })

  routes.get('/coach/athletes/:athleteId/readiness', c => {
    const athleteId = requireCoachedAthlete(c, records)
    const day = readAskedDay(c)
    return c.json({ entries: records.list('readiness', { athleteId, day, limit: RECENT_ENTRIES }) })
  })

  routes.post('/readiness', async c => {
    const athleteId = requireAthlete(c, 'Only athlete accounts can submit readiness')
    const input = await readInput(c)
    return once(c, () => ({ entry: saveEntry(server, athleteId, input) }))
  })

  const answerAdaptedPlan = (c: Context, athleteId: string) => {
    const day = readAskedDay(c) ?? today()
    const entry = findEntry(athleteId, day)
    const [plan] = records.list('plan', { athleteId, day }).filter(({ status }) => status === 'active')
    return c.json({ adaptedPlan: entry && plan ? adaptPlan(plan, entry) : null })
  }
  routes.get('/adapted-plan', c =>
    answerAdaptedPlan(c, requireAthlete(c, 'Only athlete accounts have an adapted plan')),
  )
  routes.get('/coach/athletes/:athleteId/adapted-plan', c =>
    answerAdaptedPlan(c, requireCoachedAthlete(c, records)),
  )

  return routes
}

function saveEntry(
  { records, latestToday, timestamp }: Server,
  athleteId: string,
  input: Input,
): ReadinessEntry {
  const entryDate = input.day('entryDate')
  if (entryDate > latestToday()) throw new Refusal(400, 'entryDate cannot be in the future')
  const { baselineRestingHr = null } = records.find('athlete', athleteId) ?? {}
  const entry = createReadinessEntry(
    { athleteId, baselineRestingHr },
    {
      entryDate,
      answers: readAnswers(input),
      observationContext: readObservationContext(input.inputOrNull('observationContext')),
      calculatedAt: timestamp(),
    },
  )
  return records.save('readiness', entry)
}

function readAnswers(input: Input): ReadinessAnswers {
  return {
    sleepHours: input.number('sleepHours', 0, 16),
    sleepQuality: input.whole('sleepQuality', 1, 5),
    generalFeeling: input.whole('generalFeeling', 1, 5),
    fatigueLevel: input.whole('fatigueLevel', 1, 5),
    muscleSoreness: input.whole('muscleSoreness', 1, 5),
    motivationLevel: input.whole('motivationLevel', 1, 5),
    restingHr: input.whole('restingHr', 30, 140),
    bodyWeight: input.number('bodyWeight', 20, 250),
    painLevel: input.whole('painLevel', 0, 10),
    illnessFlag: input.flag('illnessFlag'),
    feverFlag: input.flag('feverFlag'),
  }
}

function readObservationContext(input: Input | null): ReadinessObservationContext {
  if (!input) return { observedAt: null, trainingRelation: 'unknown' }
  const observedAt = input.note('observedAt') || null
  if (observedAt && !isReportedIsoTimestamp(observedAt)) {
    throw new Refusal(400, 'observedAt must be a date and time with an offset')
  }
  const relations = ['unknown', 'before_training', 'after_training', 'rest_day'] as const
  return { observedAt, trainingRelation: input.oneOf('trainingRelation', relations) }
}
