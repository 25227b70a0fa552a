import type { CoachAthlete } from './coach-review'
import type { DeviceHealthDailySummary, DeviceWorkout, DeviceWorkoutLink } from './device-health'
import type { AthleteDiaryRestriction } from './diary'
import type { ReadinessEntry } from './readiness'
import type { AssignedBlock, AssignedPlan, CoachDiaryEntry } from './training'

/** How far an exercise, a block or a session was done. */
export type ExecutionStatus = 'completed' | 'partial' | 'missed'

/** "cancelled": every session of the plan day was cancelled. */
export type ExecutionDayStatus = ExecutionStatus | 'cancelled'

/** "no-plan": nothing is left to do on the athlete's day. */
export type CoachDayStatus = ExecutionStatus | 'no-plan'

/**
 * How much was done: counted by exercises where there are any, else by blocks. The total is the sum of the three.
 */
export interface ExecutionDisplayCompletion {
  unit: 'exercise' | 'block'
  completedCount: number
  partialCount: number
  missedCount: number
  totalCount: number
  /** Blocks without exercises that are not done, where the exercises are counted. */
  uncountedOpenCount?: number
}

/** Whose word the actual load goes by. "mark": nobody gave figures, it is worked out from what was ticked. */
export type LoadSource = 'correction' | 'athlete' | 'device' | 'mark' | 'none'

/** One block of a plan day with what its rows need to know of its session. */
export interface ExecutionBlockItem {
  block: AssignedBlock
  plan: AssignedPlan
  sessionId: string
  sessionName: string
  sessionDeviceLinkMode?: string
}

/** One plan day with the blocks of its active sessions. */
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
  /** The share of blocks of which it is known whether they were done. */
  completenessPercent: number
  loadSourceLabel: string
  loadDataQualityLabel: string
  externalLoadLabel: string
  latestDiaryEntry: CoachDiaryEntry | null
  readinessEntry: ReadinessEntry | null
}

/** One athlete's calendar day over all plans of that date. */
export interface CoachDaySummary {
  status: CoachDayStatus
  statusLabel: string
  planCount: number
  sessionCount: number
  templateNames: string[]
  completion: ExecutionDisplayCompletion
  blockCount: number
  /** The blocks of which it is known whether they were done. */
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

/** The same day, which may come without what only its blocks tell. */
export type CoachDayFigures = Partial<CoachDaySummary> &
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

/** One block as a coach reads it. */
export interface CoachDayBlockRow extends Pick<AssignedBlock, 'name' | 'notes' | 'blockType' | 'rowKind'> {
  assignedPlanId: string
  assignedBlockId: string
  /** Two sessions of a day may bear the same name. */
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

/** Everything a coach decides by on one athlete's day; the day analysis sends parts of it to the server. */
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
  /** What the athlete has reported of pain, session by session; absent in a record that knows nothing of it. */
  restrictions?: AthleteDiaryRestriction[]
  latestDiaryEntry: CoachDiaryEntry | null
  /** Never empty: a sentence stands in when the coach wrote nothing. */
  coachNote: string
  athleteExecutionNote: string
}

export interface CoachDayOption {
  date: string
  label: string
}
