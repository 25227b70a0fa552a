/*
 * Stores the workouts that an athlete's device sends, and links them to blocks or exercises of
 * training plans. Athletes and coaches have separate paths that share the same handlers; the paths
 * differ only in how the athlete is determined. Samples are kept in their own records and are
 * joined to a workout only when a response needs them. After an upload, the daily summaries of the
 * affected days are saved again, so that their workout totals follow the stored workouts.
 */
import { type Context, Hono } from 'hono'
import { addDays } from '../../src/lib/dates'
import { findStoredWorkoutDate } from '../../src/lib/device-health/workouts/stored-workout-date'
import {
  mergeWorkoutRecords,
  mergeWorkoutSamples,
} from '../../src/lib/device-health/workouts/workout-records'
import { getPlanSessionsWithHistory } from '../../src/lib/training/plans/session-cancellation'
import type { DeviceWorkout, DeviceWorkoutLink, DeviceWorkoutSample } from '../../src/types/device-health'
import {
  type AuthenticatedEnv,
  requireAthleteId,
  requireAthletePlan,
  requireCoachedAthleteId,
} from '../access'
import { Refusal } from '../http-error'
import { type Input, readDayRangeQuery, readInput } from '../input'
import type { Records, ServerWorkout } from '../records'
import type { Server } from '../server'
import { createDeviceRecordId, RECENT_DAYS, readMeasurements, saveWithWorkoutTotals } from './device-health'

export function deviceWorkoutRoutes(server: Server): Hono<AuthenticatedEnv> {
  const { records, today, respondIdempotently } = server
  const routes = new Hono<AuthenticatedEnv>()

  const listWorkouts = (c: Context, athleteId: string) => {
    // Samples are included unless the query says exactly `includeSamples=false`.
    const days = readDayRangeQuery(c, today(), RECENT_DAYS)
    const workouts = records.list('device-workout', { athleteId, ...days })
    return c.json(
      buildWorkoutsResponse(records, workouts, { includeSamples: c.req.query('includeSamples') !== 'false' }),
    )
  }
  // A repeated request is harmless without `respondIdempotently`, because `saveLink` derives the
  // same ID from the same input.
  const createLink = async (c: Context, athleteId: string) =>
    c.json({ link: saveLink(records, athleteId, await readInput(c)) })
  const deleteLink = (c: Context, athleteId: string) => {
    const link = records.find('device-workout-link', c.req.param('linkId') ?? '')
    // A link that doesn't exist and a link of another athlete get the same answer. If no link is
    // found, its athlete is `undefined`, which differs from every athlete ID.
    if (link?.athleteId !== athleteId) throw new Refusal(404, 'Workout link not found')
    records.delete('device-workout-link', link.id)
    return c.body(null, 204)
  }

  const requireSelf = (c: Context<AuthenticatedEnv>) =>
    requireAthleteId(c, 'Only athlete accounts can view device health data')
  routes.get('/device-health/workouts', c => listWorkouts(c, requireSelf(c)))
  routes.post('/device-health/workout-links', c => createLink(c, requireSelf(c)))
  routes.delete('/device-health/workout-links/:linkId', c => deleteLink(c, requireSelf(c)))

  const requireAthleteInPath = (c: Context<AuthenticatedEnv>) => requireCoachedAthleteId(c, records)
  routes.get('/coach/athletes/:athleteId/device-workouts', c => listWorkouts(c, requireAthleteInPath(c)))
  routes.post('/coach/athletes/:athleteId/device-workout-links', c => createLink(c, requireAthleteInPath(c)))
  routes.delete('/coach/athletes/:athleteId/device-workout-links/:linkId', c =>
    deleteLink(c, requireAthleteInPath(c)),
  )

  routes.post('/device-health/workouts', async c => {
    const athleteId = requireAthleteId(c, 'Only athlete accounts can sync device health data')
    const input = await readInput(c)
    return respondIdempotently(c, () => {
      const entryDate = input.day('entryDate')
      // Has to be the same string as in the daily summary, because the ID of the summary below is
      // derived from it.
      const provider = input.text('provider', 100)
      const workouts = input.inputList('workouts').map(workout => {
        const id = createDeviceRecordId(athleteId, provider, workout.text('sourceWorkoutId', 1000))
        return saveWorkout(records, { id, athleteId, entryDate, provider }, workout)
      })
      // A workout can be stored on another day than the one in the request. If a request for
      // 2026-03-11 contains a workout that stays on 2026-03-10, the totals of both days are
      // recalculated. The set prevents repeated work when several workouts share a day.
      for (const date of new Set([entryDate, ...workouts.map(workout => workout.entryDate)])) {
        const day = records.find('device-summary', createDeviceRecordId(athleteId, provider, date))
        // A day without a summary is skipped. Its totals are calculated when the summary arrives,
        // because saving a summary reads the stored workouts.
        if (day) saveWithWorkoutTotals(records, day)
      }
      return buildWorkoutsResponse(records, workouts, { includeSamples: true })
    })
  })

  return routes
}

/** Returns the workouts and their links to blocks of training plans. */
function buildWorkoutsResponse(
  records: Records,
  workouts: ServerWorkout[],
  { includeSamples }: { includeSamples: boolean },
) {
  // Links are stored per athlete and not per workout, so all links of the athletes are read and
  // then reduced to the workouts in this response. The map makes this a single lookup per link. An
  // empty list of workouts gives no athletes and therefore no links.
  const workoutsById = new Map(workouts.map(workout => [workout.id, workout]))
  const athleteIds = new Set(workouts.map(({ athleteId }) => athleteId))
  const links = [...athleteIds]
    .flatMap(athleteId => records.list('device-workout-link', { athleteId }))
    .flatMap(link => {
      const workout = workoutsById.get(link.deviceWorkoutId)
      return workout ? [{ ...link, workout: withoutSamples(workout) }] : []
    })
  return {
    workouts: workouts.map(workout =>
      includeSamples ? withStoredSamples(records, workout) : withoutSamples(workout),
    ),
    links,
  }
}

function withStoredSamples(records: Records, workout: ServerWorkout): DeviceWorkout {
  // A workout that was sent without samples has no record for them and gets an empty list.
  return { ...workout, samples: records.find('workout-samples', workout.id)?.samples ?? [] }
}

function withoutSamples(workout: ServerWorkout): DeviceWorkout {
  return { ...workout, samples: [] }
}

/**
 * Merges the workout with the stored record of the same ID and saves it. The workout stays on the day on
 * which it was first stored.
 */
function saveWorkout(
  records: Records,
  recordKey: Pick<ServerWorkout, 'id' | 'athleteId' | 'entryDate' | 'provider'>,
  input: Input,
): ServerWorkout {
  const { id } = recordKey
  const stored = records.find('device-workout', id)
  const newSamples = input.has('samples') ? input.inputList('samples').map(readSample) : []
  // Stored samples are read even if the request has none, because `sampleCount` must count all of
  // them.
  const samples = mergeWorkoutSamples(records.find('workout-samples', id)?.samples ?? [], newSamples)
  // Without new samples, the stored list is already complete and isn't written again.
  if (newSamples.length > 0) records.save('workout-samples', { id, samples })
  const workout = {
    ...recordKey,
    ...readMeasurements(input, [
      'activeCalories',
      'averageHeartRateBpm',
      'distanceMeters',
      'durationMinutes',
      'maxHeartRateBpm',
      'minHeartRateBpm',
    ]),
    startTime: input.timestamp('startTime'),
    endTime: input.timestamp('endTime'),
    rawPayload: input.rawRecordOrNull('rawPayload'),
    sourceDevice: input.optionalText('sourceDevice', 200),
    sourceWorkoutId: input.text('sourceWorkoutId', 1000),
    syncedAt: input.timestamp('syncedAt'),
    workoutType: input.text('workoutType', 200),
    sampleCount: samples.length,
  }
  // Only an existing record needs merging. The ID comes from the athlete, the provider and the
  // source's workout ID, so a workout that is sent again finds its earlier version here.
  const merged = stored ? mergeWorkoutRecords(stored, workout) : workout
  // Compares with the workouts stored so far, including those saved earlier in the same request.
  // The search has to cover the days around the requested one, because the workout may have been
  // stored under a neighbouring date.
  const entryDate = findStoredWorkoutDate(listWorkoutsAround(records, recordKey), workout)
  // The order matters: `recordKey` contains the requested date, and the `entryDate` after it
  // replaces that date. If they were swapped, the workout would move to the day of the latest
  // request. `sampleCount` comes last so that it matches the merged samples and not the count of
  // an older record.
  return records.save('device-workout', { ...merged, ...recordKey, entryDate, sampleCount: samples.length })
}

/**
 * Returns the workouts from two days before to two days after the date. In the time zones farthest apart, the
 * same moment can be two calendar days apart.
 */
function listWorkoutsAround(
  records: Records,
  { athleteId, entryDate }: Pick<ServerWorkout, 'athleteId' | 'entryDate'>,
): ServerWorkout[] {
  // For 2026-03-11, this covers 2026-03-09 to 2026-03-13.
  return records.list('device-workout', {
    athleteId,
    since: addDays(entryDate, -2),
    until: addDays(entryDate, 2),
  })
}

function readSample(input: Input): DeviceWorkoutSample {
  return {
    ...readMeasurements(input, [
      'distanceMeters',
      'heartRateBpm',
      'oxygenSaturationPercent',
      'paceSecondsPerKm',
      'speedMetersPerSecond',
    ]),
    rawPayload: input.rawRecordOrNull('rawPayload'),
    sampleTime: input.timestamp('sampleTime'),
  }
}

/** Links a workout to a block or an exercise of the athlete's training plan. */
function saveLink(records: Records, athleteId: string, input: Input): DeviceWorkoutLink {
  // The plan is checked first, because the block is searched only within this plan. A block of
  // another plan is therefore never found.
  const plan = requireAthletePlan(records, athleteId, input.text('assignedPlanId'))
  const blocks = getPlanSessionsWithHistory(plan).flatMap(session => session.blocks)
  const block = blocks.find(({ id }) => id === input.text('assignedBlockId'))
  const workout = records.find('device-workout', input.text('deviceWorkoutId'))
  // An empty text becomes null, which means that the link applies to the whole block.
  const exerciseId = input.optionalText('assignedExerciseId') || null
  if (!block) throw new Refusal(404, 'Assigned block was not found for this plan')
  // Also covers a workout that doesn't exist, so the answer doesn't reveal that another athlete
  // has a workout with this ID.
  if (workout?.athleteId !== athleteId) throw new Refusal(404, 'Device workout not found')
  // A block without exercises refuses every exercise ID.
  if (exerciseId && !block.exercises?.some(({ id }) => id === exerciseId)) {
    throw new Refusal(404, 'Assigned exercise was not found for this block')
  }
  // The ID contains all four parts of the link. Linking the same workout to the same target again
  // saves the same record, while links to different exercises of a block exist side by side.
  const link = records.save('device-workout-link', {
    id: createDeviceRecordId(workout.id, plan.id, block.id, exerciseId ?? ''),
    athleteId,
    assignedPlanId: plan.id,
    assignedBlockId: block.id,
    assignedExerciseId: exerciseId,
    deviceWorkoutId: workout.id,
  })
  // The workout is added only to the response. The stored link contains just its ID, so lists of
  // links show the workout as it is stored at that time.
  return { ...link, workout: withoutSamples(workout) }
}
