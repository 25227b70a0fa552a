/*
 * Checks how a coach response is written into notes as a marked JSON record and read back from
 * them. One valid response, created at the top, goes through a round trip and is then damaged
 * field by field to reach the parser's rejections, after which the text counts as a plain comment.
 * The last test looks up an acknowledgement in the diary of a block report.
 */
import { expect, test } from 'vitest'
import type { ExecutionResult } from '../../types/training'
import { serializeAthleteSessionDiary } from './athlete-session-diary'
import {
  createCoachDiaryResponse,
  getCoachDiaryDisplayText,
  isCoachDiaryResponseAcknowledged,
  COACH_DIARY_RESPONSE_PREFIX as MARKER,
  parseCoachDiaryResponse,
  serializeCoachDiaryResponse,
} from './coach-diary-response'

const response = createCoachDiaryResponse({
  sourceExecutionResultId: 'result-1',
  decision: 'adjust_next_session',
  message: 'Снизим\n\nобъём.  Отдыхай ',
})

/**
 * Builds the text by hand, because `serializeCoachDiaryResponse` would replace an invalid decision
 * or id by its default. The changes are spread last, so they win, and `JSON.stringify` drops a
 * field that is undefined.
 */
function writeChanged(changes: object): string {
  return MARKER + JSON.stringify({ ...response, ...changes })
}

test('serializes a response with its message on one line, and parses it again', () => {
  const text = serializeCoachDiaryResponse(response)
  expect(text).toBe(
    'KALDRIN_COACH_RESPONSE_V1:{"recordType":"coach_diary_response","schemaVersion":1,' +
      '"sourceExecutionResultId":"result-1","decision":"adjust_next_session","message":"Снизим объём. Отдыхай",' +
      '"sourceAuthority":"coach_entered","requiresAcknowledgement":true,"noAutoApply":true}',
  )
  expect(parseCoachDiaryResponse(` ${text}\n`)).toEqual(response)
})

test('replaces invalid input by defaults and shortens a long message', () => {
  // 333 × 6 characters, one letter and a space make 2000. The expected message has 1999, because
  // the space before the dropped letters goes too.
  const long = `${'слово '.repeat(333)}ц ${'ц'.repeat(50)}`
  const created = createCoachDiaryResponse({
    sourceExecutionResultId: 'no id',
    decision: 'ban',
    message: long,
  })
  expect(created).toMatchObject({
    sourceExecutionResultId: 'invalid-reference',
    decision: 'discuss_in_person',
  })
  expect(created.message).toBe(`${'слово '.repeat(333)}ц`)
  // The parser rejects a message that `normalizeFreeText` would still change, so the shortened
  // text must already be in its final form.
  expect(parseCoachDiaryResponse(serializeCoachDiaryResponse(created))).toEqual(created)
})

test.each([
  ['an empty message', { message: '' }],
  ['a line break in the message', { message: 'Снизим\nобъём' }],
  ['an unknown decision', { decision: 'ban' }],
  ['an invalid report id', { sourceExecutionResultId: ' result-1' }],
  ['another version', { schemaVersion: 2 }],
  ['no required acknowledgement', { requiresAcknowledgement: false }],
  ['a missing constant', { noAutoApply: undefined }],
])('an entry with %s counts as a plain comment and is shown unchanged', (_, changes) => {
  const text = writeChanged(changes)
  expect(parseCoachDiaryResponse(text)).toBeNull()
  expect(getCoachDiaryDisplayText(` ${text}`)).toBe(text)
})

test.each([
  ['a response', writeChanged({ mood: 'good' }), 'Снизим объём. Отдыхай'],
  ['a plain comment', ' Хорошо ', 'Хорошо'],
  ['an entry without notes', undefined, ''],
])('returns the text of %s', (_, notes, text) => {
  expect(getCoachDiaryDisplayText(notes)).toBe(text)
})

test('a response is acknowledged if the diary of one of its blocks contains its id', () => {
  const notes = serializeAthleteSessionDiary({ acknowledgedCoachResponseIds: ['entry'] })
  const result = { assignedPlanId: 'plan', assignedBlockId: 'second', notes } as ExecutionResult
  // With an empty queue, only the block report can prove the acknowledgement.
  const state = { data: { executionResults: [result] }, queue: [] }
  const entry = { id: 'entry', assignedPlanId: 'plan', assignedBlockIds: ['first', 'second'] }

  expect(isCoachDiaryResponseAcknowledged(state, entry)).toBe(true)
  expect(isCoachDiaryResponseAcknowledged(state, { ...entry, id: 'other' })).toBe(false)
  expect(isCoachDiaryResponseAcknowledged(state, { ...entry, assignedPlanId: 'other' })).toBe(false)
  // Without assigned blocks no report can match, even though the plan and the id do.
  expect(isCoachDiaryResponseAcknowledged(state, { ...entry, assignedBlockIds: [] })).toBe(false)
})
