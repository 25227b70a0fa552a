import type { CoachAthlete } from './coach-review'
import type { DeviceHealthDailySummary, DeviceWorkout, DeviceWorkoutLink } from './device-health'
import type { AthleteDiaryRestriction } from './diary'
import type { ReadinessEntry } from './readiness'
import type { AssignedBlock, AssignedPlan, CoachDiaryEntry } from './training'

/** How much of an exercise, a block or a training session was done. */
export type ExecutionStatus = 'completed' | 'partial' | 'missed'

/** "cancelled" means that every training session of the plan day was cancelled. */
export type ExecutionDayStatus = ExecutionStatus | 'cancelled'

/** "no-plan" means that the day has no active blocks: nothing was planned, or everything was cancelled. */
export type CoachDayStatus = ExecutionStatus | 'no-plan'

/**
 * The number of completed, partly completed and missed exercises. If there are no exercises, blocks are
 * counted instead. `totalCount` is the sum of the other three counts.
 */
export interface ExecutionDisplayCompletion {
  unit: 'exercise' | 'block'
  completedCount: number
  partialCount: number
  missedCount: number
  totalCount: number
  /**
   * The number of unfinished blocks without exercises. The other counts ignore them if `unit` is "exercise".
   */
  uncountedOpenCount?: number
}

/**
 * Where the actual load comes from. "mark" means that it is estimated, because the athlete only marked the
 * work as done and entered no values.
 */
export type LoadSource = 'correction' | 'athlete' | 'device' | 'mark' | 'none'

/** A block of a plan day, with the data of its training session that is shown beside it. */
export interface ExecutionBlockItem {
  block: AssignedBlock
  plan: AssignedPlan
  sessionId: string
  sessionName: string
  sessionDeviceLinkMode?: string
}

/** A plan day with the blocks of its active training sessions. */
export interface ExecutionPlanGroup {
  plan: AssignedPlan
  blockItems: ExecutionBlockItem[]
}

/** One plan day as the execution screens and the plan history show it. */
export interface ExecutionDaySummary {
  status: ExecutionDayStatus
  statusLabel: string
  completion: ExecutionDisplayCompletion
  plannedLoad: number
  actualLoad: number
  actualLoadIsEstimated: boolean
  hasExecutionMarks: boolean
  /** The share of blocks for which it is known whether they were done. */
  completenessPercent: number
  loadSourceLabel: string
  loadDataQualityLabel: string
  externalLoadLabel: string
  latestDiaryEntry: CoachDiaryEntry | null
  readinessEntry: ReadinessEntry | null
}

/** The summary of an athlete's calendar day, over all plans of this date. */
export interface CoachDaySummary {
  status: CoachDayStatus
  statusLabel: string
  planCount: number
  sessionCount: number
  templateNames: string[]
  completion: ExecutionDisplayCompletion
  blockCount: number
  /** The number of blocks for which it is known whether they were done. */
  answeredBlockCount: number
  completedBlockCount: number
  partialBlockCount: number
  missedBlockCount: number
  exerciseCount: number
  completedExerciseCount: number
  partialExerciseCount: number
  missedExerciseCount: number
  plannedLoad: number
  manualActualLoad: number
  deviceConfirmedLoad: number
  actualLoad: number
  actualLoadIsEstimated: boolean
  hasCoachCorrection: boolean
  loadSource: LoadSource
  latestDiaryEntry: CoachDiaryEntry | null
}

/** A `CoachDaySummary` in which `answeredBlockCount`, `completion` and `loadSource` may be missing. */
export type PartialCoachDaySummary = Partial<CoachDaySummary> &
  Omit<CoachDaySummary, 'answeredBlockCount' | 'completion' | 'loadSource'>

export interface CoachDayExerciseRow {
  name: string
  plannedWork: string
  plannedControl: string
  actualDetails: string
  status: ExecutionStatus
  statusLabel: string
  sourceLabel: string
}

/** A block as the coach's screens show it. */
export interface CoachDayBlockRow extends Pick<AssignedBlock, 'name' | 'notes' | 'blockType' | 'rowKind'> {
  assignedPlanId: string
  assignedBlockId: string
  /**
   * Identifies the training session. Its name can't, because two sessions of a day may have the same name.
   */
  sessionId: string
  sessionName: string
  sessionDeviceLinkMode?: string
  target: string
  plannedLoad: number
  actualLoad: number
  status: ExecutionStatus
  statusLabel: string
  exercises: CoachDayExerciseRow[]
}

/** An athlete's day as the coach's screens show it. Parts of it are sent to the server for a review. */
export interface CoachDayData {
  athlete: CoachAthlete | null
  athleteId: string
  athleteName: string
  date: string
  plans: AssignedPlan[]
  summary: CoachDaySummary
  blocks: CoachDayBlockRow[]
  readinessEntry: ReadinessEntry | null
  deviceHealthSummary: DeviceHealthDailySummary | null
  deviceWorkouts: DeviceWorkout[]
  deviceWorkoutLinks: DeviceWorkoutLink[]
  hasExecutionMarks: boolean
  /** Pain and restrictions that the athlete reported, one for each training session. */
  restrictions?: AthleteDiaryRestriction[]
  latestDiaryEntry: CoachDiaryEntry | null
  /** Contains a default sentence if the coach wrote nothing. */
  coachNote: string
  athleteExecutionNote: string
}

export interface CoachDayOption {
  date: string
  label: string
}
