import type { MobileSession } from '../../../types/session'
import type { HasSnapshot } from '../../../types/snapshot'
import type { PendingSyncAction } from '../../../types/sync'
import type { ActualFigures, AssignedPlan, ExecutionResult, ExerciseResult } from '../../../types/training'
import { isRecord } from '../../guards'
import { getExecutionResultForBlock, upsertExecutionResult } from '../training-records'

/**
 * The reports of these blocks that wait on the phone, in the order of the queue. A refused one is among them until its
 * athlete has made a newer one.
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

/** What has become of reports on their way: "refused" as soon as the server has sent one of them back. */
export function getQueueStatus(queued: readonly PendingSyncAction[]): 'refused' | 'queued' | null {
  if (queued.length === 0) return null
  return queued.some(({ status }) => status === 'invalid') ? 'refused' : 'queued'
}

interface QueueState extends HasSnapshot {
  queue: readonly PendingSyncAction[]
  session: MobileSession
}

/** The reports of a whole plan day that wait on the phone. */
export function getQueuedReportsOfPlan(
  { queue, session }: QueueState,
  plan: AssignedPlan,
): PendingSyncAction[] {
  const blockIds = plan.day.sessions.flatMap(({ blocks }) => blocks.map(({ id }) => id))
  return getQueuedReports(queue, session.user?.id, plan.id, blockIds)
}

/** A day as its athlete has reported it. What the server has sent back counts until something else is reported. */
export function withQueuedReportsOfPlan<Shown extends QueueState>(state: Shown, plan: AssignedPlan): Shown {
  const queued = getQueuedReportsOfPlan(state, plan).filter(
    ({ body, status }) =>
      status !== 'invalid' || !getExecutionResultForBlock(state, plan.id, String(body['assignedBlockId'])),
  )
  return withQueuedReports(state, plan, queued)
}

/** The state as it will be once the server has taken the reports that wait. It is for showing them only. */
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
    ...readFact(body),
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
        ...readFact(exercise),
        id: `${id}:${assignedExerciseId}`,
        executionResultId: id,
        assignedExerciseId,
      }
    }),
  }
}

/** The queue is a stored text: what it says is looked at before it is shown as a fact. */
function readFact(
  record: Record<string, unknown>,
): ActualFigures & Pick<ExerciseResult, 'completed' | 'notes'> {
  const readFigure = (name: keyof ActualFigures) => {
    const value = record[name]
    return typeof value === 'number' ? value : null
  }
  return {
    completed: record['completed'] === true,
    notes: typeof record['notes'] === 'string' ? record['notes'] : '',
    setsCompleted: readFigure('setsCompleted'),
    repsCompleted: readFigure('repsCompleted'),
    weightKg: readFigure('weightKg'),
    durationMinutes: readFigure('durationMinutes'),
    rpe: readFigure('rpe'),
  }
}
