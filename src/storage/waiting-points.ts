/**
 * The points of workouts that wait for the server. A watch may have one for every second of two hours, so they are
 * stored in columns, a few characters a point. The phone's health store still has them: on a full phone they go before
 * anything that cannot be read again, and the day is read once more when the server has the rest.
 */
import { getSentPoints } from '../lib/device-health/workouts/sent-points'
import { isRecord } from '../lib/guards'
import type { DeviceWorkout, DeviceWorkoutSample } from '../types/device-health'

/** The same in every point, or one value for each. */
type Column = { all: unknown } | { each: unknown[] }

interface PackedPoints {
  count: number
  /** In milliseconds. */
  start: number
  /** From each point to the next. */
  steps: Column
  values: Record<string, Column>
}

/** Stands in the raw record of a workout whose points have given way. */
const LEFT_OUT = 'pointsLeftOut'

/** Until they have been read again: the server keeps the mark beside them. */
export const areWorkoutPointsLeftOut = ({ rawPayload, sampleCount, samples }: DeviceWorkout): boolean =>
  rawPayload?.[LEFT_OUT] === true && !sampleCount && samples.length === 0

/** What the stored copy needs of the raw record, so that the day is read once more. */
export const keepPointsLeftOut = (workout: DeviceWorkout): DeviceWorkout['rawPayload'] =>
  areWorkoutPointsLeftOut(workout) ? { [LEFT_OUT]: true } : null

/** A write as it waits in the queue. */
export function packQueuedPoints<Action>(action: Action): Action {
  return changeWorkouts(action, workout =>
    Array.isArray(workout['samples']) ? { ...workout, samples: packPoints(workout['samples']) } : workout,
  )
}

/** The same write as it is sent. Earlier versions kept the way of a run with it. */
export function unpackQueuedPoints<Action>(action: Action): Action {
  return changeWorkouts(action, workout =>
    isRecord(workout['samples'])
      ? { ...workout, samples: getSentPoints(unpackPoints(workout['samples'])) }
      : workout,
  )
}

/** The write without the points that the phone's health store can give again; null when it has none. */
export function leaveOutPoints<Action>(action: Action): Action | null {
  let hasPoints = false
  const left = changeWorkouts(action, workout => {
    const { provider, rawPayload, samples } = workout
    const count = isRecord(samples) ? samples['count'] : Array.isArray(samples) && samples.length
    if (!count || provider === 'direct-watch') return workout
    hasPoints = true
    return {
      ...workout,
      samples: [],
      rawPayload: { ...(isRecord(rawPayload) && rawPayload), [LEFT_OUT]: true },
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

/** Points that are not as the application writes them stay as they are. */
function packPoints(samples: readonly DeviceWorkoutSample[]): PackedPoints | readonly DeviceWorkoutSample[] {
  const times = samples.map(sample => Date.parse(sample?.sampleTime))
  const [start] = times
  const isSound = times.every(
    (time, index) => !Number.isNaN(time) && new Date(time).toISOString() === samples[index]?.sampleTime,
  )
  if (start === undefined || !isSound) return samples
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

function unpackPoints(packed: Record<string, unknown>): Record<string, unknown>[] {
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
