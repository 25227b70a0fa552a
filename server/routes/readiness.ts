/*
 * Stores the daily readiness answers of athletes and serves the resulting entries, along with a
 * plan adapted to them. A submission passes from the request body to `saveEntry`, which checks the
 * day and the answers, adds the athlete's baseline heart rate and lets `createReadinessEntry`
 * build the entry. The adapted plan isn't stored here but computed from the stored entry and plan
 * when it is requested. Athletes get their own data, and coaches have to pass
 * `requireCoachedAthleteId` first.
 */
import { type Context, Hono } from 'hono'
import {
  numericBounds,
  type ReadinessNumber,
  TRAINING_RELATIONS,
} from '../../src/lib/readiness/readiness-answers'
import { isReportedIsoTimestamp } from '../../src/lib/reported-time'
import type { ReadinessAnswers, ReadinessEntry, ReadinessObservationContext } from '../../src/types/readiness'
import { type AuthenticatedEnv, requireAthleteId, requireCoachedAthleteId } from '../access'
import { Refusal } from '../http-error'
import { type Input, readDayQuery, readInput } from '../input'
import { adaptPlan } from '../plan-adaptation'
import { createReadinessEntry, getReadinessEntryId } from '../readiness-entry'
import type { Server } from '../server'

/** The longest period that the readiness charts can show, in days. */
const RECENT_ENTRIES = 30
const ATHLETES_ONLY_MESSAGE = 'Only athlete accounts have readiness entries'

export function readinessRoutes(server: Server): Hono<AuthenticatedEnv> {
  // `Server` defines these functions as arrow functions, so they keep their `this` when taken out
  // of the object.
  const { records, today, respondIdempotently } = server
  const routes = new Hono<AuthenticatedEnv>()
  const findEntry = (athleteId: string, day = '') =>
    records.find('readiness', getReadinessEntryId(athleteId, day))

  routes.get('/readiness/today', c =>
    c.json({ entry: findEntry(requireAthleteId(c, ATHLETES_ONLY_MESSAGE), today()) }),
  )

  routes.get('/readiness/day', c =>
    c.json({ entry: findEntry(requireAthleteId(c, ATHLETES_ONLY_MESSAGE), readDayQuery(c, 'date')) }),
  )

  routes.get('/readiness/recent', c => {
    const athleteId = requireAthleteId(c, ATHLETES_ONLY_MESSAGE)
    return c.json({ entries: records.list('readiness', { athleteId, limit: RECENT_ENTRIES }) })
  })

  routes.get('/coach/athletes/:athleteId/readiness', c => {
    const athleteId = requireCoachedAthleteId(c, records)
    const day = readDayQuery(c)
    return c.json({ entries: records.list('readiness', { athleteId, day, limit: RECENT_ENTRIES }) })
  })

  routes.post('/readiness', async c => {
    const athleteId = requireAthleteId(c, 'Only athlete accounts can submit readiness')
    // The body has to be read first, because the write callback is synchronous and can't wait for
    // it.
    const input = await readInput(c)
    return respondIdempotently(c, () => ({ entry: saveEntry(server, athleteId, input) }))
  })

  const respondWithAdaptedPlan = (c: Context, athleteId: string) => {
    const day = readDayQuery(c) ?? today()
    const entry = findEntry(athleteId, day)
    // Takes the first active plan of the day; a completed or archived one counts as no plan, and
    // the response is then null.
    const [plan] = records.list('plan', { athleteId, day }).filter(({ status }) => status === 'active')
    return c.json({ adaptedPlan: entry && plan ? adaptPlan(plan, entry) : null })
  }
  routes.get('/adapted-plan', c =>
    respondWithAdaptedPlan(c, requireAthleteId(c, 'Only athlete accounts have an adapted plan')),
  )
  routes.get('/coach/athletes/:athleteId/adapted-plan', c =>
    respondWithAdaptedPlan(c, requireCoachedAthleteId(c, records)),
  )

  return routes
}

function saveEntry(
  { records, latestTodayWorldwide, timestamp }: Server,
  athleteId: string,
  input: Input,
): ReadinessEntry {
  const entryDate = input.day('entryDate')
  // Dates in the form YYYY-MM-DD sort as text in calendar order. At 10:30 UTC on 11 March the
  // limit is already '2026-03-12', so an entry for the 12th passes and one for the 13th is
  // refused.
  if (entryDate > latestTodayWorldwide()) throw new Refusal(400, 'entryDate cannot be in the future')
  // Without an athlete record or a stored baseline, the entry is calculated with null.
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
  // Takes the range and the whole-number rule of an answer from `numericBounds`, so a changed
  // limit needs no edit here.
  const readNumber = (name: ReadinessNumber) => {
    const { min, max, isWhole } = numericBounds[name]
    return isWhole ? input.integer(name, min, max) : input.number(name, min, max)
  }
  return {
    sleepHours: readNumber('sleepHours'),
    sleepQuality: readNumber('sleepQuality'),
    generalFeeling: readNumber('generalFeeling'),
    fatigueLevel: readNumber('fatigueLevel'),
    muscleSoreness: readNumber('muscleSoreness'),
    motivationLevel: readNumber('motivationLevel'),
    restingHr: readNumber('restingHr'),
    bodyWeight: readNumber('bodyWeight'),
    painLevel: readNumber('painLevel'),
    illnessFlag: input.boolean('illnessFlag'),
    feverFlag: input.boolean('feverFlag'),
  }
}

function readObservationContext(input: Input | null): ReadinessObservationContext {
  if (!input) return { observedAt: null, trainingRelation: 'unknown' }
  // Missing and empty text both become null, which skips the format check below.
  const observedAt = input.optionalText('observedAt') || null
  if (observedAt && !isReportedIsoTimestamp(observedAt)) {
    throw new Refusal(400, 'observedAt must be a date and time with an offset')
  }
  return { observedAt, trainingRelation: input.oneOf('trainingRelation', TRAINING_RELATIONS) }
}
