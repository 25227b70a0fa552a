/*
 * Finds the planned and the actual load of an assigned block from its result, if there is one.
 * Stored values come first; otherwise the block and the reported figures go to the calculation
 * module. The planned load is an input of the actual one, so callers that already have it can pass
 * it on.
 */
import type { ActualFigures, AssignedBlock, ExecutionResult, TrainingLoadEstimate } from '../types/training'
import {
  calculateTrainingActualLoad,
  estimateTrainingBlockLoad,
  roundTrainingLoad,
} from './training-load-calculation'
import { getExerciseResult } from './training-records'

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
  // `??` keeps a stored load of 0; only null or undefined moves on to the next source. The load
  // inside the stored calculation goes before the plain `actualLoad`.
  const storedLoad = result?.loadCalculation?.internalLoad ?? result?.actualLoad
  return roundLoad(storedLoad ?? getExecutionBlockLoadCalculation(block, result, plannedLoad).internalLoad)
}

/** How the actual load was found; with a stored load alone the method is the phone's own. */
export function getExecutionBlockLoadCalculation(
  block: AssignedBlock,
  result: ExecutionResult | null,
  plannedLoad = getExecutionBlockPlannedLoad(block, result),
): TrainingLoadEstimate {
  // A stored calculation is returned as it is, without rounding, and `plannedLoad` has no effect
  // on it.
  if (result?.loadCalculation) return result.loadCalculation
  const exercises = block.exercises ?? []
  return calculateTrainingActualLoad({
    ...readActualFigures(result),
    plannedLoad,
    assignedExerciseCount: exercises.length,
    completed: result?.completed ?? false,
    exercises: exercises.map(exercise => {
      const row = getExerciseResult(result, exercise.id)
      // The order of the spreads matters: the reported figures, nulls included, replace fields of
      // the same name from the assigned exercise.
      return {
        ...exercise,
        ...readActualFigures(row),
        assignedExerciseId: exercise.id,
        completed: row?.completed ?? false,
      }
    }),
  })
}

/**
 * Accepts both a block result and an exercise row. Without a record every figure is null, while a
 * reported 0 stays 0.
 */
function readActualFigures(record: ActualFigures | null): ActualFigures {
  return {
    setsCompleted: record?.setsCompleted ?? null,
    repsCompleted: record?.repsCompleted ?? null,
    weightKg: record?.weightKg ?? null,
    durationMinutes: record?.durationMinutes ?? null,
    rpe: record?.rpe ?? null,
  }
}
