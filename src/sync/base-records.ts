import { compareText } from '../lib/compare-text'
import { isSameSessionNote } from '../lib/diary/athlete-session-diary'
import { parseCoachDiaryResponse, serializeCoachDiaryResponse } from '../lib/diary/coach-diary-response'
import { isContactStop, isPainReadByCoach } from '../lib/diary/reported-restriction'
import { isRecord } from '../lib/guards'
import { getReadinessEntryForDate } from '../lib/readiness/readiness-day'
import { isSameReadinessEntry } from '../lib/readiness/readiness-form'
import { findSessionOfBlock } from '../lib/training/plans/session-cancellation'
import { listDiaryReports } from '../lib/training/report/session-notes'
import { getAssignedPlanById, getExecutionResultForBlock } from '../lib/training/training-records'
import type { MobileSession } from '../types/session'
import type { HasSnapshot, MobileDataSnapshot } from '../types/snapshot'
import type { BaseRecord, PendingSyncAction, ServerRecord } from '../types/sync'
import type { CoachDiaryEntry, ExecutionResult } from '../types/training'

type Write = Pick<PendingSyncAction, 'kind' | 'body'>
type Body = PendingSyncAction['body']

/**
 * The records with which a write is compared. They come from the snapshot, or from the server for one day.
 */
export type DayRecords = Pick<
  MobileDataSnapshot,
  'coachDiaryEntries' | 'executionResults' | 'readinessEntry' | 'readinessHistory'
>

/**
 * Adds the base version to a new write: the version of its record in the current snapshot. Returns the write
 * unchanged if it replaces no record.
 */
export function withBaseRecord(
  state: HasSnapshot & { session: Pick<MobileSession, 'user'> },
  action: PendingSyncAction,
): PendingSyncAction {
  const scope = findRecordScope(state, action)
  if (!scope) return action
  const version = getVersion(findRecord(state.data, action, scope.athleteId))
  return { ...action, known: { ...scope, version } }
}

/**
 * Returns the record on the server if it has changed since the base version of the write. Returns null if the
 * record has the same content as this write or an older one of this phone: the server has accepted that write
 * then, but the response was lost.
 */
export function findNewerRecord(
  records: DayRecords,
  action: PendingSyncAction,
  olderWrites: readonly PendingSyncAction[],
): ServerRecord | null {
  if (!action.known) return null
  const { athleteId, version } = action.known
  // Finds no conflict if the server has already stored this coach response.
  if (records.coachDiaryEntries.some(({ notes }) => isSameResponse(notes, action.body['notes']))) return null
  const record = findRecord(records, action, athleteId)
  const currentVersion = getVersion(record)
  if (currentVersion === null || currentVersion === version) return null
  return [action, ...olderWrites].some(write => hasSameContent(record, write)) ? null : record
}

/**
 * Updates the base version of a pending write after the server has accepted an older write of the same
 * record. Otherwise the user's own older write would cause a conflict.
 */
export function rebaseOnAccepted(
  action: PendingSyncAction,
  accepted: { action: PendingSyncAction; record?: ServerRecord },
): PendingSyncAction {
  if (!action.known || action.ownerUserId !== accepted.action.ownerUserId) return action
  const { coachEntry, entry = null, result } = accepted.record ?? {}
  const records = {
    coachDiaryEntries: coachEntry ? [coachEntry] : [],
    executionResults: result ? [result] : [],
    readinessEntry: entry,
    readinessHistory: [],
  }
  const version = getVersion(findRecord(records, action, action.known.athleteId))
  return version === null ? action : { ...action, known: { ...action.known, version } }
}

function findRecordScope(
  state: HasSnapshot & { session: Pick<MobileSession, 'user'> },
  { kind, body }: Write,
): Omit<BaseRecord, 'version'> | null {
  const day = String(body['entryDate'])
  if (kind === 'readiness') {
    const athleteId = state.session.user?.athleteId
    return athleteId ? { athleteId, day } : null
  }
  if (kind === 'coach-diary') {
    return parseCoachDiaryResponse(body['notes']) ? { athleteId: String(body['athleteId']), day } : null
  }
  const plan = kind === 'execution' ? getAssignedPlanById(state, String(body['assignedPlanId'])) : null
  const session = findSessionOfBlock(plan, body['assignedBlockId'])
  return plan && session ? { athleteId: plan.athleteId, day: plan.day.dayDate, sessionId: session.id } : null
}

/**
 * Returns the record that a write would replace. For a coach response, this is the newest response to the same
 * report, or the report itself if it contains pain that the coach has not read.
 */
export function findRecord(data: DayRecords, { kind, body }: Write, athleteId: string): ServerRecord {
  const planId = String(body['assignedPlanId'])
  switch (kind) {
    case 'readiness':
      return { entry: getReadinessEntryForDate({ data }, athleteId, String(body['entryDate'])) }
    case 'execution':
      return { result: getExecutionResultForBlock({ data }, planId, String(body['assignedBlockId'])) }
    case 'coach-diary': {
      const report = findReportWithUnreadPain(data, body)
      if (report) return { result: report }
      const blockIds = body['assignedBlockIds']
      const isResponseToReport = (entry: CoachDiaryEntry) =>
        entry.assignedPlanId === planId &&
        parseCoachDiaryResponse(entry.notes) !== null &&
        Array.isArray(blockIds) &&
        entry.assignedBlockIds.some(id => blockIds.includes(id))
      const responses = data.coachDiaryEntries.filter(isResponseToReport)
      return {
        coachEntry: responses.sort((left, right) => compareText(right.updatedAt, left.updatedAt))[0] ?? null,
      }
    }
    default:
      return {}
  }
}

/**
 * Returns the report to which a coach responds if it contains pain or a restriction that the coach has not
 * read, and null otherwise.
 */
export function findReportWithUnreadPain(
  { executionResults }: Pick<DayRecords, 'executionResults'>,
  { assignedBlockIds, assignedPlanId, notes }: Body,
): ExecutionResult | null {
  const response = parseCoachDiaryResponse(notes)
  if (!response || isContactStop(response)) return null
  const isOfSession = (result: ExecutionResult) =>
    result.id === response.sourceExecutionResultId ||
    (result.assignedPlanId === assignedPlanId &&
      Array.isArray(assignedBlockIds) &&
      assignedBlockIds.includes(result.assignedBlockId))
  const [newest] = listDiaryReports(executionResults.filter(isOfSession))
  return newest && !isPainReadByCoach(response, newest.diary) ? newest.result : null
}

/**
 * Returns null if there is no record, and '' for a readiness entry of an older server, which sends no
 * version.
 */
function getVersion({ result, entry, coachEntry }: ServerRecord): string | null {
  if (entry) return entry.assessment?.calculatedAt ?? ''
  return (result ?? coachEntry)?.updatedAt ?? null
}

function hasSameContent({ result, entry, coachEntry }: ServerRecord, { body }: Write): boolean {
  if (entry) return isSameReadinessEntry(body, entry)
  if (result) return isSameReport(body, result)
  return isSameResponse(coachEntry?.notes, body['notes'])
}

/**
 * True if both notes contain the same coach response. Ignores `readRestriction` if the stored response lacks
 * this field.
 */
function isSameResponse(stored: string | undefined, sent: unknown): boolean {
  const response = parseCoachDiaryResponse(stored)
  const { readRestriction } = parseCoachDiaryResponse(sent) ?? {}
  return response !== null && serializeCoachDiaryResponse({ readRestriction, ...response }) === sent
}

/**
 * True if the report on the server has the same content as the write. Ignores acknowledgements of coach
 * responses, which the server adds to the notes.
 */
export function isSameReport(body: Body, result: ExecutionResult): boolean {
  const rows = Array.isArray(body['exercises']) ? body['exercises'].filter(isRecord) : []
  const saved = new Map((result.exerciseResults ?? []).map(row => [row.assignedExerciseId, row]))
  return (
    isSameSessionNote(String(body['notes']), result.notes) &&
    hasSameValues(body, result) &&
    rows.every(row => hasSameValues(row, saved.get(String(row['assignedExerciseId']))))
  )
}

const RESULT_FIELDS = [
  'completed',
  'setsCompleted',
  'repsCompleted',
  'weightKg',
  'durationMinutes',
  'rpe',
] as const

export function hasSameValues(
  typed: Body,
  saved: Pick<ExecutionResult, (typeof RESULT_FIELDS)[number]> | undefined,
): boolean {
  return saved !== undefined && RESULT_FIELDS.every(name => (typed[name] ?? null) === (saved[name] ?? null))
}
