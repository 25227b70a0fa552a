import { summarizeWorkoutValues } from '../../src/lib/device-health/graph-samples'
import {
  buildDeviceWorkoutHeartRateZones,
  getEstimatedHeartRateMax,
} from '../../src/lib/device-health/heart-rate-zones'
import {
  deriveWatchWorkoutPaceSecondsPerKm,
  deriveWatchWorkoutSpeedKmh,
} from '../../src/lib/device-health/workout-metrics'
import {
  getDeviceWorkoutProfile,
  getMissingDeviceWorkoutMetrics,
} from '../../src/lib/device-health/workout-profiles'
import type { DeviceWorkoutSample } from '../../src/types/device-health'
import type { ServerWorkout } from '../records'
import { createDeviceRecordId } from '../routes/device-health'
import { at, minutesAfter } from './calendar'
import { type DemoAthlete, WATCHES } from './people'
import { Chance } from './random'

/** What an athlete does besides the plan, as the linked watch records it. */
interface OwnWorkout {
  daysAgo: number
  startsAt: string
  workoutType: string
  minutes: number
  pulse: number
  metersPerSecond?: number
  stepsPerMinute?: number
  /** Figures that only this sport has, by the watch's own names. */
  summary?: Record<string, number>
  /** How often the watch measures. */
  seconds?: number
  /** The watch has lost its totals, or has kept nothing else. */
  lacks?: 'totals' | 'points'
}

/** One of every kind that a watch knows. */
const OWN_WORKOUTS: readonly OwnWorkout[] = [
  {
    daysAgo: 0,
    startsAt: '06:20',
    workoutType: 'walking',
    minutes: 25,
    pulse: 96,
    stepsPerMinute: 118,
    lacks: 'totals',
  },
  {
    daysAgo: 2,
    startsAt: '10:00',
    workoutType: 'cycling',
    minutes: 120,
    pulse: 134,
    metersPerSecond: 7.4,
    seconds: 1,
    summary: { cadenceAvg: 78, elevationGainMeters: 210 },
  },
  { daysAgo: 2, startsAt: '16:00', workoutType: 'chess', minutes: 55, pulse: 72, seconds: 60 },
  {
    daysAgo: 4,
    startsAt: '20:30',
    workoutType: 'jump-rope',
    minutes: 14,
    pulse: 148,
    summary: { jumps: 1460, jumpRateAvg: 112 },
  },
  {
    daysAgo: 5,
    startsAt: '20:30',
    workoutType: 'treadmill',
    minutes: 30,
    pulse: 138,
    metersPerSecond: 2.7,
    stepsPerMinute: 160,
  },
  {
    daysAgo: 6,
    startsAt: '20:30',
    workoutType: 'indoor-cycling',
    minutes: 40,
    pulse: 126,
    summary: { cadenceAvg: 84 },
  },
  {
    daysAgo: 9,
    startsAt: '09:00',
    workoutType: 'hiking',
    minutes: 150,
    pulse: 112,
    metersPerSecond: 1.2,
    stepsPerMinute: 96,
    summary: { elevationGainMeters: 480 },
  },
  {
    daysAgo: 9,
    startsAt: '17:00',
    workoutType: 'pool-swim',
    minutes: 35,
    pulse: 124,
    metersPerSecond: 0.7,
    summary: { laps: 58, strokes: 940, swolfAvg: 43 },
  },
  {
    daysAgo: 11,
    startsAt: '20:30',
    workoutType: 'rowing',
    minutes: 25,
    pulse: 142,
    summary: { strokes: 640, strokeRateAvg: 26 },
  },
  { daysAgo: 13, startsAt: '20:30', workoutType: 'elliptical', minutes: 35, pulse: 128, stepsPerMinute: 120 },
  {
    daysAgo: 16,
    startsAt: '10:30',
    workoutType: 'winter-sport',
    minutes: 90,
    pulse: 130,
    metersPerSecond: 3.4,
  },
  {
    daysAgo: 16,
    startsAt: '16:00',
    workoutType: 'field-sport',
    minutes: 60,
    pulse: 144,
    metersPerSecond: 1.9,
    stepsPerMinute: 105,
  },
  {
    daysAgo: 18,
    startsAt: '20:30',
    workoutType: 'hiit',
    minutes: 20,
    pulse: 152,
    summary: { trainingEffectAnaerobic: 3.1 },
  },
  {
    daysAgo: 23,
    startsAt: '09:00',
    workoutType: 'triathlon',
    minutes: 130,
    pulse: 146,
    metersPerSecond: 4.1,
    seconds: 10,
  },
  { daysAgo: 23, startsAt: '16:30', workoutType: 'water-sport', minutes: 50, pulse: 118, lacks: 'points' },
  { daysAgo: 30, startsAt: '11:00', workoutType: 'workout-77', minutes: 30, pulse: 110 },
]

export function createOwnWorkouts(
  athlete: DemoAthlete,
  date: string,
  offset: number,
  now: string,
): { workout: ServerWorkout; samples: DeviceWorkoutSample[] }[] {
  return OWN_WORKOUTS.filter(
    ({ daysAgo, startsAt, minutes }) =>
      daysAgo === -offset && minutesAfter(at(date, startsAt), minutes) <= now,
  ).map(own => createOwnWorkout(athlete, date, own))
}

function createOwnWorkout(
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

/** The pulse rises, goes in waves and is lost for a while; a crossing stops the way, a tunnel hides it. */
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
      ? metersPerSecond * (isWaiting ? 0 : 1 + Math.sin(second / 210) * 0.12 + chance.between(-0.04, 0.04))
      : null
    distance += (speed ?? 0) * seconds
    const isHidden = speed === null || (progress > 0.7 && progress < 0.72)
    return {
      sampleTime: new Date(start + second * 1000).toISOString(),
      heartRateBpm: isSensorLost ? null : Math.round(pulse + effort + chance.between(-1.5, 1.5)),
      speedMetersPerSecond: isHidden ? null : Number(speed.toFixed(2)),
      paceSecondsPerKm: isHidden || speed === 0 ? null : Math.round(1000 / speed),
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
  const allSamples = samples.flatMap(({ sampleTime, heartRateBpm }) =>
    heartRateBpm === null ? [] : [{ sampledAt: Date.parse(sampleTime), value: heartRateBpm }],
  )
  const zones = buildDeviceWorkoutHeartRateZones({ allSamples }, getEstimatedHeartRateMax(highest))
  const [extreme = 0, anaerobic = 0, aerobic = 0, fatBurn = 0, warmUp = 0] = zones.map(
    ({ durationMs }) => durationMs / 1000,
  )
  return { extreme, anaerobic, aerobic, fatBurn, warmUp }
}
