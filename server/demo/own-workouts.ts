/*
 * Turns a fixed table of workouts outside the plan into watch recordings for one athlete and one
 * calendar day. The table is the same for every athlete and counts in days before today, so the
 * demo history moves along with the current date. createOwnWorkouts picks the rows of the
 * requested day that have already ended and hands each to recordOwnWorkout, which yields the
 * workout with its samples.
 */
import type { DeviceWorkoutSample } from '../../src/types/device-health'
import type { ServerWorkout } from '../records'
import { at, minutesAfter } from './calendar'
import type { DemoAthlete } from './people'
import { recordOwnWorkout } from './watch-recording'

/** What an athlete does besides the plan, as the linked watch records it. */
export interface OwnWorkout {
  /**
   * Counts back from today as a positive number, while day offsets run negative, so 2 here matches
   * offset -2. Rows may share a day: 9 holds both the hike and the pool swim.
   */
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

/**
 * `date` and `offset` must name the same day: the offset selects the rows and the date gives them
 * their clock times. A future offset matches no row and gives an empty array.
 */
export function createOwnWorkouts(
  athlete: DemoAthlete,
  date: string,
  offset: number,
  now: string,
): { workout: ServerWorkout; samples: DeviceWorkoutSample[] }[] {
  // Leaves out a workout that hasn't ended yet. The walk starts at 06:20 and lasts 25 minutes, so
  // today it appears once `now` reaches 06:45. Both sides of the comparison are strings, so they
  // need the same sortable format.
  return OWN_WORKOUTS.filter(
    ({ daysAgo, startsAt, minutes }) =>
      daysAgo === -offset && minutesAfter(at(date, startsAt), minutes) <= now,
  ).map(own => recordOwnWorkout(athlete, date, own))
}
