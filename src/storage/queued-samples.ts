/**
 * Stores the samples of queued workouts in a compact form, because a watch may record one sample per second
 * for hours. If the storage is full, samples that can be read again from the phone's health store are
 * removed. The workout is marked then, and its day is read again later.
 */
import { prepareSamplesForSending } from '../lib/device-health/workouts/samples-for-sending'
import { isRecord } from '../lib/guards'
import type { DeviceWorkout, DeviceWorkoutSample } from '../types/device-health'

/** The values of one field: a single value for all samples, or one for each. */
type Column = { all: unknown } | { each: unknown[] }

interface PackedSamples {
  count: number
  /** The time of the first sample in milliseconds. */
  start: number
  /** The time between each sample and the next one. */
  steps: Column
  values: Record<string, Column>
}

/** The field of `rawPayload` that marks a workout whose samples were removed. */
const SAMPLES_MISSING_FIELD = 'pointsLeftOut'

/**
 * True if the samples were removed and have not been read again yet. The mark alone doesn't say this, because
 * the server keeps it when the samples have arrived.
 */
export const areWorkoutSamplesMissing = ({ rawPayload, sampleCount, samples }: DeviceWorkout): boolean =>
  rawPayload?.[SAMPLES_MISSING_FIELD] === true && !sampleCount && samples.length === 0

/**
 * Returns a `rawPayload` that contains only the mark for removed samples, or null if no samples are missing.
 */
export const pickMissingSamplesMark = (workout: DeviceWorkout): DeviceWorkout['rawPayload'] =>
  areWorkoutSamplesMissing(workout) ? { [SAMPLES_MISSING_FIELD]: true } : null

/** Packs the samples of a write before it is stored in the queue. */
export function packQueuedSamples<Action>(action: Action): Action {
  return changeWorkouts(action, workout =>
    Array.isArray(workout['samples']) ? { ...workout, samples: packSamples(workout['samples']) } : workout,
  )
}

/** Unpacks the samples of a queued write. Also removes GPS positions, which older app versions stored. */
export function unpackQueuedSamples<Action>(action: Action): Action {
  return changeWorkouts(action, workout =>
    isRecord(workout['samples'])
      ? { ...workout, samples: prepareSamplesForSending(unpackSamples(workout['samples'])) }
      : workout,
  )
}

/**
 * Returns the write without samples that can be read again from the phone's health store, or null if it has
 * none.
 */
export function withoutRereadableSamples<Action>(action: Action): Action | null {
  let hasPoints = false
  const left = changeWorkouts(action, workout => {
    const { provider, rawPayload, samples } = workout
    const count = isRecord(samples) ? samples['count'] : Array.isArray(samples) && samples.length
    if (!count || provider === 'direct-watch') return workout
    hasPoints = true
    return {
      ...workout,
      samples: [],
      rawPayload: { ...(isRecord(rawPayload) && rawPayload), [SAMPLES_MISSING_FIELD]: true },
    }
  })
  return hasPoints ? left : null
}

function changeWorkouts<Action>(
  action: Action,
  change: (workout: Record<string, unknown>) => Record<string, unknown>,
): Action {
  if (!isRecord(action) || action['kind'] !== 'device-workouts' || !isRecord(action['body'])) return action
  const { workouts } = action['body']
  if (!Array.isArray(workouts)) return action
  const changed = workouts.map(workout => (isRecord(workout) ? change(workout) : workout))
  return { ...action, body: { ...action['body'], workouts: changed } }
}

/** Returns the samples unchanged if their times are not in the format that the app writes. */
function packSamples(
  samples: readonly DeviceWorkoutSample[],
): PackedSamples | readonly DeviceWorkoutSample[] {
  const times = samples.map(sample => Date.parse(sample?.sampleTime))
  const [start] = times
  const isValid = times.every(
    (time, index) => !Number.isNaN(time) && new Date(time).toISOString() === samples[index]?.sampleTime,
  )
  if (start === undefined || !isValid) return samples
  const names = Object.keys(samples[0] ?? {}).filter(name => name !== 'sampleTime')
  const values = names.map(name => [name, toColumn(samples.map(sample => Reflect.get(sample, name)))])
  return {
    count: samples.length,
    start,
    steps: toColumn(times.slice(1).map((time, index) => time - (times[index] ?? time))),
    values: Object.fromEntries(values),
  }
}

function toColumn(each: unknown[]): Column {
  const [first = null] = each
  const text = JSON.stringify(first)
  const isSame = each.every(value => value === first || (isRecord(value) && JSON.stringify(value) === text))
  return isSame ? { all: first } : { each }
}

function unpackSamples(packed: Record<string, unknown>): Record<string, unknown>[] {
  const { count, start, steps, values } = packed
  if (typeof count !== 'number' || typeof start !== 'number' || !isRecord(values)) return []
  let time = start
  return Array.from({ length: count }, (_, index) => {
    if (index > 0) time += Number(readColumn(steps, index - 1))
    const fields = Object.entries(values).map(([name, column]) => [name, readColumn(column, index)])
    return { ...Object.fromEntries(fields), sampleTime: new Date(time).toISOString() }
  })
}

function readColumn(column: unknown, index: number): unknown {
  if (!isRecord(column)) return null
  return Array.isArray(column['each']) ? column['each'][index] : column['all']
}
