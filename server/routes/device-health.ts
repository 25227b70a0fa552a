import { createHash } from 'node:crypto'
import { Hono } from 'hono'
import { addDays } from '../../src/lib/dates'
import { mergeDeviceHealthSummaryForStorage } from '../../src/lib/device-health/merge/device-health-merge'
import { putWorkoutTotalsRight } from '../../src/lib/device-health/workouts/device-workout-display'
import type { DeviceHealthDailySummary, DeviceHealthSample } from '../../src/types/device-health'
import { requireAthlete, requireCoachedAthlete, type SignedIn } from '../access'
import { type Input, readAskedDay, readAskedDays, readInput } from '../input'
import type { Records, ServerSummary } from '../records'
import type { Server } from '../server'

const PROVIDERS = ['apple-health', 'health-connect', 'direct-watch', 'huawei-health'] as const
const METRICS = ['heart_rate', 'oxygen_saturation', 'stress'] as const
export const RECENT_DAYS = 40
const READERS_ONLY = 'Only athlete accounts can view device health data'

export function deviceHealthRoutes(server: Server): Hono<SignedIn> {
  const { records, today, once } = server
  const routes = new Hono<SignedIn>()

  routes.get('/device-health/daily-summaries', c => {
    const athleteId = requireAthlete(c, READERS_ONLY)
    const since = addDays(today(), -RECENT_DAYS)
    return c.json({ summaries: records.list('device-summary', { athleteId, since }) })
  })

  routes.get('/coach/athletes/:athleteId/device-health', c => {
    const athleteId = requireCoachedAthlete(c, records)
    const days = readAskedDays(c, today(), RECENT_DAYS)
    return c.json({ summaries: records.list('device-summary', { athleteId, ...days }) })
  })

  routes.get('/device-health/samples', c => {
    const athleteId = requireAthlete(c, READERS_ONLY)
    const metric = c.req.query('metric') ?? 'heart_rate'
    const days = records.list('device-samples', { athleteId, day: readAskedDay(c) ?? today() })
    const samples = days
      .filter(day => day.metric === metric)
      .flatMap(({ samples, id, ...day }) => samples.map(sample => ({ ...day, ...sample, rawPayload: null })))
    return c.json({ samples })
  })

  routes.post('/device-health/daily-summaries', async c => {
    const athleteId = requireAthlete(c, 'Only athlete accounts can sync device health data')
    const input = await readInput(c)
    return once(c, () => ({ summary: saveSummary(server, athleteId, input) }))
  })

  return routes
}

function saveSummary(server: Server, athleteId: string, input: Input): ServerSummary {
  const { records, timestamp } = server
  const entryDate = input.day('entryDate')
  const provider = input.oneOf('provider', PROVIDERS)
  const id = createDeviceRecordId(athleteId, provider, entryDate)
  const stored = records.find('device-summary', id)
  const summary: ServerSummary = {
    id,
    athleteId,
    ...readSummary(input),
    entryDate,
    provider,
    createdAt: stored?.createdAt ?? timestamp(),
    updatedAt: timestamp(),
  }
  if (input.has('samples')) saveSamples(server, summary, input.inputs('samples').map(readSample))
  // A day arrives piece by piece; a later reading that lacks the night does not erase it.
  const merged = stored ? { ...summary, ...mergeDeviceHealthSummaryForStorage(stored, summary) } : summary
  return saveWithTotals(records, merged)
}

/** The trainings of a day have the last word on what they come to. */
export function saveWithTotals(records: Records, day: ServerSummary): ServerSummary {
  const { athleteId, entryDate, provider } = day
  const workouts = records.list('device-workout', { athleteId, day: entryDate })
  const own = workouts
    .filter(workout => workout.provider === provider)
    .map(workout => ({ ...workout, samples: [] }))
  return records.save('device-summary', putWorkoutTotalsRight(day, own))
}

/** The same source record always finds its place again. */
export function createDeviceRecordId(...parts: string[]): string {
  return createHash('sha256').update(JSON.stringify(parts)).digest('hex').slice(0, 32)
}

/** Samples of a moment that is known already are replaced, others are added. */
function saveSamples(
  { records }: Server,
  { athleteId, entryDate, provider }: ServerSummary,
  incoming: Pick<DeviceHealthSample, 'metric' | 'sampledAt' | 'value'>[],
): void {
  for (const metric of METRICS) {
    const ofMetric = incoming.filter(sample => sample.metric === metric)
    if (ofMetric.length === 0) continue
    const id = createDeviceRecordId(athleteId, provider, entryDate, metric)
    const values = new Map(
      records.find('device-samples', id)?.samples.map(({ sampledAt, value }) => [sampledAt, value]),
    )
    for (const { sampledAt, value } of ofMetric) values.set(sampledAt, value)
    const samples = [...values].sort().map(([sampledAt, value]) => ({ sampledAt, value }))
    records.save('device-samples', { id, athleteId, entryDate, provider, metric, samples })
  }
}

function readSample(input: Input): Pick<DeviceHealthSample, 'metric' | 'sampledAt' | 'value'> {
  return {
    metric: input.oneOf('metric', METRICS),
    sampledAt: input.moment('sampledAt'),
    value: input.number('value', -1000, 1000),
  }
}

function readSummary(
  input: Input,
): Omit<DeviceHealthDailySummary, 'id' | 'athleteId' | 'entryDate' | 'provider' | 'createdAt' | 'updatedAt'> {
  const [sleep, heartRate] = [input.inputOrNull('sleep'), input.inputOrNull('heartRate')]
  const [oxygen, workout] = [input.inputOrNull('oxygenSaturation'), input.inputOrNull('workout')]
  return {
    sourceDevice: input.note('sourceDevice', 200),
    sleep: sleep && {
      ...readFigures(sleep, [
        'awakeMinutes',
        'deepMinutes',
        'durationMinutes',
        'lightMinutes',
        'remMinutes',
        'score',
      ]),
      startTime: sleep.momentOrNull('startTime'),
      endTime: sleep.momentOrNull('endTime'),
    },
    heartRate:
      heartRate && readFigures(heartRate, ['averageBpm', 'hrvRmssdMs', 'maxBpm', 'minBpm', 'restingBpm']),
    oxygenSaturation: oxygen && {
      ...readFigures(oxygen, ['averagePercent', 'latestPercent', 'maxPercent', 'minPercent']),
      sampleCount: oxygen.whole('sampleCount', 0, 1_000_000),
    },
    workout: workout && {
      ...readFigures(workout, [
        'activeCalories',
        'averageHeartRateBpm',
        'maxHeartRateBpm',
        'totalDistanceMeters',
        'totalDurationMinutes',
      ]),
      count: workout.whole('count', 0, 1000),
    },
    rawPayload: input.recordOrNull('rawPayload'),
    syncedAt: input.moment('syncedAt'),
  }
}

/** Figures as a watch may give them; null for one that it lacks. */
export function readFigures<Name extends string>(
  input: Input,
  names: readonly Name[],
): Record<Name, number | null> {
  const figures = names.map(name => [name, input.numberOrNull(name, -1_000_000, 100_000_000)])
  return Object.fromEntries(figures)
}
