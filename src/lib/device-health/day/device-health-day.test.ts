/*
 * Checks what is shown for one athlete and day when several providers recorded the same night,
 * steps or workout. Each test builds a small state from summaries, workouts and links and reads it
 * through the day selectors. Some tests read the same state through the watch metric and workout
 * history lookups as well, because these apply their own choice of source but must still fit the
 * day view.
 */
import { describe, expect, it } from 'vitest'
import { linkOf, makeSummary, makeWorkout, stateOf } from '../../../../tests/records'
import type { DeviceHealthDailySummary, DeviceWorkout, DeviceWorkoutLink } from '../../../types/device-health'
import { takeNewestDeviceWorkouts } from '../merge/device-health-upserts'
import { getWatchWorkoutHistoryGroups } from '../workouts/workout-history'
import {
  countStoredDirectWatchWorkouts,
  getDeviceHealthSummaryForDate,
  getDeviceWorkoutsForDate,
  getDirectWatchSummaryForDate,
  getRecentDeviceWorkouts,
} from './device-health-day'
import { findWatchMetricSummary, getDeviceHealthSummariesForDates } from './watch-metrics'

const stateWith = (deviceHealthSummaries: DeviceHealthDailySummary[], deviceWorkouts: DeviceWorkout[] = []) =>
  stateOf({ deviceHealthSummaries, deviceWorkouts })

describe('the summary of a day', () => {
  const sleep = { durationMinutes: 420 } as DeviceHealthDailySummary['sleep']
  const heartRate = { restingBpm: 55 } as DeviceHealthDailySummary['heartRate']
  // The step count is text here. It is also the highest count of the day, so the payload is passed
  // on unchanged and the text survives.
  const phone = makeSummary({ sleep, heartRate, rawPayload: { steps: '5421' } })
  const watch = makeSummary({ provider: 'direct-watch', sleep })

  // The first two cases fix the order of the criteria: the number of kinds of data decides first,
  // and the provider only breaks a tie.
  it.each([
    ['is the one with more kinds of data', [watch, phone], phone],
    [
      'is the one of the linked watch if both have the same kinds of data',
      [makeSummary({ sleep }), watch],
      watch,
    ],
    [
      'has the time of the latest sync',
      [watch, { ...watch, syncedAt: '2025-03-10T21:00:00Z' }],
      { syncedAt: '2025-03-10T21:00:00Z' },
    ],
  ])('the summary of a day %s', (_, summaries, expected) => {
    expect(getDeviceHealthSummaryForDate(stateWith(summaries), 'anna', '2025-03-10')).toMatchObject(expected)
  })

  // The numbers are the sleep minutes of the best summary, of the other source, and of the result.
  // The best summary is searched first, so its 300 minutes win over 420, while a nap of 60 doesn't
  // count as a night.
  it.each([
    ['has no sleep', null, 420, 420],
    ['has only a nap', 60, 420, 420],
    ['has a shorter night', 300, 420, 300],
    ['has no sleep and the other source only a nap', null, 60, null],
  ])(
    'returns the sleep of another source only instead of a missing night: the best summary %s',
    (_, own, other, expected) => {
      const sleepFor = (durationMinutes: number | null) =>
        durationMinutes === null ? null : ({ durationMinutes } as DeviceHealthDailySummary['sleep'])
      // Heart rate and steps keep this summary in first place even without sleep, so the test can
      // show that only the sleep is borrowed and the provider stays.
      const best = { ...watch, heartRate, rawPayload: { steps: 5421 }, sleep: sleepFor(own) }
      const state = stateWith([makeSummary({ sleep: sleepFor(other) }), best])
      expect(getDeviceHealthSummaryForDate(state, 'anna', '2025-03-10')).toMatchObject({
        provider: 'direct-watch',
        heartRate,
        sleep: sleepFor(expected),
      })
      const shownOnWatchScreen = findWatchMetricSummary(
        getDeviceHealthSummariesForDates(state, 'anna', ['2025-03-10']),
        'sleep',
        '2025-03-10',
      )
      // The two views differ in the last case only: the day has no sleep, but the metric lookup
      // falls back to the other source's nap of 60 minutes.
      expect(shownOnWatchScreen?.sleep?.durationMinutes).toBe(expected ?? other)
    },
  )

  it('returns no summary of a day if no provider has data worth showing', () => {
    // A score without a duration isn't enough to display a summary. Both summaries must be
    // filtered out, or the result would not be null.
    const scoreOnly = { durationMinutes: null, score: 80 } as DeviceHealthDailySummary['sleep']
    const state = stateWith([makeSummary({ sleep: scoreOnly }), makeSummary({ workout: null })])
    expect(getDeviceHealthSummaryForDate(state, 'anna', '2025-03-10')).toBeNull()
  })

  it('returns the summary of the linked watch, or null if only another provider has one', () => {
    expect(getDirectWatchSummaryForDate(stateWith([phone, watch]), 'anna', '2025-03-10')).toEqual(watch)
    expect(getDirectWatchSummaryForDate(stateWith([phone]), 'anna', '2025-03-10')).toBeNull()
  })
})

it('counts the workouts of the linked watch even before its summary of the day has arrived', () => {
  const sleep = { durationMinutes: 420 } as DeviceHealthDailySummary['sleep']
  const [phone, watch] = [makeSummary({ sleep }), makeSummary({ provider: 'direct-watch', sleep })]
  const run = makeWorkout({ provider: 'direct-watch', entryDate: '2025-03-10' })
  const count = (summaries: DeviceHealthDailySummary[], workouts: DeviceWorkout[]) =>
    countStoredDirectWatchWorkouts(stateWith(summaries, workouts), 'anna', '2025-03-10')
  // Null means that the watch has delivered nothing, 0 that its summary arrived without workouts.
  // A stored workout counts even without a summary.
  expect([count([phone], []), count([watch], []), count([phone], [run])]).toEqual([null, 0, 1])
})

describe('a day recorded by both a health store and a watch', () => {
  // The workout type is set to the provider, so the two records of the evening have different
  // types and must be matched in spite of that.
  const at = (
    id: string,
    provider: string,
    start: string,
    end: string,
    fields: Partial<DeviceWorkout> = {},
  ) =>
    makeWorkout({
      id,
      provider,
      workoutType: provider,
      startTime: `2025-03-10T${start}:00Z`,
      endTime: `2025-03-10T${end}:00Z`,
      ...fields,
    })
  const full = { sampleCount: 80, activeCalories: 680, durationMinutes: 85 }
  // The evening records overlap almost completely and count as one workout. The last one starts a
  // minute after the watch record ends and must stay separate.
  const workouts = [
    at('morning', 'health-connect', '08:00', '09:00', { activeCalories: 300, durationMinutes: 60 }),
    at('evening', 'health-connect', '17:30', '18:50', { activeCalories: 500, durationMinutes: 80 }),
    at('evening on the watch', 'direct-watch', '17:32', '18:55', full),
    at('right after it', 'direct-watch', '18:56', '19:20', { activeCalories: 100, durationMinutes: 24 }),
  ]
  const store = makeSummary({ rawPayload: { steps: 12_023 } })
  const night = { durationMinutes: 420 } as DeviceHealthDailySummary['sleep']
  // Sleep puts the watch ahead of the store although it counted far fewer steps, so the best
  // summary and the highest step count come from different providers.
  const watch = makeSummary({
    provider: 'direct-watch',
    sleep: night,
    rawPayload: { steps: 475, stressAvg: 30 },
  })
  const state = stateOf({ deviceWorkouts: workouts, deviceHealthSummaries: [watch, store] })

  it('shows one record for each workout, and the higher step count', () => {
    const shown = getDeviceWorkoutsForDate(state, 'anna', '2025-03-10')
    expect(shown.map(({ id }) => id)).toEqual(['morning', 'evening on the watch', 'right after it'])
    // The totals use the watch record of the evening: 300 + 680 + 100 = 1080 calories and 60 + 85
    // + 24 = 169 minutes. Only the steps are replaced in the payload, so the stress value of the
    // watch remains.
    expect(getDeviceHealthSummaryForDate(state, 'anna', '2025-03-10')).toMatchObject({
      provider: 'direct-watch',
      rawPayload: { steps: 12_023, stressAvg: 30 },
      workout: { count: 3, activeCalories: 1080, totalDurationMinutes: 169 },
    })
    const week = getDeviceHealthSummariesForDates(state, 'anna', ['2025-03-10'])
    // The metric lookup picks one provider's summary for the steps, here the store with its
    // 12,023, rather than the combined day.
    expect(findWatchMetricSummary(week, 'steps', '2025-03-10')?.provider).toBe(store.provider)
  })

  it('shows the linked record of a workout in all lists', () => {
    // Links the phone's record, which has the lower figures, to show that a link outweighs
    // completeness. The day view takes the linked id from the workout inside the link, so it has
    // to agree with `deviceWorkoutId`.
    const link = { ...linkOf('run'), athleteId: 'anna', deviceWorkoutId: 'evening', workout: workouts[1] }
    const linked = stateOf({ ...state.data, deviceWorkoutLinks: [link as DeviceWorkoutLink] })
    const ids = ['morning', 'evening', 'right after it']
    expect(getDeviceWorkoutsForDate(linked, 'anna', '2025-03-10').map(({ id }) => id)).toEqual(ids)
    const [day] = getWatchWorkoutHistoryGroups(linked, 'anna', '2025-03-10', 'day')
    expect(day?.workouts.map(({ id }) => id)).toEqual(ids)
  })

  // Duplicates between providers are hidden only for display. Storage keeps all four records, so a
  // link to either evening record still finds it.
  it('stores the records of both providers', () => {
    expect(takeNewestDeviceWorkouts(workouts)).toHaveLength(4)
  })
})

// In the second case the linked record exists only inside its link, and the selector has to add it
// to the stored ones before it removes duplicates.
it.each([
  ['if a more complete copy is stored too', ['linked', 'fuller']],
  ['if only a more complete copy is stored', ['fuller']],
])('returns the linked copy of a workout %s', (_, ids) => {
  const linked = makeWorkout({ id: 'linked' })
  const deviceWorkouts = ids.map(id => makeWorkout({ id, sampleCount: id === 'fuller' ? 600 : 0 }))
  const link = { ...linkOf('run'), athleteId: 'anna', deviceWorkoutId: 'linked', workout: linked }
  const state = stateOf({ deviceWorkouts, deviceWorkoutLinks: [link] })
  expect(getDeviceWorkoutsForDate(state, 'anna', linked.entryDate).map(({ id }) => id)).toEqual(['linked'])
})

it('returns the latest workouts up to the given date, newest first', () => {
  // The days are shuffled so that the stored order can't pass by chance. The 11th is dropped by
  // the date, the 7th by the limit of 3.
  const days = ['08', '10', '07', '09', '11'].map(day => `2025-03-${day}`)
  const state = stateWith(
    [],
    days.map(entryDate => makeWorkout({ id: entryDate, entryDate })),
  )
  const recent = getRecentDeviceWorkouts(state, 'anna', '2025-03-10', 3)
  expect(recent.map(workout => workout.entryDate)).toEqual(['2025-03-10', '2025-03-09', '2025-03-08'])
  expect(getRecentDeviceWorkouts(state, 'anna', '2025-03-01', 3)).toEqual([])
})
