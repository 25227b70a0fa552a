/** The time that a workout spent in each of five heart-rate zones, the hardest first. */
import type { DeviceWorkout } from '../../types/device-health'
import { isDeviceHealthRawRecord, readDeviceHealthRawNumber } from './device-health-values'
import type { WorkoutGraphPoint } from './graph-samples'
import { readWatchWorkoutSummaryRawPayload } from './watch-workout-values'
import { getDeviceWorkoutGraphTime } from './workout-time'

export interface HeartRateZone {
  zone: ZoneNumber
  /** In beats per minute. */
  lower: number
  upper: number
  durationMs: number
  /** Of the time in all zones, not rounded. */
  percent: number
}

type ZoneNumber = 1 | 2 | 3 | 4 | 5

/** Where each zone begins, as a part of the highest heart rate; and what the watch calls it. */
const ZONES: readonly [zone: ZoneNumber, from: number, until: number, watchName: string][] = [
  [5, 0.9, 1, 'extreme'],
  [4, 0.8, 0.9, 'anaerobic'],
  [3, 0.7, 0.8, 'aerobic'],
  [2, 0.6, 0.7, 'fatBurn'],
  [1, 0, 0.6, 'warmUp'],
]

/** The highest rate of the athlete, judged by that of a workout. */
export function getEstimatedHeartRateMax(maxWorkoutHeartRate: number): number {
  return Math.max(180, Math.round(maxWorkoutHeartRate / 0.9))
}

export function getDeviceWorkoutHeartRateZone(value: number, estimatedMax: number): ZoneNumber {
  return ZONES.find(([, from]) => value / estimatedMax >= from)?.[0] ?? 1
}

/** What the watch itself counted; empty when it sent nothing. */
export function getDeviceWorkoutRawHeartRateZones(workout: DeviceWorkout): HeartRateZone[] {
  const seconds = readWatchWorkoutSummaryRawPayload(workout)?.['heartRateZonesSeconds']
  if (!isDeviceHealthRawRecord(seconds)) return []
  const durations = new Map(
    ZONES.map(([zone, , , name]) => [zone, (readDeviceHealthRawNumber(seconds, name) ?? 0) * 1000]),
  )
  const zones = createZones(
    durations,
    getEstimatedHeartRateMax(workout.maxHeartRateBpm ?? workout.averageHeartRateBpm ?? 180),
  )
  return zones.some(({ durationMs }) => durationMs > 0) ? zones : []
}

/** Each point counts until the next one. */
export function buildDeviceWorkoutHeartRateZones(
  { allSamples }: { allSamples: readonly WorkoutGraphPoint[] },
  estimatedMax: number,
): HeartRateZone[] {
  const durations = new Map<ZoneNumber, number>()
  let previous: { time: number | null; value: number } | null = null
  for (const { sampleTime, value } of allSamples) {
    const time = getDeviceWorkoutGraphTime(sampleTime)
    if (previous && previous.time !== null && time !== null && time > previous.time) {
      const zone = getDeviceWorkoutHeartRateZone(previous.value, estimatedMax)
      durations.set(zone, (durations.get(zone) ?? 0) + time - previous.time)
    }
    previous = { time, value }
  }
  return createZones(durations, estimatedMax)
}

function createZones(durations: ReadonlyMap<ZoneNumber, number>, estimatedMax: number): HeartRateZone[] {
  const readDuration = (zone: ZoneNumber) => Math.max(0, durations.get(zone) ?? 0)
  const total = ZONES.reduce((sum, [zone]) => sum + readDuration(zone), 0)
  return ZONES.map(([zone, from, until]) => ({
    zone,
    lower: Math.round(from * estimatedMax),
    upper: Math.round(until * estimatedMax),
    durationMs: readDuration(zone),
    percent: total > 0 ? (readDuration(zone) / total) * 100 : 0,
  }))
}
