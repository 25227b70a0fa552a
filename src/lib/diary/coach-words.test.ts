/*
 * Checks how long a stop of contact work stands, and which coach entry is the newest word for
 * today. For the stops, each case builds coach answers and one athlete report, whose diary carries
 * both the pain and the confirmations, and compares the ids that remain. For the newest word,
 * entries with differing `entryDate` and `updatedAt` show which of the two dates decides. Today is
 * passed in, so the results don't depend on the clock.
 */
import { expect, test } from 'vitest'
import { diaryEntryOf, resultOf, stateOf } from '../../../tests/records'
import type { AthleteDiaryRestriction, CoachDiaryResponseDecision } from '../../types/diary'
import type { MobileSession } from '../../types/session'
import type { CoachDiaryEntry } from '../../types/training'
import { serializeAthleteSessionDiary } from './athlete-session-diary'
import { serializeCoachDiaryResponse } from './coach-diary-response'
import { getNewestCoachWord, getStandingStops } from './coach-words'

const session = { user: { id: 'user', role: 'athlete', athleteId: 'athlete' } } as MobileSession
const NECK: AthleteDiaryRestriction = {
  bodyArea: 'neck_or_head',
  side: 'unspecified',
  change: 'appeared',
  impact: 'avoided_contact_or_support',
}
/**
 * One differing field is enough for the report to count as changed since the stop.
 */
const WORSE: AthleteDiaryRestriction = { ...NECK, change: 'worsened' }

/** An answer to the report of the morning, at this time of the evening. */
function answer(
  time: string,
  decision: CoachDiaryResponseDecision,
  readRestriction?: AthleteDiaryRestriction | null,
): CoachDiaryEntry {
  // Must not be empty: the parser would reject the response, and the stop would be a plain
  // comment.
  const message = 'Так'
  const notes = serializeCoachDiaryResponse({
    sourceExecutionResultId: 'report',
    decision,
    message,
    readRestriction,
  })
  // The time doubles as the id, so expected lists read as times. It has no zone and is read as
  // local time, which keeps the day of writing at March 11 in any time zone.
  return diaryEntryOf(notes, ['morning'], { id: time, updatedAt: `2026-03-11T${time}:00` })
}

function listStops(
  entries: CoachDiaryEntry[],
  today: string,
  restriction: AthleteDiaryRestriction | null,
  acknowledgedCoachResponseIds: string[],
  isReportRead: boolean,
): string[] {
  const blockers = restriction ? ['pain_or_restriction'] : []
  const notes = serializeAthleteSessionDiary({ blockers, restriction, acknowledgedCoachResponseIds })
  // Without the report it is unknown whether the stop was confirmed, so `getStandingStops` leaves
  // it out.
  const executionResults = isReportRead ? [resultOf('morning', { notes })] : []
  const state = { ...stateOf({ coachDiaryEntries: entries, executionResults }), queue: [], session }
  return getStandingStops(state, today).map(({ entry }) => entry.id)
}

const STOP = answer('19:00', 'stop_contact_work', NECK)
/**
 * Leaves out `readRestriction`, so it can't be told whether the report has changed since. Null
 * would be different: it is stored, and says that the coach read a report without pain.
 */
const OLD_STOP = answer('19:00', 'stop_contact_work')

// The age counts from the day of writing, March 11: on March 17 it is 6 days, below the limit of 7
// for an unread stop, and on March 18 it is 7, so the stop is over.
test.each<
  [
    string,
    {
      entries: CoachDiaryEntry[]
      today?: string
      says?: AthleteDiaryRestriction | null
      confirmed?: string[]
      isReportRead?: boolean
    },
    string[],
  ]
>([
  ['stands', { entries: [STOP] }, ['19:00']],
  ['stands beside a colleague’s answer', { entries: [answer('20:00', 'no_change', NECK), STOP] }, ['19:00']],
  ['stands for a week', { entries: [STOP], today: '2026-03-17' }, ['19:00']],
  ['is over after a week', { entries: [STOP], today: '2026-03-18' }, []],
  ['is over once it is confirmed', { entries: [STOP], confirmed: ['19:00'] }, []],
  ['is not held against who may have confirmed it', { entries: [STOP], isReportRead: false }, []],
  ['stands while nobody has answered the changed report', { entries: [STOP], says: WORSE }, ['19:00']],
  [
    'gives way to the answer to the changed report',
    { entries: [STOP, answer('20:00', 'no_change', WORSE)], says: WORSE },
    [],
  ],
  [
    'gives way to the answer to a pain that was taken back',
    { entries: [STOP, answer('20:00', 'no_change', null)], says: null },
    [],
  ],
  [
    'outlives an answer that came before it',
    { entries: [STOP, answer('18:00', 'no_change', WORSE)], says: WORSE },
    ['19:00'],
  ],
  [
    'outlives an answer that does not say what was read',
    { entries: [OLD_STOP, answer('20:00', 'no_change', WORSE)], says: WORSE },
    ['19:00'],
  ],
])(
  'a stop of contact work %s',
  (_, { entries, today = '2026-03-11', says = NECK, confirmed = [], isReportRead = true }, expected) => {
    // The defaults replace only undefined, so a row with `says: null` really tests a report
    // without pain.
    expect(listStops(entries, today, says, confirmed, isReportRead)).toEqual(expected)
  },
)

/**
 * `entryDate` is the day an entry is about, `updatedAt` the time it was written. `thisMorning` is
 * about March 10 but written on March 11, and `today` is about March 11 but written two days
 * before.
 */
const WORDS = {
  yesterday: diaryEntryOf('', [], {
    id: 'yesterday',
    entryDate: '2026-03-10',
    updatedAt: '2026-03-10T21:00:00',
  }),
  thisMorning: diaryEntryOf('', [], {
    id: 'this morning',
    entryDate: '2026-03-10',
    updatedAt: '2026-03-11T07:00:00',
  }),
  today: diaryEntryOf('', [], { id: 'today', entryDate: '2026-03-11', updatedAt: '2026-03-09T12:00:00' }),
  before: diaryEntryOf('', [], { id: 'before', entryDate: '2026-03-09', updatedAt: '2026-03-09T12:00:00' }),
}

// Today's `entryDate` wins over a later `updatedAt`. Otherwise the newest entry about March 10 is
// taken, and the flag is true unless it was written today. March 9 is outside both days, which
// gives null.
test.each<[string, CoachDiaryEntry[], unknown]>([
  ['of the evening is yesterday’s', [WORDS.before, WORDS.yesterday], ['yesterday', true]],
  ['of this morning speaks of today', [WORDS.yesterday, WORDS.thisMorning], ['this morning', false]],
  ['about today counts for more', [WORDS.thisMorning, WORDS.today], ['today', false]],
  ['from earlier is over', [WORDS.before], null],
])('a word %s', (_, coachDiaryEntries, expected) => {
  const state = { ...stateOf({ coachDiaryEntries }), queue: [], session }
  const word = getNewestCoachWord(state, 'athlete', '2026-03-11')
  expect(word && [word.entry.id, word.isOfYesterday]).toEqual(expected)
})
