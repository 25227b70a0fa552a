/*
 * Builds a small state with workouts of several days and athletes, and checks how they are
 * grouped, added up and written as text. The expected totals are also compared with the daily
 * summary, which is calculated by other code. The last test covers the short chips of a single
 * workout and the order in which they are chosen.
 */
import { expect, it } from 'vitest'
import { makeSummary, makeWorkout, stateOf } from '../../../../tests/records'
import type { DeviceWorkout } from '../../../types/device-health'
import { getDeviceHealthSummaryForDate } from '../day/device-health-day'
import { formatDeviceHealthWorkoutDetail } from '../day/device-health-texts'
import {
  formatWatchWorkoutGroupSummary,
  getWatchWorkoutChips,
  getWatchWorkoutHistoryGroups,
} from './workout-history'
import { getWorkoutTotals } from './workout-records'

const TODAY = '2025-03-10'

it('groups the workouts of a week by date and adds up their values', () => {
  const evening = makeWorkout({ id: 'evening', startTime: `${TODAY}T18:00:00Z`, distanceMeters: 5200 })
  const morning = makeWorkout({
    id: 'morning',
    workoutType: 'strength',
    distanceMeters: 800,
    activeCalories: 640,
  })
  // One record appears twice under different ids and must count once. The workout of 3 March lies
  // just outside the seven days that end on 10 March, and the last one belongs to another athlete.
  const state = stateOf({
    deviceHealthSummaries: [makeSummary({ workout: getWorkoutTotals([evening, morning]) })],
    deviceWorkouts: [
      evening,
      morning,
      { ...morning, id: 'read twice' },
      makeWorkout({ entryDate: '2025-03-04' }),
      makeWorkout({ entryDate: '2025-03-03' }),
      makeWorkout({ athleteId: 'boris' }),
    ],
  })
  const groups = getWatchWorkoutHistoryGroups(state, 'anna', TODAY, 'week')
  expect(groups.map(({ date }) => date)).toEqual([TODAY, '2025-03-04'])
  expect(groups[0]?.workouts.map(({ id }) => id)).toEqual(['read twice', 'evening'])
  // The strength workout adds its 640 calories but not its 800 m, because that sport has no
  // distance.
  expect(groups.map(formatWatchWorkoutGroupSummary)).toEqual([
    '2 тренировки · 2 ч · 640 ккал · 5.2 км',
    '1 тренировка · 1 ч',
  ])
  // The daily summary, which the coach sees, has the same totals.
  const day = getDeviceHealthSummaryForDate(state, 'anna', TODAY)
  expect(formatDeviceHealthWorkoutDetail(day)).toBe('2 ч · 5.2 км')
  // `toBe` compares identity, so this fails if the second call builds the groups again.
  expect(getWatchWorkoutHistoryGroups(state, 'anna', TODAY, 'week')).toBe(groups)
  expect(getWatchWorkoutHistoryGroups(state, 'anna', TODAY, 'day')).toHaveLength(1)
})

it.each<[workoutType: string, fields: Partial<DeviceWorkout>, chips: string[]]>([
  ['running', {}, ['1 ч', '5 км', '21 шаг']],
  ['strength', {}, ['1 ч', 'Пульс 140', '300 ккал']],
  [
    'running',
    { durationMinutes: null, distanceMeters: 0, rawPayload: null },
    ['0 м', 'Пульс 140', '300 ккал'],
  ],
])('for a workout of the type %s with %o, shows %j', (workoutType, fields, chips) => {
  // All five chips have a value here, but only three fit. Each row then overrides some fields: a
  // missing duration makes room for a later chip, while a distance of 0 is still known and shown.
  const full = {
    distanceMeters: 5000,
    activeCalories: 300,
    averageHeartRateBpm: 140,
    rawPayload: { steps: 21 },
  }
  expect(getWatchWorkoutChips(makeWorkout({ workoutType, ...full, ...fields }))).toEqual(chips)
})
