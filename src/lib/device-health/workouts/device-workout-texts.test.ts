/*
 * Checks the Russian texts for a workout's type, values and time, and the profile that a type
 * gets. The cases pass raw provider spellings, so they also cover how a type is normalized before
 * it is looked up.
 */
import { expect, it, test } from 'vitest'
import { makeWorkout } from '../../../../tests/records'
import type { DeviceWorkout } from '../../../types/device-health'
import {
  formatDeviceWorkoutOptionLabel,
  formatDeviceWorkoutSummary,
  formatDeviceWorkoutTypeLabel,
} from './device-workout-texts'
import { getDeviceWorkoutMetricExpectation, getDeviceWorkoutProfile } from './workout-profiles'

// Case, outer spaces and underscores don't matter. Numbered types share one general label, and a
// type without a label, such as 'Surfing', keeps its own text.
test.each([
  [' Outdoor-Run ', 'Бег'],
  ['outdoor_run', 'Бег'],
  ['Functional Strength Training', 'Функциональная силовая'],
  ['exercise-79', 'Тренировка'],
  ['workout-12', 'Тренировка'],
  ['', 'Тренировка с устройства'],
  ['Surfing', 'Surfing'],
])('shows the type %j as %s', (workoutType, label) => {
  expect(formatDeviceWorkoutTypeLabel({ workoutType })).toBe(label)
})

// Values are rounded: 42.4 minutes become 42 and 389.6 kcal become 390. A duration of 0.3 still
// shows as 1 minute, and the 900 metres of the wrestling workout are left out.
test.each<[Partial<DeviceWorkout>, string]>([
  [
    {
      durationMinutes: 42.4,
      averageHeartRateBpm: 141,
      maxHeartRateBpm: 172,
      activeCalories: 389.6,
      distanceMeters: 5140,
    },
    '42 мин · 5.1 км · ср. пульс 141 · макс 172 · 390 ккал',
  ],
  [{ durationMinutes: 0.3, workoutType: 'wrestling', distanceMeters: 900 }, '1 мин'],
  [{ durationMinutes: null }, ''],
])('describes a workout with %o as "%s"', (fields, summary) => {
  expect(formatDeviceWorkoutSummary(makeWorkout(fields))).toBe(summary)
})

it('shows only the start of a workout whose duration the watch does not know yet', () => {
  const running = makeWorkout({ provider: 'direct-watch', durationMinutes: null })
  const { durationMinutes, ...withoutLength } = running
  // The duration can be null or absent altogether, and both must count as unknown. The summary is
  // then empty, so the label ends with the type instead.
  for (const workout of [running, withoutLength as DeviceWorkout]) {
    expect(formatDeviceWorkoutOptionLabel(workout)).toMatch(/^\d\d:\d\d · старт · Бег$/)
  }
  expect(formatDeviceWorkoutOptionLabel(makeWorkout())).toMatch(/^\d\d:\d\d-\d\d:\d\d · 1 ч$/)
})

test.each([
  ['OUTDOOR  Run', 'outdoor-locomotion', 'expected'],
  ['Traditional Strength Training', 'gym', 'not-required'],
  ['workout', 'gym', 'not-required'],
  ['WORKOUT_12', 'generic', 'optional'],
  ['outdoor - run', 'generic', 'optional'],
  [null, 'generic', 'optional'],
])('gives the type %j the profile %s, in which the distance is %s', (type, profile, distance) => {
  expect(getDeviceWorkoutProfile(type).id).toBe(profile)
  expect(getDeviceWorkoutMetricExpectation(type, 'distance')).toBe(distance)
})
