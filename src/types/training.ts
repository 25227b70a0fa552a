/** The values that a coach prescribes for a block or an exercise. */
export interface PrescriptionTargets {
  targetSets: number | null
  targetReps: number | null
  targetWeightKg: number | null
  targetDurationMinutes: number | null
  targetRpe: number | null
}

/** The values that the athlete achieved in a block or an exercise. */
export interface ActualValues {
  setsCompleted: number | null
  repsCompleted: number | null
  weightKg: number | null
  durationMinutes: number | null
  rpe: number | null
}

export interface AssignedExercise extends PrescriptionTargets {
  id: string
  name: string
  orderIndex: number
  notes: string
}

export interface AssignedBlock extends PrescriptionTargets {
  id: string
  name: string
  notes?: string
  /** The key of a load profile, such as "technical" or "strength". Unknown keys get the default profile. */
  blockType?: string
  /** 1 to 5. A higher priority increases the planned load. */
  blockPriority?: number
  /**
   * "exercise", "workout", "instruction", "control", "note" or "recovery". A missing value means "exercise".
   */
  rowKind?: string
  /** Null means an empty list. */
  exercises?: AssignedExercise[] | null
}

export type AssignedSessionStatus = 'scheduled' | 'cancelled'

export interface AssignedSession {
  id: string
  name: string
  orderIndex: number
  status: AssignedSessionStatus
  statusRevision?: number
  statusChangedAt?: string | null
  statusChangedBy?: string | null
  cancellationReason?: string | null
  /**
   * "whole_session" means that the athlete reports the training session as one unit. Any other value means
   * block by block. If it is missing, sessions with several blocks are reported as one unit.
   */
  executionMode?: string
  /**
   * "none", "block" or "session": whether workouts of a device are linked to each block or to the session.
   */
  deviceLinkMode?: string
  blocks: AssignedBlock[]
}

export interface AssignedPlanDay {
  dayDate: string
  label: string
  notes: string
  sessions: AssignedSession[]
  cancelledSessions?: AssignedSession[]
}

export interface CompetitionContextSnapshot {
  phase?: string | null
  taperState?: string | null
  weightCutState?: string | null
  daysToCompetition?: number | null
}

export interface AssignedPlan {
  id: string
  athleteId: string
  athleteName?: string
  templateName: string
  status: 'active' | 'completed' | 'archived'
  plannedPhase?: string
  createdAt: string
  competitionContextSnapshot?: CompetitionContextSnapshot | null
  day: AssignedPlanDay
}

export type TrainingLoadMethod =
  | 'actual_session_rpe'
  | 'actual_exercise_rpe'
  | 'external_volume_estimate'
  | 'completed_plan_estimate'
  | 'partial_completion_estimate'
  | 'no_execution'

export type TrainingLoadDataQuality = 'observed' | 'partial' | 'estimated' | 'missing'

export interface TrainingExternalLoad {
  assignedExercises: number
  averageRpe: number | null
  completedExercises: number
  completedReps: number | null
  completedSets: number | null
  durationMinutes: number | null
  strengthTonnageKg: number | null
}

export interface TrainingLoadEstimate {
  internalLoad: number
  method: TrainingLoadMethod
  dataQuality: TrainingLoadDataQuality
  isEstimated: boolean
  external: TrainingExternalLoad
}

export interface ExerciseResult extends ActualValues {
  id: string
  executionResultId: string
  athleteId: string
  assignedPlanId: string
  assignedBlockId: string
  assignedExerciseId: string
  completed: boolean
  notes: string
  updatedAt: string
}

export type ExecutionCorrectionField = 'completed' | 'notes' | keyof ActualValues

export type ExecutionCorrectionValues = Partial<
  Record<ExecutionCorrectionField, string | number | boolean | null>
>

export interface ExecutionCorrection {
  actorName: string
  createdAt: string
  correctionReason: string
  changedFields: ExecutionCorrectionField[]
  before: ExecutionCorrectionValues
  after: ExecutionCorrectionValues
}

/** The report of what was done in one plan block. There is one record for each plan and block. */
export interface ExecutionResult extends ActualValues {
  id: string
  athleteId: string
  assignedPlanId: string
  assignedBlockId: string
  /** Missing if the server is older. The date of the plan day counts then. */
  trainingDate?: string
  completed: boolean
  notes: string
  plannedLoad: number | null
  actualLoad: number | null
  loadCalculation: TrainingLoadEstimate | null
  latestCorrection: { actorName: string } | null
  corrections?: ExecutionCorrection[]
  exerciseResults?: ExerciseResult[]
  updatedAt: string
  completedAt: string | null
}

export interface ExecutionExercisePayload extends ActualValues {
  assignedExerciseId: string
  completed: boolean
  notes: string
}

/** The report of one plan block as it is sent or queued. */
export interface ExecutionPayload extends ActualValues {
  assignedBlockId: string
  assignedPlanId: string
  expectedSessionStatusRevision?: number
  completed: boolean
  notes: string
  exercises?: ExecutionExercisePayload[]
}

/** A coach's correction of a saved report. It replaces all values of the report. */
export interface ExecutionCorrectionPayload extends ActualValues {
  completed: boolean
  notes: string
  correctionReason: string
  exercises?: ExecutionExercisePayload[]
}

/**
 * A request to cancel a training session or to restore it. The server refuses the request if
 * `expectedRevision` is outdated.
 */
export interface AssignedSessionStatusPayload {
  status: AssignedSessionStatus
  expectedRevision: number
  reason?: string
}

export type CoachDiaryScope = 'day' | 'tasks'

export interface CoachDiaryPayload {
  athleteId: string
  assignedPlanId: string
  entryDate: string
  scope: CoachDiaryScope
  notes: string
  assignedBlockIds: string[]
  assignedExerciseIds: string[]
}

/**
 * A coach's entry about an athlete's day. `notes` contains a comment or a serialized `CoachDiaryResponse`.
 */
export interface CoachDiaryEntry extends CoachDiaryPayload {
  id: string
  coachName: string
  updatedAt: string
}

export interface AdaptedVolumeChange {
  targetType: 'block' | 'exercise'
  targetId: string
  targetName: string
  /** "sets" or "reps". Any other value means minutes. */
  unit: string
  before: number
  after: number
}

export interface AdaptedBlock extends AssignedBlock {
  /** "kept" if the block was not changed. */
  action: string
  appliedReductionPercent: number | null
  volumeChanges?: AdaptedVolumeChange[]
}

export interface AdaptedSession extends Omit<AssignedSession, 'blocks'> {
  blocks: AdaptedBlock[]
}

/** A plan day that was adapted to the athlete's readiness on that day. */
export interface AdaptedPlan {
  assignedPlanId: string
  athleteId: string
  dayDate: string
  readinessStatus: 'green' | 'yellow' | 'red'
  readinessScore: number
  explanation: string[]
  sessions: AdaptedSession[]
  removedBlocks?: string[] | null
  reducedBlocks?: string[] | null
  replacedBlocks?: string[] | null
}

export interface ExercisePrescription extends PrescriptionTargets {
  notes: string | null
}

export interface PrescriptionChange {
  id: string
  athleteId: string
  exerciseName: string
  entryDate: string
  coachName: string
  createdAt: string
  before: ExercisePrescription
  after: ExercisePrescription
  isCurrent: boolean
  acknowledgedAt: string | null
}

export interface Competition {
  id: string
  title: string
  location: string
  ageGroup: string
  startDate: string
}

export interface CompetitionPlan {
  id: string
  athleteId: string
  competitionId: string | null
  competitionTitle: string
  priority?: string
  competitionStartDate: string | null
}

export interface CompetitionResultPayload {
  competitionPlanId: string
  finalPlace: number | null
  matchesCount: number | null
  weightAtWeighIn: number | null
  weightAfter: number | null
  performanceNotes: string
  coachNotes: string
}
