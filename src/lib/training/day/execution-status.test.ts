/*
 * Checks how the status of a block follows from its report, and how a missed day is styled. The
 * table sets the possible signs of a report against each other: the session diary, the mark on the
 * block, the exercise results, measured values and a correction by the coach. Its rows show which
 * sign wins when they disagree.
 */
import { expect, test } from 'vitest'
import { blockOf, exerciseOf, exerciseResultOf, resultOf } from '../../../../tests/records'
import type { DiaryCompletion } from '../../../types/diary'
import type { ExecutionResult, ExerciseResult } from '../../../types/training'
import type { ExecutionStatus } from '../../../types/training-day'
import { addDays, todayValue } from '../../dates'
import { ATHLETE_SESSION_DIARY_PREFIX, serializeAthleteSessionDiary } from '../../diary/athlete-session-diary'
import { getDayStatusClass, getExecutionBlockStatus } from './execution-status'

const diary = (completion: DiaryCompletion): string => serializeAthleteSessionDiary({ completion })
const latestCorrection = { actorName: 'Тренер' }

/**
 * Holds the expected status, the title, the fields of the report and those of its exercise
 * results. Without a correction, a readable diary decides, even against the exercise marks. After
 * a correction, the exercise results decide: two done exercises outweigh a diary "not done", and
 * two empty ones give `missed` despite 50 minutes and an RPE. Without a diary or a correction, an
 * RPE alone is enough for `partial`.
 */
const blockReports: [ExecutionStatus, string, Partial<ExecutionResult>, Partial<ExerciseResult>[]][] = [
  ['missed', 'an empty report', {}, []],
  ['completed', 'a session diary "done with changes"', { notes: diary('modified') }, [{}]],
  [
    'partial',
    'a diary "partly done", although all exercises are marked as done',
    { notes: diary('partial') },
    [{ completed: true }, { completed: true }],
  ],
  [
    'missed',
    'a diary "not done", although all exercises are marked as done',
    { notes: diary('missed'), completed: true },
    [{ completed: true }, { completed: true }],
  ],
  ['partial', 'a damaged diary, which counts as a note', { notes: `${ATHLETE_SESSION_DIARY_PREFIX}{}` }, []],
  [
    'completed',
    'all exercises done and no mark on the block',
    {},
    [{ completed: true }, { completed: true }],
  ],
  ['partial', 'one exercise done of two', { completed: true }, [{ completed: true }, {}]],
  ['partial', 'a weight for an exercise that is not done', { completed: true }, [{ weightKg: 60 }, {}]],
  ['completed', 'a mark on the block and empty exercise results', { completed: true }, [{}, {}]],
  ['missed', 'empty exercise results', {}, [{}, {}]],
  ['partial', 'only an RPE', { rpe: 6 }, []],
  [
    'completed',
    'exercises that the coach corrected to done, after a diary "not done"',
    { notes: diary('missed'), latestCorrection },
    [{ completed: true }, { completed: true }],
  ],
  [
    'missed',
    'exercises that the coach corrected to not done, with the minutes of the session',
    { notes: diary('completed'), durationMinutes: 50, rpe: 6, latestCorrection },
    [{}, {}],
  ],
  [
    'partial',
    'a weight that the coach entered for an exercise that is not done',
    { notes: diary('completed'), latestCorrection },
    [{}, { weightKg: 40 }],
  ],
]

// The block has two exercises in each case, with the ids `0` and `1`, and each row goes to the
// exercise at its own index. An empty list of rows means a report without exercise results.
test.each(blockReports)('the status of a block is "%s" with %s', (status, _, fields, rows) => {
  const block = blockOf('block', { exercises: [exerciseOf('0'), exerciseOf('1')] })
  const exerciseResults = rows.map((row, index) => exerciseResultOf(`${index}`, row))
  expect(getExecutionBlockStatus(block, resultOf('block', { exerciseResults, ...fields }))).toBe(status)
})

test('does not color a day as missed before it is over', () => {
  const today = todayValue()
  expect(getDayStatusClass('missed', addDays(today, -1))).toBe('is-missed')
  // Today keeps the class `is-missed` but gets a second one, which sets it apart from a day that
  // is over.
  expect(getDayStatusClass('missed', today)).toBe('is-missed is-unfinished')
})
