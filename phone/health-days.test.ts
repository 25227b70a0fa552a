/*
 * Checks that a recorded day doesn't change when it is read again later or by a new phone that
 * shares the same memory.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WebStorage } from '../tests/app/web-storage'
import { SimulatedPhone } from './phone'

// Replaces the clock, so "today" is the evening of the day that the test reads.
beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-11T22:00:00') })
})
afterEach(() => {
  vi.useRealTimers()
})

test('returns the same data of a day after midnight and after the app was reloaded', async () => {
  const memory = new WebStorage()
  // A new phone with the old `memory` stands for a reloaded app: only what was stored there
  // survives.
  const openPhone = () => {
    const phone = new SimulatedPhone('ios', memory)
    phone.appleHealth.permission = 'granted'
    return phone
  }
  const readDay = async ({ appleHealth, directWatch }: SimulatedPhone) => ({
    workouts: await appleHealth.readDailyWorkouts({ entryDate: '2026-03-11' }),
    files: directWatch.watch.filesBetween('2026-03-11', '2026-03-11'),
  })
  const phone = openPhone()
  const recorded = await readDay(phone)
  expect(recorded.workouts.workouts).toHaveLength(2)

  // Moves the clock past midnight, which makes the recorded day a past one for the reads below.
  vi.setSystemTime(new Date('2026-03-12T09:00:00'))
  expect((await readDay(phone)).workouts).toEqual(recorded.workouts)
  expect((await readDay(openPhone())).workouts).toEqual(recorded.workouts)
  // Files of the evening were added after the first read.
  expect((await readDay(openPhone())).files.slice(0, recorded.files.length)).toEqual(recorded.files)
})
