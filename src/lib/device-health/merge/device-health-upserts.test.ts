/*
 * Checks how new records join the stored lists: which stored record they replace, what they take
 * over from it, and how the lists are sorted and shortened. Each test builds its own input and
 * passes it to the functions directly, so the tests share no state and can run in any order. Many
 * expectations compare complete lists, because the order of the result is part of what callers
 * receive. The last test covers the reduction of a day that exceeds the sample limit.
 */
import { expect, it } from 'vitest'
import { makeSummary, makeWorkout, makeWorkoutSamples, stateOf } from '../../../../tests/records'
import type { DeviceHealthSample, DeviceWorkout } from '../../../types/device-health'
import { getDeviceHealthSummaryForDate } from '../day/device-health-day'
import { getWorkoutTotals } from '../workouts/workout-records'
import {
  normalizeDeviceHealthPayloadForSubmit,
  replaceDeviceHealthSamplesForDay,
  takeNewestDeviceHealthSamples,
  upsertDeviceHealthSummary,
  upsertDeviceWorkoutLinks,
  upsertDeviceWorkouts,
} from './device-health-upserts'

// Each row has a stored duration and the duration expected in the payload. The values lie on
// either side of what `hasMeaningfulWatchSleep` accepts: 420 minutes are sent, 90 are not.
it.each([
  ['the stored night', 420, 420],
  ['no stored nap', 90, undefined],
])('sends %s if the new read contains no sleep', (_, durationMinutes, sent) => {
  // A duration of 0 and no times count as no sleep, so `removeEmptyMeasurements` turns this object
  // into null and the stored night is looked up.
  const nothing = {
    awakeMinutes: null,
    deepMinutes: null,
    durationMinutes: 0,
    endTime: null,
    lightMinutes: null,
    remMinutes: null,
    score: null,
    startTime: null,
  }
  const { data } = stateOf({
    deviceHealthSummaries: [makeSummary({ sleep: { ...nothing, durationMinutes } })],
  })
  const body = normalizeDeviceHealthPayloadForSubmit(makeSummary({ sleep: nothing }), data)
  expect(body.sleep?.durationMinutes).toBe(sent)
})

it('sorts summaries by date, keeps the newest 120 and only one for each day', () => {
  // `Date.UTC` carries days beyond January into other months: 200 gives 2025-07-19, and -38 gives
  // 2024-11-23.
  const dayOf = (index: number) => new Date(Date.UTC(2025, 0, index)).toISOString().slice(0, 10)
  // Uses every second day from 200 down to -38, so day 199 is free. The list is already full, and
  // adding that day must push out the oldest one.
  const stored = Array.from({ length: 120 }, (_, index) => makeSummary({ entryDate: dayOf(200 - index * 2) }))
  const listed = upsertDeviceHealthSummary(stored, makeSummary({ entryDate: dayOf(199) }))
  expect(listed).toHaveLength(120)
  expect(listed.slice(0, 3).map(summary => summary.entryDate)).toEqual([dayOf(200), dayOf(199), dayOf(198)])

  // The id differs, so the match has to come from athlete, provider and date.
  const again = makeSummary({ id: 'new id', entryDate: dayOf(199) })
  expect(
    upsertDeviceHealthSummary(listed, again).filter(({ entryDate }) => entryDate === dayOf(199)),
  ).toEqual([again])
})

it('deletes no stored samples if the response contains fewer', () => {
  // The time is part of the storage key, so two samples of the same minute are the same record.
  // The template allows only one digit for the minute.
  const pulse = (minute: number, value = 60): DeviceHealthSample => ({
    athleteId: 'anna',
    provider: 'direct-watch',
    entryDate: '2025-03-10',
    metric: 'heart_rate',
    sampledAt: `2025-03-10T08:0${minute}:00Z`,
    value,
    rawPayload: null,
  })
  const stored = [pulse(1), pulse(2), pulse(3)]
  const replaceWith = (...samples: DeviceHealthSample[]) =>
    replaceDeviceHealthSamplesForDay(stored, samples, 'anna', '2025-03-10', 'heart_rate')
  // Two new samples are fewer than three stored ones, so they are merged: minute 2 takes the new
  // value 99 and minute 4 is added. Three new samples are enough to replace all.
  expect(replaceWith(pulse(4), pulse(2, 99))).toEqual([pulse(1), pulse(2, 99), pulse(3), pulse(4)])
  expect(replaceWith(pulse(4), pulse(5), pulse(6))).toEqual([pulse(4), pulse(5), pulse(6)])
})

it('keeps the loaded samples of a workout if the response contains none', () => {
  const samples = makeWorkoutSamples(3)
  // The stored record is dropped because the new one has the same id, so its samples must be
  // copied over first.
  expect(upsertDeviceWorkouts([makeWorkout({ samples })], [makeWorkout({ activeCalories: 400 })])).toEqual([
    makeWorkout({ samples, activeCalories: 400 }),
  ])
})

it('stores all copies of a workout, so that the totals of the day can be corrected', () => {
  const copy = makeWorkout({ id: 'copy', startTime: '2025-03-10T10:00:05Z', distanceMeters: 6040 })
  // Incoming workouts are compared with stored ones but not with each other, so both copies stay
  // in the list.
  const deviceWorkouts = upsertDeviceWorkouts([], [makeWorkout({ distanceMeters: 6000 }), copy])
  const workout = getWorkoutTotals([copy, copy])
  const state = stateOf({ deviceHealthSummaries: [makeSummary({ workout })], deviceWorkouts })
  expect(getDeviceHealthSummaryForDate(state, 'anna', copy.entryDate)?.workout).toMatchObject({
    count: 1,
    totalDurationMinutes: 60,
  })
})

it('converts a number that was received as text, and replaces other text with null', () => {
  // The cast is needed because the type allows only numbers, while a response may contain
  // anything.
  const odd = { distanceMeters: '5000', activeCalories: 'много' } as unknown as Partial<DeviceWorkout>
  expect(upsertDeviceWorkouts([], [makeWorkout(odd)])).toEqual([
    makeWorkout({ distanceMeters: 5000, activeCalories: null }),
  ])
})

it('replaces the link of the same exercise and keeps the link of the whole block', () => {
  // The key is absent if no exercise is given, which makes it a link to the whole block.
  const link = (id: string, assignedExerciseId?: string) => ({
    id,
    athleteId: 'anna',
    assignedPlanId: 'plan',
    assignedBlockId: 'block',
    deviceWorkoutId: 'run',
    workout: makeWorkout({ samples: makeWorkoutSamples(1) }),
    ...(assignedExerciseId && { assignedExerciseId }),
  })
  // "new" and "old" have different ids but the same target, so "old" goes. "block" has no exercise
  // and therefore another target key.
  const links = upsertDeviceWorkoutLinks([link('block'), link('old', 'squat')], [link('new', 'squat')])
  expect(links.map(({ id }) => id)).toEqual(['new', 'block'])
  expect(links[0]?.workout.samples).toEqual([])
})

it('reduces a day of 10,000 samples, and keeps the first and last of each metric and the peak', () => {
  // Spreads the samples evenly over the day. The single peak of 199 at index 1234 exists only in
  // series longer than that; all other values lie between 60 and 66.
  const readMetric = (metric: DeviceHealthSample['metric'], count: number) =>
    Array.from({ length: count }, (_, index) => ({
      athleteId: 'anna',
      provider: 'direct-watch',
      entryDate: '2025-03-10',
      metric,
      rawPayload: null,
      sampledAt: new Date(Date.UTC(2025, 2, 10) + (index * 86_400_000) / count).toISOString(),
      value: index === 1234 ? 199 : 60 + (index % 7),
    }))
  const day = [
    ...readMetric('heart_rate', 8000),
    ...readMetric('oxygen_saturation', 1500),
    ...readMetric('stress', 500),
  ]
  // Half of the day fits, so the series get limits of 3998, 748 and 248. That is 4994, and up to
  // two extra samples for each of the three series reach 5000 at most.
  const kept = takeNewestDeviceHealthSamples(day, 5000)
  expect(kept.length).toBeGreaterThan(4900)
  expect(kept.length).toBeLessThanOrEqual(5000)
  for (const metric of ['heart_rate', 'oxygen_saturation', 'stress'] as const) {
    const whole = day.filter(sample => sample.metric === metric)
    const thinned = kept.filter(sample => sample.metric === metric)
    expect([thinned[0], thinned.at(-1)]).toEqual([whole[0], whole.at(-1)])
  }
  // Taking samples at even steps could skip a single peak, so this fails if the reduction stops
  // looking at extreme values.
  expect(kept.some(({ value }) => value === 199)).toBe(true)
})
