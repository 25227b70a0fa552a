import type {
  AthleteDiaryRestriction,
  CoachDiaryResponse,
  CoachDiaryResponseDecision,
} from '../../types/diary'
import type { MobileDataSnapshot } from '../../types/snapshot'
import type { PendingSyncAction } from '../../types/sync'
import type { CoachDiaryEntry } from '../../types/training'
import { isOneOf } from '../guards'
import { readReportedDiary } from '../training/report/session-notes'
import { hasAcknowledgedCoachResponse, isDiaryRestriction } from './athlete-session-diary'
import { isReferenceId, normalizeFreeText, readMarkedRecord, serializeMarkedRecord } from './marked-notes'

export const COACH_DIARY_RESPONSE_PREFIX = 'KALDRIN_COACH_RESPONSE_V1:'
export const COACH_DIARY_RESPONSE_SCHEMA_VERSION = 1

/** In the order in which coaches can choose them. */
export const COACH_DIARY_RESPONSE_DECISIONS: readonly CoachDiaryResponseDecision[] = [
  'no_change',
  'adjust_next_session',
  'stop_contact_work',
  'discuss_in_person',
]

export interface CoachDiaryResponseInput {
  sourceExecutionResultId: string
  decision: unknown
  message?: string
  readRestriction?: unknown
}

export function createCoachDiaryResponse(input: CoachDiaryResponseInput): CoachDiaryResponse {
  const sourceId = input.sourceExecutionResultId.trim()
  return {
    recordType: 'coach_diary_response',
    schemaVersion: COACH_DIARY_RESPONSE_SCHEMA_VERSION,
    sourceExecutionResultId: isReferenceId(sourceId) ? sourceId : 'invalid-reference',
    decision: isCoachDiaryResponseDecision(input.decision) ? input.decision : 'discuss_in_person',
    message: normalizeFreeText(input.message),
    sourceAuthority: 'coach_entered',
    requiresAcknowledgement: true,
    noAutoApply: true,
    ...(isReadRestriction(input.readRestriction) && { readRestriction: input.readRestriction }),
  }
}

export function serializeCoachDiaryResponse(response: CoachDiaryResponseInput): string {
  return serializeMarkedRecord(COACH_DIARY_RESPONSE_PREFIX, createCoachDiaryResponse(response))
}

/**
 * Parses the response in the notes of a coach entry. Returns null for a plain comment, and for an invalid
 * response, which then counts as a plain comment.
 */
export function parseCoachDiaryResponse(notes: unknown): CoachDiaryResponse | null {
  const record = readMarkedRecord(COACH_DIARY_RESPONSE_PREFIX, notes)
  if (!record || !isResponseOfThisVersion(record)) return null

  const { sourceExecutionResultId, decision, message, readRestriction } = record
  if (!isReferenceId(sourceExecutionResultId) || !isCoachDiaryResponseDecision(decision)) return null
  if (typeof message !== 'string' || message === '' || message !== normalizeFreeText(message)) return null
  return createCoachDiaryResponse({ sourceExecutionResultId, decision, message, readRestriction })
}

/** Returns the text of a coach entry, which is a response or a plain comment. */
export function getCoachDiaryDisplayText(notes: string | null | undefined): string {
  return parseCoachDiaryResponse(notes)?.message ?? notes?.trim() ?? ''
}

export function isCoachDiaryResponseDecision(value: unknown): value is CoachDiaryResponseDecision {
  return isOneOf(COACH_DIARY_RESPONSE_DECISIONS, value)
}

/**
 * True if the athlete has acknowledged this coach entry. Acknowledgements are stored in the session diary of
 * a block report. Those in the queue count too: until they are sent, every refresh loads the diary without
 * them.
 */
export function isCoachDiaryResponseAcknowledged(
  state: { data: Pick<MobileDataSnapshot, 'executionResults'>; queue: readonly PendingSyncAction[] },
  entry: Pick<CoachDiaryEntry, 'id' | 'assignedPlanId' | 'assignedBlockIds'>,
): boolean {
  if (state.queue.some(action => isWaitingAcknowledgement(action, entry.id))) return true
  return state.data.executionResults.some(result => {
    if (result.assignedPlanId !== entry.assignedPlanId) return false
    if (!entry.assignedBlockIds.includes(result.assignedBlockId)) return false
    const diary = readReportedDiary(result)
    return diary !== null && hasAcknowledgedCoachResponse(diary, entry.id)
  })
}

function isWaitingAcknowledgement({ kind, status, body }: PendingSyncAction, entryId: string): boolean {
  const isWaiting = kind === 'coach-response-acknowledgement' && status !== 'invalid'
  return isWaiting && body['coachDiaryEntryId'] === entryId
}

function isReadRestriction(value: unknown): value is AthleteDiaryRestriction | null {
  return value === null || isDiaryRestriction(value)
}

function isResponseOfThisVersion(record: Record<string, unknown>): boolean {
  return (
    record.recordType === 'coach_diary_response' &&
    record.schemaVersion === COACH_DIARY_RESPONSE_SCHEMA_VERSION &&
    record.sourceAuthority === 'coach_entered' &&
    record.requiresAcknowledgement === true &&
    record.noAutoApply === true
  )
}
