/**
 * Was it done, and how much of it? The one answer, which every screen asks for: from the plan, the athlete's report,
 * the coach's correction and the workouts of the watch. A report that still waits on the phone is laid over the
 * others first (`queued-reports.ts`).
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
import { remember } from '../../remember'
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

export interface HasTrainingFacts {
  data: Pick<MobileDataSnapshot, 'deviceWorkoutLinks' | 'executionResults'>
}

/** One block of a plan day with what is known of it. */
export interface BlockFact {
  item: ExecutionBlockItem
  /** False for what asks for nothing: a block of a cancelled session, or one of a plan that was taken off undone. */
  isActive: boolean
  /** Null when no report of this very block has come. */
  result: ExecutionResult | null
  /**
   * Null for a block that the report of its session leaves out, such as one that readiness had taken out of the day: it
   * is neither done nor missing.
   */
  status: ExecutionStatus | null
  /** How far each exercise was done, by its id. */
  exercises: ReadonlyMap<string, ExecutionStatus>
  /** "none" when nobody knows whether the block was done. */
  source: LoadSource
  /** The load was given and not worked out; of a block that was not done it is known to be none. */
  isMeasured: boolean
  plannedLoad: number
  /** The loads are not rounded: the minutes of a session are shared over its blocks, and only their sum is even. */
  actualLoad: number
  reportedLoad: number
  confirmedLoad: number
  calculation: TrainingLoadEstimate
}

export interface SessionFact {
  session: AssignedSession
  isActive: boolean
  status: ExecutionStatus
  /** What the athlete wrote, with how far the session went as the coach has corrected it. */
  diary: AthleteSessionDiary | null
  /** A coach has set right whether the session was done. */
  isCorrected: boolean
  blocks: readonly BlockFact[]
}

/** Cancelled sessions stand in the list too: work that was done for them stays done. */
export function readSessionFacts({ data }: HasTrainingFacts, plan: AssignedPlan): readonly SessionFact[] {
  return factsByPlan(data.executionResults)(data.deviceWorkoutLinks)(plan)
}

export function readSessionFact(state: HasTrainingFacts, plan: AssignedPlan, sessionId: string): SessionFact {
  const fact = readSessionFacts(state, plan).find(({ session }) => session.id === sessionId)
  if (!fact) throw new Error('The plan has no such session')
  return fact
}

export function readBlockFacts(state: HasTrainingFacts, plan: AssignedPlan): readonly BlockFact[] {
  return readSessionFacts(state, plan).flatMap(({ blocks }) => blocks)
}

/** Whether anything is left of a plan: one that was taken off is there for what was done and reported of it. */
export function isPlanLeft(state: HasTrainingFacts, plan: AssignedPlan): boolean {
  return plan.status !== 'archived' || readSessionFacts(state, plan).some(isSessionLeft)
}

/** The same of one of its sessions. */
export function isSessionLeft({ blocks }: Pick<SessionFact, 'blocks'>): boolean {
  return blocks.some(({ isActive, result }) => isActive || result !== null)
}

/** Whether a coach has something to correct: only what was reported, and only where a session goes block by block. */
export function isCorrectable(state: HasTrainingFacts, plan: AssignedPlan): boolean {
  return readSessionFacts(state, plan).some(
    ({ blocks, isActive, session }) =>
      isActive && !isSessionLevelPlanUnit(session) && blocks.some(({ result }) => result !== null),
  )
}

/** Exercises where there are any, else blocks: a day, a plan and a session are all counted by this. */
export function countDone(facts: readonly BlockFact[]): ExecutionDisplayCompletion {
  const exercises = facts.flatMap(fact => [...fact.exercises.values()])
  if (exercises.length === 0 && facts.length > 0) return countExecutionStatuses(getStatuses(facts), 'block')
  const uncounted = getStatuses(facts.filter(fact => fact.exercises.size === 0))
  const openCount = uncounted.filter(status => status !== 'completed').length
  return countExecutionStatuses(exercises, 'exercise', openCount)
}

/** Of the blocks that count. */
export function getStatuses(facts: readonly BlockFact[]): ExecutionStatus[] {
  return facts.flatMap(({ status }) => status ?? [])
}

const factsByPlan = remember((executionResults: ExecutionResult[]) =>
  remember((deviceWorkoutLinks: DeviceWorkoutLink[]) =>
    remember((plan: AssignedPlan): SessionFact[] => {
      const activeIds = new Set(plan.day.sessions.map(({ id }) => id))
      const evidence = evidenceByDay(deviceWorkoutLinks)(plan)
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
          readBlockFact(context, block, results[index] ?? null),
        )
        const status = summarizeExecutionStatuses(getStatuses(blocks))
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

function readBlockFact(
  { diary, evidence, isActive, isDoneByDevice, plan, session }: SessionContext,
  block: AssignedBlock,
  result: ExecutionResult | null,
): BlockFact {
  const reported = result && getExecutionBlockStatus(block, result, diary)
  const share = isDoneByDevice ? 1 : getShareDoneByDevice(evidence, block)
  const unreported = diary ? null : 'missed'
  const status = reported ?? (share === 1 ? 'completed' : share > 0 ? 'partial' : unreported)

  const plannedLoad = getExecutionBlockPlannedLoad(block, result)
  const isRefuted = reported === 'missed'
  const calculation = isRefuted ? NOTHING_DONE : getExecutionBlockLoadCalculation(block, result, plannedLoad)
  const reportedLoad = isRefuted ? 0 : getExactLoad(result, calculation)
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
    // What the athlete has measured counts before the device, and the device before an estimate.
    actualLoad: isMeasured ? reportedLoad : Math.max(reportedLoad, confirmedLoad),
    reportedLoad,
    confirmedLoad,
    calculation,
  }
}

/** Of a block that was not done, whatever figures its report still holds. */
const NOTHING_DONE: TrainingLoadEstimate = {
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

/** The stored load of a block is rounded; where it comes from minutes and effort, these are exact. */
function getExactLoad(result: ExecutionResult | null, calculation: TrainingLoadEstimate): number {
  const load = pickActualLoad(result, calculation)
  const product = (result?.durationMinutes ?? 0) * (result?.rpe ?? 0)
  return roundLoad(product) === load ? product : load
}

const evidenceByDay = remember((links: DeviceWorkoutLink[]) => {
  const nameDay = (athleteId: string, day: string): string => `${athleteId} ${day}`
  const linksByDay = groupBy(links, ({ athleteId, workout }) => nameDay(athleteId, workout.entryDate))
  return ({ athleteId, day }: AssignedPlan): DeviceEvidence =>
    readDeviceEvidence(linksByDay.get(nameDay(athleteId, day.dayDate)) ?? [])
})
