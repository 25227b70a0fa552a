import { summarizeWorkoutValues, toPointRows } from '../../src/lib/device-health/charts/graph-samples'
import {
  buildDeviceWorkoutHeartRateZones,
  getEstimatedHeartRateMax,
} from '../../src/lib/device-health/workouts/heart-rate-zones'
import {
  deriveWatchWorkoutPaceSecondsPerKm,
  deriveWatchWorkoutSpeedKmh,
} from '../../src/lib/device-health/workouts/workout-metrics'
import {
  getDeviceWorkoutProfile,
  getMissingDeviceWorkoutMetrics,
} from '../../src/lib/device-health/workouts/workout-profiles'
import type { DeviceWorkoutSample } from '../../src/types/device-health'
import type { ServerWorkout } from '../records'
import { createDeviceRecordId } from '../routes/device-health'
import { at, minutesAfter } from './calendar'
import type { OwnWorkout } from './own-workouts'
import { type DemoAthlete, WATCHES } from './people'
import { Chance } from './random'

/** As the linked watch sends it, with its own summary beside the points. */
export function recordOwnWorkout(
  athlete: DemoAthlete,
  date: string,
  own: OwnWorkout,
): { workout: ServerWorkout; samples: DeviceWorkoutSample[] } {
  const { workoutType, minutes, pulse, metersPerSecond, stepsPerMinute, lacks } = own
  const watch = WATCHES.band
  const startTime = at(date, own.startsAt)
  const sourceWorkoutId = `direct-watch:workout-file:${workoutType}:${startTime}`
  const measured = createSamples(own, startTime)
  const samples = lacks === 'points' ? [] : measured
  const rates = summarizeWorkoutValues(measured.map(({ heartRateBpm }) => heartRateBpm))
  const hasTotals = lacks !== 'totals'
  const distanceMeters = hasTotals && metersPerSecond ? Math.round(metersPerSecond * minutes * 60) : null
  const steps = hasTotals && stepsPerMinute ? stepsPerMinute * minutes : null
  const activeCalories = hasTotals ? Math.round(minutes * (pulse - 50) * 0.11) : null
  const { id, requiredMetrics, optionalMetrics } = getDeviceWorkoutProfile(workoutType)
  const missingMetrics = getMissingDeviceWorkoutMetrics(workoutType, {
    calories: activeCalories !== null,
    distance: distanceMeters !== null,
    duration: true,
    heartRate: true,
    steps: steps !== null,
  })
  const workout: ServerWorkout = {
    id: createDeviceRecordId(athlete.id, watch.provider, sourceWorkoutId),
    athleteId: athlete.id,
    entryDate: date,
    ...watch,
    sourceWorkoutId,
    workoutType,
    startTime,
    endTime: minutesAfter(startTime, minutes),
    durationMinutes: minutes,
    distanceMeters,
    activeCalories,
    averageHeartRateBpm: rates.avg,
    minHeartRateBpm: rates.min,
    maxHeartRateBpm: rates.max,
    rawPayload: {
      dataOrigin: 'Часы',
      source: 'direct-watch-workout-file',
      dataCompleteness: missingMetrics.length === 0 ? 'complete' : 'partial',
      missingMetrics,
      workoutProfile: { id, requiredMetrics, optionalMetrics },
      steps,
      summaryHeartRateSamples: [rates.avg, rates.min, rates.max],
      workoutSummary: {
        type: workoutType,
        durationMinutes: minutes,
        distanceMeters,
        paceAvgSecondsPerKm: deriveWatchWorkoutPaceSecondsPerKm(distanceMeters, minutes),
        speedAvgKmh: deriveWatchWorkoutSpeedKmh(distanceMeters, minutes),
        heartRateZonesSeconds: countZones(measured, rates.max ?? pulse),
        ...own.summary,
      },
    },
    syncedAt: minutesAfter(startTime, minutes + 10),
    sampleCount: samples.length,
  }
  return { workout, samples }
}

/**
 * The pulse rises, goes in waves and is lost for a while; a tunnel hides the way, and at a crossing the watch still
 * believes in some movement.
 */
function createSamples(
  { workoutType, minutes, pulse, metersPerSecond, stepsPerMinute, seconds = 5 }: OwnWorkout,
  startTime: string,
): DeviceWorkoutSample[] {
  const chance = new Chance(workoutType)
  const start = Date.parse(startTime)
  let distance = 0
  return Array.from({ length: Math.floor((minutes * 60) / seconds) }, (_, index) => {
    const second = index * seconds
    const progress = second / (minutes * 60)
    const isSensorLost = second < 15 || (progress > 0.42 && progress < 0.46)
    const isWaiting = second % 900 > 860
    const effort =
      Math.min(1, second / 420) * 24 - 20 + Math.sin(second / 170) * 9 + Math.sin(second / 41) * 3
    const speed = metersPerSecond
      ? metersPerSecond * (isWaiting ? 0.01 : 1 + Math.sin(second / 210) * 0.12 + chance.between(-0.04, 0.04))
      : null
    distance += (speed ?? 0) * seconds
    const isHidden = speed === null || (progress > 0.7 && progress < 0.72)
    return {
      sampleTime: new Date(start + second * 1000).toISOString(),
      heartRateBpm: isSensorLost ? null : Math.round(pulse + effort + chance.between(-1.5, 1.5)),
      speedMetersPerSecond: isHidden ? null : Number(speed.toFixed(2)),
      paceSecondsPerKm: isHidden ? null : Math.round(1000 / speed),
      distanceMeters: isHidden ? null : Math.round(distance),
      oxygenSaturationPercent: second > 0 && second % 600 === 0 ? chance.whole(94, 98) : null,
      rawPayload: stepsPerMinute
        ? {
            source: 'direct-watch-workout-file',
            steps: isWaiting ? 0 : Math.round((stepsPerMinute * seconds) / 60 + chance.between(-1, 1)),
          }
        : null,
    }
  })
}

function countZones(samples: readonly DeviceWorkoutSample[], highest: number): Record<string, number> {
  const points = samples.flatMap(({ sampleTime, heartRateBpm }) =>
    heartRateBpm === null ? [] : [{ sampledAt: Date.parse(sampleTime), value: heartRateBpm }],
  )
  const highestOfAll = getEstimatedHeartRateMax(highest)
  const zones = buildDeviceWorkoutHeartRateZones({ everyPoint: toPointRows(points) }, highestOfAll, 60_000)
  const [extreme = 0, anaerobic = 0, aerobic = 0, fatBurn = 0, warmUp = 0] = zones.map(
    ({ durationMs }) => durationMs / 1000,
  )
  return { extreme, anaerobic, aerobic, fatBurn, warmUp }
}
