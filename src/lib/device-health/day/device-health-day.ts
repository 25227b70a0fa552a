/**
 * Selects the health data and workouts that the screens show for one athlete and day. Several providers
 * (Apple Health, Health Connect, a linked watch) may have recorded the same day or the same workout.
 */
import type {
  DeviceHealthDailySummary,
  DeviceHealthSample,
  DeviceHealthSampleMetric,
  DeviceWorkout,
  DeviceWorkoutLink,
} from '../../../types/device-health'
import type { HasSnapshot } from '../../../types/snapshot'
import { compareText } from '../../compare-text'
import { getLatestIsoTimestamp } from '../../timestamp-utils'
import {
  getDeviceHealthProviderPriority,
  getWatchStepCount,
  hasDeviceHeartRateData,
  hasDeviceOxygenSaturationData,
  hasDeviceRestingHeartRateData,
  hasDeviceSleepData,
  hasDeviceWorkoutData,
  hasDisplayableDeviceHealthSummary,
} from '../device-health-values'
import {
  dedupeDeviceWorkoutsForDisplay,
  fillMissingValues,
  getDisplayDeviceWorkoutsForDateItems,
  isSameWorkout,
  recalculateWorkoutTotals,
} from '../workouts/device-workout-display'
import { hasMeaningfulWatchSleep, normalizeDeviceHealthDailySummaryForStorage } from './device-health-sleep'

type AthleteId = string | null | undefined

/**
 * Returns the best summary of the day, or null. Its step count, workout totals and sync time take all
 * providers into account, because one of them may have recorded only a part of the day. A missing night is
 * filled in from another provider.
 */
export function getDeviceHealthSummaryForDate(
  state: HasSnapshot,
  athleteId: AthleteId,
  date: string,
): DeviceHealthDailySummary | null {
  const summaries = getSummariesOfDay(state, athleteId, date)
  const [best] = summaries
  if (!best) return null
  const mostSteps = Math.max(...summaries.map(summary => getWatchStepCount(summary) ?? 0))
  const night = summaries.find(({ sleep }) => hasMeaningfulWatchSleep(sleep))
  const day = {
    ...best,
    sleep: (night ?? best).sleep,
    ...(mostSteps > (getWatchStepCount(best) ?? 0) && {
      rawPayload: { ...best.rawPayload, steps: mostSteps },
    }),
    syncedAt: getLatestIsoTimestamp(summaries.map(({ syncedAt }) => syncedAt)) ?? best.syncedAt,
  }
  const { linkedIds, records } = getWorkoutRecords(state, athleteId, date)
  return recalculateWorkoutTotals(day, records, linkedIds)
}

/** Returns the summary that was read directly from the linked watch, or null. */
export function getDirectWatchSummaryForDate(
  state: HasSnapshot,
  athleteId: AthleteId,
  date: string,
): DeviceHealthDailySummary | null {
  return getSummariesOfDay(state, athleteId, date).find(({ provider }) => provider === 'direct-watch') ?? null
}

/**
 * Returns how many workouts of the day were read directly from the watch, or null if the watch has delivered
 * nothing for this day yet.
 */
export function countStoredDirectWatchWorkouts(
  state: HasSnapshot,
  athleteId: AthleteId,
  date: string,
): number | null {
  const { length } = state.data.deviceWorkouts.filter(
    workout =>
      workout.provider === 'direct-watch' && workout.entryDate === date && belongsTo(athleteId, workout),
  )
  return length > 0 || getDirectWatchSummaryForDate(state, athleteId, date) ? length : null
}

/** Sorts the better summary first: more kinds of data, then the more direct provider, then the later sync. */
export function compareDeviceHealthSummaries(
  left: DeviceHealthDailySummary,
  right: DeviceHealthDailySummary,
): number {
  return (
    getDeviceHealthSummaryScore(right) - getDeviceHealthSummaryScore(left) ||
    getDeviceHealthProviderPriority(right) - getDeviceHealthProviderPriority(left) ||
    compareText(right.syncedAt, left.syncedAt)
  )
}

/**
 * Returns the number of kinds of data in the summary. The resting heart rate counts separately from the heart
 * rate.
 */
export function getDeviceHealthSummaryScore(summary: DeviceHealthDailySummary): number {
  const facts = [
    hasDeviceSleepData(summary),
    hasDeviceRestingHeartRateData(summary),
    hasDeviceHeartRateData(summary),
    hasDeviceOxygenSaturationData(summary),
    hasDeviceWorkoutData(summary),
    getWatchStepCount(summary) !== null,
  ]
  return facts.filter(Boolean).length
}

/** Returns the samples sorted by time. Without an athlete id, returns those of all athletes. */
export function getDeviceHealthSamplesForDate(
  state: HasSnapshot,
  athleteId: AthleteId,
  date: string,
  metric: DeviceHealthSampleMetric,
): DeviceHealthSample[] {
  return state.data.deviceHealthSamples
    .filter(sample => sample.entryDate === date && sample.metric === metric && belongsTo(athleteId, sample))
    .sort((left, right) => compareText(left.sampledAt, right.sampledAt))
}

/**
 * Returns the latest workouts up to and including `maxDate`, newest first. Without an athlete id, returns
 * those of all athletes.
 */
export function getRecentDeviceWorkouts(
  state: HasSnapshot,
  athleteId: AthleteId,
  maxDate: string,
  limit: number,
): DeviceWorkout[] {
  const workouts = state.data.deviceWorkouts.filter(
    workout => workout.entryDate <= maxDate && belongsTo(athleteId, workout),
  )
  const linkedIds = new Set(state.data.deviceWorkoutLinks.map(({ deviceWorkoutId }) => deviceWorkoutId))
  return dedupeDeviceWorkoutsForDisplay(workouts, linkedIds)
    .sort((left, right) => compareText(right.startTime, left.startTime))
    .slice(0, limit)
}

/**
 * Returns the workouts of the day, sorted by start. If a workout has several records, returns the one that is
 * linked to the training plan, so that a list of options contains the current selection.
 */
export function getDeviceWorkoutsForDate(
  state: HasSnapshot,
  athleteId: AthleteId,
  date: string,
): DeviceWorkout[] {
  const { linkedIds, records } = getWorkoutRecords(state, athleteId, date)
  return getDisplayDeviceWorkoutsForDateItems(records, linkedIds)
}

/** Returns the records of all providers. Includes linked workouts that are stored only inside their links. */
function getWorkoutRecords(state: HasSnapshot, athleteId: AthleteId, date: string) {
  const workouts = state.data.deviceWorkouts.filter(
    workout => workout.entryDate === date && belongsTo(athleteId, workout),
  )
  const linked = getDeviceWorkoutLinksForDate(state, athleteId, date).map(link => link.workout)
  const storedIds = new Set(workouts.map(({ id }) => id))
  const missing = linked.filter(({ id }) => !storedIds.has(id))
  return { linkedIds: new Set(linked.map(({ id }) => id)), records: [...workouts, ...missing] }
}

/**
 * Returns the workout, or null. If the id is known only from a link, returns another record of the same
 * workout, or else the copy inside the link.
 */
export function getDeviceWorkoutById(
  { data: { deviceWorkoutLinks, deviceWorkouts } }: HasSnapshot,
  athleteId: AthleteId,
  workoutId: string,
): DeviceWorkout | null {
  const stored = deviceWorkouts.find(workout => workout.id === workoutId && belongsTo(athleteId, workout))
  if (stored) return fillMissingValues(stored, deviceWorkouts)
  const linked = deviceWorkoutLinks.find(
    link => link.workout.id === workoutId && belongsTo(athleteId, link),
  )?.workout
  return linked ? (deviceWorkouts.find(workout => isSameWorkout(workout, linked)) ?? linked) : null
}

/**
 * Returns the links sorted by the start of their workouts. Values that a workout lacks are filled in from
 * other records of the same workout.
 */
export function getDeviceWorkoutLinksForDate(
  { data: { deviceWorkoutLinks, deviceWorkouts } }: HasSnapshot,
  athleteId: AthleteId,
  date: string,
): DeviceWorkoutLink[] {
  return deviceWorkoutLinks
    .filter(link => link.workout.entryDate === date && belongsTo(athleteId, link))
    .map(link => ({ ...link, workout: fillMissingValues(link.workout, deviceWorkouts) }))
    .sort((left, right) => compareText(left.workout.startTime, right.workout.startTime))
}

/** Returns the summaries that contain data, the best one first. */
function getSummariesOfDay(
  state: HasSnapshot,
  athleteId: AthleteId,
  date: string,
): DeviceHealthDailySummary[] {
  if (!athleteId) return []
  return state.data.deviceHealthSummaries
    .filter(summary => summary.entryDate === date && summary.athleteId === athleteId)
    .map(normalizeDeviceHealthDailySummaryForStorage)
    .filter(hasDisplayableDeviceHealthSummary)
    .sort(compareDeviceHealthSummaries)
}

function belongsTo(athleteId: AthleteId, record: { athleteId?: string }): boolean {
  return !athleteId || record.athleteId === athleteId
}
