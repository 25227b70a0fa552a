/**
 * Calculates how long a workout stayed in each of five heart rate zones. The hardest zone (5) comes first.
 */
import type { DeviceWorkout } from '../../../types/device-health'
import type { DeviceWorkoutGraphSeries } from '../charts/workout-graph-series'
import { isDeviceHealthRawRecord, readPositiveDeviceHealthRawNumber } from '../device-health-values'
import { readWatchWorkoutSummaryRawPayload } from './watch-workout-values'

export interface HeartRateZone {
  zone: ZoneNumber
  /** Lower limit in beats per minute. */
  lower: number
  upper: number
  durationMs: number
  /** Share of the time in all zones, not rounded. */
  percent: number
}

type ZoneNumber = 1 | 2 | 3 | 4 | 5

/** The limits of each zone as a share of the maximum heart rate. */
const ZONES: readonly [zone: ZoneNumber, from: number, until: number][] = [
  [5, 0.9, 1],
  [4, 0.8, 0.9],
  [3, 0.7, 0.8],
  [2, 0.6, 0.7],
  [1, 0, 0.6],
]

/** Estimates the athlete's maximum heart rate from the highest heart rate of a workout. */
export function getEstimatedHeartRateMax(maxWorkoutHeartRate: number): number {
  return Math.max(180, Math.round(maxWorkoutHeartRate / 0.9))
}

export function getDeviceWorkoutHeartRateZone(value: number, estimatedMax: number): ZoneNumber {
  const share = value / estimatedMax
  let index = 0
  while (share < (ZONES[index]?.[1] ?? 0)) index += 1
  return ZONES[index]?.[0] ?? 1
}

/** Returns the zones with the times that the watch has counted itself, or an empty list. */
export function getDeviceWorkoutRawHeartRateZones(workout: DeviceWorkout): HeartRateZone[] {
  const seconds = readWatchWorkoutSummaryRawPayload(workout)?.['heartRateZonesSeconds']
  if (!isDeviceHealthRawRecord(seconds)) return []
  const read = (name: string) => (readPositiveDeviceHealthRawNumber(seconds, name) ?? 0) * 1000
  const durations = {
    1: read('warmUp'),
    2: read('fatBurn'),
    3: read('aerobic'),
    4: read('anaerobic'),
    5: read('extreme'),
  }
  if (Object.values(durations).every(duration => duration === 0)) return []
  const highestRate = workout.maxHeartRateBpm ?? workout.averageHeartRateBpm ?? 180
  return createZones(durations, getEstimatedHeartRateMax(highestRate))
}

/**
 * Calculates the zones from the samples. Each sample counts until the next one, but at most for
 * `maxSampleMs`, because the sensor may have lost contact.
 */
export function buildDeviceWorkoutHeartRateZones(
  { everyPoint: { times, values } }: Pick<DeviceWorkoutGraphSeries, 'everyPoint'>,
  estimatedMax: number,
  maxSampleMs = Number.POSITIVE_INFINITY,
): HeartRateZone[] {
  const durations: Record<ZoneNumber, number> = { 1: 0, 2: 0, 3: 0, 4: 0, 5: 0 }
  for (let index = 1; index < times.length; index += 1) {
    const duration = Math.min(maxSampleMs, (times[index] as number) - (times[index - 1] as number))
    const zone = getDeviceWorkoutHeartRateZone(values[index - 1] as number, estimatedMax)
    if (duration > 0) durations[zone] += duration
  }
  return createZones(durations, estimatedMax)
}

function createZones(durations: Record<ZoneNumber, number>, estimatedMax: number): HeartRateZone[] {
  const total = Object.values(durations).reduce((sum, duration) => sum + duration, 0)
  return ZONES.map(([zone, from, until]) => ({
    zone,
    lower: Math.round(from * estimatedMax),
    upper: Math.round(until * estimatedMax),
    durationMs: durations[zone],
    percent: total > 0 ? (durations[zone] / total) * 100 : 0,
  }))
}
