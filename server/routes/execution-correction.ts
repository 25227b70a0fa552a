import type {
  ExecutionCorrectionField,
  ExecutionCorrectionValues,
  ExecutionResult,
} from '../../src/types/training'
import type { Input } from '../input'
import { Refusal } from '../refusal'
import { createExerciseResults, readActualFigures, readExerciseReport } from './execution-figures'

const FIELDS: readonly ExecutionCorrectionField[] = [
  'completed',
  'durationMinutes',
  'notes',
  'repsCompleted',
  'rpe',
  'setsCompleted',
  'weightKg',
]

/** The coach's figures take the place of the athlete's; the athlete's own words stay as they are. */
export function correctExecution(
  result: ExecutionResult,
  input: Input,
  actorName: string,
  createdAt: string,
): ExecutionResult {
  const correctionReason = input.text('correctionReason', 500).trim()
  if (correctionReason.length < 3)
    throw new Refusal(400, 'correctionReason must be at least 3 characters long')
  const exercises = input.has('exercises') ? input.inputs('exercises').map(readExerciseReport) : []
  const reported = result.exerciseResults ?? []
  if (
    !reported.every(row => exercises.some(exercise => exercise.assignedExerciseId === row.assignedExerciseId))
  ) {
    throw new Refusal(400, 'A complete exercise-level correction is required for this block')
  }

  const corrected = {
    ...result,
    completed: input.flag('completed'),
    ...readActualFigures(input),
    latestCorrection: { actorName },
    updatedAt: createdAt,
  }
  const changedFields = FIELDS.filter(field => corrected[field] !== result[field])
  const pick = (from: ExecutionResult): ExecutionCorrectionValues =>
    Object.fromEntries(changedFields.map(field => [field, from[field]]))
  const correction = {
    actorName,
    createdAt,
    correctionReason,
    changedFields,
    before: pick(result),
    after: pick(corrected),
  }
  return {
    ...corrected,
    corrections: [correction, ...(result.corrections ?? [])],
    exerciseResults: createExerciseResults(corrected, exercises),
  }
}
