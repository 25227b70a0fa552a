import { describe, expect, test } from 'vitest'
import {
  acknowledgeCoachResponse,
  addAcknowledgedCoachResponses,
  createAthleteSessionDiary,
  getAthleteSessionDiaryComment,
  getAthleteSessionDiaryManualReviewReasons,
  isSameSessionNote,
  ATHLETE_SESSION_DIARY_PREFIX as MARKER,
  parseAthleteSessionDiary,
  serializeAthleteSessionDiary,
} from './athlete-session-diary'

const painfulSession = createAthleteSessionDiary({
  completion: 'modified',
  actualDurationMinutes: 42.5,
  actualStartedAt: '2025-03-05T18:30:00.120+02:00',
  scheduleChanged: false,
  actualRpe: 9,
  successfulAspects: ['working_pace', 'coach_task'],
  blockers: ['pain_or_restriction', 'fatigue'],
  restriction: { bodyArea: 'knee', side: 'left', change: 'worsened', impact: 'reduced_session' },
  comment: 'Колено\tболело "слегка"',
  acknowledgedCoachResponseIds: ['entry:1'],
})

const ids = (count: number): string[] => Array.from({ length: count }, (_, index) => `entry-${index}`)

/** The written diary with some of its keys changed; undefined takes a key away. */
function writeChanged(changes: object): string {
  return MARKER + JSON.stringify({ ...painfulSession, ...changes })
}

describe('a written session diary', () => {
  test('has one text, byte for byte', () => {
    expect(serializeAthleteSessionDiary({})).toBe(
      'KALDRIN_SESSION_DIARY_V1:{"recordType":"athlete_session_diary","schemaVersion":1,' +
        '"completion":"partial","actualDurationMinutes":null,"actualStartedAt":null,"scheduleChanged":null,' +
        '"actualRpe":null,"successfulAspects":[],"blockers":["none"],"restriction":null,"comment":"",' +
        '"sourceAuthority":"athlete_reported","sourceType":"manual","coachDecisionRequired":true,' +
        '"noAutoApply":true,"acknowledgedCoachResponseIds":[]}',
    )
  })

  test.each([createAthleteSessionDiary({}), painfulSession])('reads back to itself', diary => {
    const text = serializeAthleteSessionDiary(diary)
    const read = parseAthleteSessionDiary(`\n ${text} `)
    expect(read).toEqual(diary)
    expect(serializeAthleteSessionDiary(read ?? {})).toBe(text)
  })

  test.each([
    ['no duration', { actualDurationMinutes: undefined }, { actualDurationMinutes: null }],
    ['no start', { actualStartedAt: undefined }, { actualStartedAt: null }],
    ['no word on the schedule', { scheduleChanged: undefined }, { scheduleChanged: null }],
    [
      'no acknowledgements',
      { acknowledgedCoachResponseIds: undefined },
      { acknowledgedCoachResponseIds: [] },
    ],
    [
      '"none" beside an obstacle',
      { blockers: ['none', 'fatigue', 'fatigue'], restriction: null },
      { blockers: ['fatigue'] },
    ],
    ['no obstacle', { blockers: [], restriction: null }, { blockers: ['none'] }],
    ['an unknown key', { mood: 'good' }, {}],
    ['a long comment', { comment: `${'а'.repeat(1999)}  б` }, { comment: 'а'.repeat(1999) }],
  ])('reads with %s', (_, changes, expected) => {
    const read = parseAthleteSessionDiary(writeChanged(changes))
    expect(read).toMatchObject(expected)
    expect(read).not.toHaveProperty('mood')
  })

  test.each([
    ['another version', writeChanged({ schemaVersion: 2 })],
    ['the version as text', writeChanged({ schemaVersion: '1' })],
    ['an unknown completion', writeChanged({ completion: 'skipped' })],
    ['an unknown aspect', writeChanged({ successfulAspects: ['luck'] })],
    [
      'an unknown body area',
      writeChanged({ restriction: { ...painfulSession.restriction, bodyArea: 'ear' } }),
    ],
    ['no effort at all', writeChanged({ actualRpe: undefined })],
    ['half an effort', writeChanged({ actualRpe: 8.5 })],
    ['a day of 1441 minutes', writeChanged({ actualDurationMinutes: 1441 })],
    ['a start without an offset', writeChanged({ actualStartedAt: '2025-03-05T18:30:00' })],
    ['pain without its restriction', writeChanged({ restriction: null })],
    ['a restriction without pain', writeChanged({ blockers: ['fatigue'] })],
    ['no restriction key', writeChanged({ blockers: ['fatigue'], restriction: undefined })],
    ['no decision by a coach', writeChanged({ coachDecisionRequired: false })],
    ['a missing constant', writeChanged({ noAutoApply: undefined })],
    ['51 acknowledgements', writeChanged({ acknowledgedCoachResponseIds: ids(51) })],
    ['a text before the marker', `x${writeChanged({})}`],
    ['the marker in small letters', writeChanged({}).toLowerCase()],
    ['something after the record', `${writeChanged({})}{}`],
    ['a list', `${MARKER}[]`],
    ['a plain comment', 'Всё хорошо'],
    ['nothing', null],
  ])('with %s is no diary', (_, text) => {
    expect(parseAthleteSessionDiary(text)).toBeNull()
  })
})

test('loose input becomes a valid diary', () => {
  const diary = createAthleteSessionDiary({
    completion: 'skipped',
    actualDurationMinutes: '60',
    actualStartedAt: 'вечером',
    actualRpe: 11,
    blockers: ['none', 'pain_or_restriction', 'weather'],
    restriction: { bodyArea: 'knee', side: 'upper' },
    comment: ' \n ',
    acknowledgedCoachResponseIds: [' a ', 'a', 'no spaces', 'b'],
  })
  expect(diary).toMatchObject({
    completion: 'partial',
    actualDurationMinutes: null,
    actualStartedAt: null,
    actualRpe: null,
    blockers: ['pain_or_restriction'],
    restriction: {
      bodyArea: 'knee',
      side: 'unspecified',
      change: 'unchanged',
      impact: 'reduced_selected_work',
    },
    comment: '',
    acknowledgedCoachResponseIds: ['a', 'b'],
  })
  expect(createAthleteSessionDiary({ restriction: { bodyArea: 'knee' } }).restriction).toBeNull()
})

test('an acknowledgement leaves the report the same', () => {
  const before = serializeAthleteSessionDiary(painfulSession)
  const after = serializeAthleteSessionDiary(acknowledgeCoachResponse(painfulSession, 'entry:2'))
  expect(after).not.toBe(before)
  expect(isSameSessionNote(before, after)).toBe(true)
  expect(isSameSessionNote(before, serializeAthleteSessionDiary({ ...painfulSession, comment: '' }))).toBe(
    false,
  )
  expect(isSameSessionNote('Устал', 'Устал')).toBe(true)
  expect(isSameSessionNote('Устал', before)).toBe(false)
})

test('acknowledgements are united, and the 51st is not kept', () => {
  const united = addAcknowledgedCoachResponses(painfulSession, ['entry:2', 'entry:1'])
  expect(united.acknowledgedCoachResponseIds).toEqual(['entry:1', 'entry:2'])
  const full = createAthleteSessionDiary({ acknowledgedCoachResponseIds: ids(51) })
  expect(full.acknowledgedCoachResponseIds).toEqual(ids(50))
  expect(acknowledgeCoachResponse(full, 'late')).toEqual(full)
})

test.each([
  [{ completion: 'missed' }, ['missed_session']],
  [painfulSession, ['modified_session', 'pain_or_restriction', 'fatigue', 'very_high_actual_rpe']],
  [{ completion: 'partial', actualRpe: 8, blockers: ['unclear_task'] }, []],
])('a coach is asked for an answer: %#', (input, reasons) => {
  expect(getAthleteSessionDiaryManualReviewReasons(createAthleteSessionDiary(input))).toEqual(reasons)
})

test.each([
  [serializeAthleteSessionDiary(painfulSession), 'Колено болело "слегка"'],
  [serializeAthleteSessionDiary({}), ''],
  [` ${MARKER}{} `, `${MARKER}{}`],
  [' Устал ', 'Устал'],
  [undefined, ''],
])('the comment of a note: %#', (notes, comment) => {
  expect(getAthleteSessionDiaryComment(notes)).toBe(comment)
})
