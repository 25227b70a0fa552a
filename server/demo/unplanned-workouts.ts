import type { DeviceWorkoutSample } from '../../src/types/device-health'
import type { ServerWorkout } from '../records'
import { addMinutes, toTimestamp } from './calendar'
import type { DemoAthlete } from './people'
import { createWatchRecording } from './watch-recording'

/** A workout that isn't part of the training plan, recorded by the directly linked watch. */
export interface UnplannedWorkout {
  daysAgo: number
  startsAt: string
  workoutType: string
  minutes: number
  heartRate: number
  metersPerSecond?: number
  stepsPerMinute?: number
  /** Values that exist only for this type of workout. The names are those of the watch. */
  summary?: Record<string, number>
  /** The time between two samples, in seconds. */
  sampleSeconds?: number
  /** What the recording lacks: the totals, such as distance and calories, or all samples. */
  missing?: 'totals' | 'samples'
}

/** Workouts of many types, so that all kinds of workout screens can be tried. */
const UNPLANNED_WORKOUTS: readonly UnplannedWorkout[] = [
  {
    daysAgo: 0,
    startsAt: '06:20',
    workoutType: 'walking',
    minutes: 25,
    heartRate: 96,
    stepsPerMinute: 118,
    missing: 'totals',
  },
  {
    daysAgo: 2,
    startsAt: '10:00',
    workoutType: 'cycling',
    minutes: 120,
    heartRate: 134,
    metersPerSecond: 7.4,
    sampleSeconds: 1,
    summary: { cadenceAvg: 78, elevationGainMeters: 210 },
  },
  { daysAgo: 2, startsAt: '16:00', workoutType: 'chess', minutes: 55, heartRate: 72, sampleSeconds: 60 },
  {
    daysAgo: 4,
    startsAt: '20:30',
    workoutType: 'jump-rope',
    minutes: 14,
    heartRate: 148,
    summary: { jumps: 1460, jumpRateAvg: 112 },
  },
  {
    daysAgo: 5,
    startsAt: '20:30',
    workoutType: 'treadmill',
    minutes: 30,
    heartRate: 138,
    metersPerSecond: 2.7,
    stepsPerMinute: 160,
  },
  {
    daysAgo: 6,
    startsAt: '20:30',
    workoutType: 'indoor-cycling',
    minutes: 40,
    heartRate: 126,
    summary: { cadenceAvg: 84 },
  },
  {
    daysAgo: 9,
    startsAt: '09:00',
    workoutType: 'hiking',
    minutes: 150,
    heartRate: 112,
    metersPerSecond: 1.2,
    stepsPerMinute: 96,
    summary: { elevationGainMeters: 480 },
  },
  {
    daysAgo: 9,
    startsAt: '17:00',
    workoutType: 'pool-swim',
    minutes: 35,
    heartRate: 124,
    metersPerSecond: 0.7,
    summary: { laps: 58, strokes: 940, swolfAvg: 43 },
  },
  {
    daysAgo: 11,
    startsAt: '20:30',
    workoutType: 'rowing',
    minutes: 25,
    heartRate: 142,
    summary: { strokes: 640, strokeRateAvg: 26 },
  },
  {
    daysAgo: 13,
    startsAt: '20:30',
    workoutType: 'elliptical',
    minutes: 35,
    heartRate: 128,
    stepsPerMinute: 120,
  },
  {
    daysAgo: 16,
    startsAt: '10:30',
    workoutType: 'winter-sport',
    minutes: 90,
    heartRate: 130,
    metersPerSecond: 3.4,
  },
  {
    daysAgo: 16,
    startsAt: '16:00',
    workoutType: 'field-sport',
    minutes: 60,
    heartRate: 144,
    metersPerSecond: 1.9,
    stepsPerMinute: 105,
  },
  {
    daysAgo: 18,
    startsAt: '20:30',
    workoutType: 'hiit',
    minutes: 20,
    heartRate: 152,
    summary: { trainingEffectAnaerobic: 3.1 },
  },
  {
    daysAgo: 23,
    startsAt: '09:00',
    workoutType: 'triathlon',
    minutes: 130,
    heartRate: 146,
    metersPerSecond: 4.1,
    sampleSeconds: 10,
  },
  {
    daysAgo: 23,
    startsAt: '16:30',
    workoutType: 'water-sport',
    minutes: 50,
    heartRate: 118,
    missing: 'samples',
  },
  { daysAgo: 30, startsAt: '11:00', workoutType: 'workout-77', minutes: 30, heartRate: 110 },
]

/** Creates the workouts of one day that are over at the time `now`. */
export function createUnplannedWorkouts(
  athlete: DemoAthlete,
  date: string,
  offset: number,
  now: string,
): { workout: ServerWorkout; samples: DeviceWorkoutSample[] }[] {
  return UNPLANNED_WORKOUTS.filter(
    ({ daysAgo, startsAt, minutes }) =>
      daysAgo === -offset && addMinutes(toTimestamp(date, startsAt), minutes) <= now,
  ).map(workout => createWatchRecording(athlete, date, workout))
}
