import type { MobileSession } from '../../../types/session'
import type { HasSnapshot } from '../../../types/snapshot'
import type { PendingSyncAction } from '../../../types/sync'
import type { ActualValues, AssignedPlan, ExecutionResult, ExerciseResult } from '../../../types/training'
import { isRecord } from '../../guards'
import { getExecutionResultForBlock, upsertExecutionResult } from '../training-records'

/**
 * Returns only the newest queued report of each block in `blockIds`, in the order of the queue. Includes
 * refused reports.
 */
export function getQueuedReports(
  queue: readonly PendingSyncAction[],
  ownerUserId: string | null | undefined,
  assignedPlanId: string,
  blockIds: readonly string[],
): PendingSyncAction[] {
  const reports = queue.filter(
    ({ body, kind, ownerUserId: owner }) =>
      kind === 'execution' &&
      owner === ownerUserId &&
      body['assignedPlanId'] === assignedPlanId &&
      blockIds.some(id => id === body['assignedBlockId']),
  )
  const newest = new Map(reports.map(report => [report.body['assignedBlockId'], report]))
  return reports.filter(report => newest.get(report.body['assignedBlockId']) === report)
}

/** Returns "refused" if the server has refused one of these reports, and null if there are none. */
export function getQueueStatus(queued: readonly PendingSyncAction[]): 'refused' | 'queued' | null {
  if (queued.length === 0) return null
  return queued.some(({ status }) => status === 'invalid') ? 'refused' : 'queued'
}

interface QueueState extends HasSnapshot {
  queue: readonly PendingSyncAction[]
  session: MobileSession
}

/** Returns the queued reports of all active sessions of a plan. */
export function getQueuedReportsOfPlan(
  { queue, session }: QueueState,
  plan: AssignedPlan,
): PendingSyncAction[] {
  const blockIds = plan.day.sessions.flatMap(({ blocks }) => blocks.map(({ id }) => id))
  return getQueuedReports(queue, session.user?.id, plan.id, blockIds)
}

/**
 * Returns the state with the queued reports of a plan, so that a screen shows what the athlete has reported.
 * A refused report is left out if its block has a result from the server.
 */
export function withQueuedReportsOfPlan<Shown extends QueueState>(state: Shown, plan: AssignedPlan): Shown {
  const queued = getQueuedReportsOfPlan(state, plan).filter(
    ({ body, status }) =>
      status !== 'invalid' || !getExecutionResultForBlock(state, plan.id, String(body['assignedBlockId'])),
  )
  return withQueuedReports(state, plan, queued)
}

/**
 * Returns the state as it will be after the server has accepted these reports. Only for rendering: the result
 * must not be stored.
 */
export function withQueuedReports<Shown extends HasSnapshot>(
  state: Shown,
  plan: AssignedPlan,
  queued: readonly PendingSyncAction[],
): Shown {
  if (queued.length === 0) return state
  const executionResults = queued
    .map(action => toPendingResult(plan, action))
    .reduce(upsertExecutionResult, state.data.executionResults)
  return { ...state, data: { ...state.data, executionResults } }
}

function toPendingResult(
  { athleteId, id: assignedPlanId }: AssignedPlan,
  { body, createdAt, id }: PendingSyncAction,
): ExecutionResult {
  const assignedBlockId = String(body['assignedBlockId'])
  const exercises = Array.isArray(body['exercises']) ? body['exercises'].filter(isRecord) : []
  const origin = { athleteId, assignedPlanId, assignedBlockId, updatedAt: createdAt }
  return {
    ...origin,
    ...readReportedValues(body),
    id,
    plannedLoad: null,
    actualLoad: null,
    loadCalculation: null,
    latestCorrection: null,
    completedAt: null,
    exerciseResults: exercises.map(exercise => {
      const assignedExerciseId = String(exercise['assignedExerciseId'])
      return {
        ...origin,
        ...readReportedValues(exercise),
        id: `${id}:${assignedExerciseId}`,
        executionResultId: id,
        assignedExerciseId,
      }
    }),
  }
}

/** Checks every value, because the queue is read from local storage. */
function readReportedValues(
  record: Record<string, unknown>,
): ActualValues & Pick<ExerciseResult, 'completed' | 'notes'> {
  const readNumber = (name: keyof ActualValues) => {
    const value = record[name]
    return typeof value === 'number' ? value : null
  }
  return {
    completed: record['completed'] === true,
    notes: typeof record['notes'] === 'string' ? record['notes'] : '',
    setsCompleted: readNumber('setsCompleted'),
    repsCompleted: readNumber('repsCompleted'),
    weightKg: readNumber('weightKg'),
    durationMinutes: readNumber('durationMinutes'),
    rpe: readNumber('rpe'),
  }
}
