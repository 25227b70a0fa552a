/*
 * Checks the session diary from unchecked input to stored text and back. Most cases start from
 * `painfulSession`, a diary with every field filled, and change a few keys of its stored text.
 * Together they show the two levels of strictness: creating a diary replaces bad values, whereas
 * parsing a stored one refuses the whole record. The remaining tests cover what is built on top of
 * that: comparing notes, merging acknowledgements, finding review reasons and extracting the
 * comment.
 */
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

/**
 * The aspects and blockers are given out of order on purpose: the diary holds 'coach_task' before
 * 'working_pace' and 'pain_or_restriction' before 'fatigue' only if they are sorted by the lists
 * of known values as well as filtered.
 */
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

/** Returns the text of the diary with some of its keys changed. `undefined` removes a key. */
function writeChanged(changes: object): string {
  // JSON.stringify leaves out keys whose value is undefined, which is how a case removes a key.
  // The changes skip createAthleteSessionDiary, so that invalid values reach the parser as they
  // are.
  return MARKER + JSON.stringify({ ...painfulSession, ...changes })
}

describe('the stored text of a session diary', () => {
  test('writes a session diary in exactly this format', () => {
    // The literal pins the order of the keys as well as the defaults. Texts are compared as
    // strings, so moving a key in createAthleteSessionDiary would make a newly written text differ
    // from a stored one with the same content.
    expect(serializeAthleteSessionDiary({})).toBe(
      'KALDRIN_SESSION_DIARY_V1:{"recordType":"athlete_session_diary","schemaVersion":1,' +
        '"completion":"partial","actualDurationMinutes":null,"actualStartedAt":null,"scheduleChanged":null,' +
        '"actualRpe":null,"successfulAspects":[],"blockers":["none"],"restriction":null,"comment":"",' +
        '"sourceAuthority":"athlete_reported","sourceType":"manual","coachDecisionRequired":true,' +
        '"noAutoApply":true,"acknowledgedCoachResponseIds":[]}',
    )
  })

  test.each([createAthleteSessionDiary({}), painfulSession])(
    'parses the stored text back to the same diary',
    diary => {
      const text = serializeAthleteSessionDiary(diary)
      // Whitespace around the stored text is ignored. Writing the parsed diary again has to give
      // the identical text, which fails if parsing loses or reorders anything.
      const read = parseAthleteSessionDiary(`\n ${text} `)
      expect(read).toEqual(diary)
      expect(serializeAthleteSessionDiary(read ?? {})).toBe(text)
    },
  )

  // These keys may be missing or untidy, and parsing fills in or cleans them. Cases that take away
  // the pain blocker also set the restriction to null, as the two have to agree. In the long
  // comment, the letter after the gap is cut off and no trailing space is left, so 1999 letters
  // remain.
  test.each([
    ['no duration', { actualDurationMinutes: undefined }, { actualDurationMinutes: null }],
    ['no start', { actualStartedAt: undefined }, { actualStartedAt: null }],
    ['no answer about the schedule', { scheduleChanged: undefined }, { scheduleChanged: null }],
    [
      'no acknowledgements',
      { acknowledgedCoachResponseIds: undefined },
      { acknowledgedCoachResponseIds: [] },
    ],
    [
      '"none" next to another blocker',
      { blockers: ['none', 'fatigue', 'fatigue'], restriction: null },
      { blockers: ['fatigue'] },
    ],
    ['no blocker', { blockers: [], restriction: null }, { blockers: ['none'] }],
    ['an unknown key', { mood: 'good' }, {}],
    ['a comment that is too long', { comment: `${'а'.repeat(1999)}  б` }, { comment: 'а'.repeat(1999) }],
  ])('accepts a stored diary with %s', (_, changes, expected) => {
    const read = parseAthleteSessionDiary(writeChanged(changes))
    expect(read).toMatchObject(expected)
    expect(read).not.toHaveProperty('mood')
  })

  // One bad value rejects the whole record. RPE and restriction differ from the optional keys
  // above: they may be null, but a missing key is refused. 51 acknowledgements are refused here,
  // although creating a diary from them would keep the first 50.
  test.each([
    ['another version', writeChanged({ schemaVersion: 2 })],
    ['the version as text', writeChanged({ schemaVersion: '1' })],
    ['an unknown completion', writeChanged({ completion: 'skipped' })],
    ['an unknown aspect', writeChanged({ successfulAspects: ['luck'] })],
    [
      'an unknown body area',
      writeChanged({ restriction: { ...painfulSession.restriction, bodyArea: 'ear' } }),
    ],
    ['no RPE', writeChanged({ actualRpe: undefined })],
    ['an RPE of 8.5', writeChanged({ actualRpe: 8.5 })],
    ['a duration of more than a day', writeChanged({ actualDurationMinutes: 1441 })],
    ['a start time without a time zone', writeChanged({ actualStartedAt: '2025-03-05T18:30:00' })],
    ['pain without its restriction', writeChanged({ restriction: null })],
    ['a restriction without pain', writeChanged({ blockers: ['fatigue'] })],
    ['no restriction key', writeChanged({ blockers: ['fatigue'], restriction: undefined })],
    ['no required coach decision', writeChanged({ coachDecisionRequired: false })],
    ['a missing constant', writeChanged({ noAutoApply: undefined })],
    ['more than 50 acknowledgements', writeChanged({ acknowledgedCoachResponseIds: ids(51) })],
    ['a text before the marker', `x${writeChanged({})}`],
    ['the marker in lower case', writeChanged({}).toLowerCase()],
    ['text after the record', `${writeChanged({})}{}`],
    ['a list instead of a record', `${MARKER}[]`],
    ['a plain comment and no marker', 'Всё хорошо'],
    ['no text', null],
  ])('rejects a stored diary with %s', (_, text) => {
    expect(parseAthleteSessionDiary(text)).toBeNull()
  })
})

test('replaces invalid input by null or by defaults', () => {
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
  // The known blocker survives while 'none' and 'weather' are dropped, and because it is pain, a
  // restriction is kept. Its body area is valid, and the other three fields get their defaults. '
  // a ' is trimmed before duplicates are removed, so it merges with 'a', and 'no spaces' is no
  // valid id.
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
  // Without the pain blocker, a restriction is discarded even if its body area is valid.
  expect(createAthleteSessionDiary({ restriction: { bodyArea: 'knee' } }).restriction).toBeNull()
})

test('two notes are the same if only their acknowledgements differ', () => {
  const before = serializeAthleteSessionDiary(painfulSession)
  const after = serializeAthleteSessionDiary(acknowledgeCoachResponse(painfulSession, 'entry:2'))
  // The texts really differ, so the next check can't pass by plain string equality and has to
  // ignore the acknowledgements.
  expect(after).not.toBe(before)
  expect(isSameSessionNote(before, after)).toBe(true)
  expect(isSameSessionNote(before, serializeAthleteSessionDiary({ ...painfulSession, comment: '' }))).toBe(
    false,
  )
  expect(isSameSessionNote('Устал', 'Устал')).toBe(true)
  expect(isSameSessionNote('Устал', before)).toBe(false)
})

test('merges acknowledgements and keeps the first 50', () => {
  const merged = addAcknowledgedCoachResponses(painfulSession, ['entry:2', 'entry:1'])
  // 'entry:1' is already acknowledged, so it keeps its first place and isn't added again.
  expect(merged.acknowledgedCoachResponseIds).toEqual(['entry:1', 'entry:2'])
  const full = createAthleteSessionDiary({ acknowledgedCoachResponseIds: ids(51) })
  expect(full.acknowledgedCoachResponseIds).toEqual(ids(50))
  // The diary is full, so 'late' would be number 51 and is cut off, which leaves the diary
  // unchanged.
  expect(acknowledgeCoachResponse(full, 'late')).toEqual(full)
})

// An RPE of 9 is the lowest that counts as very high, so 8 gives no reason. Neither does a partly
// done session or an unclear task.
test.each([
  ['a missed session', { completion: 'missed' }, ['missed_session']],
  [
    'a changed session with pain',
    painfulSession,
    ['modified_session', 'pain_or_restriction', 'fatigue', 'very_high_actual_rpe'],
  ],
  ['a partly done session', { completion: 'partial', actualRpe: 8, blockers: ['unclear_task'] }, []],
])('finds the reasons why a coach has to respond to %s', (_, input, reasons) => {
  expect(getAthleteSessionDiaryManualReviewReasons(createAthleteSessionDiary(input))).toEqual(reasons)
})

// An empty comment stays empty instead of falling back to the stored text. An invalid diary is
// treated as plain notes, so its trimmed text is returned together with the marker.
test.each([
  ['a diary with a comment', serializeAthleteSessionDiary(painfulSession), 'Колено болело "слегка"'],
  ['a diary without a comment', serializeAthleteSessionDiary({}), ''],
  ['an invalid diary', ` ${MARKER}{} `, `${MARKER}{}`],
  ['plain notes', ' Устал ', 'Устал'],
  ['missing notes', undefined, ''],
])('returns the comment of %s', (_, notes, comment) => {
  expect(getAthleteSessionDiaryComment(notes)).toBe(comment)
})
