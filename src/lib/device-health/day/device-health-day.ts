/**
 * What the phone holds of one athlete's day from watches and health apps. Several sources may describe the
 * same day or the same workout; these selectors decide which record is shown.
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
  fillFromOtherRecords,
  getDisplayDeviceWorkoutsForDateItems,
  isSameWorkout,
  putWorkoutTotalsRight,
} from '../workouts/device-workout-display'
import { normalizeDeviceHealthDailySummaryForStorage } from './device-health-sleep'

type AthleteId = string | null | undefined

/**
 * The best summary of the day, whatever its source. A second source may have begun in the afternoon, so the steps are
 * those of whoever has counted most, the trainings those of all together, and the last sync is that of any.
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
  const day = {
    ...best,
    ...(mostSteps > (getWatchStepCount(best) ?? 0) && {
      rawPayload: { ...best.rawPayload, steps: mostSteps },
    }),
    syncedAt: getLatestIsoTimestamp(summaries.map(({ syncedAt }) => syncedAt)) ?? best.syncedAt,
  }
  const { linkedIds, records } = getWorkoutRecords(state, athleteId, date)
  return putWorkoutTotalsRight(day, records, linkedIds)
}

/** What the watch itself said of the day. */
export function getDirectWatchSummaryForDate(
  state: HasSnapshot,
  athleteId: AthleteId,
  date: string,
): DeviceHealthDailySummary | null {
  return getSummariesOfDay(state, athleteId, date).find(({ provider }) => provider === 'direct-watch') ?? null
}

/** How many workouts of the day the phone has from the watch; null while it has nothing of that day from it. */
export function countHeldDirectWatchWorkouts(
  state: HasSnapshot,
  athleteId: AthleteId,
  date: string,
): number | null {
  const { length } = state.data.deviceWorkouts.filter(
    workout => workout.provider === 'direct-watch' && workout.entryDate === date && isOf(athleteId, workout),
  )
  return length > 0 || getDirectWatchSummaryForDate(state, athleteId, date) ? length : null
}

/** The better summary first: more kinds of data, then the more direct source, then the later sync. */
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

/** How many kinds of data the day has; a resting heart rate counts beside the heart rate. */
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

/** In the order of their moments; those of every athlete when none is named. */
export function getDeviceHealthSamplesForDate(
  state: HasSnapshot,
  athleteId: AthleteId,
  date: string,
  metric: DeviceHealthSampleMetric,
): DeviceHealthSample[] {
  return state.data.deviceHealthSamples
    .filter(sample => sample.entryDate === date && sample.metric === metric && isOf(athleteId, sample))
    .sort((left, right) => compareText(left.sampledAt, right.sampledAt))
}

/** The latest workouts up to a day; those of every athlete when none is named. */
export function getRecentDeviceWorkouts(
  state: HasSnapshot,
  athleteId: AthleteId,
  maxDate: string,
  limit: number,
): DeviceWorkout[] {
  const workouts = state.data.deviceWorkouts.filter(
    workout => workout.entryDate <= maxDate && isOf(athleteId, workout),
  )
  const linkedIds = new Set(state.data.deviceWorkoutLinks.map(({ deviceWorkoutId }) => deviceWorkoutId))
  return dedupeDeviceWorkoutsForDisplay(workouts, linkedIds)
    .sort((left, right) => compareText(right.startTime, left.startTime))
    .slice(0, limit)
}

/**
 * What a part of the plan can be tied to. A workout that is tied to one already must be among the choices,
 * also when the phone holds only a fuller copy of it from another source.
 */
export function getDeviceWorkoutsForDate(
  state: HasSnapshot,
  athleteId: AthleteId,
  date: string,
): DeviceWorkout[] {
  const { linkedIds, records } = getWorkoutRecords(state, athleteId, date)
  return getDisplayDeviceWorkoutsForDateItems(records, linkedIds)
}

/** Everything that any source has recorded on the day, and what of it is tied to the plan. */
function getWorkoutRecords(state: HasSnapshot, athleteId: AthleteId, date: string) {
  const workouts = state.data.deviceWorkouts.filter(
    workout => workout.entryDate === date && isOf(athleteId, workout),
  )
  const linked = getDeviceWorkoutLinksForDate(state, athleteId, date).map(link => link.workout)
  const heldIds = new Set(workouts.map(({ id }) => id))
  const missing = linked.filter(({ id }) => !heldIds.has(id))
  return { linkedIds: new Set(linked.map(({ id }) => id)), records: [...workouts, ...missing] }
}

/** Of a linked workout the phone may hold only a fuller copy with an id of its own, or nothing but the link. */
export function getDeviceWorkoutById(
  { data: { deviceWorkoutLinks, deviceWorkouts } }: HasSnapshot,
  athleteId: AthleteId,
  workoutId: string,
): DeviceWorkout | null {
  const held = deviceWorkouts.find(workout => workout.id === workoutId && isOf(athleteId, workout))
  if (held) return fillFromOtherRecords(held, deviceWorkouts)
  const linked = deviceWorkoutLinks.find(
    link => link.workout.id === workoutId && isOf(athleteId, link),
  )?.workout
  return linked ? (deviceWorkouts.find(workout => isSameWorkout(workout, linked)) ?? linked) : null
}

/** Each with what other records of its workout know besides. */
export function getDeviceWorkoutLinksForDate(
  { data: { deviceWorkoutLinks, deviceWorkouts } }: HasSnapshot,
  athleteId: AthleteId,
  date: string,
): DeviceWorkoutLink[] {
  return deviceWorkoutLinks
    .filter(link => link.workout.entryDate === date && isOf(athleteId, link))
    .map(link => ({ ...link, workout: fillFromOtherRecords(link.workout, deviceWorkouts) }))
    .sort((left, right) => compareText(left.workout.startTime, right.workout.startTime))
}

/** Those that hold anything, the best first. */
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

function isOf(athleteId: AthleteId, record: { athleteId?: string }): boolean {
  return !athleteId || record.athleteId === athleteId
}
