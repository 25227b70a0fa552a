import type {
  ActualFigures,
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

/** Every load figure on any screen is rounded by this. */
export function roundLoad(value: number): number {
  return roundTrainingLoad(value)
}

/** What the server stored with the fact holds over the phone's own estimate. */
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

/** A load that the server stored without its calculation holds over the phone's own. */
export function pickActualLoad(result: ExecutionResult | null, calculation: TrainingLoadEstimate): number {
  const storedLoad = result?.loadCalculation ? null : result?.actualLoad
  return roundLoad(storedLoad ?? calculation.internalLoad)
}

/** How the actual load was found; with a stored load alone the method is the phone's own. */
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

const NOTHING_REPORTED: ActualFigures & { completed: boolean } = {
  completed: false,
  setsCompleted: null,
  repsCompleted: null,
  weightKg: null,
  durationMinutes: null,
  rpe: null,
}
