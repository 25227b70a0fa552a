import { expect, it } from 'vitest'
import { exerciseResultOf, resultOf } from '../../tests/records'
import { Input } from '../input'
import { correctExecution } from './execution-correction'

const AS_SENT = {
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

it('corrects one weight and leaves the minutes and the effort of the session alone', () => {
  const rows = [
    exerciseResultOf('squat', { completed: true, weightKg: 60, rpe: 8 }),
    exerciseResultOf('pull', { completed: true, weightKg: 40 }),
  ]
  const reported = resultOf('strength', {
    completed: true,
    durationMinutes: 37.5,
    rpe: 6,
    exerciseResults: rows,
  })
  const exercises = rows.map(row => ({ ...row, weightKg: row.assignedExerciseId === 'squat' ? 65 : 40 }))
  const correct = (sent: typeof exercises) =>
    correctExecution({ result: reported, own: reported }, new Input(AS_SENT), sent, AUTHOR)
  const corrected = correct(exercises)

  expect(corrected).toMatchObject({ completed: true, durationMinutes: 37.5, rpe: 6, weightKg: null })
  expect(corrected.corrections).toMatchObject([
    { changedFields: ['weightKg'], before: { weightKg: '60, 40' }, after: { weightKg: '65, 40' } },
  ])
  expect(() => correct(exercises.slice(1))).toThrow(
    'A complete exercise-level correction is required for this block',
  )
})

it('empties what the coach has emptied in a block without exercises, and adds to its history', () => {
  const own = resultOf('run', { completed: true, durationMinutes: 40, notes: 'Легко', rpe: 3 })
  const first = correctExecution({ result: own, own }, new Input({ ...AS_SENT, completed: true }), [], AUTHOR)
  const second = correctExecution(
    { result: first, own },
    new Input({ ...AS_SENT, durationMinutes: 35 }),
    [],
    AUTHOR,
  )
  expect(second).toMatchObject({ completed: false, durationMinutes: 35, rpe: null, notes: 'Легко' })
  expect(second.corrections?.map(({ changedFields }) => changedFields)).toEqual([
    ['completed', 'durationMinutes'],
    ['durationMinutes', 'rpe'],
  ])
})

it('gives back the figures of what was taken for not done', () => {
  const row = exerciseResultOf('squat', { completed: true, setsCompleted: 5, weightKg: 60 })
  const own = resultOf('strength', { completed: true, exerciseResults: [row] })
  const nothing = exerciseResultOf('squat')
  const correct = (result: typeof own, completed: boolean) =>
    correctExecution({ result, own }, new Input(AS_SENT), [{ ...nothing, completed }], AUTHOR)

  const undone = correct(own, false)
  expect(undone.exerciseResults).toMatchObject([{ completed: false, setsCompleted: null }])
  expect(correct(undone, true).exerciseResults).toMatchObject([
    { completed: true, setsCompleted: 5, weightKg: 60 },
  ])
})
