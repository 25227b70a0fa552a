import { type Context, Hono } from 'hono'
import { addDays } from '../../src/lib/dates'
import { findFiledDay } from '../../src/lib/device-health/workouts/filed-day'
import { joinWorkoutRecords, joinWorkoutSamples } from '../../src/lib/device-health/workouts/one-training'
import { getPlanSessionsWithHistory } from '../../src/lib/training/plans/session-cancellation'
import type { DeviceWorkout, DeviceWorkoutLink, DeviceWorkoutSample } from '../../src/types/device-health'
import { requireAthlete, requireCoachedAthlete, requireOwnPlan, type SignedIn } from '../access'
import { type Input, readAskedDays, readInput } from '../input'
import type { Records, ServerWorkout } from '../records'
import { Refusal } from '../refusal'
import type { Server } from '../server'
import { createDeviceRecordId, RECENT_DAYS, readFigures, saveWithTotals } from './device-health'

export function deviceWorkoutRoutes(server: Server): Hono<SignedIn> {
  const { records, today, once } = server
  const routes = new Hono<SignedIn>()

  const listWorkouts = (c: Context, athleteId: string) => {
    const days = readAskedDays(c, today(), RECENT_DAYS)
    const workouts = records.list('device-workout', { athleteId, ...days })
    return c.json(presentWorkouts(records, workouts, c.req.query('includeSamples') !== 'false'))
  }
  const createLink = async (c: Context, athleteId: string) =>
    c.json({ link: saveLink(records, athleteId, await readInput(c)) })
  const deleteLink = (c: Context, athleteId: string) => {
    const link = records.find('device-workout-link', c.req.param('linkId') ?? '')
    if (link?.athleteId !== athleteId) throw new Refusal(404, 'Workout link not found')
    records.remove('device-workout-link', link.id)
    return c.body(null, 204)
  }

  const self = (c: Context<SignedIn>) =>
    requireAthlete(c, 'Only athlete accounts can view device health data')
  routes.get('/device-health/workouts', c => listWorkouts(c, self(c)))
  routes.post('/device-health/workout-links', c => createLink(c, self(c)))
  routes.delete('/device-health/workout-links/:linkId', c => deleteLink(c, self(c)))

  const coached = (c: Context<SignedIn>) => requireCoachedAthlete(c, records)
  routes.get('/coach/athletes/:athleteId/device-workouts', c => listWorkouts(c, coached(c)))
  routes.post('/coach/athletes/:athleteId/device-workout-links', c => createLink(c, coached(c)))
  routes.delete('/coach/athletes/:athleteId/device-workout-links/:linkId', c => deleteLink(c, coached(c)))

  routes.post('/device-health/workouts', async c => {
    const athleteId = requireAthlete(c, 'Only athlete accounts can sync device health data')
    const input = await readInput(c)
    return once(c, () => {
      const [entryDate, provider] = [input.day('entryDate'), input.text('provider', 100)]
      const workouts = input.inputs('workouts').map(workout => {
        const id = createDeviceRecordId(athleteId, provider, workout.text('sourceWorkoutId', 1000))
        return saveWorkout(records, { id, athleteId, entryDate, provider }, workout)
      })
      for (const date of new Set([entryDate, ...workouts.map(workout => workout.entryDate)])) {
        const day = records.find('device-summary', createDeviceRecordId(athleteId, provider, date))
        if (day) saveWithTotals(records, day)
      }
      return presentWorkouts(records, workouts, true)
    })
  })

  return routes
}

function presentWorkouts(records: Records, workouts: ServerWorkout[], withSamples: boolean) {
  const presented = workouts.map(workout => presentWorkout(records, workout, withSamples))
  const ids = new Map(workouts.map(workout => [workout.id, workout]))
  const athletes = new Set(workouts.map(({ athleteId }) => athleteId))
  const links = [...athletes]
    .flatMap(athleteId => records.list('device-workout-link', { athleteId }))
    .flatMap(link => {
      const workout = ids.get(link.deviceWorkoutId)
      return workout ? [{ ...link, workout: presentWorkout(records, workout, false) }] : []
    })
  return { workouts: presented, links }
}

function presentWorkout(records: Records, workout: ServerWorkout, withSamples: boolean): DeviceWorkout {
  const samples = withSamples ? records.find('workout-samples', workout.id)?.samples : undefined
  return { ...workout, samples: samples ?? [] }
}

function saveWorkout(
  records: Records,
  place: Pick<ServerWorkout, 'id' | 'athleteId' | 'entryDate' | 'provider'>,
  input: Input,
): ServerWorkout {
  const { id } = place
  const stored = records.find('device-workout', id)
  const read = input.has('samples') ? input.inputs('samples').map(readSample) : []
  const samples = joinWorkoutSamples(records.find('workout-samples', id)?.samples ?? [], read)
  if (read.length > 0) records.save('workout-samples', { id, samples })
  const workout = {
    ...place,
    ...readFigures(input, [
      'activeCalories',
      'averageHeartRateBpm',
      'distanceMeters',
      'durationMinutes',
      'maxHeartRateBpm',
      'minHeartRateBpm',
    ]),
    startTime: input.moment('startTime'),
    endTime: input.moment('endTime'),
    rawPayload: input.recordOrNull('rawPayload'),
    sourceDevice: input.note('sourceDevice', 200),
    sourceWorkoutId: input.text('sourceWorkoutId', 1000),
    syncedAt: input.moment('syncedAt'),
    workoutType: input.text('workoutType', 200),
    sampleCount: samples.length,
  }
  const joined = stored ? joinWorkoutRecords(stored, workout) : workout
  const entryDate = findFiledDay(listNeighbours(records, place), workout)
  return records.save('device-workout', { ...joined, ...place, entryDate, sampleCount: samples.length })
}

/** The same moment may be two calendar days apart at the two ends of the world. */
function listNeighbours(
  records: Records,
  { athleteId, entryDate }: Pick<ServerWorkout, 'athleteId' | 'entryDate'>,
): ServerWorkout[] {
  const [since, until] = [addDays(entryDate, -2), addDays(entryDate, 2)]
  return records.list('device-workout', { athleteId, since, until })
}

function readSample(input: Input): DeviceWorkoutSample {
  return {
    ...readFigures(input, [
      'distanceMeters',
      'heartRateBpm',
      'oxygenSaturationPercent',
      'paceSecondsPerKm',
      'speedMetersPerSecond',
    ]),
    rawPayload: input.recordOrNull('rawPayload'),
    sampleTime: input.moment('sampleTime'),
  }
}

function saveLink(records: Records, athleteId: string, input: Input): DeviceWorkoutLink {
  const plan = requireOwnPlan(records, athleteId, input.text('assignedPlanId'))
  const blocks = getPlanSessionsWithHistory(plan).flatMap(session => session.blocks)
  const block = blocks.find(({ id }) => id === input.text('assignedBlockId'))
  const workout = records.find('device-workout', input.text('deviceWorkoutId'))
  const exerciseId = input.note('assignedExerciseId') || null
  if (!block) throw new Refusal(404, 'Assigned block was not found for this plan')
  if (workout?.athleteId !== athleteId) throw new Refusal(404, 'Device workout not found')
  if (exerciseId && !block.exercises?.some(({ id }) => id === exerciseId)) {
    throw new Refusal(404, 'Assigned exercise was not found for this block')
  }
  const link = records.save('device-workout-link', {
    id: createDeviceRecordId(workout.id, plan.id, block.id, exerciseId ?? ''),
    athleteId,
    assignedPlanId: plan.id,
    assignedBlockId: block.id,
    assignedExerciseId: exerciseId,
    deviceWorkoutId: workout.id,
  })
  return { ...link, workout: presentWorkout(records, workout, false) }
}
