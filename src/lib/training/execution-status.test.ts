/*
 * Checks how reports become a status for a block, a session and a day, and which source wins when
 * they disagree. Records built by helpers go through the real status functions, and valid diaries
 * are written with the app's own serializer, so that reading is tested against the format in use.
 */
import { expect, test } from 'vitest'
import {
  blockOf,
  exerciseOf,
  exerciseResultOf,
  planOf,
  resultOf,
  sessionOf,
  stateOf,
} from '../../../tests/records'
import type { DiaryCompletion } from '../../types/diary'
import type { ExecutionResult, ExerciseResult } from '../../types/training'
import { ATHLETE_SESSION_DIARY_PREFIX, serializeAthleteSessionDiary } from '../diary/athlete-session-diary'
import {
  getExecutionBlockStatus,
  getExecutionDisplayCompletion,
  getUnifiedSessionExecutionStatus,
} from './execution-status'

const diary = (completion: DiaryCompletion): string => serializeAthleteSessionDiary({ completion })

/**
 * The third column holds rows for the two exercises of the block. One done exercise or a weight
 * overrules the block's own mark and gives partial, but rows with nothing in them leave that mark
 * in force. The damaged diary has no completion to read, yet its text still counts as a note,
 * hence partial.
 */
const blockReports: [string, Partial<ExecutionResult>, Partial<ExerciseResult>[], string][] = [
  ['nothing but an empty report', {}, [], 'missed'],
  ['a diary with changes', { notes: diary('modified') }, [{}], 'completed'],
  [
    'a partial diary over exercises all done',
    { notes: diary('partial') },
    [{ completed: true }, { completed: true }],
    'partial',
  ],
  [
    'a missed diary over exercises all done',
    { notes: diary('missed'), completed: true },
    [{ completed: true }, { completed: true }],
    'missed',
  ],
  ['a damaged diary, which is a note', { notes: `${ATHLETE_SESSION_DIARY_PREFIX}{}` }, [], 'partial'],
  [
    'exercises all done without a mark on the block',
    {},
    [{ completed: true }, { completed: true }],
    'completed',
  ],
  ['one exercise done of two', { completed: true }, [{ completed: true }, {}], 'partial'],
  ['a weight on an exercise that is not done', { completed: true }, [{ weightKg: 60 }, {}], 'partial'],
  ['a mark on the block over empty exercises', { completed: true }, [{}, {}], 'completed'],
  ['empty exercises', {}, [{}, {}], 'missed'],
  ['RPE alone', { rpe: 6 }, [], 'partial'],
]

test.each(blockReports)('reads %s as the status of a block', (_, fields, rows, status) => {
  const block = blockOf('block', { exercises: [exerciseOf('0'), exerciseOf('1')] })
  const exerciseResults = rows.map((row, index) => exerciseResultOf(`${index}`, row))
  expect(getExecutionBlockStatus(block, resultOf('block', { exerciseResults, ...fields }))).toBe(status)
})

test.each<[string, (string | null)[], string]>([
  ['its first diary, whatever the blocks say', ['', diary('missed')], 'missed'],
  ['its first diary, whatever the next one says', [diary('modified'), diary('missed')], 'completed'],
  ['all its blocks when it has no diary', ['Тяжело', null], 'partial'],
  ['the lack of any report', [null, null], 'missed'],
])('takes the status of a session from %s', (_, notes, status) => {
  const session = sessionOf([blockOf('0'), blockOf('1')])
  // A null note leaves the block without a result, while an empty string gives it a completed
  // result without a diary. In the first case the diary of the second block therefore decides,
  // although the first block is done.
  const executionResults = notes.flatMap((note, index) =>
    note === null ? [] : resultOf(`${index}`, { completed: true, notes: note }),
  )
  expect(getUnifiedSessionExecutionStatus(stateOf({ executionResults }), 'plan', session)).toBe(status)
})

test('counts a day by what is reported as one, or by its exercises', () => {
  const exercises = [exerciseOf('a'), exerciseOf('b'), exerciseOf('c')]
  const plan = planOf({
    sessions: [
      sessionOf([blockOf('whole', { exercises }), blockOf('untouched')]),
      sessionOf([blockOf('first'), blockOf('second')], { executionMode: 'by_block' }),
      sessionOf([blockOf('single', { exercises })], { executionMode: 'whole_session' }),
    ],
    cancelledSessions: [sessionOf([blockOf('cancelled')], { status: 'cancelled' })],
  })
  const executionResults = [
    resultOf('whole', { completed: true }),
    resultOf('second', { rpe: 6 }),
    resultOf('single', { exerciseResults: [exerciseResultOf('b', { completed: true })] }),
    resultOf('cancelled', { completed: true }),
  ]
  const state = stateOf({ executionResults })
  // The first session counts once and is partial, as one of its blocks is untouched. The by_block
  // session adds "first" as missed and "second" as partial, and the last one adds a partial. The
  // cancelled session is left out although it has a result.
  expect(getExecutionDisplayCompletion(state, plan)).toEqual({
    completedCount: 0,
    partialCount: 3,
    missedCount: 1,
    totalCount: 4,
  })
  // "whole" gives 3 completed through its mark, and "single" gives 1 completed and 2 missed.
  // Blocks without exercises count as one each: "untouched" and "first" missed, "second" partial.
  expect(getExecutionDisplayCompletion(state, plan, true)).toEqual({
    completedCount: 4,
    partialCount: 1,
    missedCount: 4,
    totalCount: 9,
  })
})
