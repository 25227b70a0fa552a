/*
 * Checks how the minutes of a session are divided among block reports, and how a session diary is
 * combined with the report of one block. The combined cases start from `report`, whose mixed
 * exercise marks show whether the diary overwrites them.
 */
import { expect, test } from 'vitest'
import type { ExecutionPayload } from '../../types/training'
import { createAthleteSessionDiary, serializeAthleteSessionDiary } from './athlete-session-diary'
import {
  applyAthleteSessionDiaryToExecutionPayload,
  splitAthleteSessionDurationMinutes,
} from './athlete-session-diary-report'

// 100 minutes are 10000 hundredths: three shares of 3333 leave 1, which goes to the first part.
// 0.004 minutes round to 0 hundredths, while an invalid total or a count of 0 gives no parts at
// all.
test.each([
  [100, 3, [33.34, 33.33, 33.33]],
  [90, 4, [22.5, 22.5, 22.5, 22.5]],
  [0.004, 2, [0, 0]],
  [null, 2, []],
  [1441, 2, []],
  [60, 0, []],
])('divides %s minutes among %s reports as %j', (minutes, count, parts) => {
  expect(splitAthleteSessionDurationMinutes(minutes, count)).toEqual(parts)
})

const nothing = { setsCompleted: null, repsCompleted: null, weightKg: null, durationMinutes: null, rpe: null }
const report: ExecutionPayload = {
  assignedBlockId: 'block',
  assignedPlanId: 'plan',
  expectedSessionStatusRevision: 3,
  completed: false,
  notes: '',
  ...nothing,
  durationMinutes: 20,
  rpe: 5,
  exercises: [
    { assignedExerciseId: 'done', completed: true, notes: '', ...nothing },
    { assignedExerciseId: 'left', completed: false, notes: '', ...nothing },
  ],
}

test.each([
  ['completed', true, [true, true]],
  ['modified', true, [true, true]],
  ['partial', false, [true, false]],
  ['missed', false, [false, false]],
])(
  'in a session reported as "%s", a block is completed: %s, and its exercises: %j',
  (completion, completed, exercises) => {
    const diary = createAthleteSessionDiary({ completion, actualRpe: 7 })
    const combined = applyAthleteSessionDiaryToExecutionPayload(report, diary, null, 2)
    // The diary's RPE of 7 replaces 5. No minutes are allocated, so the block keeps its 20, and
    // the lower of the revisions 3 and 2 is used.
    expect(combined).toMatchObject({
      completed,
      durationMinutes: 20,
      rpe: 7,
      expectedSessionStatusRevision: 2,
    })
    expect(combined.notes).toBe(serializeAthleteSessionDiary(diary))
    expect(combined.exercises?.map(exercise => exercise.completed)).toEqual(exercises)
  },
)

test.each([
  ['completed', true],
  ['partial', true],
  ['missed', false],
])(
  'a checked block without exercises in a session reported as "%s" is completed: %s',
  (completion, completed) => {
    // With the exercises removed, the block's own mark decides in a partly done session, but
    // "missed" still overrides it.
    const { exercises: _, ...block } = { ...report, completed: true }
    const diary = createAthleteSessionDiary({ completion })
    expect(applyAthleteSessionDiaryToExecutionPayload(block, diary, null, null).completed).toBe(completed)
  },
)

test('a report contains no session revision if the diary has none', () => {
  const { exercises: _, ...block } = report
  // The omitted fourth argument defaults to null, which removes revision 3 of the block. The diary
  // has no RPE, so the block keeps 5.
  const combined = applyAthleteSessionDiaryToExecutionPayload(block, createAthleteSessionDiary({}), 12.5)
  expect(combined).toMatchObject({ durationMinutes: 12.5, rpe: 5 })
  expect(combined).not.toHaveProperty('expectedSessionStatusRevision')
  expect(combined).not.toHaveProperty('exercises')
})
