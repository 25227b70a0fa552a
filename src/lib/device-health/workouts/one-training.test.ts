/*
 * Checks how records of a training are recognized, joined and added up. Records of different
 * sources are matched by the time they share, in both directions. Two records of one training are
 * then merged field by field and sample by sample, where the fuller record leads and the other
 * fills its gaps. The day's totals must not count shared minutes twice or let unreadable times
 * spoil the sum.
 */
import { describe, expect, it } from 'vitest'
import { makeWorkout } from '../../../../tests/records'
import type { DeviceWorkout, DeviceWorkoutSample, RawHealthPayload } from '../../../types/device-health'
import { countTrainedMinutes, isSameTraining, joinWorkouts, sumUpWorkouts } from './one-training'

const at = (time: string) => `2025-03-10T${time}Z`

describe('two sources have recorded one training', () => {
  const watch = makeWorkout({ provider: 'direct-watch', startTime: at('17:30:00'), endTime: at('18:55:00') })
  // The watch recorded 85 minutes. Up to four hours, the shared time must reach half of the
  // shorter record: 18:40 to 19:30 shares 15 of 50 minutes and fails. A record without length
  // passes inside the training, because 0 >= 0. The ten-hour record is measured by its own length
  // instead, and 85 of 618 minutes are too few.
  it.each<[string, Partial<DeviceWorkout>, boolean]>([
    ['with the same times', {}, true],
    [
      'when one was started later and stopped early',
      { startTime: at('17:34:00'), endTime: at('18:30:00') },
      true,
    ],
    ['when the end of one is not known', { endTime: at('17:31:00') }, true],
    ['not when the other follows', { startTime: at('18:55:00'), endTime: at('19:30:00') }, false],
    ['when it is only the second half', { startTime: at('18:15:00') }, true],
    [
      'when the other has noted nothing but a moment of it',
      { startTime: at('18:00:00'), endTime: at('18:00:00') },
      true,
    ],
    [
      'not when the other goes on for longer than they share',
      { startTime: at('18:40:00'), endTime: at('19:30:00') },
      false,
    ],
    [
      'not when the other has been forgotten for ten hours',
      { startTime: at('10:00:00'), endTime: at('20:18:00') },
      false,
    ],
    ['when the other has run on for an hour', { endTime: at('20:00:00') }, true],
    ['not when they are of one source', { provider: 'direct-watch' }, false],
    ['not when another athlete has trained', { athleteId: 'other' }, false],
    ['not when a moment cannot be read', { startTime: 'ten' }, false],
  ])('%s: %s', (_, fields, isSame) => {
    const other = { ...watch, provider: 'health-connect', ...fields }
    // Asks in both directions, because the answer must not depend on which record is passed first.
    expect([isSameTraining(watch, other), isSameTraining(other, watch)]).toEqual([isSame, isSame])
  })

  it('of many hours, when they share most of them', () => {
    // Six hours exceed the four-hour limit, so half of the longer record is required: 270 shared
    // minutes against 180.
    const ride = { ...watch, startTime: at('10:00:00'), endTime: at('16:00:00') }
    const ofPhone = {
      ...ride,
      provider: 'health-connect',
      startTime: at('11:30:00'),
      endTime: at('16:10:00'),
    }
    expect(isSameTraining(ride, ofPhone)).toBe(true)
  })
})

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

describe('two records of a training', () => {
  // Without a start time the summary holds nothing but null, so the record counts as not summed up
  // and ranks by its number of files alone.
  const ofFiles = (startTime: string | null, ...files: string[]): RawHealthPayload => ({
    files,
    steps: startTime && 900,
    workoutSummary: { durationMinutes: null, startTime },
  })
  const whole = makeWorkout({
    activeCalories: 680,
    durationMinutes: 85,
    rawPayload: ofFiles(at('17:30:00'), 'summary', 'details'),
    workoutType: 'wrestling',
  })
  // Ranks behind the other record with 1 against 1002, so its 5100 minutes must not win. Its
  // maximum heart rate still fills a gap.
  const rest = makeWorkout({
    activeCalories: null,
    durationMinutes: 5100,
    maxHeartRateBpm: 171,
    rawPayload: { ...ofFiles(null, 'details'), directWatchRawCacheId: 'second' },
    syncedAt: at('21:00:00'),
    workoutType: 'freestyle',
  })

  it('make the whole of it, whichever comes first', () => {
    const figures = {
      activeCalories: 680,
      durationMinutes: 85,
      maxHeartRateBpm: 171,
      workoutType: 'wrestling',
    }
    // The sync time and cache id come from the incoming record even when the known one supplies
    // the figures, since they describe the reading and not the training.
    expect(joinWorkouts(whole, rest)).toMatchObject({
      ...figures,
      rawPayload: { directWatchRawCacheId: 'second', steps: 900 },
      syncedAt: rest.syncedAt,
    })
    expect(joinWorkouts(rest, whole)).toMatchObject(figures)
  })

  it('follow the later one of equals, which may correct a figure downwards', () => {
    // Both records rank equally, so the incoming 70 replaces 85 although it is lower. Its null is
    // a gap, not a correction, and leaves the 680 in place.
    const corrected = { ...whole, activeCalories: null, durationMinutes: 70 }
    expect(joinWorkouts(whole, corrected)).toMatchObject({ activeCalories: 680, durationMinutes: 70 })
  })

  // The longer list leads, and the later one if both are equally long. Samples of the other list
  // are added just for minutes that the leading one lacks, so the 90 at 18:00:10 is dropped. At
  // the same instant, a null is filled from the other sample.
  it.each<[string, DeviceWorkoutSample[], DeviceWorkoutSample[], (number | null)[]]>([
    ['none in the later', [sample('18:00:00')], [], [140]],
    [
      'each a half',
      [sample('18:00:00'), sample('18:01:00')],
      [sample('18:02:00', { heartRateBpm: 150 }), sample('18:03:00')],
      [140, 140, 150, 140],
    ],
    [
      'the pulse of another sensor in the same minutes',
      [sample('18:00:10', { heartRateBpm: 90 })],
      [sample('18:00:00'), sample('18:01:00')],
      [140, 140],
    ],
    [
      'the way without the pulse',
      [sample('18:00:00')],
      [sample('18:00:00', { heartRateBpm: null, distanceMeters: 10 })],
      [140],
    ],
  ])('have all points between them: %s', (_, samples, later, expected) => {
    const joined = joinWorkouts({ ...whole, samples }, { ...whole, samples: later })
    expect(joined.samples.map(({ heartRateBpm }) => heartRateBpm)).toEqual(expected)
  })
})

it('weighs the pulse of each training by its minutes, however many points it has', () => {
  const measured = makeWorkout({ averageHeartRateBpm: 150, sampleCount: 720 })
  // Without a duration, the weight is the time from start to end. Both trainings weigh the same
  // here, so the result is the middle of 150 and 110, and the 720 points play no part.
  const summedUp = makeWorkout({ averageHeartRateBpm: 110, durationMinutes: null })
  expect(sumUpWorkouts([measured, summedUp])?.averageHeartRateBpm).toBe(130)
})

// Each training loses the minutes that lie before the latest end so far: the walk shares 15 of its
// 30 minutes, so 60 + 15 gives 75. Both short trainings inside the long recording add 0.
it.each<[string, [start: string, end: string][], number]>([
  [
    'a recording that nobody has stopped over two trainings',
    [
      ['10:00', '20:18'],
      ['17:30', '18:55'],
      ['10:00', '11:25'],
    ],
    618,
  ],
  [
    'a walk that goes on after the training',
    [
      ['17:30', '18:30'],
      ['18:15', '18:45'],
    ],
    75,
  ],
  [
    'one training right after the other',
    [
      ['17:30', '18:30'],
      ['18:30', '19:00'],
    ],
    90,
  ],
])('counts the minutes of a day once: %s', (_, times, minutes) => {
  const workouts = times.map(([start, end]) => ({
    startTime: at(`${start}:00`),
    endTime: at(`${end}:00`),
    durationMinutes: (Date.parse(at(`${end}:00`)) - Date.parse(at(`${start}:00`))) / 60_000,
  }))
  expect(countTrainedMinutes(workouts)).toBe(minutes)
  // An unreadable record without a duration adds nothing, and its NaN end must not replace the
  // latest end.
  expect(
    countTrainedMinutes([
      ...workouts,
      { ...workouts[0], startTime: 'ten', endTime: 'eleven', durationMinutes: null },
    ]),
  ).toBe(minutes)
})
