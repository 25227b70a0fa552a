/*
 * Turns request input into the values of a report and builds the records to store from them. The
 * numbers of a block and of an exercise are read by the same function with the same limits. A
 * report record is created first, and its exercise rows are then derived from it. The IDs consist
 * of the plan, block and exercise IDs, so a repeated report yields the same ones.
 */
import { ACTUAL_VALUE_LIMITS } from '../../src/lib/training/value-limits'
import type {
  ActualValues,
  AssignedPlan,
  ExecutionExercisePayload,
  ExecutionResult,
  ExerciseResult,
} from '../../src/types/training'
import type { Input } from '../input'

export function readActualValues(input: Input): ActualValues {
  const readValue = (name: keyof ActualValues) => {
    const { min, max } = ACTUAL_VALUE_LIMITS[name]
    return input.numberOrNull(name, min, max)
  }
  return {
    setsCompleted: readValue('setsCompleted'),
    repsCompleted: readValue('repsCompleted'),
    weightKg: readValue('weightKg'),
    durationMinutes: readValue('durationMinutes'),
    rpe: readValue('rpe'),
  }
}

/**
 * Serves directly as a `map` callback in `execution.ts`, so a second parameter would receive the
 * array index. Whether the block has the exercise is checked later, in `readExercises`.
 */
export function readExerciseValues(input: Input): ExecutionExercisePayload {
  return {
    assignedExerciseId: input.text('assignedExerciseId'),
    completed: input.boolean('completed'),
    ...readActualValues(input),
    notes: input.optionalText('notes'),
  }
}

/** Creates the stored record of a report in which an athlete says what they have done of a block. */
export function createExecutionResult(
  { id: planId, athleteId, day }: AssignedPlan,
  blockId: string,
  report: ActualValues & Pick<ExecutionResult, 'completed' | 'notes'>,
  exercises: ExecutionExercisePayload[],
  updatedAt: string,
): ExecutionResult {
  const result: ExecutionResult = {
    id: getExecutionResultId(planId, blockId),
    athleteId,
    assignedPlanId: planId,
    assignedBlockId: blockId,
    trainingDate: day.dayDate,
    ...report,
    plannedLoad: null,
    actualLoad: null,
    loadCalculation: null,
    latestCorrection: null,
    updatedAt,
    completedAt: report.completed ? updatedAt : null,
  }
  // The rows copy their IDs and `updatedAt` from `result`, so it must be built first.
  return { ...result, exerciseResults: createExerciseResults(result, exercises) }
}

export function createExerciseResults(
  { id, athleteId, assignedPlanId, assignedBlockId, updatedAt }: ExecutionResult,
  exercises: ExecutionExercisePayload[],
): ExerciseResult[] {
  // `updatedAt` comes after the spread, so the time of the report replaces one that a row brings
  // along.
  return exercises.map(exercise => ({
    id: `${id}:${exercise.assignedExerciseId}`,
    executionResultId: id,
    athleteId,
    assignedPlanId,
    assignedBlockId,
    ...exercise,
    updatedAt,
  }))
}

/** Returns the same ID for all reports of a block, so that a new report replaces the earlier one. */
export function getExecutionResultId(planId: string, blockId: string): string {
  return `${planId}:${blockId}`
}
