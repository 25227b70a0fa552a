/**
 * Works out how far each block and session of a plan was done, and with what load. Combines the plan, the
 * athlete's reports, the coach's corrections and device workouts. All screens must use these functions, so
 * that they show the same. Reports in the queue count only if the state comes from `withQueuedReports`.
 */
import type { DeviceWorkoutLink } from '../../../types/device-health'
import type { AthleteSessionDiary } from '../../../types/diary'
import type { MobileDataSnapshot } from '../../../types/snapshot'
import type {
  AssignedBlock,
  AssignedPlan,
  AssignedSession,
  ExecutionResult,
  TrainingLoadEstimate,
} from '../../../types/training'
import type {
  ExecutionBlockItem,
  ExecutionDisplayCompletion,
  ExecutionStatus,
  LoadSource,
} from '../../../types/training-day'
import {
  type DeviceEvidence,
  getShareDoneByDevice,
  isExerciseDoneByDevice,
  isSessionDoneByDevice,
  readDeviceEvidence,
} from '../../device-health/workouts/device-evidence'
import { groupBy } from '../../lists'
import { memoize } from '../../memoize'
import { isSessionLevelPlanUnit } from '../plans/plan-rows'
import { toBlockItem } from '../plans/plan-selectors'
import { getPlanSessionsWithHistory } from '../plans/session-cancellation'
import { getNewestDiary } from '../report/session-notes'
import { getExecutionResultForBlock, getExerciseResult } from '../training-records'
import {
  countExecutionStatuses,
  getDiaryStatus,
  getExecutionBlockStatus,
  getExecutionExerciseStatus,
  summarizeExecutionStatuses,
} from './execution-status'
import {
  getExecutionBlockLoadCalculation,
  getExecutionBlockPlannedLoad,
  pickActualLoad,
  roundLoad,
} from './training-load'

export interface HasTrainingData {
  data: Pick<MobileDataSnapshot, 'deviceWorkoutLinks' | 'executionResults'>
}

/** One block of a plan, how far it was done and with what load. */
export interface BlockExecution {
  item: ExecutionBlockItem
  /**
   * False if nothing is left to do: the session was cancelled, or the plan was archived before the block was
   * done.
   */
  isActive: boolean
  /** Null if the block has not been reported. */
  result: ExecutionResult | null
  /**
   * Null if the session was reported without this block, for example because the block had been removed from
   * the day for low readiness. Such a block is neither done nor missed.
   */
  status: ExecutionStatus | null
  /** The status of each exercise, by exercise id. */
  exercises: ReadonlyMap<string, ExecutionStatus>
  /**
   * Where `actualLoad` comes from. "none" if neither a report nor a device workout shows whether the block
   * was done.
   */
  source: LoadSource
  /**
   * True if the load was calculated from reported minutes and RPE, not estimated. Also true for a block that
   * was reported as missed: its load is 0.
   */
  isMeasured: boolean
  plannedLoad: number
  /**
   * Not rounded, like the next two loads. The minutes of a session are divided among its blocks, and rounding
   * each block would change the total.
   */
  actualLoad: number
  reportedLoad: number
  confirmedLoad: number
  calculation: TrainingLoadEstimate
}

export interface SessionExecution {
  session: AssignedSession
  isActive: boolean
  status: ExecutionStatus
  /**
   * The athlete's diary of this session. If `isCorrected`, its `completion` is the value that results from
   * the coach's correction.
   */
  diary: AthleteSessionDiary | null
  /** True if a coach's correction has changed whether the session counts as done. */
  isCorrected: boolean
  blocks: readonly BlockExecution[]
}

/**
 * Returns all sessions of a plan. Cancelled sessions are included, because the work that was done for them
 * still counts.
 */
export function getSessionExecutions(
  { data }: HasTrainingData,
  plan: AssignedPlan,
): readonly SessionExecution[] {
  return sessionExecutionsByPlan(data.executionResults)(data.deviceWorkoutLinks)(plan)
}

export function getSessionExecution(
  state: HasTrainingData,
  plan: AssignedPlan,
  sessionId: string,
): SessionExecution {
  const execution = getSessionExecutions(state, plan).find(({ session }) => session.id === sessionId)
  if (!execution) throw new Error('The plan has no such session')
  return execution
}

export function getBlockExecutions(state: HasTrainingData, plan: AssignedPlan): readonly BlockExecution[] {
  return getSessionExecutions(state, plan).flatMap(({ blocks }) => blocks)
}

/** False for an archived plan of which nothing was done or reported. Such a plan isn't shown. */
export function isActiveOrReportedPlan(state: HasTrainingData, plan: AssignedPlan): boolean {
  return plan.status !== 'archived' || getSessionExecutions(state, plan).some(hasActiveOrReportedBlocks)
}

/** True if a block of the session is active or has been reported. */
export function hasActiveOrReportedBlocks({ blocks }: Pick<SessionExecution, 'blocks'>): boolean {
  return blocks.some(({ isActive, result }) => isActive || result !== null)
}

/**
 * True if a coach can correct reports of this plan. Sessions that are reported as a whole can't be corrected,
 * nor can cancelled ones.
 */
export function hasCorrectableReport(state: HasTrainingData, plan: AssignedPlan): boolean {
  return getSessionExecutions(state, plan).some(
    ({ blocks, isActive, session }) =>
      isActive && !isSessionLevelPlanUnit(session) && blocks.some(({ result }) => result !== null),
  )
}

/**
 * Counts exercises, or blocks if no block has exercises. Days, plans and sessions are all counted in this
 * way.
 */
export function getCompletion(blocks: readonly BlockExecution[]): ExecutionDisplayCompletion {
  const exercises = blocks.flatMap(block => [...block.exercises.values()])
  if (exercises.length === 0 && blocks.length > 0)
    return countExecutionStatuses(getBlockStatuses(blocks), 'block')
  const uncounted = getBlockStatuses(blocks.filter(block => block.exercises.size === 0))
  const openCount = uncounted.filter(status => status !== 'completed').length
  return countExecutionStatuses(exercises, 'exercise', openCount)
}

/**
 * Returns the ids of the exercises that count as done only because of a device workout: the athlete has not
 * reported them. For a block without exercises, returns the id of the block.
 */
export function listIdsDoneByDevice({ exercises, item, result, status }: BlockExecution): string[] {
  if (exercises.size === 0) return status === 'completed' && !result ? [item.block.id] : []
  return [...exercises.keys()].filter(
    id =>
      exercises.get(id) === 'completed' && (status === 'partial' ? !getExerciseResult(result, id) : !result),
  )
}

/**
 * Returns the statuses of the blocks. Skips blocks without a status, because they are not part of their
 * session's report.
 */
export function getBlockStatuses(blocks: readonly BlockExecution[]): ExecutionStatus[] {
  return blocks.flatMap(({ status }) => status ?? [])
}

const sessionExecutionsByPlan = memoize((executionResults: ExecutionResult[]) =>
  memoize((deviceWorkoutLinks: DeviceWorkoutLink[]) =>
    memoize((plan: AssignedPlan): SessionExecution[] => {
      const activeIds = new Set(plan.day.sessions.map(({ id }) => id))
      const evidence = getDeviceEvidenceByDay(deviceWorkoutLinks)(plan)
      return getPlanSessionsWithHistory(plan).map(session => {
        const results = session.blocks.map(({ id }) =>
          getExecutionResultForBlock({ data: { executionResults } }, plan.id, id),
        )
        const isActive = activeIds.has(session.id)
        const diary = getNewestDiary(results.filter(result => result !== null))
        const context: SessionContext = {
          plan,
          session,
          isActive,
          diary,
          evidence,
          isDoneByDevice: isSessionDoneByDevice(evidence, session.blocks),
        }
        const blocks = session.blocks.map((block, index) =>
          buildBlockExecution(context, block, results[index] ?? null),
        )
        const status = summarizeExecutionStatuses(getBlockStatuses(blocks))
        const isCorrected =
          diary !== null &&
          blocks.some(({ source }) => source === 'correction') &&
          status !== getDiaryStatus(diary)
        return {
          session,
          isActive,
          status,
          diary: isCorrected ? { ...diary, completion: status } : diary,
          isCorrected,
          blocks,
        }
      })
    }),
  ),
)

interface SessionContext {
  plan: AssignedPlan
  session: AssignedSession
  isActive: boolean
  diary: AthleteSessionDiary | null
  evidence: DeviceEvidence
  isDoneByDevice: boolean
}

function buildBlockExecution(
  { diary, evidence, isActive, isDoneByDevice, plan, session }: SessionContext,
  block: AssignedBlock,
  result: ExecutionResult | null,
): BlockExecution {
  const reported = result && getExecutionBlockStatus(block, result, diary)
  const share = isDoneByDevice ? 1 : getShareDoneByDevice(evidence, block)
  const unreported = diary ? null : 'missed'
  const status = reported ?? (share === 1 ? 'completed' : share > 0 ? 'partial' : unreported)

  const plannedLoad = getExecutionBlockPlannedLoad(block, result)
  const isRefuted = reported === 'missed'
  const calculation = isRefuted
    ? MISSED_BLOCK_LOAD
    : getExecutionBlockLoadCalculation(block, result, plannedLoad)
  const reportedLoad = isRefuted ? 0 : getUnroundedLoad(result, calculation)
  const confirmedLoad = isRefuted ? 0 : plannedLoad * share
  const isMeasured = isRefuted || calculation.dataQuality === 'observed'
  const isDone = status === 'completed' || status === 'partial'
  return {
    item: toBlockItem(plan, session, block),
    isActive: isActive && (plan.status !== 'archived' || isDone),
    result,
    status,
    exercises: new Map(
      (block.exercises ?? []).flatMap(({ id }): [string, ExecutionStatus][] => {
        if (status === null) return []
        if (status !== 'partial') return [[id, status]]
        const row = getExerciseResult(result, id)
        const isDone = !row && isExerciseDoneByDevice(evidence, block.id, id)
        return [[id, isDone ? 'completed' : getExecutionExerciseStatus(row)]]
      }),
    ),
    source: result?.latestCorrection
      ? 'correction'
      : isMeasured
        ? 'athlete'
        : share > 0
          ? 'device'
          : reported
            ? 'mark'
            : 'none',
    isMeasured,
    plannedLoad,
    // A measured load counts as it is. An estimate counts only if it is higher than the load that devices
    // confirm.
    actualLoad: isMeasured ? reportedLoad : Math.max(reportedLoad, confirmedLoad),
    reportedLoad,
    confirmedLoad,
    calculation,
  }
}

/** The load of a block that was reported as missed, even if its report still contains values. */
const MISSED_BLOCK_LOAD: TrainingLoadEstimate = {
  internalLoad: 0,
  method: 'no_execution',
  dataQuality: 'missing',
  isEstimated: false,
  external: {
    assignedExercises: 0,
    averageRpe: null,
    completedExercises: 0,
    completedReps: null,
    completedSets: null,
    durationMinutes: null,
    strengthTonnageKg: null,
  },
}

/**
 * Returns minutes × RPE without rounding if the load was calculated from them, otherwise the rounded load.
 */
function getUnroundedLoad(result: ExecutionResult | null, calculation: TrainingLoadEstimate): number {
  const load = pickActualLoad(result, calculation)
  const product = (result?.durationMinutes ?? 0) * (result?.rpe ?? 0)
  return roundLoad(product) === load ? product : load
}

const getDeviceEvidenceByDay = memoize((links: DeviceWorkoutLink[]) => {
  const nameDay = (athleteId: string, day: string): string => `${athleteId} ${day}`
  const linksByDay = groupBy(links, ({ athleteId, workout }) => nameDay(athleteId, workout.entryDate))
  return ({ athleteId, day }: AssignedPlan): DeviceEvidence =>
    readDeviceEvidence(linksByDay.get(nameDay(athleteId, day.dayDate)) ?? [])
})
