import { describe, expect, it } from 'vitest'
import { linkOf, makeSummary, makeWorkout, stateOf } from '../../../../tests/records'
import type { DeviceHealthDailySummary, DeviceWorkout, DeviceWorkoutLink } from '../../../types/device-health'
import { takeNewestDeviceWorkouts } from '../merge/device-health-upserts'
import { getWatchWorkoutHistoryGroups } from '../workouts/workout-history'
import {
  countHeldDirectWatchWorkouts,
  getDeviceHealthSummaryForDate,
  getDeviceWorkoutsForDate,
  getDirectWatchSummaryForDate,
  getRecentDeviceWorkouts,
} from './device-health-day'
import { findWatchMetricSummary, getDeviceHealthSummariesForDates } from './watch-metrics'

const holding = (deviceHealthSummaries: DeviceHealthDailySummary[], deviceWorkouts: DeviceWorkout[] = []) =>
  stateOf({ deviceHealthSummaries, deviceWorkouts })

describe('the summary that stands for a day', () => {
  const sleep = { durationMinutes: 420 } as DeviceHealthDailySummary['sleep']
  const heartRate = { restingBpm: 55 } as DeviceHealthDailySummary['heartRate']
  const phone = makeSummary({ sleep, heartRate, rawPayload: { steps: '5421' } })
  const watch = makeSummary({ provider: 'direct-watch', sleep })

  it.each([
    ['has more kinds of data', [watch, phone], phone],
    ['comes from the watch itself', [makeSummary({ sleep }), watch], watch],
    [
      'was synced last',
      [watch, { ...watch, syncedAt: '2025-03-10T21:00:00Z' }],
      { syncedAt: '2025-03-10T21:00:00Z' },
    ],
  ])('%s', (_, summaries, expected) => {
    expect(getDeviceHealthSummaryForDate(holding(summaries), 'anna', '2025-03-10')).toMatchObject(expected)
  })

  it('has something to show', () => {
    const scoreOnly = { durationMinutes: null, score: 80 } as DeviceHealthDailySummary['sleep']
    const state = holding([makeSummary({ sleep: scoreOnly }), makeSummary({ workout: null })])
    expect(getDeviceHealthSummaryForDate(state, 'anna', '2025-03-10')).toBeNull()
  })

  it('can be that of the watch alone', () => {
    expect(getDirectWatchSummaryForDate(holding([phone, watch]), 'anna', '2025-03-10')).toEqual(watch)
    expect(getDirectWatchSummaryForDate(holding([phone]), 'anna', '2025-03-10')).toBeNull()
  })
})

it('counts what it has of the watch, also before the summary of the day', () => {
  const sleep = { durationMinutes: 420 } as DeviceHealthDailySummary['sleep']
  const [phone, watch] = [makeSummary({ sleep }), makeSummary({ provider: 'direct-watch', sleep })]
  const run = makeWorkout({ provider: 'direct-watch', entryDate: '2025-03-10' })
  const count = (summaries: DeviceHealthDailySummary[], workouts: DeviceWorkout[]) =>
    countHeldDirectWatchWorkouts(holding(summaries, workouts), 'anna', '2025-03-10')
  expect([count([phone], []), count([watch], []), count([phone], [run])]).toEqual([null, 0, 1])
})

describe('a day that a health store and a watch have recorded', () => {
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
  const workouts = [
    at('morning', 'health-connect', '08:00', '09:00', { activeCalories: 300, durationMinutes: 60 }),
    at('evening', 'health-connect', '17:30', '18:50', { activeCalories: 500, durationMinutes: 80 }),
    at('evening on the watch', 'direct-watch', '17:32', '18:55', full),
    at('right after it', 'direct-watch', '18:56', '19:20', { activeCalories: 100, durationMinutes: 24 }),
  ]
  const store = makeSummary({ rawPayload: { steps: 12_023 } })
  const night = { durationMinutes: 420 } as DeviceHealthDailySummary['sleep']
  const watch = makeSummary({
    provider: 'direct-watch',
    sleep: night,
    rawPayload: { steps: 475, stressAvg: 30 },
  })
  const state = stateOf({ deviceWorkouts: workouts, deviceHealthSummaries: [watch, store] })

  it('has each training once, and the greater count of steps', () => {
    const shown = getDeviceWorkoutsForDate(state, 'anna', '2025-03-10')
    expect(shown.map(({ id }) => id)).toEqual(['morning', 'evening on the watch', 'right after it'])
    expect(getDeviceHealthSummaryForDate(state, 'anna', '2025-03-10')).toMatchObject({
      provider: 'direct-watch',
      rawPayload: { steps: 12_023, stressAvg: 30 },
      workout: { count: 3, activeCalories: 1080, totalDurationMinutes: 169 },
    })
    const week = getDeviceHealthSummariesForDates(state, 'anna', ['2025-03-10'])
    expect(findWatchMetricSummary(week, 'steps', '2025-03-10')?.provider).toBe(store.provider)
  })

  it('shows the record that is tied to the plan, everywhere', () => {
    const link = { ...linkOf('run'), athleteId: 'anna', deviceWorkoutId: 'evening', workout: workouts[1] }
    const linked = stateOf({ ...state.data, deviceWorkoutLinks: [link as DeviceWorkoutLink] })
    const ids = ['morning', 'evening', 'right after it']
    expect(getDeviceWorkoutsForDate(linked, 'anna', '2025-03-10').map(({ id }) => id)).toEqual(ids)
    const [day] = getWatchWorkoutHistoryGroups(linked, 'anna', '2025-03-10', 'day')
    expect(day?.workouts.map(({ id }) => id)).toEqual(ids)
  })

  it('keeps both records', () => {
    expect(takeNewestDeviceWorkouts(workouts)).toHaveLength(4)
  })
})

it.each([
  ['beside', ['linked', 'fuller']],
  ['in place of', ['fuller']],
])('offers the copy of a workout that is linked, with a fuller one %s it', (_, ids) => {
  const linked = makeWorkout({ id: 'linked' })
  const deviceWorkouts = ids.map(id => makeWorkout({ id, sampleCount: id === 'fuller' ? 600 : 0 }))
  const link = { ...linkOf('run'), athleteId: 'anna', deviceWorkoutId: 'linked', workout: linked }
  const state = stateOf({ deviceWorkouts, deviceWorkoutLinks: [link] })
  expect(getDeviceWorkoutsForDate(state, 'anna', linked.entryDate).map(({ id }) => id)).toEqual(['linked'])
})

it('lists the latest workouts up to a day', () => {
  const days = ['08', '10', '07', '09', '11'].map(day => `2025-03-${day}`)
  const state = holding(
    [],
    days.map(entryDate => makeWorkout({ id: entryDate, entryDate })),
  )
  const recent = getRecentDeviceWorkouts(state, 'anna', '2025-03-10', 3)
  expect(recent.map(workout => workout.entryDate)).toEqual(['2025-03-10', '2025-03-09', '2025-03-08'])
  expect(getRecentDeviceWorkouts(state, 'anna', '2025-03-01', 3)).toEqual([])
})
