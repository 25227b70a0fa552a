import type { MobileApiClient } from '../../api/client'
import { markDirectWatchRawCacheDelivered } from '../../integrations/direct-watch/raw-cache'
import { getDeviceWorkoutById } from '../../lib/device-health/day/device-health-day'
import { normalizeDeviceHealthDailySummaryForStorage } from '../../lib/device-health/day/device-health-sleep'
import { mergeDeviceHealthSummaryForStorage } from '../../lib/device-health/merge/device-health-merge'
import {
  normalizeDeviceHealthPayloadForSubmit,
  replaceDeviceHealthSamplesForDay,
  upsertDeviceHealthSummary,
  upsertDeviceWorkoutLinks,
  upsertDeviceWorkouts,
} from '../../lib/device-health/merge/device-health-upserts'
import { recalculateWorkoutTotals } from '../../lib/device-health/workouts/device-workout-display'
import { prepareSamplesForSending } from '../../lib/device-health/workouts/samples-for-sending'
import { areDeviceWorkoutSamplesMissing } from '../../lib/device-health/workouts/workout-context'
import { toFriendlyError } from '../../lib/friendly-error'
import { groupBy } from '../../lib/lists'
import { isCoachRole } from '../../lib/selection'
import { filterValid } from '../../storage/valid-fields'
import { isSample, isSummary, isWorkout, isWorkoutLink } from '../../storage/valid-snapshot'
import type {
  DeviceHealthDailySummary,
  DeviceHealthPayload,
  DeviceHealthSample,
  DeviceHealthSampleMetric,
  DeviceWorkout,
  DeviceWorkoutLink,
  DeviceWorkoutsPayload,
} from '../../types/device-health'
import type { MobileDataSnapshot } from '../../types/snapshot'
import type { SubmitOutcome } from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import type { SignedInUser } from '../common/sign-in'
import type { SubmitOptions } from '../outbox/submit.actions'
import { createDayFinder, joinWaitingDay, joinWaitingWorkouts } from './waiting-writes'

/** The points of one metric, as the server has them after a write. */
interface MetricSamples {
  metric: DeviceHealthSampleMetric
  samples: DeviceHealthSample[]
}

interface WorkoutsAnswer {
  workouts: DeviceWorkout[]
  links?: DeviceWorkoutLink[]
}

/**
 * Takes what a device has recorded to the server, and what the server makes of it into the phone's copy. An answer
 * may lack anything: the server has the write by then, and a failure over it would send the write once more.
 */
export class HealthWriteActions {
  constructor(private readonly app: MobileApp) {}

  submitDeviceHealthPayload(
    payload: DeviceHealthPayload,
    options: SubmitOptions = {},
  ): Promise<SubmitOutcome> {
    const { app } = this
    const { api, isCurrent, ownerId } = this.captureAthlete(options)
    const body = normalizeDeviceHealthPayloadForSubmit(joinWaitingDay(payload, ownerId), app.state.data)
    const send = async (idempotencyKey: string): Promise<void> => {
      const answer = await api.submitDeviceHealthSummary(body, idempotencyKey)
      if (isCurrent()) markDirectWatchRawCacheDelivered(body)
      const [summary] = filterValid([answer?.summary], isSummary)
      if (!summary || !isCurrent()) return
      const samples = await readSamples(api, body)
      if (isCurrent()) this.enterDay(summary, body, samples)
    }
    return app.outbox.submitOrQueue('device-health', body, send, options)
  }

  /** A write for each day on which trainings of the reading stand: last evening's may be read again after a landing. */
  submitTrainings(reading: DeviceWorkoutsPayload, options: SubmitOptions): Promise<SubmitOutcome[]> {
    const days = groupBy(reading.workouts, createDayFinder(this.app.state))
    return Promise.all(
      [...days].map(([entryDate, workouts]) =>
        this.submitDeviceWorkoutsPayload({ ...reading, entryDate, workouts }, options),
      ),
    )
  }

  submitDeviceWorkoutsPayload(
    payload: DeviceWorkoutsPayload,
    options: SubmitOptions = {},
  ): Promise<SubmitOutcome> {
    const { api, isCurrent, ownerId } = this.captureAthlete(options)
    const joined = joinWaitingWorkouts(payload, ownerId)
    const workouts = joined.workouts.map(workout => ({
      ...workout,
      entryDate: payload.entryDate,
      samples: prepareSamplesForSending(workout.samples),
    }))
    const body = { ...joined, workouts }
    const send = async (idempotencyKey: string): Promise<void> => {
      const answer = await api.submitDeviceWorkouts(body, idempotencyKey)
      if (!isCurrent()) return
      markDirectWatchRawCacheDelivered(body)
      this.app.changeData(data => joinWorkouts(data, answer))
    }
    return this.app.outbox.submitOrQueue('device-workouts', body, send, options)
  }

  /** Fetches the points of a workout that somebody looks at: the phone's copy keeps workouts without them. */
  async hydrateDeviceWorkoutSamples(workoutId: string): Promise<void> {
    const { app } = this
    const { selectedScreen, session } = app.state
    const { user } = session
    const isCoach = isCoachRole(user?.role)
    const workout = getDeviceWorkoutById(app.state, isCoach ? null : user?.athleteId, workoutId)
    if (!workout || !areDeviceWorkoutSamplesMissing(workout)) return
    // The copy that is shown may bear an id of its own.
    const { athleteId = '', entryDate, id = workoutId } = workout
    if (app.state.unloadedWorkoutIds.includes(id)) {
      app.update({ error: null, unloadedWorkoutIds: this.noteUnloaded(id, false) })
    }

    const { api, isCurrent } = app.captureSignedInUser()
    try {
      const answer = await (isCoach
        ? api.listCoachDeviceWorkouts(athleteId, entryDate)
        : api.listDeviceWorkouts(entryDate))
      if (!isCurrent()) return
      app.changeDataInMemory(data => joinWorkouts(data, answer))
      const loaded = getDeviceWorkoutById(app.state, athleteId, workoutId)
      const isLeftOut = loaded !== null && areDeviceWorkoutSamplesMissing(loaded)
      app.updateInBackground({ unloadedWorkoutIds: this.noteUnloaded(loaded?.id ?? id, isLeftOut) })
    } catch (error) {
      if (!isCurrent()) return
      const isInView = app.state.selectedScreen === selectedScreen
      app.updateInBackground({
        unloadedWorkoutIds: this.noteUnloaded(id, true),
        ...(isInView && { error: toFriendlyError(error) }),
      })
    }
  }

  /** A refresh may tell of points that the open workout has got since. What has failed waits for the user. */
  hydrateOpenDeviceWorkout(): void {
    const { coachDeviceWorkoutDetailId, unloadedWorkoutIds, watchWorkoutDetailId } = this.app.state
    const workoutId = coachDeviceWorkoutDetailId ?? watchWorkoutDetailId
    if (workoutId && !unloadedWorkoutIds.includes(workoutId)) this.hydrateDeviceWorkoutSamples(workoutId)
  }

  private noteUnloaded(workoutId: string, isUnloaded: boolean): string[] {
    const others = this.app.state.unloadedWorkoutIds.filter(id => id !== workoutId)
    return isUnloaded ? [...others, workoutId] : others
  }

  /** Whose reading it is. Their answers count only as long as they are there and agree to it. */
  private captureAthlete(options: SubmitOptions): SignedInUser {
    const { app } = this
    const owner = app.captureSignedInUser()
    const isCurrent = () =>
      owner.isCurrent() && app.consent.hasHealthDataConsent() && options.isCurrent?.() !== false
    return { ...owner, isCurrent }
  }

  private enterDay(
    server: DeviceHealthDailySummary,
    body: DeviceHealthPayload,
    reads: readonly MetricSamples[],
  ): void {
    const { athleteId = '', entryDate } = server
    // The points have a list of their own: with them each day would weigh a megabyte.
    const { samples, ...day } = body
    const stored = mergeDeviceHealthSummaryForStorage(
      normalizeDeviceHealthDailySummaryForStorage(server),
      normalizeDeviceHealthDailySummaryForStorage({ ...server, ...day }),
    )
    this.app.changeData(data =>
      putTotalsRight({
        ...data,
        deviceHealthSamples: reads.reduce(
          (items, read) =>
            replaceDeviceHealthSamplesForDay(items, read.samples, athleteId, entryDate, read.metric),
          data.deviceHealthSamples,
        ),
        deviceHealthSummaries: upsertDeviceHealthSummary(data.deviceHealthSummaries, stored),
        savedAt: new Date().toISOString(),
      }),
    )
  }
}

function joinWorkouts(data: MobileDataSnapshot, answer: WorkoutsAnswer | undefined): MobileDataSnapshot {
  return putTotalsRight({
    ...data,
    deviceWorkoutLinks: upsertDeviceWorkoutLinks(
      data.deviceWorkoutLinks,
      filterValid(answer?.links ?? [], isWorkoutLink),
    ),
    deviceWorkouts: upsertDeviceWorkouts(data.deviceWorkouts, filterValid(answer?.workouts ?? [], isWorkout)),
    savedAt: new Date().toISOString(),
  })
}

function putTotalsRight(data: MobileDataSnapshot): MobileDataSnapshot {
  const deviceHealthSummaries = data.deviceHealthSummaries.map(day => {
    const isOfDay = (workout: DeviceWorkout) =>
      workout.entryDate === day.entryDate &&
      workout.athleteId === day.athleteId &&
      workout.provider === day.provider
    return recalculateWorkoutTotals(day, data.deviceWorkouts.filter(isOfDay))
  })
  return { ...data, deviceHealthSummaries }
}

/** The day's points of every metric that the write carried. What cannot be read stays as the phone has it. */
async function readSamples(
  api: MobileApiClient,
  { entryDate, samples = [] }: DeviceHealthPayload,
): Promise<MetricSamples[]> {
  const metrics = [...new Set(samples.map(({ metric }) => metric))]
  const reads = await Promise.all(
    metrics.map(async metric => {
      const answer = await api.listDeviceHealthSamples(entryDate, metric).catch(() => undefined)
      return { metric, samples: filterValid(answer?.samples ?? [], isSample) }
    }),
  )
  return reads
}
