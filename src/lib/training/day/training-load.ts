import type {
  ActualValues,
  AssignedBlock,
  ExecutionResult,
  TrainingLoadEstimate,
} from '../../../types/training'
import { getExerciseResult } from '../training-records'
import {
  calculateTrainingActualLoad,
  estimateTrainingBlockLoad,
  roundTrainingLoad,
} from './training-load-calculation'

/** Rounds a load to one decimal. Use it for every load that is shown, so that all screens agree. */
export function roundLoad(value: number): number {
  return roundTrainingLoad(value)
}

/** Returns the planned load that the server stored with the result, or else an estimate from the plan. */
export function getExecutionBlockPlannedLoad(block: AssignedBlock, result: ExecutionResult | null): number {
  return roundLoad(result?.plannedLoad ?? estimateTrainingBlockLoad(block))
}

export function getExecutionBlockActualLoad(
  block: AssignedBlock,
  result: ExecutionResult | null,
  plannedLoad = getExecutionBlockPlannedLoad(block, result),
): number {
  return pickActualLoad(result, getExecutionBlockLoadCalculation(block, result, plannedLoad))
}

/**
 * Returns the actual load. This is the load of `calculation`, unless the server has stored a load without a
 * calculation.
 */
export function pickActualLoad(result: ExecutionResult | null, calculation: TrainingLoadEstimate): number {
  const storedLoad = result?.loadCalculation ? null : result?.actualLoad
  return roundLoad(storedLoad ?? calculation.internalLoad)
}

/**
 * Returns the load calculation that the server stored with the result, or else calculates one from the
 * result.
 */
export function getExecutionBlockLoadCalculation(
  block: AssignedBlock,
  result: ExecutionResult | null,
  plannedLoad = getExecutionBlockPlannedLoad(block, result),
): TrainingLoadEstimate {
  if (result?.loadCalculation) return result.loadCalculation
  const exercises = block.exercises ?? []
  return calculateTrainingActualLoad({
    ...(result ?? NOTHING_REPORTED),
    plannedLoad,
    assignedExerciseCount: exercises.length,
    exercises: exercises.map(exercise => ({
      ...exercise,
      ...(getExerciseResult(result, exercise.id) ?? NOTHING_REPORTED),
      assignedExerciseId: exercise.id,
    })),
  })
}

const NOTHING_REPORTED: ActualValues & { completed: boolean } = {
  completed: false,
  setsCompleted: null,
  repsCompleted: null,
  weightKg: null,
  durationMinutes: null,
  rpe: null,
}
