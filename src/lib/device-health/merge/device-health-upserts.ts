/**
 * Adds health records to the lists of the local data. A record that is already stored is merged or replaced.
 * The lists stay sorted and limited in length.
 */
import type {
  DeviceHealthDailySummary,
  DeviceHealthPayload,
  DeviceHealthSample,
  DeviceHealthSampleMetric,
  DeviceWorkout,
  DeviceWorkoutLink,
} from '../../../types/device-health'
import type { MobileDataSnapshot } from '../../../types/snapshot'
import { compareText } from '../../compare-text'
import { isDefined, isRecord } from '../../guards'
import { groupBy } from '../../lists'
import { compactDeviceWorkoutLinkForRuntime } from '../../training/training-records'
import { limitDeviceWorkoutSamples } from '../charts/graph-samples'
import {
  hasMeaningfulWatchSleep,
  normalizeDeviceHealthDailySummaryForStorage,
  normalizeDeviceHealthSleepSummaryForStorage,
} from '../day/device-health-sleep'
import { normalizeNumber } from '../device-health-values'
import { mergeDeviceHealthSummaryForStorage } from './device-health-merge'
import { removeEmptyMeasurements } from './empty-measurements'

const MAX_SUMMARIES = 120
const MAX_SAMPLES = 5000
const MAX_WORKOUTS_PER_ATHLETE = 200

/**
 * Prepares a new read of a day for sending. If it contains no sleep, adds the night that is already stored
 * for this day.
 */
export function normalizeDeviceHealthPayloadForSubmit(
  reading: DeviceHealthPayload,
  snapshot: MobileDataSnapshot,
): DeviceHealthPayload {
  const payload = removeEmptyMeasurements(reading)
  if (payload.sleep) return normalizeDeviceHealthDailySummaryForStorage(payload)
  const stored = snapshot.deviceHealthSummaries.find(
    summary => summary.entryDate === payload.entryDate && summary.provider === payload.provider,
  )
  const sleep = stored?.sleep && normalizeDeviceHealthSleepSummaryForStorage(stored.sleep)
  return sleep && hasMeaningfulWatchSleep(sleep) ? { ...payload, sleep } : payload
}

export function upsertDeviceHealthSummary(
  items: readonly DeviceHealthDailySummary[],
  summary: DeviceHealthDailySummary,
): DeviceHealthDailySummary[] {
  const incoming = normalizeDeviceHealthDailySummaryForStorage(summary)
  const existing = items.find(item => isSameSummary(item, incoming))
  const stored = existing ? mergeDeviceHealthSummaryForStorage(existing, incoming) : incoming
  return [stored, ...items.filter(item => !isSameSummary(item, stored))]
    .sort((left, right) => compareText(right.entryDate, left.entryDate))
    .slice(0, MAX_SUMMARIES)
}

/**
 * Replaces the stored samples of one metric and day. If there are fewer new samples than stored ones, merges
 * them instead, so that none are lost.
 */
export function replaceDeviceHealthSamplesForDay(
  items: readonly DeviceHealthSample[],
  incoming: readonly DeviceHealthSample[],
  athleteId: string,
  entryDate: string,
  metric: DeviceHealthSampleMetric,
): DeviceHealthSample[] {
  const isReplaced = (sample: DeviceHealthSample): boolean =>
    sample.athleteId === athleteId && sample.entryDate === entryDate && sample.metric === metric
  const isComplete = incoming.length >= items.filter(isReplaced).length
  const kept = isComplete ? items.filter(sample => !isReplaced(sample)) : items
  return mergeDeviceHealthSamples(kept, incoming)
}

/**
 * Adds the incoming samples, which replace stored ones of the same time. Removes the oldest samples if the
 * list becomes too long.
 */
export function mergeDeviceHealthSamples(
  items: readonly DeviceHealthSample[],
  incoming: readonly DeviceHealthSample[],
): DeviceHealthSample[] {
  const samples = new Map(
    [...items, ...incoming].map(sample => [getDeviceHealthSampleStorageKey(sample), sample]),
  )
  return takeNewestDeviceHealthSamples([...samples.values()], MAX_SAMPLES)
}

export function getDeviceHealthSampleStorageKey(sample: DeviceHealthSample): string {
  return `${sample.athleteId}:${sample.provider}:${sample.metric}:${sample.sampledAt}`
}

const getSeriesKey = ({ athleteId, metric, provider }: DeviceHealthSample): string =>
  [metric, athleteId, provider].join(':')

/**
 * Returns at most `limit` samples, sorted by newest day, then metric, then time. If a day doesn't fit
 * completely, reduces all its metrics evenly and keeps their highest and lowest values.
 */
export function takeNewestDeviceHealthSamples(
  samples: readonly DeviceHealthSample[],
  limit: number,
): DeviceHealthSample[] {
  const days = [...groupBy(samples, ({ entryDate }) => entryDate ?? '')].sort(([left], [right]) =>
    compareText(right, left),
  )
  const kept: DeviceHealthSample[] = []
  for (const [, samplesOfDay] of days) {
    const share = Math.min(1, (limit - kept.length) / samplesOfDay.length)
    const metrics = [...groupBy(samplesOfDay, getSeriesKey)].sort(([left], [right]) =>
      compareText(left, right),
    )
    for (const [, samplesOfMetric] of metrics) {
      const sorted = [...samplesOfMetric].sort((left, right) => compareText(left.sampledAt, right.sampledAt))
      // Leaves room, because `limitDeviceWorkoutSamples` may return two samples more than its limit.
      const maxCount = Math.floor(sorted.length * share) - (share < 1 ? 2 : 0)
      if (maxCount > 0) kept.push(...limitDeviceWorkoutSamples(sorted, maxCount))
    }
    if (share < 1) break
  }
  return kept
}

export function upsertDeviceWorkouts(
  items: readonly DeviceWorkout[],
  incoming: readonly DeviceWorkout[],
): DeviceWorkout[] {
  const ids = new Set(incoming.map(workout => workout.id))
  const sources = new Set(incoming.map(getWorkoutSourceKey))
  const kept = items.filter(
    item => !(item.id !== undefined && ids.has(item.id)) && !sources.has(getWorkoutSourceKey(item)),
  )
  return takeNewestDeviceWorkouts([...keepDeviceWorkoutSamples(items, incoming), ...kept])
}

/**
 * Returns the workouts newest first, up to a maximum for each athlete. With a common maximum, a large team
 * would leave only a few days for each athlete.
 */
export function takeNewestDeviceWorkouts(workouts: readonly DeviceWorkout[]): DeviceWorkout[] {
  const byAthlete = groupBy(workouts, workout => workout.athleteId ?? '')
  return [...byAthlete.values()]
    .flatMap(workoutsOfAthlete =>
      workoutsOfAthlete.map(withValidValues).sort(compareNewestFirst).slice(0, MAX_WORKOUTS_PER_ATHLETE),
    )
    .sort(compareNewestFirst)
}

function compareNewestFirst(left: DeviceWorkout, right: DeviceWorkout): number {
  return compareText(right.entryDate, left.entryDate) || compareText(right.startTime, left.startTime)
}

const NUMBER_FIELDS = [
  'activeCalories',
  'averageHeartRateBpm',
  'distanceMeters',
  'durationMinutes',
  'maxHeartRateBpm',
  'minHeartRateBpm',
] as const

/**
 * Converts numbers that were received as text, and removes invalid samples, because the screens calculate
 * with these values. Returns the same object if everything is valid.
 */
function withValidValues(workout: DeviceWorkout): DeviceWorkout {
  const samples = Array.isArray(workout.samples) ? workout.samples : []
  const invalidFields = NUMBER_FIELDS.filter(
    name => isDefined(workout[name]) && typeof workout[name] !== 'number',
  )
  if (samples === workout.samples && samples.every(isRecord) && invalidFields.length === 0) return workout
  const numbers = Object.fromEntries(invalidFields.map(name => [name, normalizeNumber(workout[name])]))
  return { ...workout, ...numbers, samples: samples.filter(isRecord) }
}

/**
 * Copies samples that are already loaded to the incoming workouts without samples. Most responses leave them
 * out, which would empty a chart that the user is looking at.
 */
export function keepDeviceWorkoutSamples(
  items: readonly DeviceWorkout[],
  incoming: readonly DeviceWorkout[],
): DeviceWorkout[] {
  const loaded = new Map(items.filter(item => item.samples?.length).map(item => [item.id, item.samples]))
  return incoming.map(workout => {
    const samples = workout.id !== undefined && !workout.samples?.length && loaded.get(workout.id)
    return withValidValues(samples ? { ...workout, samples } : workout)
  })
}

export function upsertDeviceWorkoutLinks(
  items: readonly DeviceWorkoutLink[],
  incoming: readonly DeviceWorkoutLink[],
): DeviceWorkoutLink[] {
  const ids = new Set(incoming.map(link => link.id))
  const targets = new Set(incoming.map(getLinkTargetKey))
  const kept = items.filter(item => !ids.has(item.id) && !targets.has(getLinkTargetKey(item)))
  return [...incoming.map(compactDeviceWorkoutLinkForRuntime), ...kept]
}

function isSameSummary(left: DeviceHealthDailySummary, right: DeviceHealthDailySummary): boolean {
  return (
    (left.id !== undefined && left.id === right.id) ||
    (left.athleteId === right.athleteId &&
      left.provider === right.provider &&
      left.entryDate === right.entryDate)
  )
}

function getWorkoutSourceKey(workout: DeviceWorkout): string {
  return JSON.stringify([workout.athleteId, workout.provider, workout.sourceWorkoutId])
}

/**
 * Returns a key for the block or exercise to which a workout is linked. Null and undefined give the same key,
 * because both exercise ids mean a link to the whole block.
 */
function getLinkTargetKey(link: DeviceWorkoutLink): string {
  return JSON.stringify([
    link.athleteId,
    link.assignedBlockId,
    link.assignedExerciseId ?? null,
    link.deviceWorkoutId,
  ])
}
