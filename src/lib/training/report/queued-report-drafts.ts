import type { FormDraftFields, FormDraftScope } from '../../../types/form-draft'
import type { ExecutionAcknowledgement, PendingSyncAction } from '../../../types/sync'
import type { AssignedPlan, ExecutionResult } from '../../../types/training'
import { parseAthleteSessionDiary } from '../../diary/athlete-session-diary'
import { uniqueByContent } from '../../lists'
import { findSessionOfBlock } from '../plans/session-cancellation'
import { getExecutionResultForBlock } from '../training-records'
import { matchesSentDiary, matchesSentReport } from './execution-draft-match'

/** A queued report of one block. The drafts are the unsaved input of its forms before the flush. */
export interface ExecutionQueueDraftCapture {
  action: PendingSyncAction
  blockScope: FormDraftScope
  blockDraft: FormDraftFields | null
  /** All blocks of a session share one diary. */
  diaryScope: FormDraftScope
  diaryDraft: FormDraftFields | null
  sessionBlockIds: string[]
}

type ReadDraft = (scope: FormDraftScope) => FormDraftFields | null

/**
 * Returns an athlete's queued reports with the drafts that belong to them. After a flush,
 * `acknowledgedExecutionDraftScopes` compares these drafts with the current ones.
 */
export function captureExecutionQueueDrafts(
  queue: readonly PendingSyncAction[],
  plans: readonly AssignedPlan[],
  apiBaseUrl: string,
  ownerUserId: string,
  readDraft: ReadDraft,
): ExecutionQueueDraftCapture[] {
  const ownReports = queue.filter(
    ({ kind, ownerUserId: owner, ownerUserRole }) =>
      kind === 'execution' && owner === ownerUserId && ownerUserRole === 'athlete',
  )
  return ownReports.flatMap(action => {
    const { assignedPlanId, assignedBlockId } = action.body
    const plan = plans.find(({ id }) => id === assignedPlanId)
    const session = findSessionOfBlock(plan, assignedBlockId)
    if (!plan || !session) return []

    const diaryScope: FormDraftScope = {
      apiBaseUrl,
      ownerUserId,
      athleteId: plan.athleteId,
      kind: 'session-diary',
      day: plan.day.dayDate,
      assignedPlanId: plan.id,
      sessionId: session.id,
    }
    const blockScope: FormDraftScope = { ...diaryScope, kind: 'execution', blockId: String(assignedBlockId) }
    return {
      action,
      blockScope,
      blockDraft: readDraft(blockScope),
      diaryScope,
      diaryDraft: readDraft(diaryScope),
      sessionBlockIds: session.blocks.map(({ id }) => id),
    }
  })
}

/**
 * Returns the drafts that can be deleted after a flush, because they contain exactly what the server has
 * accepted. A draft that was changed after its report was queued stays.
 */
export function acknowledgedExecutionDraftScopes(
  captures: readonly ExecutionQueueDraftCapture[],
  acknowledgements: readonly ExecutionAcknowledgement[],
  remaining: readonly PendingSyncAction[],
  confirmedResults: ExecutionResult[],
  readDraft: ReadDraft,
): FormDraftScope[] {
  const results = new Map(acknowledgements.map(({ action, result }) => [action.id, result]))
  const waitingBlocks = new Set(
    remaining.filter(({ kind }) => kind === 'execution').map(action => getBlockKey(action)),
  )
  const confirmed = { data: { executionResults: confirmedResults } }

  const isDelivered = ({ action, blockScope: { athleteId, day } }: ExecutionQueueDraftCapture) => {
    const result = results.get(action.id)
    return result?.athleteId === athleteId && (result.trainingDate ?? day) === day
  }

  /**
   * True if the athlete has changed the answer about how the session went since the report was queued. The
   * draft of the block must then stay, because the next report needs it.
   */
  const isCompletionChanged = ({ action, diaryScope }: ExecutionQueueDraftCapture) => {
    const draft = parseAthleteSessionDiary(readDraft(diaryScope)?.['diary'])
    return draft !== null && draft.completion !== parseAthleteSessionDiary(action.body['notes'])?.completion
  }

  const isBlockDraftSent = (capture: ExecutionQueueDraftCapture) =>
    equalFields(capture.blockDraft, readDraft(capture.blockScope)) &&
    matchesSentReport(capture.blockDraft, capture.action.body) &&
    !isCompletionChanged(capture) &&
    !waitingBlocks.has(getBlockKey(capture.action))

  /**
   * All reports of a session contain the same diary. Its draft counts as sent only if every block has a
   * report with this diary.
   */
  const isDiaryDraftSent = ({
    action,
    diaryDraft,
    diaryScope,
    sessionBlockIds,
  }: ExecutionQueueDraftCapture) => {
    if (!equalFields(diaryDraft, readDraft(diaryScope))) return false
    // Ignores acknowledgements of coach responses, which may have been added to the diary since.
    const isDiary = (notes: unknown) => typeof notes === 'string' && matchesSentDiary(diaryDraft, notes)
    const { assignedPlanId = '', sessionId, athleteId } = diaryScope
    const isOfSession = ({ diaryScope: other }: ExecutionQueueDraftCapture) =>
      other.assignedPlanId === assignedPlanId && other.sessionId === sessionId
    return (
      isDiary(action.body['notes']) &&
      captures.filter(isOfSession).every(capture => results.has(capture.action.id)) &&
      sessionBlockIds.every(blockId => {
        const result = getExecutionResultForBlock(confirmed, assignedPlanId, blockId)
        const hasArrived = result?.athleteId === athleteId && isDiary(result.notes)
        return hasArrived && !waitingBlocks.has(getBlockKey(action, blockId))
      })
    )
  }

  const scopes = captures
    .filter(isDelivered)
    .flatMap(capture => [
      ...(isBlockDraftSent(capture) ? [capture.blockScope] : []),
      ...(isDiaryDraftSent(capture) ? [capture.diaryScope] : []),
    ])
  return uniqueByContent(scopes)
}

function getBlockKey(
  { ownerUserId, body }: PendingSyncAction,
  blockId: unknown = body['assignedBlockId'],
): string {
  return JSON.stringify([ownerUserId, body['assignedPlanId'], blockId])
}

function equalFields(
  first: FormDraftFields | null,
  second: FormDraftFields | null,
): first is FormDraftFields {
  if (!first || !second) return false
  const names = Object.keys(first)
  return names.length === Object.keys(second).length && names.every(name => first[name] === second[name])
}
