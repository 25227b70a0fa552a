import type {
  ActualValues,
  AssignedBlock,
  AssignedExercise,
  PrescriptionTargets,
  TrainingExternalLoad,
  TrainingLoadEstimate,
} from '../../../types/training'
import { isDefined, isFiniteNumber } from '../../guards'

/** The prescribed and the reported values of one exercise. */
export interface TrainingExerciseActual extends ActualValues, PrescriptionTargets {
  assignedExerciseId?: string
  completed: boolean
}

/** The planned load and the reported values of one block. */
export interface TrainingActualLoadInput extends ActualValues {
  plannedLoad: number
  /** By default, the number of `exercises`. */
  assignedExerciseCount?: number
  completed: boolean
  exercises?: TrainingExerciseActual[]
}

interface TrainingLoadProfile {
  minutes: number
  rpe: number
}

/** The usual minutes and RPE for each block type, used if the plan doesn't contain them. */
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
const MAX_PLANNED_MINUTES = 240
const MAX_RPE = 10
/** An estimate from the reported volume is at most twice the planned load. */
const MAX_VOLUME_RATIO = 2

/** Returns the planned load of a block in minutes × RPE. Estimates what the plan doesn't contain. */
export function estimateTrainingBlockLoad(block: AssignedBlock): number {
  if (ROW_KINDS_WITHOUT_LOAD.has(block.rowKind ?? 'exercise')) return 0

  const profile = getTrainingLoadProfile(block.blockType)
  const priorityFactor = getTrainingLoadPriorityFactor(block.blockPriority)
  const usualMinutes = profile.minutes * priorityFactor
  const usualRpe = profile.rpe * priorityFactor
  const minutes = normalizeTrainingLoadNumber(block.targetDurationMinutes, MAX_PLANNED_MINUTES)
  const rpe = normalizeTrainingLoadNumber(block.targetRpe, MAX_RPE)
  if (minutes !== null && rpe !== null) return roundTrainingLoad(minutes * rpe)

  const exerciseLoads = (block.exercises ?? [])
    .map(exercise => estimateTrainingExerciseLoad(exercise, usualRpe))
    .filter(isDefined)
  if (exerciseLoads.length > 0) return roundTrainingLoad(sum(exerciseLoads))
  if (minutes !== null) return roundTrainingLoad(minutes * usualRpe)
  // The priority factor applies only to the minutes here. It would count twice if it also applied to the RPE.
  return roundTrainingLoad(usualMinutes * (rpe ?? profile.rpe))
}

/**
 * Calculates the actual load from the best data that was reported: minutes and RPE, then the volume compared
 * with the plan, then the mark "completed".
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

  if (isDefined(input.durationMinutes) && isDefined(input.rpe)) {
    return estimate('actual_session_rpe', 'observed', input.durationMinutes * input.rpe)
  }

  const measuredLoads = exercises.flatMap(({ durationMinutes, rpe }) =>
    isDefined(durationMinutes) && isDefined(rpe) ? [durationMinutes * rpe] : [],
  )
  if (measuredLoads.length > 0) {
    const isWhole = measuredLoads.length >= Math.max(exercises.length, input.assignedExerciseCount ?? 0)
    return estimate('actual_exercise_rpe', isWhole ? 'observed' : 'partial', sum(measuredLoads))
  }

  const plannedLoad = roundTrainingLoad(input.plannedLoad)
  const exerciseCount = Math.max(1, input.assignedExerciseCount ?? exercises.length)
  const ratios = exercises.map(getTrainingExerciseActualRatio).filter(isDefined)
  if (ratios.length > 0 && plannedLoad > 0 && exercises.some(hasTrainingExerciseVolumeActual)) {
    const share = Math.min(MAX_VOLUME_RATIO, sum(ratios) / exerciseCount)
    return estimate('external_volume_estimate', 'partial', plannedLoad * share)
  }

  if (input.completed) return estimate('completed_plan_estimate', 'estimated', plannedLoad)

  const reportedCount = Math.min(countReportedExercises(exercises), exerciseCount)
  if (reportedCount === 0 || plannedLoad <= 0) return estimate('no_execution', 'missing', 0)
  return estimate('partial_completion_estimate', 'partial', plannedLoad * (reportedCount / exerciseCount))
}

/**
 * Rounds the exact binary value, and ties away from zero. 0.15 becomes 0.1, because it is stored as slightly
 * less than 0.15. Multiplying by 10 before rounding would return 0.2.
 */
export function roundTrainingLoad(value: number, digits = 1): number {
  if (!Number.isFinite(value)) return 0
  const rounded = Number(value.toFixed(digits))
  return rounded === 0 ? 0 : rounded // turns -0 into 0
}

/**
 * Adds up the sets, repetitions, weight and minutes. They are shown next to the internal load (minutes × RPE)
 * and never added to it.
 */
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

/** Returns null for a missing value and for one that must be a typing error. */
function normalizeTrainingLoadNumber(value: number | null | undefined, maxValue: number): number | null {
  return typeof value === 'number' && value > 0 && value <= maxValue ? value : null
}

function estimateTrainingExerciseLoad(exercise: AssignedExercise, fallbackRpe: number): number | null {
  const minutes = normalizeTrainingLoadNumber(exercise.targetDurationMinutes, MAX_PLANNED_MINUTES)
  if (minutes === null) return null
  return minutes * (normalizeTrainingLoadNumber(exercise.targetRpe, MAX_RPE) ?? fallbackRpe)
}

/**
 * Returns the share of the prescribed work that was done. Multiplies the shares of all values that are both
 * prescribed and reported.
 */
function getTrainingExerciseActualRatio(exercise: TrainingExerciseActual): number | null {
  const ratios = [
    getRatio(exercise.setsCompleted, exercise.targetSets),
    getRatio(exercise.repsCompleted, exercise.targetReps),
    getRatio(exercise.weightKg, exercise.targetWeightKg),
    getRatio(exercise.durationMinutes, exercise.targetDurationMinutes),
  ].filter(isDefined)
  if (ratios.length === 0) return exercise.completed ? 1 : null
  const product = ratios.reduce((total, ratio) => total * ratio, 1)
  return Math.min(MAX_VOLUME_RATIO, Math.max(0, product))
}

function getRatio(actual: number | null, target: number | null): number | null {
  return isDefined(actual) && isDefined(target) && target > 0 ? actual / target : null
}

function countReportedExercises(exercises: TrainingExerciseActual[]): number {
  const reported = exercises.filter(hasTrainingExerciseActualValue)
  return new Set(reported.map((exercise, index) => exercise.assignedExerciseId ?? `exercise-${index}`)).size
}

function hasTrainingExerciseActualValue(exercise: TrainingExerciseActual): boolean {
  return exercise.completed || isDefined(exercise.rpe) || hasTrainingExerciseVolumeActual(exercise)
}

function hasTrainingExerciseVolumeActual(exercise: TrainingExerciseActual): boolean {
  const { setsCompleted, repsCompleted, weightKg, durationMinutes } = exercise
  return [setsCompleted, repsCompleted, weightKg, durationMinutes].some(isDefined)
}

function averageRpe(exercises: TrainingExerciseActual[]): number | null {
  const values = exercises.map(exercise => exercise.rpe).filter(isFiniteNumber)
  return values.length > 0 ? roundTrainingLoad(sum(values) / values.length) : null
}

function getTonnage({ setsCompleted, repsCompleted, weightKg }: ActualValues): number | null {
  if (!isDefined(setsCompleted) || !isDefined(repsCompleted) || !isDefined(weightKg)) return null
  return setsCompleted * repsCompleted * weightKg
}

function sumTrainingActualMetric(
  exercises: TrainingExerciseActual[],
  key: keyof ActualValues,
): number | null {
  return sumFinite(exercises.map(exercise => exercise[key]))
}

/** Returns null if there is nothing to add up. */
function sumFinite(values: (number | null)[]): number | null {
  const finite = values.filter(isFiniteNumber)
  return finite.length > 0 ? roundTrainingLoad(sum(finite), 2) : null
}

function sum(values: number[]): number {
  return values.reduce((total, value) => total + value, 0)
}
