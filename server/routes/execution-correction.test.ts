/*
 * Calls `correctExecution` directly with reports built in memory, so no server or stored record
 * takes part. A call gets the report as it stands now, the athlete's original, a request body, the
 * exercise rows and an author. The returned report is then checked for its values and its history.
 * Where a case makes two corrections, the result of the first becomes the current report of the
 * second, while the athlete's original stays the same.
 */
import { describe, expect, it } from 'vitest'
import { exerciseResultOf, resultOf } from '../../tests/records'
import { Input } from '../input'
import { correctExecution } from './execution-correction'

/**
 * `completed` counts only when a call sends no exercises. With exercises, the block is done if
 * every sent row is done.
 */
const REQUEST_BODY = {
  correctionReason: 'Уточнено вместе со спортсменом',
  completed: false,
  notes: '',
  setsCompleted: null,
  repsCompleted: null,
  weightKg: null,
  durationMinutes: null,
  rpe: null,
}
const AUTHOR = { actorName: 'Тренер', createdAt: '2026-03-11T19:00:00.000Z' }

describe('a strength block with two exercises', () => {
  const exercises = [
    exerciseResultOf('squat', { completed: true, weightKg: 60, rpe: 8 }),
    exerciseResultOf('pull', { completed: true, weightKg: 40 }),
  ]
  const report = resultOf('strength', {
    completed: true,
    durationMinutes: 37.5,
    rpe: 6,
    exerciseResults: exercises,
  })
  const correct = (sentExercises: typeof exercises) =>
    correctExecution(
      { currentReport: report, athleteReport: report },
      new Input(REQUEST_BODY),
      sentExercises,
      AUTHOR,
    )

  it('changes one weight and keeps the minutes and the effort of the block', () => {
    const corrected = correct(
      exercises.map(row => ({ ...row, weightKg: row.assignedExerciseId === 'squat' ? 65 : 40 })),
    )
    // The body says `completed: false`, but both rows are done, so the block is done too. Its
    // empty minutes and effort fall back to 37.5 and 6.
    expect(corrected).toMatchObject({ completed: true, durationMinutes: 37.5, rpe: 6, weightKg: null })
    expect(corrected.corrections).toMatchObject([
      { changedFields: ['weightKg'], before: { weightKg: '60, 40' }, after: { weightKg: '65, 40' } },
    ])
  })

  it('refuses a correction that lacks one of the reported exercises', () => {
    // `slice(1)` drops the squat, which the current report contains.
    expect(() => correct(exercises.slice(1))).toThrow(
      'A complete exercise-level correction is required for this block',
    )
  })
})

it('clears the values that the coach leaves empty and adds each correction to the history', () => {
  const athleteReport = resultOf('run', { completed: true, durationMinutes: 40, notes: 'Легко', rpe: 3 })
  const first = correctExecution(
    { currentReport: athleteReport, athleteReport },
    new Input({ ...REQUEST_BODY, completed: true }),
    [],
    AUTHOR,
  )
  const second = correctExecution(
    { currentReport: first, athleteReport },
    new Input({ ...REQUEST_BODY, durationMinutes: 35 }),
    [],
    AUTHOR,
  )
  // The first correction empties the 40 minutes and the effort of 3. The second sets 35 minutes
  // and marks the run as not done. The notes survive both, because a correction doesn't read them
  // from the body.
  expect(second).toMatchObject({ completed: false, durationMinutes: 35, rpe: null, notes: 'Легко' })
  // The newest correction comes first.
  expect(second.corrections?.map(({ changedFields }) => changedFields)).toEqual([
    ['completed', 'durationMinutes'],
    ['durationMinutes', 'rpe'],
  ])
})

it('restores the values of the athlete if an exercise is marked as not done and then as done again', () => {
  const row = exerciseResultOf('squat', { completed: true, setsCompleted: 5, weightKg: 60 })
  const athleteReport = resultOf('strength', { completed: true, exerciseResults: [row] })
  const nothing = exerciseResultOf('squat')
  const correct = (result: typeof athleteReport, completed: boolean) =>
    correctExecution(
      { currentReport: result, athleteReport },
      new Input(REQUEST_BODY),
      [{ ...nothing, completed }],
      AUTHOR,
    )

  const notDone = correct(athleteReport, false)
  expect(notDone.exerciseResults).toMatchObject([{ completed: false, setsCompleted: null }])
  // The sent row is done but has no values, and the current row is not done, so the 5 sets and 60
  // kg come back from `athleteReport`.
  expect(correct(notDone, true).exerciseResults).toMatchObject([
    { completed: true, setsCompleted: 5, weightKg: 60 },
  ])
})
