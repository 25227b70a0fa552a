/*
 * Receives the health data that an athlete's device measures per day, and returns it to the
 * athlete and the coach. An upload is read and validated, its samples go into separate records per
 * metric, and the rest is merged into the summary of that day. Records are found again through IDs
 * that are derived from their key parts, so nothing has to be looked up by search before a save.
 * Workout totals are recalculated with each save of a summary, and the workout routes call the
 * same function when workouts arrive later.
 */
import { createHash } from 'node:crypto'
import { Hono } from 'hono'
import { addDays } from '../../src/lib/dates'
import { mergeDeviceHealthSummaryForStorage } from '../../src/lib/device-health/merge/device-health-merge'
import { recalculateWorkoutTotals } from '../../src/lib/device-health/workouts/device-workout-display'
import type { DeviceHealthDailySummary, DeviceHealthSample } from '../../src/types/device-health'
import { type AuthenticatedEnv, requireAthleteId, requireCoachedAthleteId } from '../access'
import { type Input, readDayQuery, readDayRangeQuery, readInput } from '../input'
import type { Records, ServerHealthSummary } from '../records'
import type { Server } from '../server'

const PROVIDERS = ['apple-health', 'health-connect', 'direct-watch', 'huawei-health'] as const
const METRICS = ['heart_rate', 'oxygen_saturation', 'stress'] as const
export const RECENT_DAYS = 40
const ATHLETES_ONLY_MESSAGE = 'Only athlete accounts can view device health data'

export function deviceHealthRoutes(server: Server): Hono<AuthenticatedEnv> {
  const { records, today, respondIdempotently } = server
  const routes = new Hono<AuthenticatedEnv>()

  routes.get('/device-health/daily-summaries', c => {
    const athleteId = requireAthleteId(c, ATHLETES_ONLY_MESSAGE)
    // For 2026-03-11, this is 2026-01-30.
    const since = addDays(today(), -RECENT_DAYS)
    return c.json({ summaries: records.list('device-summary', { athleteId, since }) })
  })

  routes.get('/coach/athletes/:athleteId/device-health', c => {
    const athleteId = requireCoachedAthleteId(c, records)
    const days = readDayRangeQuery(c, today(), RECENT_DAYS)
    return c.json({ summaries: records.list('device-summary', { athleteId, ...days }) })
  })

  routes.get('/device-health/samples', c => {
    const athleteId = requireAthleteId(c, ATHLETES_ONLY_MESSAGE)
    const metric = c.req.query('metric') ?? 'heart_rate'
    // Without a day in the query, the samples of today are returned.
    const days = records.list('device-samples', { athleteId, day: readDayQuery(c) ?? today() })
    // Takes `samples` and `id` out of the record, so that each sample gets the athlete, day,
    // provider and metric but not the ID of the record that contains it. An unknown metric gives
    // an empty list, not an error.
    const samples = days
      .filter(day => day.metric === metric)
      .flatMap(({ samples, id, ...day }) => samples.map(sample => ({ ...day, ...sample, rawPayload: null })))
    return c.json({ samples })
  })

  routes.post('/device-health/daily-summaries', async c => {
    const athleteId = requireAthleteId(c, 'Only athlete accounts can sync device health data')
    const input = await readInput(c)
    // The body is read before this callback, because the callback is synchronous. Validation of
    // the fields happens inside it.
    return respondIdempotently(c, () => ({ summary: saveSummary(server, athleteId, input) }))
  })

  return routes
}

function saveSummary(server: Server, athleteId: string, input: Input): ServerHealthSummary {
  const { records, timestamp } = server
  const entryDate = input.day('entryDate')
  const provider = input.oneOf('provider', PROVIDERS)
  // The provider is part of the ID, so two providers have separate summaries for the same day.
  const id = createDeviceRecordId(athleteId, provider, entryDate)
  const stored = records.find('device-summary', id)
  const summary: ServerHealthSummary = {
    id,
    athleteId,
    ...readSummary(input),
    entryDate,
    provider,
    createdAt: stored?.createdAt ?? timestamp(),
    updatedAt: timestamp(),
  }
  // The summary has no field for samples, so they are stored on their own. A request without the
  // field leaves the stored samples untouched.
  if (input.has('samples')) saveSamples(server, summary, input.inputList('samples').map(readSample))
  // Merges the new data with the stored data, because a watch sends a day in several requests. A later
  // request without sleep data must not delete the sleep data.
  const merged = stored ? { ...summary, ...mergeDeviceHealthSummaryForStorage(stored, summary) } : summary
  // Must get the merged summary. With only the new data, the save would lose what earlier requests
  // have stored.
  return saveWithWorkoutTotals(records, merged)
}

/**
 * Saves the daily summary. Calculates its workout totals from the stored workouts, as soon as all workouts
 * that the provider has counted are stored.
 */
export function saveWithWorkoutTotals(records: Records, day: ServerHealthSummary): ServerHealthSummary {
  const { athleteId, entryDate, provider } = day
  const workouts = records.list('device-workout', { athleteId, day: entryDate })
  // A summary belongs to one provider, so workouts from other providers must not count towards its
  // totals. The samples aren't loaded, and the empty list stands in for them.
  const providerWorkouts = workouts
    .filter(workout => workout.provider === provider)
    .map(workout => ({ ...workout, samples: [] }))
  return records.save('device-summary', recalculateWorkoutTotals(day, providerWorkouts))
}

/** Returns the same ID for the same parts, so that a record that is sent again replaces the stored one. */
export function createDeviceRecordId(...parts: string[]): string {
  // JSON keeps the borders between the parts: `["a","bc"]` and `["ab","c"]` give different IDs,
  // while plain joining would give `abc` for both. The order of the parts matters too. If the
  // order or the encoding changes, stored records are no longer found under their IDs.
  return createHash('sha256').update(JSON.stringify(parts)).digest('hex').slice(0, 32)
}

/** Adds the samples to those of the same day. A new sample replaces a stored one with the same timestamp. */
function saveSamples(
  { records }: Server,
  { athleteId, entryDate, provider }: ServerHealthSummary,
  incoming: Pick<DeviceHealthSample, 'metric' | 'sampledAt' | 'value'>[],
): void {
  // Each metric of a day has its own record. Metrics without new samples are skipped, so their
  // records aren't rewritten.
  for (const metric of METRICS) {
    const metricSamples = incoming.filter(sample => sample.metric === metric)
    if (metricSamples.length === 0) continue
    const id = createDeviceRecordId(athleteId, provider, entryDate, metric)
    // If nothing is stored yet, the map is created from `undefined` and starts empty.
    const values = new Map(
      records.find('device-samples', id)?.samples.map(({ sampledAt, value }) => [sampledAt, value]),
    )
    // If the request contains the same timestamp twice for a metric, the later sample wins.
    for (const { sampledAt, value } of metricSamples) values.set(sampledAt, value)
    // Without a compare function, entries are compared as strings that begin with the timestamp.
    // This gives the order in time because the timestamps have a uniform ISO format.
    const samples = [...values].sort().map(([sampledAt, value]) => ({ sampledAt, value }))
    records.save('device-samples', { id, athleteId, entryDate, provider, metric, samples })
  }
}

function readSample(input: Input): Pick<DeviceHealthSample, 'metric' | 'sampledAt' | 'value'> {
  return {
    metric: input.oneOf('metric', METRICS),
    sampledAt: input.timestamp('sampledAt'),
    value: input.number('value', -1000, 1000),
  }
}

/**
 * A section that is null stays null, so the merge can tell that the request said nothing about it.
 * A section that was sent gets all of its measurement fields, with null for those that are
 * missing. The ID, the key fields and the times of the record are left to `saveSummary`.
 */
function readSummary(
  input: Input,
): Omit<DeviceHealthDailySummary, 'id' | 'athleteId' | 'entryDate' | 'provider' | 'createdAt' | 'updatedAt'> {
  const sleep = input.inputOrNull('sleep')
  const heartRate = input.inputOrNull('heartRate')
  const oxygen = input.inputOrNull('oxygenSaturation')
  const workout = input.inputOrNull('workout')
  return {
    sourceDevice: input.optionalText('sourceDevice', 200),
    sleep: sleep && {
      ...readMeasurements(sleep, [
        'awakeMinutes',
        'deepMinutes',
        'durationMinutes',
        'lightMinutes',
        'remMinutes',
        'score',
      ]),
      startTime: sleep.timestampOrNull('startTime'),
      endTime: sleep.timestampOrNull('endTime'),
    },
    heartRate:
      heartRate &&
      readMeasurements(heartRate, ['averageBpm', 'hrvRmssdMs', 'maxBpm', 'minBpm', 'restingBpm']),
    oxygenSaturation: oxygen && {
      ...readMeasurements(oxygen, ['averagePercent', 'latestPercent', 'maxPercent', 'minPercent']),
      sampleCount: oxygen.integer('sampleCount', 0, 1_000_000),
    },
    workout: workout && {
      ...readMeasurements(workout, [
        'activeCalories',
        'averageHeartRateBpm',
        'maxHeartRateBpm',
        'totalDistanceMeters',
        'totalDurationMinutes',
      ]),
      count: workout.integer('count', 0, 1000),
    },
    rawPayload: input.rawRecordOrNull('rawPayload'),
    syncedAt: input.timestamp('syncedAt'),
  }
}

/** Reads measured values by their field names. A missing value becomes null. */
export function readMeasurements<Name extends string>(
  input: Input,
  names: readonly Name[],
): Record<Name, number | null> {
  // One wide range serves all measurements, from minutes of sleep to metres. It isn't a check of
  // whether a value is plausible for its field.
  const entries = names.map(name => [name, input.numberOrNull(name, -1_000_000, 100_000_000)])
  return Object.fromEntries(entries)
}
