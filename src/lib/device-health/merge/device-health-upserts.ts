/** How the server's answer to a write enters the lists of the snapshot, which stay ordered and bounded. */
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
import { isGiven, isRecord } from '../../guards'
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
import { dropEmptyReadings } from './device-health-readings'

const MOST_SUMMARIES = 120
const MOST_SAMPLES = 5000
const MOST_WORKOUTS = 200

/** A later read of the day without its night sends the night that the phone already holds again. */
export function normalizeDeviceHealthPayloadForSubmit(
  reading: DeviceHealthPayload,
  snapshot: MobileDataSnapshot,
): DeviceHealthPayload {
  const payload = dropEmptyReadings(reading)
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
    .slice(0, MOST_SUMMARIES)
}

/** An answer with fewer points than the phone holds is joined to them and takes none away. */
export function replaceDeviceHealthSamplesForDay(
  items: readonly DeviceHealthSample[],
  incoming: readonly DeviceHealthSample[],
  athleteId: string,
  entryDate: string,
  metric: DeviceHealthSampleMetric,
): DeviceHealthSample[] {
  const isReplaced = (sample: DeviceHealthSample): boolean =>
    sample.athleteId === athleteId && sample.entryDate === entryDate && sample.metric === metric
  const isWhole = incoming.length >= items.filter(isReplaced).length
  const kept = isWhole ? items.filter(sample => !isReplaced(sample)) : items
  return mergeDeviceHealthSamples(kept, incoming)
}

/** An incoming sample replaces the one of the same moment. */
export function mergeDeviceHealthSamples(
  items: readonly DeviceHealthSample[],
  incoming: readonly DeviceHealthSample[],
): DeviceHealthSample[] {
  const samples = new Map(
    [...items, ...incoming].map(sample => [getDeviceHealthSampleStorageKey(sample), sample]),
  )
  return takeNewestDeviceHealthSamples([...samples.values()], MOST_SAMPLES)
}

export function getDeviceHealthSampleStorageKey(sample: DeviceHealthSample): string {
  return `${sample.athleteId}:${sample.provider}:${sample.metric}:${sample.sampledAt}`
}

const getSeriesKey = ({ athleteId, metric, provider }: DeviceHealthSample): string =>
  [metric, athleteId, provider].join(':')

/**
 * Newest day first, within a day by metric and moment. A day with more values than there is room for is thinned out, each
 * metric by itself: all of its graphs stay whole, and none loses a peak.
 */
export function takeNewestDeviceHealthSamples(
  samples: readonly DeviceHealthSample[],
  limit: number,
): DeviceHealthSample[] {
  const days = [...groupBy(samples, ({ entryDate }) => entryDate ?? '')].sort(([left], [right]) =>
    compareText(right, left),
  )
  const kept: DeviceHealthSample[] = []
  for (const [, ofDay] of days) {
    const share = Math.min(1, (limit - kept.length) / ofDay.length)
    const metrics = [...groupBy(ofDay, getSeriesKey)].sort(([left], [right]) => compareText(left, right))
    for (const [, ofMetric] of metrics) {
      const inOrder = [...ofMetric].sort((left, right) => compareText(left.sampledAt, right.sampledAt))
      // Thinning keeps the two ends besides.
      const most = Math.floor(inOrder.length * share) - (share < 1 ? 2 : 0)
      if (most > 0) kept.push(...limitDeviceWorkoutSamples(inOrder, most))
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
  const sources = new Set(incoming.map(getSourceKey))
  const kept = items.filter(
    item => !(item.id !== undefined && ids.has(item.id)) && !sources.has(getSourceKey(item)),
  )
  return takeNewestDeviceWorkouts([...keepDeviceWorkoutSamples(items, incoming), ...kept])
}

/** Newest day and start first. A large team does not crowd out the past days of one athlete. */
export function takeNewestDeviceWorkouts(workouts: readonly DeviceWorkout[]): DeviceWorkout[] {
  const byAthlete = groupBy(workouts, workout => workout.athleteId ?? '')
  return [...byAthlete.values()]
    .flatMap(own => own.map(withSoundValues).sort(compareNewest).slice(0, MOST_WORKOUTS))
    .sort(compareNewest)
}

function compareNewest(left: DeviceWorkout, right: DeviceWorkout): number {
  return compareText(right.entryDate, left.entryDate) || compareText(right.startTime, left.startTime)
}

const WORKOUT_FIGURES = [
  'activeCalories',
  'averageHeartRateBpm',
  'distanceMeters',
  'durationMinutes',
  'maxHeartRateBpm',
  'minHeartRateBpm',
] as const

/**
 * Every screen of a workout walks through its points and reckons with its figures, and an answer may lack the list or
 * hold anything in it, or give a figure as a text. A sound workout stays the same record.
 */
function withSoundValues(workout: DeviceWorkout): DeviceWorkout {
  const samples = Array.isArray(workout.samples) ? workout.samples : []
  const odd = WORKOUT_FIGURES.filter(name => isGiven(workout[name]) && typeof workout[name] !== 'number')
  if (samples === workout.samples && samples.every(isRecord) && odd.length === 0) return workout
  const figures = Object.fromEntries(odd.map(name => [name, normalizeNumber(workout[name])]))
  return { ...workout, ...figures, samples: samples.filter(isRecord) }
}

/** Most answers leave the points of a workout out, which must not empty the graph that is open. */
export function keepDeviceWorkoutSamples(
  items: readonly DeviceWorkout[],
  incoming: readonly DeviceWorkout[],
): DeviceWorkout[] {
  const loaded = new Map(items.filter(item => item.samples?.length).map(item => [item.id, item.samples]))
  return incoming.map(workout => {
    const samples = workout.id !== undefined && !workout.samples?.length && loaded.get(workout.id)
    return withSoundValues(samples ? { ...workout, samples } : workout)
  })
}

export function upsertDeviceWorkoutLinks(
  items: readonly DeviceWorkoutLink[],
  incoming: readonly DeviceWorkoutLink[],
): DeviceWorkoutLink[] {
  const ids = new Set(incoming.map(link => link.id))
  const targets = new Set(incoming.map(getTargetKey))
  const kept = items.filter(item => !ids.has(item.id) && !targets.has(getTargetKey(item)))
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

function getSourceKey(workout: DeviceWorkout): string {
  return JSON.stringify([workout.athleteId, workout.provider, workout.sourceWorkoutId])
}

/** A link of a whole block names no exercise: null and absent are the same. */
function getTargetKey(link: DeviceWorkoutLink): string {
  return JSON.stringify([
    link.athleteId,
    link.assignedBlockId,
    link.assignedExerciseId ?? null,
    link.deviceWorkoutId,
  ])
}
