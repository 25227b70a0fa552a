import { compareText } from '../lib/compare-text'
import { isSameSessionNote } from '../lib/diary/athlete-session-diary'
import { parseCoachDiaryResponse, serializeCoachDiaryResponse } from '../lib/diary/coach-diary-response'
import { hasReadPain, isContactStop } from '../lib/diary/read-pain'
import { isRecord } from '../lib/guards'
import { getReadinessEntryForDate } from '../lib/readiness/readiness-day'
import { isSameCheckIn } from '../lib/readiness/readiness-form'
import { findSessionOfBlock } from '../lib/training/plans/session-cancellation'
import { listReports } from '../lib/training/report/session-notes'
import { getAssignedPlanById, getExecutionResultForBlock } from '../lib/training/training-records'
import type { MobileSession } from '../types/session'
import type { HasSnapshot, MobileDataSnapshot } from '../types/snapshot'
import type { KnownRecord, PendingSyncAction, ServerRecord } from '../types/sync'
import type { CoachDiaryEntry, ExecutionResult } from '../types/training'

type Write = Pick<PendingSyncAction, 'kind' | 'body'>
type Body = PendingSyncAction['body']

/** Where such records lie: on the phone, and in what the server answers of a day. */
export type DayRecords = Pick<
  MobileDataSnapshot,
  'coachDiaryEntries' | 'executionResults' | 'readinessEntry' | 'readinessHistory'
>

/** Notes what the phone knows now; as it is for a write that takes the place of nothing. */
export function withKnownRecord(
  state: HasSnapshot & { session: Pick<MobileSession, 'user'> },
  action: PendingSyncAction,
): PendingSyncAction {
  const place = findPlace(state, action)
  if (!place) return action
  const version = readVersion(findRecord(state.data, action, place.athleteId))
  return { ...action, known: { ...place, version } }
}

/**
 * What stands on the server in place of what the phone knew, and says neither what the write says nor what an
 * older one of this phone does: the answer to either may have been lost. Null when nothing would be lost.
 */
export function findNewerRecord(
  records: DayRecords,
  action: PendingSyncAction,
  olderWrites: readonly PendingSyncAction[],
): ServerRecord | null {
  if (!action.known) return null
  const { athleteId, version } = action.known
  // An answer whose receipt was lost has gone out already, whatever the report says by now.
  if (records.coachDiaryEntries.some(({ notes }) => isSameAnswer(notes, action.body['notes']))) return null
  const record = findRecord(records, action, athleteId)
  const present = readVersion(record)
  if (present === null || present === version) return null
  return [action, ...olderWrites].some(write => isSaid(record, write)) ? null : record
}

/** The waiting write as it stands once the server has taken an older one of the same record. */
export function withAcceptedRecord(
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
  const version = readVersion(findRecord(records, action, action.known.athleteId))
  return version === null ? action : { ...action, known: { ...action.known, version } }
}

function findPlace(
  state: HasSnapshot & { session: Pick<MobileSession, 'user'> },
  { kind, body }: Write,
): Omit<KnownRecord, 'version'> | null {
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

export function findRecord(data: DayRecords, { kind, body }: Write, athleteId: string): ServerRecord {
  const planId = String(body['assignedPlanId'])
  switch (kind) {
    case 'readiness':
      return { entry: getReadinessEntryForDate({ data }, athleteId, String(body['entryDate'])) }
    case 'execution':
      return { result: getExecutionResultForBlock({ data }, planId, String(body['assignedBlockId'])) }
    case 'coach-diary': {
      const report = findUnreadReport(data, body)
      if (report) return { result: report }
      const blockIds = body['assignedBlockIds']
      const isSameReport = (entry: CoachDiaryEntry) =>
        entry.assignedPlanId === planId &&
        parseCoachDiaryResponse(entry.notes) !== null &&
        Array.isArray(blockIds) &&
        entry.assignedBlockIds.some(id => blockIds.includes(id))
      const answers = data.coachDiaryEntries.filter(isSameReport)
      return {
        coachEntry: answers.sort((one, other) => compareText(other.updatedAt, one.updatedAt))[0] ?? null,
      }
    }
    default:
      return {}
  }
}

/** The report that a coach's answer is about, when it tells of a pain that the coach had not read. */
export function findUnreadReport(
  { executionResults }: Pick<DayRecords, 'executionResults'>,
  { assignedBlockIds, assignedPlanId, notes }: Body,
): ExecutionResult | null {
  const answer = parseCoachDiaryResponse(notes)
  if (!answer || isContactStop(answer)) return null
  const isOfSession = (result: ExecutionResult) =>
    result.id === answer.sourceExecutionResultId ||
    (result.assignedPlanId === assignedPlanId &&
      Array.isArray(assignedBlockIds) &&
      assignedBlockIds.includes(result.assignedBlockId))
  const [newest] = listReports(executionResults.filter(isOfSession))
  return newest && !hasReadPain(answer, newest.diary) ? newest.result : null
}

/** Older servers leave the mark of a check-in out: any two such versions count as the same. */
function readVersion({ result, entry, coachEntry }: ServerRecord): string | null {
  if (entry) return entry.assessment?.calculatedAt ?? ''
  return (result ?? coachEntry)?.updatedAt ?? null
}

function isSaid({ result, entry, coachEntry }: ServerRecord, { body }: Write): boolean {
  if (entry) return isSameCheckIn(body, entry)
  if (result) return isSameReport(body, result)
  return isSameAnswer(coachEntry?.notes, body['notes'])
}

/** The server may have written it anew, without what its coach had read. */
function isSameAnswer(stored: string | undefined, sent: unknown): boolean {
  const answer = parseCoachDiaryResponse(stored)
  const { readRestriction } = parseCoachDiaryResponse(sent) ?? {}
  return answer !== null && serializeCoachDiaryResponse({ readRestriction, ...answer }) === sent
}

/** The server adds to a report what the coach has been told of it, and nothing else. */
export function isSameReport(body: Body, result: ExecutionResult): boolean {
  const rows = Array.isArray(body['exercises']) ? body['exercises'].filter(isRecord) : []
  const saved = new Map((result.exerciseResults ?? []).map(row => [row.assignedExerciseId, row]))
  return (
    isSameSessionNote(String(body['notes']), result.notes) &&
    hasSameFigures(body, result) &&
    rows.every(row => hasSameFigures(row, saved.get(String(row['assignedExerciseId']))))
  )
}

const FIGURES = ['completed', 'setsCompleted', 'repsCompleted', 'weightKg', 'durationMinutes', 'rpe'] as const

export function hasSameFigures(
  typed: Body,
  saved: Pick<ExecutionResult, (typeof FIGURES)[number]> | undefined,
): boolean {
  return saved !== undefined && FIGURES.every(name => (typed[name] ?? null) === (saved[name] ?? null))
}
