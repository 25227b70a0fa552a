/*
 * Checks how the reports of single blocks are combined into one note, one diary and one RPE for a
 * session, and into one note for a day. The results are linked to the blocks only by ID, so the
 * block IDs '0' to '4' must match the indexes that `stateWithNotes` assigns.
 */
import { expect, test } from 'vitest'
import { blockOf, exerciseResultOf, planOf, resultOf, sessionOf, stateOf } from '../../../../tests/records'
import { parseAthleteSessionDiary, serializeAthleteSessionDiary } from '../../diary/athlete-session-diary'
import { getExecutionDayNoteForGroups } from '../plans/day-notes'
import { getExecutionPlanGroups } from '../plans/plan-selectors'
import { getExecutionSessionActualRpe, getExecutionSessionStoredNote } from './session-notes'

const session = sessionOf([blockOf('0'), blockOf('1'), blockOf('2')], { name: 'Утро — техника' })

/**
 * The position of a note is the ID of its block: the first note belongs to block '0'.
 */
const stateWithNotes = (...notes: string[]) =>
  stateOf({ executionResults: notes.map((note, index) => resultOf(`${index}`, { notes: note })) })

// Notes are trimmed before they are compared, and blank ones are dropped. The order is that of the
// first occurrence, so 'б', 'а', 'б' gives 'б' before 'а'.
test('joins the plain notes of a session and includes each once', () => {
  const state = stateWithNotes('Болит плечо ', '  ', 'Болит плечо')
  expect(getExecutionSessionStoredNote(state, 'plan', session)).toBe('Болит плечо')
  expect(getExecutionSessionStoredNote(stateWithNotes('б', 'а', 'б'), 'plan', session)).toBe('б\n\nа')
})

test('returns one diary if a coach response was acknowledged in only one of the blocks', () => {
  const diary = { completion: 'completed', comment: 'Хорошо', acknowledgedCoachResponseIds: ['first'] }
  const acknowledged = { ...diary, acknowledgedCoachResponseIds: ['first', 'second'] }
  const state = stateWithNotes(
    serializeAthleteSessionDiary(acknowledged),
    serializeAthleteSessionDiary(diary),
  )
  const stored = getExecutionSessionStoredNote(state, 'plan', session)
  expect(stored).toBe(serializeAthleteSessionDiary(acknowledged))
})

// Block '1' has the latest time, 20:00, but its plain notes aren't a diary. The diary of 19:00
// therefore wins over that of 18:00 and takes over its acknowledgement.
test('returns the newest diary if only some of the blocks have the changed report', () => {
  const older = { completion: 'missed', acknowledgedCoachResponseIds: ['answer'] }
  const executionResults = [
    resultOf('0', { notes: serializeAthleteSessionDiary(older), updatedAt: '2026-03-11T18:00:00.000Z' }),
    resultOf('1', { notes: 'Исправлено тренером', updatedAt: '2026-03-11T20:00:00.000Z' }),
    resultOf('2', {
      notes: serializeAthleteSessionDiary({ completion: 'completed' }),
      updatedAt: '2026-03-11T19:00:00.000Z',
    }),
  ]
  const stored = getExecutionSessionStoredNote(stateOf({ executionResults }), 'plan', session)
  expect(parseAthleteSessionDiary(stored)).toMatchObject({
    completion: 'completed',
    acknowledgedCoachResponseIds: ['answer'],
  })
})

test('lists each note of a day once, with the name of its session', () => {
  const cancelled = sessionOf([blockOf('3')], { name: 'Вечер', status: 'cancelled' })
  const evening = sessionOf([blockOf('4')], { name: 'Ночь' })
  const groups = getExecutionPlanGroups([
    planOf({ sessions: [session, evening], cancelledSessions: [cancelled] }),
  ])
  // Blocks '0' and '4' have the same note, so it appears only under the first session and 'Ночь'
  // is missing. The note of the cancelled session, in block '3', is still listed.
  const state = stateWithNotes('Легко', '', '', 'Отдых', 'Легко')
  expect(getExecutionDayNoteForGroups(state, groups)).toBe('утро: Легко\n\nвечер: Отдых')
})

// The first value is the RPE of the block, the others are those of its exercises. Missing values
// are ignored, so 7, 7, null gives 7, while 7 and 8 contradict each other and give null.
test.each([
  [[7, 7, null], 7],
  [[7, 8, null], null],
  [[null, null, null], null],
])('the RPE of a session with the reported values %j is %s', ([block = null, ...exercises], effort) => {
  const exerciseResults = exercises.map((rpe, index) => exerciseResultOf(`${index}`, { rpe }))
  const state = stateOf({ executionResults: [resultOf('1', { rpe: block, exerciseResults })] })
  expect(getExecutionSessionActualRpe(state, 'plan', session)).toBe(effort)
})
