import type {
  ActualFigures,
  AssignedBlock,
  AssignedExercise,
  PrescriptionTargets,
  TrainingExternalLoad,
  TrainingLoadEstimate,
} from '../../../types/training'
import { isFiniteNumber, isGiven } from '../../guards'

/** What one prescribed exercise asked for and what was reported of it. */
export interface TrainingExerciseActual extends ActualFigures, PrescriptionTargets {
  assignedExerciseId?: string
  completed: boolean
}

/** What one block was planned to load and what was reported of it. */
export interface TrainingActualLoadInput extends ActualFigures {
  plannedLoad: number
  /** The number of `exercises` when absent. */
  assignedExerciseCount?: number
  completed: boolean
  exercises?: TrainingExerciseActual[]
}

interface TrainingLoadProfile {
  minutes: number
  rpe: number
}

/** What a block of each type usually takes, for prescriptions without minutes or effort. */
const TRAINING_LOAD_BLOCK_PROFILES: ReadonlyMap<string, TrainingLoadProfile> = new Map([
  ['technical', { minutes: 35, rpe: 5 }],
  ['speed', { minutes: 22, rpe: 7.5 }],
  ['strength', { minutes: 30, rpe: 7 }],
  ['CNS_high', { minutes: 24, rpe: 8 }],
  ['metabolic', { minutes: 26, rpe: 8.5 }],
  ['conditioning', { minutes: 32, rpe: 6.5 }],
  ['recovery', { minutes: 20, rpe: 2.5 }],
  ['mobility', { minutes: 18, rpe: 2.5 }],
  ['activation', { minutes: 14, rpe: 4 }],
])
const DEFAULT_TRAINING_LOAD_PROFILE: TrainingLoadProfile = { minutes: 20, rpe: 5 }

const ROW_KINDS_WITHOUT_LOAD = new Set(['instruction', 'control', 'note'])
const LONGEST_PLANNED_MINUTES = 240
const HIGHEST_RPE = 10
/** An estimate from volume never goes beyond twice the prescription. */
const HIGHEST_VOLUME_RATIO = 2

/** The load that a block's prescription asks for, in minutes × RPE. */
export function estimateTrainingBlockLoad(block: AssignedBlock): number {
  if (ROW_KINDS_WITHOUT_LOAD.has(block.rowKind ?? 'exercise')) return 0

  const profile = getTrainingLoadProfile(block.blockType)
  const priorityFactor = getTrainingLoadPriorityFactor(block.blockPriority)
  const usualMinutes = profile.minutes * priorityFactor
  const usualRpe = profile.rpe * priorityFactor
  const minutes = normalizeTrainingLoadNumber(block.targetDurationMinutes, LONGEST_PLANNED_MINUTES)
  const rpe = normalizeTrainingLoadNumber(block.targetRpe, HIGHEST_RPE)
  if (minutes !== null && rpe !== null) return roundTrainingLoad(minutes * rpe)

  const exerciseLoads = (block.exercises ?? [])
    .map(exercise => estimateTrainingExerciseLoad(exercise, usualRpe))
    .filter(isGiven)
  if (exerciseLoads.length > 0) return roundTrainingLoad(sum(exerciseLoads))
  if (minutes !== null) return roundTrainingLoad(minutes * usualRpe)
  // With neither figure the priority counts once, not for the minutes and for the effort.
  return roundTrainingLoad(usualMinutes * (rpe ?? profile.rpe))
}

/**
 * The load of what was done, from the most direct evidence there is: measured minutes and effort, then
 * volume against the prescription, then a bare mark of completion.
 */
export function calculateTrainingActualLoad(input: TrainingActualLoadInput): TrainingLoadEstimate {
  const exercises = input.exercises ?? []
  const estimate = (
    method: TrainingLoadEstimate['method'],
    dataQuality: TrainingLoadEstimate['dataQuality'],
    load: number,
  ): TrainingLoadEstimate => ({
    internalLoad: roundTrainingLoad(load),
    method,
    dataQuality,
    isEstimated: method.endsWith('_estimate'),
    external: summarizeExternalLoad(input, exercises),
  })

  if (isGiven(input.durationMinutes) && isGiven(input.rpe)) {
    return estimate('actual_session_rpe', 'observed', input.durationMinutes * input.rpe)
  }

  const measuredLoads = exercises.flatMap(({ durationMinutes, rpe }) =>
    isGiven(durationMinutes) && isGiven(rpe) ? [durationMinutes * rpe] : [],
  )
  if (measuredLoads.length > 0) {
    const isWhole = measuredLoads.length >= Math.max(exercises.length, input.assignedExerciseCount ?? 0)
    return estimate('actual_exercise_rpe', isWhole ? 'observed' : 'partial', sum(measuredLoads))
  }

  const plannedLoad = roundTrainingLoad(input.plannedLoad)
  const exerciseCount = Math.max(1, input.assignedExerciseCount ?? exercises.length)
  const ratios = exercises.map(getTrainingExerciseActualRatio).filter(isGiven)
  if (ratios.length > 0 && plannedLoad > 0 && exercises.some(hasTrainingExerciseVolumeActual)) {
    const share = Math.min(HIGHEST_VOLUME_RATIO, sum(ratios) / exerciseCount)
    return estimate('external_volume_estimate', 'partial', plannedLoad * share)
  }

  if (input.completed) return estimate('completed_plan_estimate', 'estimated', plannedLoad)

  const reportedCount = Math.min(countReportedExercises(exercises), exerciseCount)
  if (reportedCount === 0 || plannedLoad <= 0) return estimate('no_execution', 'missing', 0)
  return estimate('partial_completion_estimate', 'partial', plannedLoad * (reportedCount / exerciseCount))
}

/**
 * The decimal nearest to the exact stored number, an exact tie away from zero. Multiplying first would
 * round 0.15 up, although the stored number lies just below the half.
 */
export function roundTrainingLoad(value: number, digits = 1): number {
  if (!Number.isFinite(value)) return 0
  const rounded = Number(value.toFixed(digits))
  return rounded === 0 ? 0 : rounded // -0 would show its sign
}

/** Shown beside the internal load and never added to it. */
function summarizeExternalLoad(
  input: TrainingActualLoadInput,
  exercises: TrainingExerciseActual[],
): TrainingExternalLoad {
  return {
    assignedExercises: Math.max(0, input.assignedExerciseCount ?? exercises.length),
    averageRpe: input.rpe ?? averageRpe(exercises),
    completedExercises: countReportedExercises(exercises),
    completedReps: input.repsCompleted ?? sumTrainingActualMetric(exercises, 'repsCompleted'),
    completedSets: input.setsCompleted ?? sumTrainingActualMetric(exercises, 'setsCompleted'),
    durationMinutes:
      sumFinite([input.durationMinutes]) ?? sumTrainingActualMetric(exercises, 'durationMinutes'),
    strengthTonnageKg: sumFinite([getTonnage(input)]) ?? sumFinite(exercises.map(getTonnage)),
  }
}

function getTrainingLoadProfile(blockType: string | undefined): TrainingLoadProfile {
  return TRAINING_LOAD_BLOCK_PROFILES.get(blockType ?? '') ?? DEFAULT_TRAINING_LOAD_PROFILE
}

function getTrainingLoadPriorityFactor(blockPriority: number | undefined): number {
  const priority = Number.isFinite(blockPriority) ? Number(blockPriority) : 1
  return 0.7 + Math.min(5, Math.max(1, priority)) * 0.1
}

/** Null for anything that no coach can have meant. */
function normalizeTrainingLoadNumber(value: number | null | undefined, maxValue: number): number | null {
  return typeof value === 'number' && value > 0 && value <= maxValue ? value : null
}

function estimateTrainingExerciseLoad(exercise: AssignedExercise, fallbackRpe: number): number | null {
  const minutes = normalizeTrainingLoadNumber(exercise.targetDurationMinutes, LONGEST_PLANNED_MINUTES)
  if (minutes === null) return null
  return minutes * (normalizeTrainingLoadNumber(exercise.targetRpe, HIGHEST_RPE) ?? fallbackRpe)
}

/** Done against prescribed: the product over the figures that both sides name. */
function getTrainingExerciseActualRatio(exercise: TrainingExerciseActual): number | null {
  const ratios = [
    divide(exercise.setsCompleted, exercise.targetSets),
    divide(exercise.repsCompleted, exercise.targetReps),
    divide(exercise.weightKg, exercise.targetWeightKg),
    divide(exercise.durationMinutes, exercise.targetDurationMinutes),
  ].filter(isGiven)
  if (ratios.length === 0) return exercise.completed ? 1 : null
  const product = ratios.reduce((total, ratio) => total * ratio, 1)
  return Math.min(HIGHEST_VOLUME_RATIO, Math.max(0, product))
}

function divide(actual: number | null, target: number | null): number | null {
  return isGiven(actual) && isGiven(target) && target > 0 ? actual / target : null
}

function countReportedExercises(exercises: TrainingExerciseActual[]): number {
  const reported = exercises.filter(hasTrainingExerciseActualValue)
  return new Set(reported.map((exercise, index) => exercise.assignedExerciseId ?? `exercise-${index}`)).size
}

function hasTrainingExerciseActualValue(exercise: TrainingExerciseActual): boolean {
  return exercise.completed || isGiven(exercise.rpe) || hasTrainingExerciseVolumeActual(exercise)
}

function hasTrainingExerciseVolumeActual(exercise: TrainingExerciseActual): boolean {
  const { setsCompleted, repsCompleted, weightKg, durationMinutes } = exercise
  return [setsCompleted, repsCompleted, weightKg, durationMinutes].some(isGiven)
}

function averageRpe(exercises: TrainingExerciseActual[]): number | null {
  const values = exercises.map(exercise => exercise.rpe).filter(isFiniteNumber)
  return values.length > 0 ? roundTrainingLoad(sum(values) / values.length) : null
}

function getTonnage({ setsCompleted, repsCompleted, weightKg }: ActualFigures): number | null {
  if (!isGiven(setsCompleted) || !isGiven(repsCompleted) || !isGiven(weightKg)) return null
  return setsCompleted * repsCompleted * weightKg
}

function sumTrainingActualMetric(
  exercises: TrainingExerciseActual[],
  key: keyof ActualFigures,
): number | null {
  return sumFinite(exercises.map(exercise => exercise[key]))
}

/** Null when there is nothing to add up. */
function sumFinite(values: (number | null)[]): number | null {
  const finite = values.filter(isFiniteNumber)
  return finite.length > 0 ? roundTrainingLoad(sum(finite), 2) : null
}

function sum(values: number[]): number {
  return values.reduce((total, value) => total + value, 0)
}
