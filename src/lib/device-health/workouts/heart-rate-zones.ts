/** The time that a workout spent in each of five heart-rate zones, the hardest first. */
import type { DeviceWorkout } from '../../../types/device-health'
import type { DeviceWorkoutGraphSeries } from '../charts/workout-graph-series'
import { isDeviceHealthRawRecord, readPositiveDeviceHealthRawNumber } from '../device-health-values'
import { readWatchWorkoutSummaryRawPayload } from './watch-workout-values'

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

/** Where each zone begins and ends, as a part of the highest heart rate. */
const ZONES: readonly [zone: ZoneNumber, from: number, until: number][] = [
  [5, 0.9, 1],
  [4, 0.8, 0.9],
  [3, 0.7, 0.8],
  [2, 0.6, 0.7],
  [1, 0, 0.6],
]

/** The highest rate of the athlete, judged by that of a workout. */
export function getEstimatedHeartRateMax(maxWorkoutHeartRate: number): number {
  return Math.max(180, Math.round(maxWorkoutHeartRate / 0.9))
}

export function getDeviceWorkoutHeartRateZone(value: number, estimatedMax: number): ZoneNumber {
  const share = value / estimatedMax
  let place = 0
  while (share < (ZONES[place]?.[1] ?? 0)) place += 1
  return ZONES[place]?.[0] ?? 1
}

/** What the watch itself counted; empty when it sent nothing. */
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

/** Each point counts until the next one, but not for longer than a pulse is taken to last: a sensor may be lost. */
export function buildDeviceWorkoutHeartRateZones(
  { everyPoint: { times, values } }: Pick<DeviceWorkoutGraphSeries, 'everyPoint'>,
  estimatedMax: number,
  longestMs = Number.POSITIVE_INFINITY,
): HeartRateZone[] {
  const durations: Record<ZoneNumber, number> = { 1: 0, 2: 0, 3: 0, 4: 0, 5: 0 }
  for (let place = 1; place < times.length; place += 1) {
    const duration = Math.min(longestMs, (times[place] as number) - (times[place - 1] as number))
    const zone = getDeviceWorkoutHeartRateZone(values[place - 1] as number, estimatedMax)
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
