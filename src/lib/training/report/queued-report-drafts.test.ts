/*
 * Checks which unsaved form drafts are deleted once queued reports have reached the server. Each
 * case goes through `clear`, which captures the drafts before a flush, builds the server's answers
 * for the reports that aren't waiting, and reads the drafts again afterwards. The fixtures must
 * agree with each other: `TYPED` is the form input that corresponds to the body in `reportOf`, so
 * a case changes one detail and shows which drafts then stay.
 */
import { expect, it } from 'vitest'
import { blockOf, planOf, resultOf, sessionOf } from '../../../../tests/records'
import type { FormDraftFields } from '../../../types/form-draft'
import type { PendingSyncAction } from '../../../types/sync'
import type { ExecutionResult } from '../../../types/training'
import { parseAthleteSessionDiary, serializeAthleteSessionDiary } from '../../diary/athlete-session-diary'
import { acknowledgedExecutionDraftScopes, captureExecutionQueueDrafts } from './queued-report-drafts'

/**
 * The 60 minutes belong to the whole session. Each report of its two blocks carries 30.
 */
const DIARY = serializeAthleteSessionDiary({
  completion: 'completed',
  actualDurationMinutes: 60,
  actualRpe: 7,
})
const PLAN = planOf({ sessions: [sessionOf([blockOf('warm-up'), blockOf('throws')], { id: 'morning' })] })

/** The unsaved input of one form for each block, and of the diary of the session. */
type Drafts = Record<'warm-up' | 'throws' | 'diary', FormDraftFields>

/**
 * Form input is text, so it differs in form from what is sent but still has to match: ' легко ' is
 * sent as 'легко', an empty weight as null and the revision '3' as 3. The empty duration and RPE
 * of the warm-up don't count as changes either, although 30 and 7 are sent.
 */
const TYPED: Drafts = {
  'warm-up': { completed: true, durationMinutes: '', rpe: '', expectedSessionStatusRevision: '3' },
  throws: {
    completed: true,
    durationMinutes: '30',
    'exerciseReps:a:1': '10',
    'exerciseNotes:a:1': ' легко ',
    'exerciseWeight:a:1': '',
  },
  diary: { diary: DIARY, completionChosen: true },
}

/**
 * The block ID is also the action ID. `clear` relies on this when it looks up waiting reports and
 * creates results.
 */
function reportOf(blockId: string, body: object = {}): PendingSyncAction {
  return {
    id: blockId,
    kind: 'execution',
    label: '',
    endpoint: '/execution',
    method: 'POST',
    body: {
      assignedPlanId: 'plan',
      assignedBlockId: blockId,
      expectedSessionStatusRevision: 3,
      completed: true,
      durationMinutes: 30,
      notes: DIARY,
      rpe: 7,
      exercises: [{ assignedExerciseId: 'a:1', repsCompleted: 10, notes: 'легко', weightKg: null }],
      ...body,
    },
    idempotencyKey: blockId,
    ownerUserId: 'user',
    ownerUserRole: 'athlete',
    createdAt: '',
    attempts: 0,
    lastError: null,
    nextAttemptAt: null,
  }
}

interface Flush {
  /** Blocks whose report is still queued after the flush. */
  waiting?: string[]
  /** Input that the athlete has changed during the flush. */
  typed?: Partial<Drafts>
  /**
   * Replaces values in the result of every delivered report.
   */
  result?: Partial<ExecutionResult>
}

// The expected order follows the queue: each report gives its block first and then the diary. Both
// reports give the same diary scope, which is kept only once, hence 'warm-up', 'diary', 'throws'.
// While one block is still waiting, the diary stays too, because it needs a result for every block
// of the session.
it.each<[string, Flush, string[]]>([
  ['all drafts that contain what was sent', {}, ['warm-up', 'diary', 'throws']],
  [
    'a diary to which the server has added an acknowledgement',
    { result: { notes: addAcknowledgement(DIARY) } },
    ['warm-up', 'diary', 'throws'],
  ],
  [
    'only the draft of the delivered block while the other is still queued',
    { waiting: ['throws'] },
    ['warm-up'],
  ],
  [
    'no diary that was changed during the flush',
    { typed: { diary: { diary: 'позже', completionChosen: true } } },
    ['warm-up', 'throws'],
  ],
  [
    'no block that was changed during the flush',
    { typed: { throws: { ...TYPED.throws, 'exerciseReps:a:1': '12' } } },
    ['warm-up', 'diary'],
  ],
  ['nothing if the server returns another training date', { result: { trainingDate: '2026-03-12' } }, []],
])('a flush deletes %s', (_case, { waiting = [], typed = {}, result = {} }, cleared) => {
  const queue = ['warm-up', 'throws'].map(id => reportOf(id))
  expect(clear(queue, TYPED, { ...TYPED, ...typed }, waiting, result)).toEqual(cleared)
})

it.each<[string, FormDraftFields]>([
  ['an unchecked block that was sent as done', { completed: false }],
  ['another RPE than the one that was sent', { rpe: '9' }],
  ['an exercise that was not sent', { 'exerciseReps:b': '' }],
  ['a control that belongs to no report', { mood: '' }],
])('keeps a draft with %s', (_case, draft) => {
  // The draft is the same before and after the flush, so only the comparison with the sent body
  // can keep it. The diary stays because the warm-up has no report.
  const drafts = { ...TYPED, throws: draft }
  expect(clear([reportOf('throws')], drafts, drafts)).toEqual([])
})

// The diary draft must have the same completion as the sent notes. Otherwise the block would stay
// for that reason, and the check mark wouldn't be tested.
it('deletes a checked block of a partly done session only if it was sent as done', () => {
  const notes = serializeAthleteSessionDiary({ completion: 'partial' })
  const drafts = { ...TYPED, diary: { diary: notes }, throws: { completed: true } }
  expect(clear([reportOf('throws', { notes })], drafts, drafts)).toEqual(['throws'])
  expect(clear([reportOf('throws', { notes, completed: false })], drafts, drafts)).toEqual([])
})

// Contrast with the unchecked block above, which stays because its session was sent as
// 'completed'.
it('deletes an unchecked block of a session done with changes, because all its blocks are sent as done', () => {
  const notes = serializeAthleteSessionDiary({ completion: 'modified' })
  const drafts = { ...TYPED, diary: { diary: notes }, throws: { completed: false } }
  expect(clear([reportOf('throws', { notes })], drafts, drafts)).toEqual(['throws'])
})

function addAcknowledgement(notes: string): string {
  return serializeAthleteSessionDiary({
    ...parseAthleteSessionDiary(notes),
    acknowledgedCoachResponseIds: ['answer'],
  })
}

function clear(
  queue: PendingSyncAction[],
  before: Drafts,
  after: Drafts,
  waiting: string[] = [],
  result: Partial<ExecutionResult> = {},
): string[] {
  // The scope of a diary has no block ID.
  const readFrom = (drafts: Drafts) => (scope: { blockId?: string }) =>
    drafts[(scope.blockId ?? 'diary') as keyof Drafts]
  const captures = captureExecutionQueueDrafts(queue, [PLAN], 'https://server.test', 'user', readFrom(before))
  const isWaiting = ({ id }: PendingSyncAction) => waiting.includes(id)
  // A waiting report gets no result, as if the server hadn't answered it yet.
  const acknowledgements = queue
    .filter(action => !isWaiting(action))
    .map(action => ({ action, result: resultOf(action.id, { notes: DIARY, ...result }) }))
  const results = acknowledgements.map(acknowledgement => acknowledgement.result)
  return acknowledgedExecutionDraftScopes(
    captures,
    acknowledgements,
    queue.filter(isWaiting),
    results,
    readFrom(after),
  ).map(({ blockId }) => blockId ?? 'diary')
}
