/*
 * Checks the order, session names and unread state of the messages to an athlete, and the unread
 * count. All cases share one snapshot: a plan with a morning session and a cancelled evening
 * session, one report whose diary holds an acknowledgement, and entries that differ in time, plan,
 * blocks and athlete. Only the signed-in role changes between the calls.
 */
import { expect, it } from 'vitest'
import { blockOf, exerciseOf, planOf, resultOf, sessionOf, stateOf } from '../../../tests/records'
import type { MobileSession, UserRole } from '../../types/session'
import type { CoachDiaryEntry, PrescriptionChange } from '../../types/training'
import { serializeAthleteSessionDiary } from './athlete-session-diary'
import { serializeCoachDiaryResponse } from './coach-diary-response'
import { getAthleteCoachMessageItems, getAthleteUnreadCoachMessageCount } from './coach-messages'

const ANSWER = serializeCoachDiaryResponse({
  sourceExecutionResultId: 'result of morning',
  decision: 'no_change',
  message: 'Так держать',
})

/**
 * By default an unacknowledged response without blocks or exercises, so its label falls back from
 * session names to a name of the day or plan.
 */
const noteOf = (id: string, updatedAt: string, fields: Partial<CoachDiaryEntry> = {}): CoachDiaryEntry => ({
  id,
  athleteId: 'anna',
  assignedPlanId: 'plan',
  entryDate: '2026-03-11',
  scope: 'tasks',
  notes: ANSWER,
  assignedBlockIds: [],
  assignedExerciseIds: [],
  coachName: 'Асель',
  updatedAt,
  ...fields,
})

const changeOf = (fields: Partial<PrescriptionChange>) =>
  ({ isCurrent: true, acknowledgedAt: null, ...fields }) as PrescriptionChange

/**
 * Reached only through its exercise `squat` and only as a cancelled session, so the label "Утро ·
 * Вечер" needs both the match by exercise and the session history.
 */
const evening = sessionOf([blockOf('evening', { exercises: [exerciseOf('squat')] })], {
  name: 'Вечер',
  status: 'cancelled',
  statusRevision: 1,
})
const day = { sessions: [sessionOf([blockOf('morning')])], cancelledSessions: [evening] }
const read = serializeAthleteSessionDiary({ completion: 'completed', acknowledgedCoachResponseIds: ['read'] })
const { data } = stateOf({
  assignedPlans: [planOf(day, { athleteId: 'anna' })],
  executionResults: [resultOf('morning', { notes: read })],
  coachDiaryEntries: [
    noteOf('older', '2026-03-11T08:00:00Z', {
      assignedExerciseIds: ['squat'],
      assignedBlockIds: ['morning'],
    }),
    noteOf('comment', '2026-03-11T12:00:00Z', { notes: 'Легче', assignedPlanId: 'gone' }),
    noteOf('read', '2026-03-11T11:00:00Z', { assignedBlockIds: ['morning'] }),
    noteOf('newer', '2026-03-11T09:00:00Z'),
    noteOf('of another', '2026-03-11T13:00:00Z', { athleteId: 'boris' }),
  ],
  prescriptionChanges: [
    changeOf({}),
    changeOf({ isCurrent: false }),
    changeOf({ acknowledgedAt: '2026-03-11T08:00:00Z' }),
  ],
})

it('lists unread messages first, then the newest, each with the names of its sessions', () => {
  const items = getAthleteCoachMessageItems({ data, queue: [], session: signIn('athlete') })
  // The plain comment of 12:00 is the newest, yet it follows the unread response of 08:00, because
  // unread state is compared before time. Its plan isn't loaded, hence the general label.
  expect(items.map(({ entry, sessionLabel, unread }) => [entry.id, sessionLabel, unread])).toEqual([
    ['newer', 'Неделя', true],
    ['older', 'Утро · Вечер', true],
    ['comment', 'Тренировка', false],
    ['read', 'Утро', false],
  ])
  // Two unread responses plus one prescription change: the other two changes are outdated or
  // acknowledged.
  expect(getAthleteUnreadCoachMessageCount({ data, queue: [], session: signIn('athlete') })).toBe(3)
  expect(getAthleteUnreadCoachMessageCount({ data, queue: [], session: signIn('coach') })).toBe(0)
})

function signIn(role: UserRole): MobileSession {
  // The coach gets the same `athleteId`, so the count of 0 depends on the role alone.
  const user = { id: '', fullName: '', email: '', role, athleteId: 'anna' }
  return { apiBaseUrl: '', sessionToken: null, user }
}
