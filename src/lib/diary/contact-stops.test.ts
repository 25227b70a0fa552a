/*
 * Checks which contact stops an athlete still has to acknowledge, and which coach entry matters
 * today. The first table varies the age of a stop, its acknowledgement, the reported restriction
 * and later responses, all fed through real serialized notes, so parsing is covered as well. The
 * second table sets the day an entry is about against the day it was written. Both pass a fixed
 * date for today.
 */
import { expect, test } from 'vitest'
import { diaryEntryOf, resultOf, stateOf } from '../../../tests/records'
import type { AthleteDiaryRestriction, CoachDiaryResponseDecision } from '../../types/diary'
import type { MobileSession } from '../../types/session'
import type { CoachDiaryEntry } from '../../types/training'
import { serializeAthleteSessionDiary } from './athlete-session-diary'
import { serializeCoachDiaryResponse } from './coach-diary-response'
import { getLatestCoachEntry, getUnacknowledgedContactStops } from './contact-stops'

const session = { user: { id: 'user', role: 'athlete', athleteId: 'athlete' } } as MobileSession
/**
 * The default report and the restriction that `STOP` records as read are the same, so a stop
 * counts as given for the current report unless a case changes the restriction.
 */
const NECK: AthleteDiaryRestriction = {
  bodyArea: 'neck_or_head',
  side: 'unspecified',
  change: 'appeared',
  impact: 'avoided_contact_or_support',
}
const WORSE: AthleteDiaryRestriction = { ...NECK, change: 'worsened' }

/** Returns a coach response to the report of the morning session, written at this time. */
function answer(
  time: string,
  decision: CoachDiaryResponseDecision,
  readRestriction?: AthleteDiaryRestriction | null,
): CoachDiaryEntry {
  // Any text will do, but an empty one would make the response invalid, and no stop would be
  // found.
  const message = 'Так'
  const notes = serializeCoachDiaryResponse({
    sourceExecutionResultId: 'report',
    decision,
    message,
    readRestriction,
  })
  // Every response refers to the block `morning`, as the report does. Sharing a block and a plan
  // is a condition for one response to end the stop of another.
  return diaryEntryOf(notes, ['morning'], { id: time, updatedAt: `2026-03-11T${time}:00` })
}

function listStops(
  entries: CoachDiaryEntry[],
  today: string,
  restriction: AthleteDiaryRestriction | null,
  acknowledgedCoachResponseIds: string[],
  isReportRead: boolean,
): string[] {
  // The blocker accompanies the restriction, so a null restriction gives a report without any
  // pain.
  const blockers = restriction ? ['pain_or_restriction'] : []
  // One diary holds both the restriction and the acknowledgements, so leaving out the report in a
  // case removes the two together.
  const notes = serializeAthleteSessionDiary({ blockers, restriction, acknowledgedCoachResponseIds })
  const executionResults = isReportRead ? [resultOf('morning', { notes })] : []
  const state = { ...stateOf({ coachDiaryEntries: entries, executionResults }), queue: [], session }
  return getUnacknowledgedContactStops(state, today).map(({ entry }) => entry.id)
}

const STOP = answer('19:00', 'stop_contact_work', NECK)
/**
 * Doesn't record what its coach had read. A stop is superseded only if its own restriction is
 * known to differ from the report, so even a newer response to the changed report leaves this one
 * active.
 */
const OLD_STOP = answer('19:00', 'stop_contact_work')

// A stop ends early only if three things hold: the report differs from what the stop had read,
// another response was written later, and that response had read the current report. The response
// of 18:00 fails the second condition against the stop of 19:00, and the response of 20:00 that
// read `NECK` fails the first, since the report is unchanged.
test.each<
  [
    string,
    {
      entries: CoachDiaryEntry[]
      today?: string
      restriction?: AthleteDiaryRestriction | null
      acknowledged?: string[]
      isReportRead?: boolean
    },
    string[],
  ]
>([
  ['is active', { entries: [STOP] }, ['19:00']],
  [
    'stays active if another coach has responded to the same report',
    { entries: [answer('20:00', 'no_change', NECK), STOP] },
    ['19:00'],
  ],
  ['is active for a week', { entries: [STOP], today: '2026-03-17' }, ['19:00']],
  ['ends after a week', { entries: [STOP], today: '2026-03-18' }, []],
  ['is not listed after the athlete has acknowledged it', { entries: [STOP], acknowledged: ['19:00'] }, []],
  ['is not listed before the report that it answers is loaded', { entries: [STOP], isReportRead: false }, []],
  [
    'stays active until a coach responds to the changed report',
    { entries: [STOP], restriction: WORSE },
    ['19:00'],
  ],
  [
    'ends with a coach response to the changed report',
    { entries: [STOP, answer('20:00', 'no_change', WORSE)], restriction: WORSE },
    [],
  ],
  [
    'ends with a coach response to a report that no longer contains pain',
    { entries: [STOP, answer('20:00', 'no_change', null)], restriction: null },
    [],
  ],
  [
    'stays active after an older response',
    { entries: [STOP, answer('18:00', 'no_change', WORSE)], restriction: WORSE },
    ['19:00'],
  ],
  [
    'stays active if it does not say what its coach had read',
    { entries: [OLD_STOP, answer('20:00', 'no_change', WORSE)], restriction: WORSE },
    ['19:00'],
  ],
])(
  'a contact stop %s',
  (_, {
    entries,
    today = '2026-03-11',
    restriction = NECK,
    acknowledged = [],
    isReportRead = true,
  }, expected) => {
    // Null is not replaced by the default `NECK`, so the case of pain that is no longer reported
    // stays distinct from a case that doesn't mention the restriction.
    expect(listStops(entries, today, restriction, acknowledged, isReportRead)).toEqual(expected)
  },
)

/**
 * The notes are empty because the choice rests on dates alone. The times have no zone, so they
 * fall on the written day wherever the test runs.
 */
const ENTRIES = {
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

// In the second case both entries are about March 10, so the newer one is chosen. It was written
// on March 11, which is today, so a "tomorrow" in it would not mean today and the flag is false.
test.each<[string, CoachDiaryEntry[], unknown]>([
  [
    "written yesterday evening counts as yesterday's",
    [ENTRIES.before, ENTRIES.yesterday],
    ['yesterday', true],
  ],
  [
    "about yesterday, but written this morning, counts as today's",
    [ENTRIES.yesterday, ENTRIES.thisMorning],
    ['this morning', false],
  ],
  [
    'about today is preferred to a newer one about yesterday',
    [ENTRIES.thisMorning, ENTRIES.today],
    ['today', false],
  ],
  ['about an earlier day is ignored', [ENTRIES.before], null],
])('a coach entry %s', (_, coachDiaryEntries, expected) => {
  const state = { ...stateOf({ coachDiaryEntries }), queue: [], session }
  const latest = getLatestCoachEntry(state, 'athlete', '2026-03-11')
  // Passes null through instead of reading fields from it, which lets the last case expect null.
  expect(latest && [latest.entry.id, latest.isOfYesterday]).toEqual(expected)
})
