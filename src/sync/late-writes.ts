import type { MobileApiClient } from '../api/client'
import { MobileApiError } from '../api/request'
import { parseAthleteSessionDiary } from '../lib/diary/athlete-session-diary'
import { parseCoachDiaryResponse } from '../lib/diary/coach-diary-response'
import { isContactStop, writeRestriction } from '../lib/diary/read-pain'
import { loadQueue } from '../storage/local-store'
import type { KnownRecord, PendingSyncAction, ServerRecord } from '../types/sync'
import type { CoachDiaryPayload, ExecutionResult } from '../types/training'
import { getReplacedRecord, getWritesAskedTogether, hasNewerWrite } from './related-writes'
import { findNewerRecord, findRecord, findUnreadReport, isSameReport } from './replaced-records'
import { holdForUser, type ProcessedAction, sendAction, settleFailure } from './send-action'
import { ServerDays } from './server-days'

const UNASKED = new Set<number | null>([400, 403, 404, 422])

/**
 * The question before a write that has waited: has somebody said something newer meanwhile, perhaps the same person
 * on another device? Such a write is held for its user to decide. Null when it may go.
 */
export async function findObstacle(
  action: PendingSyncAction,
  known: KnownRecord,
  days: ServerDays,
  now: number,
): Promise<ProcessedAction | null> {
  const answer = parseCoachDiaryResponse(action.body['notes'])
  if (isContactStop(answer)) return null
  try {
    const records = await days.readRecords(action, known)
    const queue = loadQueue()
    // A write that is not sent can't overwrite anything on the server.
    const asked = getWritesAskedTogether(queue, action).filter(write => !hasNewerWrite(queue, write))
    const newer = asked.map(write => findNewerRecord(records, write, findOlderWrites(queue, write)))
    const record = findRecord(records, action, known.athleteId)
    const readSession = () => days.readReportsOfSession(action, known)
    const isHeld = newer.some(Boolean) && !(await bringsNewPain(action, record, asked, newer, readSession))
    return isHeld ? holdForUser(action, record) : null
  } catch (error) {
    return isUnasked(error) ? null : settleFailure(action, error, now)
  }
}

/**
 * A coach who has corrected some of the report has not heard of a new pain. That waits for no decision about his figures:
 * it goes with the blocks that he has left alone, and where there are none with the last one, unless another block of the
 * session has told of it already.
 */
async function bringsNewPain(
  { body, id }: PendingSyncAction,
  { result }: ServerRecord,
  asked: readonly PendingSyncAction[],
  newer: readonly (ServerRecord | null)[],
  readSession: () => Promise<ExecutionResult[]>,
): Promise<boolean> {
  const pain = readPain(body['notes'])
  const isHeard = result && readPain(result.notes) === pain && !isSameReport(body, result)
  if (!pain || isHeard) return false
  const areCorrected = newer.every(record => record?.result?.latestCorrection)
  const bearers = areCorrected ? asked.slice(-1) : asked.filter((_, index) => !newer[index])
  if (!bearers.some(write => write.id === id)) return false
  return !areCorrected || !(await readSession()).some(({ notes }) => readPain(notes) === pain)
}

const readPain = (notes: unknown): string =>
  writeRestriction(parseAthleteSessionDiary(notes)?.restriction ?? null)

/**
 * The question before a coach's answer that goes out at once: the report that it is about, when it tells by now of a
 * pain that the coach has not read.
 */
export async function askForUnreadReport(
  client: Pick<MobileApiClient, 'request'>,
  payload: CoachDiaryPayload,
): Promise<ExecutionResult | null> {
  const answer = parseCoachDiaryResponse(payload.notes)
  if (!answer || isContactStop(answer)) return null
  try {
    const executionResults = await new ServerDays(client).readReports(payload.athleteId, payload.entryDate)
    return findUnreadReport({ executionResults }, { ...payload })
  } catch (error) {
    if (isUnasked(error)) return null
    throw error
  }
}

/** A server that will not be asked decides about the write itself. */
function isUnasked(error: unknown): boolean {
  return error instanceof MobileApiError && UNASKED.has(error.statusCode)
}

/** As `sendAction`, also for a report whose session was called off and on again since it was written. */
export async function sendLateAction(
  client: Pick<MobileApiClient, 'request'>,
  action: PendingSyncAction,
  days: ServerDays,
  now: number,
): Promise<ProcessedAction> {
  const outcome = await sendAction(client, action, now)
  if (outcome.next?.lastStatusCode !== 409) return outcome
  try {
    const renewed = await renewReport(action, days)
    if (!renewed) return outcome
    if (renewed.status === 'invalid') return { ...outcome, next: renewed }
    return { ...(await sendAction(client, renewed, now)), action }
  } catch (error) {
    return settleFailure(action, error, now)
  }
}

/**
 * What becomes of a report that the server refuses for the state of its session: it is made for the present state, or
 * held while the session is off. Null when the session is as the athlete saw it, and something else is wrong.
 */
export async function renewReport(
  action: PendingSyncAction,
  days: ServerDays,
): Promise<PendingSyncAction | null> {
  const { body, idempotencyKey, kind, known } = action
  const session = kind === 'execution' && known ? await days.readSession(action, known) : null
  if (session?.status === 'cancelled') {
    return { ...holdForUser(action, {}).next, isSessionCancelled: true }
  }
  const revision = session?.statusRevision ?? 0
  const seen = body['expectedSessionStatusRevision']
  if (!session || seen === undefined || seen === revision) return null
  return {
    ...action,
    body: { ...body, expectedSessionStatusRevision: revision },
    // The server may answer the former key with its former refusal.
    idempotencyKey: `${idempotencyKey}:${revision}`,
  }
}

function findOlderWrites(queue: readonly PendingSyncAction[], write: PendingSyncAction): PendingSyncAction[] {
  const place = queue.findIndex(({ id }) => id === write.id)
  const record = getReplacedRecord(write)
  return queue
    .slice(0, Math.max(place, 0))
    .filter(queued => queued.kind === write.kind && getReplacedRecord(queued) === record)
}
