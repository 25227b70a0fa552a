/*
 * Turns the short description of an unplanned workout into the record and samples that a watch
 * would deliver. The samples are generated first, and the heart rate summary and zones are
 * calculated from them, so that the record agrees with its curve. Distance, steps and calories
 * come from the averages in the description instead.
 */
import { summarizeWorkoutValues, toTimeSeries } from '../../src/lib/device-health/charts/graph-samples'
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
import { addMinutes, toTimestamp } from './calendar'
import { type DemoAthlete, WATCHES } from './people'
import { SeededRandom } from './random'
import type { UnplannedWorkout } from './unplanned-workouts'

/**
 * Creates the record of a workout as the directly linked watch sends it, with samples and a summary by the
 * watch.
 */
export function createWatchRecording(
  athlete: DemoAthlete,
  date: string,
  unplanned: UnplannedWorkout,
): { workout: ServerWorkout; samples: DeviceWorkoutSample[] } {
  const { workoutType, minutes, heartRate, metersPerSecond, stepsPerMinute, missing } = unplanned
  const watch = WATCHES.band
  const startTime = toTimestamp(date, unplanned.startsAt)
  // The record ID is built from this text, so two workouts of one athlete must differ in type or
  // start time.
  const sourceWorkoutId = `direct-watch:workout-file:${workoutType}:${startTime}`
  // Kept apart from `samples`: if the samples are missing, the returned list is empty and
  // `sampleCount` is 0, but the heart rate summary and zones still come from these values.
  const measured = createSamples(unplanned, startTime)
  const samples = missing === 'samples' ? [] : measured
  const rates = summarizeWorkoutValues(measured.map(({ heartRateBpm }) => heartRateBpm))
  const hasTotals = missing !== 'totals'
  // For example, 2.7 m/s for 30 minutes gives 2.7 × 30 × 60 = 4860 m. Null means unknown, not 0.
  const distanceMeters = hasTotals && metersPerSecond ? Math.round(metersPerSecond * minutes * 60) : null
  const steps = hasTotals && stepsPerMinute ? stepsPerMinute * minutes : null
  // At 138 bpm for 30 minutes, this is 30 × 88 × 0.11 = 290.4, rounded to 290. A heart rate below
  // 50 would give a negative number.
  const activeCalories = hasTotals ? Math.round(minutes * (heartRate - 50) * 0.11) : null
  const { id, requiredMetrics, optionalMetrics } = getDeviceWorkoutProfile(workoutType)
  const missingMetrics = getMissingDeviceWorkoutMetrics(workoutType, {
    calories: activeCalories !== null,
    distance: distanceMeters !== null,
    duration: true,
    heartRate: true,
    steps: steps !== null,
  })
  // The summary of the description is spread last, so its values replace calculated ones with the
  // same name.
  const workout: ServerWorkout = {
    id: createDeviceRecordId(athlete.id, watch.provider, sourceWorkoutId),
    athleteId: athlete.id,
    entryDate: date,
    ...watch,
    sourceWorkoutId,
    workoutType,
    startTime,
    endTime: addMinutes(startTime, minutes),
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
        heartRateZonesSeconds: getZoneSeconds(measured, rates.max ?? heartRate),
        ...unplanned.summary,
      },
    },
    syncedAt: addMinutes(startTime, minutes + 10),
    sampleCount: samples.length,
  }
  return { workout, samples }
}

/**
 * Creates the samples of a workout with the gaps of a real recording. The heart rate is missing at the start
 * and for a while in the middle, and the speed is missing in a tunnel. While the athlete waits at a crossing,
 * the speed is low but not 0.
 */
function createSamples(
  { workoutType, minutes, heartRate, metersPerSecond, stepsPerMinute, sampleSeconds = 5 }: UnplannedWorkout,
  startTime: string,
): DeviceWorkoutSample[] {
  // The seed is the workout type alone; athlete and date have no influence on it.
  const random = new SeededRandom(workoutType)
  const start = Date.parse(startTime)
  let distance = 0
  // 30 minutes with a sample every 5 seconds give 360 samples, the last at second 1795. The
  // callback adds up `distance`, so it depends on running in order.
  return Array.from({ length: Math.floor((minutes * 60) / sampleSeconds) }, (_, index) => {
    const second = index * sampleSeconds
    const progress = second / (minutes * 60)
    const isSensorLost = second < 15 || (progress > 0.42 && progress < 0.46)
    // True for the last 39 seconds of every 15 minutes. With a sample every 60 seconds, it is
    // never true, because the remainder is at most 840.
    const isWaiting = second % 900 > 860
    // Rises from -20 to 4 in the first 7 minutes, while two waves add up to 12 in either
    // direction.
    const effort =
      Math.min(1, second / 420) * 24 - 20 + Math.sin(second / 170) * 9 + Math.sin(second / 41) * 3
    // Waiting leaves 1% of the speed, because the pace below divides by it and 0 would give
    // `Infinity`.
    const speed = metersPerSecond
      ? metersPerSecond * (isWaiting ? 0.01 : 1 + Math.sin(second / 210) * 0.12 + random.between(-0.04, 0.04))
      : null
    // Also grows while the speed is hidden, so the distance jumps ahead after the tunnel instead
    // of continuing from its old value.
    distance += (speed ?? 0) * sampleSeconds
    const isHidden = speed === null || (progress > 0.7 && progress < 0.72)
    return {
      sampleTime: new Date(start + second * 1000).toISOString(),
      heartRateBpm: isSensorLost ? null : Math.round(heartRate + effort + random.between(-1.5, 1.5)),
      speedMetersPerSecond: isHidden ? null : Number(speed.toFixed(2)),
      paceSecondsPerKm: isHidden ? null : Math.round(1000 / speed),
      distanceMeters: isHidden ? null : Math.round(distance),
      oxygenSaturationPercent: second > 0 && second % 600 === 0 ? random.integer(94, 98) : null,
      rawPayload: stepsPerMinute
        ? {
            source: 'direct-watch-workout-file',
            steps: isWaiting ? 0 : Math.round((stepsPerMinute * sampleSeconds) / 60 + random.between(-1, 1)),
          }
        : null,
    }
  })
}

function getZoneSeconds(samples: readonly DeviceWorkoutSample[], highest: number): Record<string, number> {
  // Gaps are left out. As zeros, they would count as measured heart rates.
  const points = samples.flatMap(({ sampleTime, heartRateBpm }) =>
    heartRateBpm === null ? [] : [{ sampledAt: Date.parse(sampleTime), value: heartRateBpm }],
  )
  const highestOfAll = getEstimatedHeartRateMax(highest)
  const zones = buildDeviceWorkoutHeartRateZones({ everyPoint: toTimeSeries(points) }, highestOfAll, 60_000)
  // The names depend only on the position in the list, so the zones must arrive from the hardest
  // to the easiest. A zone that isn't in the list gets 0 seconds.
  const [extreme = 0, anaerobic = 0, aerobic = 0, fatBurn = 0, warmUp = 0] = zones.map(
    ({ durationMs }) => durationMs / 1000,
  )
  return { extreme, anaerobic, aerobic, fatBurn, warmUp }
}
