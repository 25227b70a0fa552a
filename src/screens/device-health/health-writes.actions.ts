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
import {
  createWorkoutDateFinder,
  mergeWithPendingDay,
  mergeWithPendingWorkouts,
} from './pending-health-writes'

/** The samples of one metric on one day, fetched from the server after a write. */
interface MetricSamples {
  metric: DeviceHealthSampleMetric
  samples: DeviceHealthSample[]
}

interface WorkoutsResponse {
  workouts: DeviceWorkout[]
  links?: DeviceWorkoutLink[]
}

/**
 * Sends health data to the server and merges the responses into the local data. Accepts incomplete responses:
 * the server has already stored the data, and an error would make the queue send it again.
 */
export class HealthWriteActions {
  constructor(private readonly app: MobileApp) {}

  submitDeviceHealthPayload(
    payload: DeviceHealthPayload,
    options: SubmitOptions = {},
  ): Promise<SubmitOutcome> {
    const { app } = this
    const { api, isCurrent, ownerId } = this.captureConsentingUser(options)
    const body = normalizeDeviceHealthPayloadForSubmit(mergeWithPendingDay(payload, ownerId), app.state.data)
    const send = async (idempotencyKey: string): Promise<void> => {
      const response = await api.submitDeviceHealthSummary(body, idempotencyKey)
      if (isCurrent()) markDirectWatchRawCacheDelivered(body)
      const [summary] = filterValid([response?.summary], isSummary)
      if (!summary || !isCurrent()) return
      const samples = await fetchSamples(api, body)
      if (isCurrent()) this.applySummary(summary, body, samples)
    }
    return app.outbox.submitOrQueue('device-health', body, send, options)
  }

  /**
   * Sends one write for each date under which the workouts are stored. This can be an earlier date than that
   * of the payload: after a flight to another time zone, a workout of the last evening can be read again as
   * one of the next day.
   */
  submitWorkoutsByDate(payload: DeviceWorkoutsPayload, options: SubmitOptions): Promise<SubmitOutcome[]> {
    const days = groupBy(payload.workouts, createWorkoutDateFinder(this.app.state))
    return Promise.all(
      [...days].map(([entryDate, workouts]) =>
        this.submitDeviceWorkoutsPayload({ ...payload, entryDate, workouts }, options),
      ),
    )
  }

  submitDeviceWorkoutsPayload(
    payload: DeviceWorkoutsPayload,
    options: SubmitOptions = {},
  ): Promise<SubmitOutcome> {
    const { api, isCurrent, ownerId } = this.captureConsentingUser(options)
    const mergedPayload = mergeWithPendingWorkouts(payload, ownerId)
    const workouts = mergedPayload.workouts.map(workout => ({
      ...workout,
      entryDate: payload.entryDate,
      samples: prepareSamplesForSending(workout.samples),
    }))
    const body = { ...mergedPayload, workouts }
    const send = async (idempotencyKey: string): Promise<void> => {
      const response = await api.submitDeviceWorkouts(body, idempotencyKey)
      if (!isCurrent()) return
      markDirectWatchRawCacheDelivered(body)
      this.app.changeData(data => mergeWorkoutsResponse(data, response))
    }
    return this.app.outbox.submitOrQueue('device-workouts', body, send, options)
  }

  /**
   * Fetches the samples of a workout that the user opens. Local data contains workouts without their samples.
   */
  async hydrateDeviceWorkoutSamples(workoutId: string): Promise<void> {
    const { app } = this
    const { selectedScreen, session } = app.state
    const { user } = session
    const isCoach = isCoachRole(user?.role)
    const workout = getDeviceWorkoutById(app.state, isCoach ? null : user?.athleteId, workoutId)
    if (!workout || !areDeviceWorkoutSamplesMissing(workout)) return
    // Uses the id of the record that was found. It can differ from `workoutId`, because the found record can
    // be a more complete one of the same workout.
    const { athleteId = '', entryDate, id = workoutId } = workout
    if (app.state.unloadedWorkoutIds.includes(id)) {
      app.update({ error: null, unloadedWorkoutIds: this.getUnloadedWorkoutIds(id, false) })
    }

    const { api, isCurrent } = app.captureSignedInUser()
    try {
      const response = await (isCoach
        ? api.listCoachDeviceWorkouts(athleteId, entryDate)
        : api.listDeviceWorkouts(entryDate))
      if (!isCurrent()) return
      app.changeDataInMemory(data => mergeWorkoutsResponse(data, response))
      const loaded = getDeviceWorkoutById(app.state, athleteId, workoutId)
      const areSamplesMissing = loaded !== null && areDeviceWorkoutSamplesMissing(loaded)
      app.updateInBackground({
        unloadedWorkoutIds: this.getUnloadedWorkoutIds(loaded?.id ?? id, areSamplesMissing),
      })
    } catch (error) {
      if (!isCurrent()) return
      const isInView = app.state.selectedScreen === selectedScreen
      app.updateInBackground({
        unloadedWorkoutIds: this.getUnloadedWorkoutIds(id, true),
        ...(isInView && { error: toFriendlyError(error) }),
      })
    }
  }

  /**
   * Fetches the samples of the open workout if they are missing. Call this after a refresh, which may have
   * found new samples on the server. Doesn't repeat a failed attempt, because the screen has a button for
   * this.
   */
  hydrateOpenDeviceWorkout(): void {
    const { coachDeviceWorkoutDetailId, unloadedWorkoutIds, watchWorkoutDetailId } = this.app.state
    const workoutId = coachDeviceWorkoutDetailId ?? watchWorkoutDetailId
    if (workoutId && !unloadedWorkoutIds.includes(workoutId)) this.hydrateDeviceWorkoutSamples(workoutId)
  }

  /**
   * Returns the ids of the workouts whose samples could not be loaded, with this workout added or removed.
   */
  private getUnloadedWorkoutIds(workoutId: string, isUnloaded: boolean): string[] {
    const others = this.app.state.unloadedWorkoutIds.filter(id => id !== workoutId)
    return isUnloaded ? [...others, workoutId] : others
  }

  /**
   * Returns the signed-in user. `isCurrent` also returns false when the consent to health data has ended, or
   * when the caller no longer needs the response.
   */
  private captureConsentingUser(options: SubmitOptions): SignedInUser {
    const { app } = this
    const owner = app.captureSignedInUser()
    const isCurrent = () =>
      owner.isCurrent() && app.consent.hasHealthDataConsent() && options.isCurrent?.() !== false
    return { ...owner, isCurrent }
  }

  private applySummary(
    server: DeviceHealthDailySummary,
    body: DeviceHealthPayload,
    loadedSamples: readonly MetricSamples[],
  ): void {
    const { athleteId = '', entryDate } = server
    // Stores the samples separately from the day summary, which would otherwise have about a megabyte.
    const { samples, ...day } = body
    const stored = mergeDeviceHealthSummaryForStorage(
      normalizeDeviceHealthDailySummaryForStorage(server),
      normalizeDeviceHealthDailySummaryForStorage({ ...server, ...day }),
    )
    this.app.changeData(data =>
      recalculateAllWorkoutTotals({
        ...data,
        deviceHealthSamples: loadedSamples.reduce(
          (items, loaded) =>
            replaceDeviceHealthSamplesForDay(items, loaded.samples, athleteId, entryDate, loaded.metric),
          data.deviceHealthSamples,
        ),
        deviceHealthSummaries: upsertDeviceHealthSummary(data.deviceHealthSummaries, stored),
        savedAt: new Date().toISOString(),
      }),
    )
  }
}

function mergeWorkoutsResponse(
  data: MobileDataSnapshot,
  response: WorkoutsResponse | undefined,
): MobileDataSnapshot {
  return recalculateAllWorkoutTotals({
    ...data,
    deviceWorkoutLinks: upsertDeviceWorkoutLinks(
      data.deviceWorkoutLinks,
      filterValid(response?.links ?? [], isWorkoutLink),
    ),
    deviceWorkouts: upsertDeviceWorkouts(
      data.deviceWorkouts,
      filterValid(response?.workouts ?? [], isWorkout),
    ),
    savedAt: new Date().toISOString(),
  })
}

function recalculateAllWorkoutTotals(data: MobileDataSnapshot): MobileDataSnapshot {
  const deviceHealthSummaries = data.deviceHealthSummaries.map(day => {
    const isOfDay = (workout: DeviceWorkout) =>
      workout.entryDate === day.entryDate &&
      workout.athleteId === day.athleteId &&
      workout.provider === day.provider
    return recalculateWorkoutTotals(day, data.deviceWorkouts.filter(isOfDay))
  })
  return { ...data, deviceHealthSummaries }
}

/**
 * Fetches the day's samples of each metric in the payload. If the samples of a metric can't be loaded,
 * returns none for it, so that the local ones are kept.
 */
async function fetchSamples(
  api: MobileApiClient,
  { entryDate, samples = [] }: DeviceHealthPayload,
): Promise<MetricSamples[]> {
  const metrics = [...new Set(samples.map(({ metric }) => metric))]
  const loadedSamples = await Promise.all(
    metrics.map(async metric => {
      const response = await api.listDeviceHealthSamples(entryDate, metric).catch(() => undefined)
      return { metric, samples: filterValid(response?.samples ?? [], isSample) }
    }),
  )
  return loadedSamples
}
