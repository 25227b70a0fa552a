/*
 * Checks how the stored summaries and workouts of one athlete are narrowed down to what a day
 * shows. Several summaries of a date compete and one stands for the day, while the watch can also
 * be asked for alone. For workouts, the cases cover counting those of the watch, keeping a linked
 * copy and listing the latest ones.
 */
import { describe, expect, it } from 'vitest'
import { linkOf, makeSummary, makeWorkout, stateOf } from '../../../tests/records'
import type { DeviceHealthDailySummary, DeviceWorkout } from '../../types/device-health'
import type { HasSnapshot } from '../../types/snapshot'
import {
  countHeldDirectWatchWorkouts,
  getDeviceHealthSummaryForDate,
  getDeviceWorkoutsForDate,
  getDirectWatchSummaryForDate,
  getRecentDeviceWorkouts,
} from './device-health-day'

/**
 * Has only these two lists, hence the cast. A test that involves workout links needs `stateOf`
 * instead.
 */
const holding = (deviceHealthSummaries: DeviceHealthDailySummary[], deviceWorkouts: DeviceWorkout[] = []) =>
  ({ data: { deviceHealthSummaries, deviceWorkouts } }) as unknown as HasSnapshot

describe('the summary that stands for a day', () => {
  const sleep = { durationMinutes: 420 } as DeviceHealthDailySummary['sleep']
  const heartRate = { restingBpm: 55 } as DeviceHealthDailySummary['heartRate']
  // Has three kinds of data against one for the watch: sleep, heart rate and steps, the last
  // stored as text.
  const phone = makeSummary({ sleep, heartRate, rawPayload: { steps: '5421' } })
  const watch = makeSummary({ provider: 'direct-watch', sleep })

  // The rows follow the order of the rules: the phone wins the first although the watch has the
  // higher provider priority. The expected summary comes last in each list, so taking the first
  // would fail.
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
    // A sleep score alone doesn't count as data worth showing, so the day yields null, not an
    // empty summary.
    const scoreOnly = { durationMinutes: null, score: 80 } as DeviceHealthDailySummary['sleep']
    const state = holding([makeSummary({ sleep: scoreOnly }), makeSummary({ workout: null })])
    expect(getDeviceHealthSummaryForDate(state, 'anna', '2025-03-10')).toBeNull()
  })

  it('can be that of the watch alone', () => {
    // The fuller phone summary would win the day, but must not replace that of the watch here.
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
  // Null means that nothing of the watch is held for the day, while 0 means that its summary is
  // there without workouts. A workout counts even if only the phone has a summary.
  expect([count([phone], []), count([watch], []), count([phone], [run])]).toEqual([null, 0, 1])
})

it.each([
  ['beside', ['linked', 'fuller']],
  ['in place of', ['fuller']],
])('offers the copy of a workout that is linked, with a fuller one %s it', (_, ids) => {
  // In the second case the stored workouts lack this copy, so it can come only from the `workout`
  // inside the link. The 600 samples of the other copy must not outweigh the link.
  const linked = makeWorkout({ id: 'linked' })
  const deviceWorkouts = ids.map(id => makeWorkout({ id, sampleCount: id === 'fuller' ? 600 : 0 }))
  const link = { ...linkOf('run'), athleteId: 'anna', deviceWorkoutId: 'linked', workout: linked }
  const state = stateOf({ deviceWorkouts, deviceWorkoutLinks: [link] })
  expect(getDeviceWorkoutsForDate(state, 'anna', linked.entryDate).map(({ id }) => id)).toEqual(['linked'])
})

it('lists the latest workouts up to a day', () => {
  // Deliberately unsorted. The 11th is after the requested day, and the limit of 3 cuts off the
  // 7th.
  const days = ['08', '10', '07', '09', '11'].map(day => `2025-03-${day}`)
  const state = holding(
    [],
    days.map(entryDate => makeWorkout({ id: entryDate, entryDate })),
  )
  const recent = getRecentDeviceWorkouts(state, 'anna', '2025-03-10', 3)
  expect(recent.map(workout => workout.entryDate)).toEqual(['2025-03-10', '2025-03-09', '2025-03-08'])
  expect(getRecentDeviceWorkouts(state, 'anna', '2025-03-01', 3)).toEqual([])
})
