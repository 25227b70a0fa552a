import { expect, test } from 'vitest'
import { blockOf, exerciseOf, exerciseResultOf, resultOf } from '../../../../tests/records'
import type { DiaryCompletion } from '../../../types/diary'
import type { ExecutionResult, ExerciseResult } from '../../../types/training'
import { addDays, todayValue } from '../../dates'
import { ATHLETE_SESSION_DIARY_PREFIX, serializeAthleteSessionDiary } from '../../diary/athlete-session-diary'
import { getDayStatusClass, getExecutionBlockStatus } from './execution-status'

const diary = (completion: DiaryCompletion): string => serializeAthleteSessionDiary({ completion })
const latestCorrection = { actorName: 'Тренер' }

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
  [
    'exercises corrected to done over a missed diary',
    { notes: diary('missed'), latestCorrection },
    [{ completed: true }, { completed: true }],
    'completed',
  ],
  [
    'exercises corrected to not done, beside the minutes of the session',
    { notes: diary('completed'), durationMinutes: 50, rpe: 6, latestCorrection },
    [{}, {}],
    'missed',
  ],
  [
    'a figure that the coach has entered for an exercise not done',
    { notes: diary('completed'), latestCorrection },
    [{}, { weightKg: 40 }],
    'partial',
  ],
]

test.each(blockReports)('reads %s as the status of a block', (_, fields, rows, status) => {
  const block = blockOf('block', { exercises: [exerciseOf('0'), exerciseOf('1')] })
  const exerciseResults = rows.map((row, index) => exerciseResultOf(`${index}`, row))
  expect(getExecutionBlockStatus(block, resultOf('block', { exerciseResults, ...fields }))).toBe(status)
})

test('does not color a day to come as missed', () => {
  const today = todayValue()
  expect(getDayStatusClass('missed', today)).toBe('is-missed')
  expect(getDayStatusClass('missed', addDays(today, 1))).toBe('is-missed is-info')
})
