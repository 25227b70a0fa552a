import type { MobileApiClient } from '../api/client'
import { MobileApiError } from '../api/request'
import { parseAthleteSessionDiary } from '../lib/diary/athlete-session-diary'
import { parseCoachDiaryResponse } from '../lib/diary/coach-diary-response'
import { isContactStop, serializeRestriction } from '../lib/diary/reported-restriction'
import { loadQueue } from '../storage/local-store'
import type { BaseRecord, PendingSyncAction, ServerRecord } from '../types/sync'
import type { CoachDiaryPayload, ExecutionResult } from '../types/training'
import { findNewerRecord, findRecord, findReportWithUnreadPain, isSameReport } from './base-records'
import { getRecordKey, hasNewerWrite, listWritesDecidedTogether } from './related-writes'
import { createConflict, getFailureOutcome, sendAction, type WriteOutcome } from './send-action'
import { ServerDayRecords } from './server-day-records'

/**
 * The HTTP statuses with which a server may refuse to return the record. The write is then sent without a
 * conflict check.
 */
const STATUSES_WITHOUT_CHECK = new Set<number | null>([400, 403, 404, 422])

/**
 * Fetches the record that a queued write would replace. Returns null if the write can be sent. Returns a
 * conflict if the record has changed since the user made the write, so that the user decides between the two.
 * Returns a failure if the record could not be fetched.
 */
export async function findConflict(
  action: PendingSyncAction,
  base: BaseRecord,
  days: ServerDayRecords,
  now: number,
): Promise<WriteOutcome | null> {
  // Sends an order to stop contact training without a check, because it must not wait for a decision.
  if (isContactStop(parseCoachDiaryResponse(action.body['notes']))) return null
  try {
    const records = await days.fetchRecords(action, base)
    const queue = loadQueue()
    // Ignores writes that have a newer one of the same record: they are never sent, so they can't overwrite
    // anything.
    const writes = listWritesDecidedTogether(queue, action).filter(write => !hasNewerWrite(queue, write))
    const newerRecords = writes.map(write => findNewerRecord(records, write, findOlderWrites(queue, write)))
    const record = findRecord(records, action, base.athleteId)
    const fetchReports = () => days.fetchReportsOfSession(action, base)
    const isConflict =
      newerRecords.some(Boolean) &&
      !(await mustReportPain(action, record, writes, newerRecords, fetchReports))
    return isConflict ? createConflict(action, record) : null
  } catch (error) {
    return isCheckRefused(error) ? null : getFailureOutcome(action, error, now)
  }
}

/**
 * True if a report must be sent despite a conflict, because it contains pain that the coach doesn't know of
 * yet.
 */
async function mustReportPain(
  { body, id }: PendingSyncAction,
  { result }: ServerRecord,
  writes: readonly PendingSyncAction[],
  newerRecords: readonly (ServerRecord | null)[],
  fetchReports: () => Promise<ExecutionResult[]>,
): Promise<boolean> {
  const pain = getPainText(body['notes'])
  const isKnown = result && getPainText(result.notes) === pain && !isSameReport(body, result)
  if (!pain || isKnown) return false
  const areAllCorrected = newerRecords.every(record => record?.result?.latestCorrection)
  // Selects the blocks without a newer record. If the coach has corrected all blocks, selects only the last
  // one, and only if no other block of the training session contains the pain on the server.
  const sendable = areAllCorrected ? writes.slice(-1) : writes.filter((_, index) => !newerRecords[index])
  if (!sendable.some(write => write.id === id)) return false
  return !areAllCorrected || !(await fetchReports()).some(({ notes }) => getPainText(notes) === pain)
}

/** Returns the reported pain or restriction in a form that can be compared, or '' if there is none. */
const getPainText = (notes: unknown): string =>
  serializeRestriction(parseAthleteSessionDiary(notes)?.restriction ?? null)

/**
 * Fetches the athlete's report to which a coach responds. Returns the report if it contains pain or a
 * restriction that the coach has not read, and null otherwise. Call this before a direct write of the coach's
 * response: only for queued responses does the flush check this itself.
 */
export async function fetchReportWithUnreadPain(
  client: Pick<MobileApiClient, 'request'>,
  payload: CoachDiaryPayload,
): Promise<ExecutionResult | null> {
  const response = parseCoachDiaryResponse(payload.notes)
  if (!response || isContactStop(response)) return null
  try {
    const executionResults = await new ServerDayRecords(client).fetchReports(
      payload.athleteId,
      payload.entryDate,
    )
    return findReportWithUnreadPain({ executionResults }, { ...payload })
  } catch (error) {
    if (isCheckRefused(error)) return null
    throw error
  }
}

function isCheckRefused(error: unknown): boolean {
  return error instanceof MobileApiError && STATUSES_WITHOUT_CHECK.has(error.statusCode)
}

/**
 * Like `sendAction`, but if the server refuses a report because its training session was cancelled and restored
 * in the meantime, sends it again for the restored session.
 */
export async function sendWithRevisionRetry(
  client: Pick<MobileApiClient, 'request'>,
  action: PendingSyncAction,
  days: ServerDayRecords,
  now: number,
): Promise<WriteOutcome> {
  const outcome = await sendAction(client, action, now)
  if (outcome.next?.lastStatusCode !== 409) return outcome
  try {
    const renewed = await rebaseReport(action, days)
    if (!renewed) return outcome
    if (renewed.status === 'invalid') return { ...outcome, next: renewed }
    return { ...(await sendAction(client, renewed, now)), action }
  } catch (error) {
    return getFailureOutcome(action, error, now)
  }
}

/**
 * Fetches the training session of a refused report, and returns the report with the current revision of the
 * session, so that it can be sent again. If the session is cancelled, the returned report is invalid and
 * stays in the queue until the coach restores the session. Returns null if the report was refused for another
 * reason.
 */
export async function rebaseReport(
  action: PendingSyncAction,
  days: ServerDayRecords,
): Promise<PendingSyncAction | null> {
  const { body, idempotencyKey, kind, known } = action
  const session = kind === 'execution' && known ? await days.fetchSession(action, known) : null
  if (session?.status === 'cancelled') {
    return { ...createConflict(action, {}).next, isSessionCancelled: true }
  }
  const revision = session?.statusRevision ?? 0
  const expectedRevision = body['expectedSessionStatusRevision']
  if (!session || expectedRevision === undefined || expectedRevision === revision) return null
  return {
    ...action,
    body: { ...body, expectedSessionStatusRevision: revision },
    // Uses a new key, because the server could repeat its refusal for the old one.
    idempotencyKey: `${idempotencyKey}:${revision}`,
  }
}

function findOlderWrites(queue: readonly PendingSyncAction[], write: PendingSyncAction): PendingSyncAction[] {
  const index = queue.findIndex(({ id }) => id === write.id)
  const recordKey = getRecordKey(write)
  return queue
    .slice(0, Math.max(index, 0))
    .filter(queued => queued.kind === write.kind && getRecordKey(queued) === recordKey)
}
