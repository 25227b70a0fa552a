import { expect, test } from 'vitest'
import { blockOf, diaryEntryOf, planOf, resultOf, sessionOf, stateOf } from '../../../tests/records'
import type { MobileSession } from '../../types/session'
import type { PendingSyncAction } from '../../types/sync'
import { type AthleteSessionDiaryInput, serializeAthleteSessionDiary } from '../diary/athlete-session-diary'
import { createCoachDiaryResponse, serializeCoachDiaryResponse } from '../diary/coach-diary-response'
import { buildCoachDiaryInboxSignals, getCoachDiaryInboxSignals } from './inbox'

const run = sessionOf([blockOf('warm-up'), blockOf('run')], { id: 'morning', name: 'Кросс' })
const plan = planOf({ sessions: [run] }, { athleteName: 'Анна' })

const report = (blockId: string, hour: number, diary: AthleteSessionDiaryInput = {}) =>
  resultOf(blockId, {
    id: `report_of_${blockId}`,
    notes: serializeAthleteSessionDiary({ completion: 'completed', ...diary }),
    updatedAt: `2026-03-11T${hour}:00:00.000Z`,
  })
const answer = (sourceExecutionResultId: string) =>
  serializeCoachDiaryResponse({ sourceExecutionResultId, decision: 'no_change', message: 'Так держать' })

const read = (input: Partial<Parameters<typeof buildCoachDiaryInboxSignals>[0]>) =>
  buildCoachDiaryInboxSignals({
    assignedPlans: [plan],
    athletes: [],
    coachDiaryEntries: [],
    executionResults: [],
    ...input,
  })

const hurt = (change: string, impact = 'reduced_session') => ({
  blockers: ['pain_or_restriction'],
  restriction: { bodyArea: 'knee', side: 'left', change, impact },
})

test.each<[string, AthleteSessionDiaryInput, status: string, priority: string]>([
  ['as planned', {}, 'informational', 'normal'],
  [
    'cut short for want of time',
    { completion: 'partial', blockers: ['time_or_conditions'] },
    'informational',
    'normal',
  ],
  ['at the limit', { actualRpe: 9 }, 'needs_response', 'review'],
  ['with an old pain', hurt('unchanged'), 'needs_response', 'review'],
  ['with a pain that grew', hurt('worsened'), 'needs_response', 'urgent'],
  ['that pain has ended', hurt('improved', 'stopped_session'), 'needs_response', 'urgent'],
])('a session %s', (_, diary, status, priority) => {
  expect(read({ executionResults: [report('run', 10, diary)] })).toMatchObject([{ status, priority }])
})

test('a session is one signal, and its newest report speaks for it', () => {
  const executionResults = [
    report('warm-up', 10, { completion: 'missed' }),
    report('run', 11, { completion: 'modified' }),
    resultOf('run', { notes: 'без анкеты' }),
    { ...report('run', 12), assignedPlanId: 'unknown' },
  ]
  const [signal, ...others] = read({ executionResults })
  expect(others).toEqual([])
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

test('a pain stays in sight when its figures are corrected while the rest of its report is on its way', () => {
  const latestCorrection = { actorName: 'Асель' }
  const executionResults = [
    report('run', 10),
    { ...report('warm-up', 11, hurt('worsened')), latestCorrection },
  ]
  expect(read({ executionResults })).toMatchObject([{ status: 'needs_response', priority: 'urgent' }])
})

test('a correction changes what is known of a session, not when it was reported', () => {
  const corrected = {
    ...report('warm-up', 20, { completion: 'missed' }),
    latestCorrection: { actorName: 'Асель' },
  }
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

test('a session that was called off after its report keeps it', () => {
  const cancelled = planOf({ cancelledSessions: [{ ...run, status: 'cancelled' }] })
  const signals = read({ assignedPlans: [cancelled], executionResults: [report('run', 10)] })
  expect(signals).toMatchObject([{ sessionName: 'Кросс', athleteName: 'Спортсмен' }])
})

test('a report is closed when the athlete has read the answer of every coach', () => {
  const entry = (id: string, hour: number, fields: object = {}) =>
    diaryEntryOf(answer('another'), ['run'], { id, updatedAt: `2026-03-11T${hour}:00:00.000Z`, ...fields })
  const coachDiaryEntries = [
    entry('first', 12),
    entry('second', 13),
    entry('other day', 14, { entryDate: '2026-03-10' }),
    entry('other blocks', 15, { assignedBlockIds: [] }),
    entry('comment', 16, { notes: 'Хорошая работа' }),
  ]
  const readStatus = (acknowledgedCoachResponseIds: string[]) =>
    read({
      coachDiaryEntries,
      executionResults: [
        report('run', 11, { actualRpe: 10 }),
        report('warm-up', 10, { acknowledgedCoachResponseIds }),
      ],
    })
  expect(readStatus(['first'])).toMatchObject([
    { status: 'responded', responseEntry: { id: 'second' }, answers: [{ isRead: false }, { isRead: true }] },
  ])
  expect(readStatus(['second', 'first'])).toMatchObject([{ status: 'acknowledged', priority: 'review' }])
})

test.each<[string, AthleteSessionDiaryInput, readRestriction: unknown, status: string]>([
  ['that was read', hurt('worsened'), hurt('worsened').restriction, 'acknowledged'],
  ['that came after the answer', hurt('appeared'), null, 'needs_response'],
  ['that grew after the answer', hurt('worsened'), hurt('unchanged').restriction, 'needs_response'],
  ['that is over', { completion: 'modified' }, hurt('worsened').restriction, 'acknowledged'],
  ['whose answer does not say what was read', hurt('worsened'), undefined, 'acknowledged'],
])('a pain %s', (_, diary, readRestriction, status) => {
  const response = { sourceExecutionResultId: 'report_of_run', decision: 'no_change', message: 'Так держать' }
  const notes = serializeCoachDiaryResponse({ ...response, readRestriction })
  const coachDiaryEntries = [diaryEntryOf(notes, ['run'], { id: 'answer' })]
  const executionResults = [report('run', 11, { ...diary, acknowledgedCoachResponseIds: ['answer'] })]
  expect(read({ coachDiaryEntries, executionResults })).toMatchObject([{ status }])
  const pendingResponses = [createCoachDiaryResponse({ ...response, readRestriction })]
  expect(read({ executionResults, pendingResponses })[0]?.status === 'needs_response').toBe(
    status === 'needs_response',
  )
})

test('an answer on its way closes its report, also when nothing else is known of it', () => {
  const executionResults = [report('run', 10, hurt('worsened'))]
  const pendingResponseSourceExecutionResultIds = new Set(['report_of_run'])
  expect(read({ executionResults, pendingResponseSourceExecutionResultIds })).toMatchObject([
    { status: 'response_queued' },
  ])
})

test('an answer in the queue counts for its own coach, unless the server has refused it', () => {
  const state = stateOf({ assignedPlans: [plan], executionResults: [report('run', 10, { actualRpe: 10 })] })
  const session = { user: { id: 'coach' } } as MobileSession
  const action = { kind: 'coach-diary', ownerUserId: 'coach', body: { notes: answer('report_of_run') } }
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

test('what is owed comes first, the urgent before the rest and the newest before the older', () => {
  const sessions = ['a', 'b', 'c', 'd', 'e'].map(id => sessionOf([blockOf(id)], { id }))
  const executionResults = [
    report('a', 18),
    report('b', 10, { actualRpe: 10 }),
    report('c', 11, { actualRpe: 10 }),
    report('d', 9, hurt('worsened')),
    report('e', 19, hurt('worsened')),
  ]
  const coachDiaryEntries = [diaryEntryOf(answer('report_of_e'), [])]
  const signals = read({ assignedPlans: [planOf({ sessions })], coachDiaryEntries, executionResults })
  expect(signals.map(({ sessionId }) => sessionId)).toEqual(['d', 'c', 'b', 'e', 'a'])
})
