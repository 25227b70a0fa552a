/** The five figures of a prescription, as a block or an exercise carries them. */
export interface PrescriptionTargets {
  targetSets: number | null
  targetReps: number | null
  targetWeightKg: number | null
  targetDurationMinutes: number | null
  targetRpe: number | null
}

/** The five figures of what was actually done. */
export interface ActualFigures {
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
  /** Load profile key such as "technical" or "strength"; others take the default profile. */
  blockType?: string
  /** 1 to 5; a higher value scales the planned load up. */
  blockPriority?: number
  /** "exercise" when absent; also "workout", "instruction", "control", "note" and "recovery". */
  rowKind?: string
  /** Like every list that may be missing, null stands for an empty one. */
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
  /** "whole_session" is reported as one unit, any other value block by block. */
  executionMode?: string
  /** "none", "block", or one link for the whole session. */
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

export interface ExerciseResult extends ActualFigures {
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

export type ExecutionCorrectionField = 'completed' | 'notes' | keyof ActualFigures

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

/** What was done for one plan block; one record per plan and block. */
export interface ExecutionResult extends ActualFigures {
  id: string
  athleteId: string
  assignedPlanId: string
  assignedBlockId: string
  /** Older servers omit it; the plan's day counts then. */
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

export interface ExecutionExercisePayload extends ActualFigures {
  assignedExerciseId: string
  completed: boolean
  notes: string
}

/** The report of one plan block as it is sent or queued. */
export interface ExecutionPayload extends ActualFigures {
  assignedBlockId: string
  assignedPlanId: string
  expectedSessionStatusRevision?: number
  completed: boolean
  notes: string
  exercises?: ExecutionExercisePayload[]
}

/** A coach's correction of a saved report; it takes the place of every figure. */
export interface ExecutionCorrectionPayload extends ActualFigures {
  completed: boolean
  notes: string
  correctionReason: string
  exercises?: ExecutionExercisePayload[]
}

/** Calls a session off or on again; refused when its status has changed since it was read. */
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

/** A coach's entry about an athlete's day; the notes hold a comment or a marked response. */
export interface CoachDiaryEntry extends CoachDiaryPayload {
  id: string
  coachName: string
  updatedAt: string
}

export interface AdaptedVolumeChange {
  targetType: 'block' | 'exercise'
  targetId: string
  targetName: string
  /** "sets" or "reps"; any other value means minutes. */
  unit: string
  before: number
  after: number
}

export interface AdaptedBlock extends AssignedBlock {
  /** "kept" for a block left as assigned. */
  action: string
  appliedReductionPercent: number | null
  volumeChanges?: AdaptedVolumeChange[]
}

export interface AdaptedSession extends Omit<AssignedSession, 'blocks'> {
  blocks: AdaptedBlock[]
}

/** One plan day rescaled to the athlete's readiness of that day. */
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
