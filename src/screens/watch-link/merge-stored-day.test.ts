// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { makeSummary, makeWorkout, stateOf } from '../../../tests/records'
import { ATHLETE } from '../../../tests/signed-in-app'
import type { SleepSummary } from '../../types/device-health'
import { mergeWithStoredDay } from './merge-stored-day'

const session = { apiBaseUrl: '', sessionToken: null, user: { ...ATHLETE, athleteId: 'anna' } }

it('sends the stored night instead of a nap that the watch has recorded later', () => {
  const night = { durationMinutes: 442, score: 81 } as SleepSummary
  const nap = { durationMinutes: 70, score: 40 } as SleepSummary
  const stored = makeSummary({ provider: 'direct-watch', sleep: night })
  const { summary } = mergeWithStoredDay(
    { ...stateOf({ deviceHealthSummaries: [stored] }), session },
    {
      ackFileIds: [],
      summary: makeSummary({ provider: 'direct-watch', sleep: nap }),
      workouts: { entryDate: '2025-03-10', provider: 'direct-watch', workouts: [] },
    },
  )
  expect(summary.sleep).toEqual(night)
})

it('does not count a workout that the health store has stored under the next date, but still sends it', () => {
  const times = { startTime: '2025-03-10T15:00:00Z', endTime: '2025-03-10T16:00:00Z' }
  const state = {
    ...stateOf({ deviceWorkouts: [makeWorkout({ ...times, entryDate: '2025-03-11' })] }),
    session,
  }
  const [evening, morning] = [
    makeWorkout({ ...times, id: 'evening', provider: 'direct-watch' }),
    makeWorkout({
      id: 'morning',
      provider: 'direct-watch',
      startTime: '2025-03-10T07:00:00Z',
      endTime: '2025-03-10T08:00:00Z',
    }),
  ]
  const { summary, workouts } = mergeWithStoredDay(state, {
    ackFileIds: [],
    summary: makeSummary({ provider: 'direct-watch' }),
    workouts: { entryDate: '2025-03-10', provider: 'direct-watch', workouts: [evening, morning] },
  })
  expect(summary.workout?.count).toBe(1)
  expect(workouts.workouts).toHaveLength(2)
})
