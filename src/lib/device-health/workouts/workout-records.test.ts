/*
 * Checks when records of two providers count as one workout, how two records of the same workout
 * are merged, and how totals treat overlapping or incomplete workouts. The cases start from a
 * complete record and change only the fields that matter, so that the expected result follows from
 * those fields. All valid times lie on one day in UTC, which keeps the overlaps easy to calculate
 * by hand.
 */
import { describe, expect, it } from 'vitest'
import { makeWorkout } from '../../../../tests/records'
import type { DeviceWorkout, DeviceWorkoutSample, RawHealthPayload } from '../../../types/device-health'
import {
  countWorkoutMinutes,
  getWorkoutTotals,
  isSameWorkoutOfOtherProvider,
  mergeWorkouts,
} from './workout-records'

const at = (time: string) => `2025-03-10T${time}Z`

describe('isSameWorkoutOfOtherProvider', () => {
  // Lasts 85 minutes. A record from 18:40 to 19:30 shares 15 of its 50 minutes, less than the 25
  // needed. One from 10:00 to 20:18 exceeds four hours, so it would have to share 309 of its 618
  // minutes but shares only 85.
  const watch = makeWorkout({ provider: 'direct-watch', startTime: at('17:30:00'), endTime: at('18:55:00') })
  it.each<[isSame: boolean, string, Partial<DeviceWorkout>]>([
    [true, 'with the same times', {}],
    [
      true,
      'of which one starts later and ends earlier',
      { startTime: at('17:34:00'), endTime: at('18:30:00') },
    ],
    [true, 'of which one lasts only a minute', { endTime: at('17:31:00') }],
    [false, 'that follow each other', { startTime: at('18:55:00'), endTime: at('19:30:00') }],
    [true, 'of which one covers only the second half', { startTime: at('18:15:00') }],
    [true, 'of which one has no duration', { startTime: at('18:00:00'), endTime: at('18:00:00') }],
    [
      false,
      'that overlap by less than half of the shorter one',
      { startTime: at('18:40:00'), endTime: at('19:30:00') },
    ],
    [
      false,
      'of which one was not stopped for ten hours',
      { startTime: at('10:00:00'), endTime: at('20:18:00') },
    ],
    [true, 'of which one was stopped an hour too late', { endTime: at('20:00:00') }],
    [false, 'from the same provider', { provider: 'direct-watch' }],
    [false, 'of different athletes', { athleteId: 'other' }],
    [false, 'of which one has an invalid time', { startTime: 'ten' }],
  ])('returns %s for two records %s', (isSame, _, fields) => {
    // `fields` comes last so that a case can also replace the provider.
    const other = { ...watch, provider: 'health-connect', ...fields }
    // Compares in both directions, because the result must not depend on the order of the records.
    expect([isSameWorkoutOfOtherProvider(watch, other), isSameWorkoutOfOtherProvider(other, watch)]).toEqual([
      isSame,
      isSame,
    ])
  })

  it('returns true for records of many hours if they overlap by most of the time', () => {
    // The ride lasts 360 minutes, so half of it, 180 minutes, must be shared. The record of the
    // phone shares 270, from 11:30 to 16:00.
    const ride = { ...watch, startTime: at('10:00:00'), endTime: at('16:00:00') }
    const ofPhone = {
      ...ride,
      provider: 'health-connect',
      startTime: at('11:30:00'),
      endTime: at('16:10:00'),
    }
    expect(isSameWorkoutOfOtherProvider(ride, ofPhone)).toBe(true)
  })
})

/**
 * Contains only a heart rate by default, by which the merge tests recognize the samples in the
 * result.
 */
const sample = (time: string, fields: Partial<DeviceWorkoutSample> = {}): DeviceWorkoutSample => ({
  distanceMeters: null,
  heartRateBpm: 140,
  oxygenSaturationPercent: null,
  paceSecondsPerKm: null,
  rawPayload: null,
  sampleTime: at(time),
  speedMetersPerSecond: null,
  ...fields,
})

describe('merging two records of a workout', () => {
  // A null `startTime` also makes the steps null and leaves the summary without start and
  // duration, so that the record misses the 1000 points for a complete summary.
  const ofFiles = (startTime: string | null, ...files: string[]): RawHealthPayload => ({
    files,
    steps: startTime && 900,
    workoutSummary: { durationMinutes: null, startTime },
  })
  // Scores 1002 for completeness: 1000 for the summary and 2 for the files.
  const whole = makeWorkout({
    activeCalories: 680,
    durationMinutes: 85,
    rawPayload: ofFiles(at('17:30:00'), 'summary', 'details'),
    workoutType: 'wrestling',
  })
  // Scores only 1, so its duration and type must lose against those of `whole`, although it is
  // synced later. Its maximum heart rate only fills a gap.
  const rest = makeWorkout({
    activeCalories: null,
    durationMinutes: 5100,
    maxHeartRateBpm: 171,
    rawPayload: { ...ofFiles(null, 'details'), directWatchRawCacheId: 'second' },
    syncedAt: at('21:00:00'),
    workoutType: 'freestyle',
  })

  it('keeps the values of the more complete record, whichever comes first', () => {
    const figures = {
      activeCalories: 680,
      durationMinutes: 85,
      maxHeartRateBpm: 171,
      workoutType: 'wrestling',
    }
    // Even a less complete record supplies the sync time and the cache id if it comes later. The
    // 900 steps show that null values inside the payload are filled too.
    expect(mergeWorkouts(whole, rest)).toMatchObject({
      ...figures,
      rawPayload: { directWatchRawCacheId: 'second', steps: 900 },
      syncedAt: rest.syncedAt,
    })
    expect(mergeWorkouts(rest, whole)).toMatchObject(figures)
  })

  it('uses the later of two equally complete records, even if it corrects a value to a lower one', () => {
    // Has the same payload and thus the same score as `whole`. On a tie the later record wins, but
    // its null calories are still filled.
    const corrected = { ...whole, activeCalories: null, durationMinutes: 70 }
    expect(mergeWorkouts(whole, corrected)).toMatchObject({ activeCalories: 680, durationMinutes: 70 })
  })

  // The last column lists the heart rates in order of time. The sample at 18:00:10 is dropped
  // because the longer list already covers that minute, while samples with exactly the same time
  // fill each other's null values.
  it.each<[string, DeviceWorkoutSample[], DeviceWorkoutSample[], (number | null)[]]>([
    ['keeps all if the later record has none', [sample('18:00:00')], [], [140]],
    [
      'joins two halves of the workout',
      [sample('18:00:00'), sample('18:01:00')],
      [sample('18:02:00', { heartRateBpm: 150 }), sample('18:03:00')],
      [140, 140, 150, 140],
    ],
    [
      'ignores another sensor in the same minutes',
      [sample('18:00:10', { heartRateBpm: 90 })],
      [sample('18:00:00'), sample('18:01:00')],
      [140, 140],
    ],
    [
      'keeps the heart rate if the later sample contains only a distance',
      [sample('18:00:00')],
      [sample('18:00:00', { heartRateBpm: null, distanceMeters: 10 })],
      [140],
    ],
  ])('merges the samples: %s', (_, samples, later, expected) => {
    const joined = mergeWorkouts({ ...whole, samples }, { ...whole, samples: later })
    expect(joined.samples.map(({ heartRateBpm }) => heartRateBpm)).toEqual(expected)
  })
})

// Without a duration, the second workout is weighted by the time between start and end. Equal
// weights give (150 + 110) / 2 = 130, whereas the 720 samples would pull the average towards 150.
it('weights the average heart rate by the duration of the workouts, not by their samples', () => {
  const measured = makeWorkout({ averageHeartRateBpm: 150, sampleCount: 720 })
  const summedUp = makeWorkout({ averageHeartRateBpm: 110, durationMinutes: null })
  expect(getWorkoutTotals([measured, summedUp])?.averageHeartRateBpm).toBe(130)
})

// The walk, for example, shares 15 of its 30 minutes with the workout, so the total is 60 + 15 =
// 75. The two workouts within the long recording add nothing to its 618 minutes.
it.each<[string, [start: string, end: string][], number]>([
  [
    'a recording that nobody has stopped overlaps two workouts',
    [
      ['10:00', '20:18'],
      ['17:30', '18:55'],
      ['10:00', '11:25'],
    ],
    618,
  ],
  [
    'a walk continues after the workout',
    [
      ['17:30', '18:30'],
      ['18:15', '18:45'],
    ],
    75,
  ],
  [
    'one workout follows another without overlap',
    [
      ['17:30', '18:30'],
      ['18:30', '19:00'],
    ],
    90,
  ],
])('does not count overlapping minutes again: %s', (_, times, minutes) => {
  const workouts = times.map(([start, end]) => ({
    startTime: at(`${start}:00`),
    endTime: at(`${end}:00`),
    durationMinutes: (Date.parse(at(`${end}:00`)) - Date.parse(at(`${start}:00`))) / 60_000,
  }))
  expect(countWorkoutMinutes(workouts)).toBe(minutes)
  // A record with invalid times and no duration must neither add minutes nor turn the total into
  // NaN.
  expect(
    countWorkoutMinutes([
      ...workouts,
      { ...workouts[0], startTime: 'ten', endTime: 'eleven', durationMinutes: null },
    ]),
  ).toBe(minutes)
})
