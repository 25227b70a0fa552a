/*
 * Feeds broken store responses to the normalizers and checks that one impossible value costs only
 * itself, while a workout without a usable start is dropped whole.
 */
import { expect, it } from 'vitest'
import { getWatchStepCount } from './device-health-values'
import { normalizeDailySummary, normalizeDeviceWorkouts } from './health-records'

const STORE = { provider: 'apple-health', label: 'Apple Health' } as const
const DAY = '2026-03-11'

it('replaces impossible values with null and keeps the rest of the day', () => {
  // Each bad value breaks another rule: above the limit, negative, or a year of six digits. The
  // sample count falls back to 0 and not to null, because it is a count.
  const response = {
    heartRate: { averageBpm: 68, maxBpm: 1e12, restingBpm: -52 },
    oxygenSaturation: { averagePercent: 970, sampleCount: 1e9 },
    sleep: { durationMinutes: 442, endTime: '+012026-03-11T06:30:00Z' },
    rawPayload: { steps: -1 },
  }
  const day = normalizeDailySummary(response, DAY, STORE)
  expect(day).toMatchObject({
    heartRate: { averageBpm: 68, maxBpm: null, restingBpm: null },
    oxygenSaturation: { averagePercent: null, sampleCount: 0 },
    sleep: { durationMinutes: 442, endTime: null },
  })
  // The raw payload is stored unchanged, so -1 is still in it and has to be refused when the steps
  // are read.
  expect(getWatchStepCount(day)).toBeNull()
})

it('leaves out a workout without a valid start, and removes a duration of several days', () => {
  const time = { startTime: `${DAY}T17:30:00Z`, endTime: `${DAY}T18:55:00Z` }
  // 5100 minutes are 85 hours, though start and end lie 85 minutes apart.
  const workouts = [
    { ...time, durationMinutes: 5100 },
    { ...time, startTime: '+292026-03-11T17:30:00Z' },
  ]
  expect(normalizeDeviceWorkouts(workouts, DAY, STORE)).toMatchObject([{ durationMinutes: null }])
})
