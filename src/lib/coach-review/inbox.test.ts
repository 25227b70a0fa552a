/*
 * Checks how athletes' reports and coach responses become a sorted list of inbox signals. The
 * helpers build small records around one plan, whose single session has two blocks, and `read`
 * passes them to `buildCoachDiaryInboxSignals`. One test uses `getCoachDiaryInboxSignals` instead,
 * because only that function looks at the queue and the signed-in coach. `toMatchObject` compares
 * just the listed fields, but an array must also have the expected length, so many checks prove
 * the number of signals too.
 */
import { expect, test } from 'vitest'
import { blockOf, diaryEntryOf, planOf, resultOf, sessionOf, stateOf } from '../../../tests/records'
import type { MobileSession } from '../../types/session'
import type { PendingSyncAction } from '../../types/sync'
import { type AthleteSessionDiaryInput, serializeAthleteSessionDiary } from '../diary/athlete-session-diary'
import { createCoachDiaryResponse, serializeCoachDiaryResponse } from '../diary/coach-diary-response'
import { buildCoachDiaryInboxSignals, getCoachDiaryInboxSignals } from './inbox'

/**
 * Two blocks, so that reports of different blocks can meet in one signal.
 */
const run = sessionOf([blockOf('warm-up'), blockOf('run')], { id: 'morning', name: 'Кросс' })
const plan = planOf({ sessions: [run] }, { athleteName: 'Анна' })

/**
 * The id follows from the block, which lets a test name a report as 'report_of_run'. Fields in
 * `diary` replace the default completion.
 */
const report = (blockId: string, hour: number, diary: AthleteSessionDiaryInput = {}) =>
  resultOf(blockId, {
    id: `report_of_${blockId}`,
    notes: serializeAthleteSessionDiary({ completion: 'completed', ...diary }),
    updatedAt: `2026-03-11T${hour}:00:00.000Z`,
  })
/**
 * Does not say which pain the coach had read. Such a response counts as an answer to any pain.
 */
const answer = (sourceExecutionResultId: string) =>
  serializeCoachDiaryResponse({ sourceExecutionResultId, decision: 'no_change', message: 'Так держать' })

/**
 * `input` is spread last and replaces the defaults. With no athletes listed, the name in a signal
 * comes from the plan.
 */
const read = (input: Partial<Parameters<typeof buildCoachDiaryInboxSignals>[0]>) =>
  buildCoachDiaryInboxSignals({
    assignedPlans: [plan],
    athletes: [],
    coachDiaryEntries: [],
    executionResults: [],
    ...input,
  })

/**
 * The default impact is not urgent by itself, so `change` decides the priority unless a test
 * passes another impact.
 */
const hurt = (change: string, impact = 'reduced_session') => ({
  blockers: ['pain_or_restriction'],
  restriction: { bodyArea: 'knee', side: 'left', change, impact },
})

// The title uses the first three values of a row. In the last row the pain has improved, so the
// urgent priority comes from the stopped session alone.
test.each<[status: string, priority: string, string, AthleteSessionDiaryInput]>([
  ['informational', 'normal', 'done as planned', {}],
  [
    'informational',
    'normal',
    'shortened for lack of time',
    { completion: 'partial', blockers: ['time_or_conditions'] },
  ],
  ['needs_response', 'review', 'with an RPE of 9', { actualRpe: 9 }],
  ['needs_response', 'review', 'with unchanged pain', hurt('unchanged')],
  ['needs_response', 'urgent', 'with pain that got worse', hurt('worsened')],
  ['needs_response', 'urgent', 'stopped because of pain', hurt('improved', 'stopped_session')],
])('the status is "%s" and the priority is "%s" for a session %s', (status, priority, _, diary) => {
  expect(read({ executionResults: [report('run', 10, diary)] })).toMatchObject([{ status, priority }])
})

test('combines the reports of a session into one signal with the newest diary', () => {
  // Only the first two results count: the third has notes without a diary, and the fourth belongs
  // to an unknown plan. They are listed oldest first, so the expected report ids, newest first,
  // show that the reports were sorted.
  const executionResults = [
    report('warm-up', 10, { completion: 'missed' }),
    report('run', 11, { completion: 'modified' }),
    resultOf('run', { notes: 'без анкеты' }),
    { ...report('run', 12), assignedPlanId: 'unknown' },
  ]
  const [signal, ...others] = read({ executionResults })
  expect(others).toEqual([])
  // The blocks keep the order in which their reports came in. The only reason is that of the newer
  // diary; the missed warm-up adds none.
  expect(signal).toMatchObject({
    id: 'plan:morning',
    athleteName: 'Анна',
    trainingDate: '2026-03-11',
    assignedBlockIds: ['warm-up', 'run'],
    executionResultIds: ['report_of_run', 'report_of_warm-up'],
    sourceExecutionResultId: 'report_of_run',
    manualReviewReasons: ['modified_session'],
  })
})

test('shows the pain in a corrected report even if the report of another block contains none', () => {
  // With a correction, the diary can come from the execution of the whole session instead of the
  // newest report. The pain must not get lost on that path.
  const latestCorrection = { actorName: 'Асель' }
  const executionResults = [
    report('run', 10),
    { ...report('warm-up', 11, hurt('worsened')), latestCorrection },
  ]
  expect(read({ executionResults })).toMatchObject([{ status: 'needs_response', priority: 'urgent' }])
})

test('a correction changes how far a session was done, but not the time of its report', () => {
  const corrected = {
    ...report('warm-up', 20, { completion: 'missed' }),
    latestCorrection: { actorName: 'Асель' },
  }
  // The corrected block now counts as done although its notes say missed. With the other block
  // missed, the session becomes partial. The time stays 11:00, not 20:00, and no reason is left to
  // review.
  const executionResults = [{ ...corrected, completed: true }, report('run', 11, { completion: 'missed' })]
  expect(read({ executionResults })).toMatchObject([
    {
      diary: { completion: 'partial' },
      isCorrected: true,
      manualReviewReasons: [],
      updatedAt: '2026-03-11T11:00:00.000Z',
    },
  ])
})

test('keeps the report of a session that was cancelled later', () => {
  // This plan has no athlete name either, so the signal falls back to the general word for an
  // athlete.
  const cancelled = planOf({ cancelledSessions: [{ ...run, status: 'cancelled' }] })
  const signals = read({ assignedPlans: [cancelled], executionResults: [report('run', 10)] })
  expect(signals).toMatchObject([{ sessionName: 'Кросс', athleteName: 'Спортсмен' }])
})

test('a report is closed after the athlete has acknowledged the responses of all coaches', () => {
  // Each response names another report, so it can match this session only through its block 'run'.
  const entry = (id: string, hour: number, fields: object = {}) =>
    diaryEntryOf(answer('another'), ['run'], { id, updatedAt: `2026-03-11T${hour}:00:00.000Z`, ...fields })
  // Only the first two entries count. The others fail by date, by having no block of the session,
  // and by having notes that are no response.
  const coachDiaryEntries = [
    entry('first', 12),
    entry('second', 13),
    entry('other day', 14, { entryDate: '2026-03-10' }),
    entry('other blocks', 15, { assignedBlockIds: [] }),
    entry('comment', 16, { notes: 'Хорошая работа' }),
  ]
  // The acknowledgement is in the older report of the other block, because a response counts as
  // read if any report of the session acknowledges it.
  const readStatus = (acknowledgedCoachResponseIds: string[]) =>
    read({
      coachDiaryEntries,
      executionResults: [
        report('run', 11, { actualRpe: 10 }),
        report('warm-up', 10, { acknowledgedCoachResponseIds }),
      ],
    })
  // 'second' is the newest response and still unread, so the report stays open although 'first'
  // was read.
  expect(readStatus(['first'])).toMatchObject([
    { status: 'responded', responseEntry: { id: 'second' }, answers: [{ isRead: false }, { isRead: true }] },
  ])
  // The RPE of 10 remains a reason for review, so closing the report does not lower its priority.
  expect(readStatus(['second', 'first'])).toMatchObject([{ status: 'acknowledged', priority: 'review' }])
})

// In the last column, null means that the coach had read a report without pain, and undefined that
// the response does not tell.
test.each<[status: string, string, AthleteSessionDiaryInput, readRestriction: unknown]>([
  ['acknowledged', 'that the coach had read', hurt('worsened'), hurt('worsened').restriction],
  ['needs_response', 'reported after the response', hurt('appeared'), null],
  ['needs_response', 'that got worse after the response', hurt('worsened'), hurt('unchanged').restriction],
  ['acknowledged', 'that is no longer reported', { completion: 'modified' }, hurt('worsened').restriction],
  ['acknowledged', 'with a response that does not say what its coach had read', hurt('worsened'), undefined],
])('the status is "%s" for a report about pain %s', (status, _, diary, readRestriction) => {
  const response = { sourceExecutionResultId: 'report_of_run', decision: 'no_change', message: 'Так держать' }
  const notes = serializeCoachDiaryResponse({ ...response, readRestriction })
  const coachDiaryEntries = [diaryEntryOf(notes, ['run'], { id: 'answer' })]
  const executionResults = [report('run', 11, { ...diary, acknowledgedCoachResponseIds: ['answer'] })]
  expect(read({ coachDiaryEntries, executionResults })).toMatchObject([{ status }])
  const pendingResponses = [createCoachDiaryResponse({ ...response, readRestriction })]
  // A queued response has no entry that could be acknowledged, so its status is 'response_queued'
  // where the stored one gives 'acknowledged'. Only the need for a response can be compared.
  expect(read({ executionResults, pendingResponses })[0]?.status === 'needs_response').toBe(
    status === 'needs_response',
  )
})

test('a queued response counts even if only the id of its report is known', () => {
  const executionResults = [report('run', 10, hurt('worsened'))]
  // The ids become responses without any information about pain, so they count even though the
  // pain got worse.
  const pendingResponseSourceExecutionResultIds = new Set(['report_of_run'])
  expect(read({ executionResults, pendingResponseSourceExecutionResultIds })).toMatchObject([
    { status: 'response_queued' },
  ])
})

test('a queued response counts only for its own coach, and not if the server has refused it', () => {
  const state = stateOf({ assignedPlans: [plan], executionResults: [report('run', 10, { actualRpe: 10 })] })
  const session = { user: { id: 'coach' } } as MobileSession
  const action = { kind: 'coach-diary', ownerUserId: 'coach', body: { notes: answer('report_of_run') } }
  // All calls share one snapshot, so the results also show that a cached list is not reused once
  // the queued responses differ.
  const readStatus = (fields: object) =>
    getCoachDiaryInboxSignals({
      ...state,
      session,
      queue: [{ ...action, ...fields } as unknown as PendingSyncAction],
    })[0]?.status
  expect(readStatus({})).toBe('response_queued')
  expect(readStatus({ ownerUserId: 'assistant' })).toBe('needs_response')
  expect(readStatus({ status: 'invalid' })).toBe('needs_response')
})

test('lists reports that need a response first, urgent ones before others, then the newest first', () => {
  const sessions = ['a', 'b', 'c', 'd', 'e'].map(id => sessionOf([blockOf(id)], { id }))
  const executionResults = [
    report('a', 18),
    report('b', 10, { actualRpe: 10 }),
    report('c', 11, { actualRpe: 10 }),
    report('d', 9, hurt('worsened')),
    report('e', 19, hurt('worsened')),
  ]
  // Has no blocks, so it matches through the id of the report alone.
  const coachDiaryEntries = [diaryEntryOf(answer('report_of_e'), [])]
  const signals = read({ assignedPlans: [planOf({ sessions })], coachDiaryEntries, executionResults })
  // 'd' is urgent, and 'c' is newer than 'b'. 'e' is urgent and the newest, but already has a
  // response, so it follows them. 'a' needs none and comes last.
  expect(signals.map(({ sessionId }) => sessionId)).toEqual(['d', 'c', 'b', 'e', 'a'])
})
