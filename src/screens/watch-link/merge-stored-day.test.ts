// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { makeSummary, makeWorkout, stateOf } from '../../../tests/records'
import { ATHLETE } from '../../../tests/signed-in-app'
import { mergeWithStoredDay } from './merge-stored-day'

it('does not count a workout that the health store has stored under the next date, but still sends it', () => {
  const times = { startTime: '2025-03-10T15:00:00Z', endTime: '2025-03-10T16:00:00Z' }
  const state = {
    ...stateOf({ deviceWorkouts: [makeWorkout({ ...times, entryDate: '2025-03-11' })] }),
    session: { apiBaseUrl: '', sessionToken: null, user: { ...ATHLETE, athleteId: 'anna' } },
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
