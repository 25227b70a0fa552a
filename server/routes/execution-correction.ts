import type {
  ActualFigures,
  ExecutionCorrection,
  ExecutionCorrectionField,
  ExecutionCorrectionValues,
  ExecutionExercisePayload,
  ExecutionResult,
} from '../../src/types/training'
import type { Input } from '../input'
import { Refusal } from '../refusal'
import { createExerciseResults, readActualFigures } from './execution-figures'

const FIGURES: readonly (keyof ActualFigures)[] = [
  'durationMinutes',
  'repsCompleted',
  'rpe',
  'setsCompleted',
  'weightKg',
]

interface CorrectedReport {
  result: ExecutionResult
  /** As the athlete reported it, before any correction. */
  own: ExecutionResult
}

/** The coach's figures take the place of the athlete's; the athlete's own words stay as they are. */
export function correctExecution(
  { own, result }: CorrectedReport,
  input: Input,
  exercises: ExecutionExercisePayload[],
  { actorName, createdAt }: Pick<ExecutionCorrection, 'actorName' | 'createdAt'>,
): ExecutionResult {
  const correctionReason = input.text('correctionReason', 500).trim()
  if (correctionReason.length < 3)
    throw new Refusal(400, 'correctionReason must be at least 3 characters long')
  const reported = result.exerciseResults ?? []
  if (
    !reported.every(row => exercises.some(exercise => exercise.assignedExerciseId === row.assignedExerciseId))
  ) {
    throw new Refusal(400, 'A complete exercise-level correction is required for this block')
  }

  const completed =
    exercises.length > 0 ? exercises.every(exercise => exercise.completed) : input.flag('completed')
  const figures = readBlockFigures(input, result, exercises.length > 0)
  const corrected: ExecutionResult = {
    ...result,
    ...bringBack({ ...figures, completed }, result, own),
    latestCorrection: { actorName },
    updatedAt: createdAt,
    completedAt: completed ? (result.completedAt ?? createdAt) : null,
  }
  const findRow = ({ exerciseResults }: ExecutionResult, id: string) =>
    exerciseResults?.find(row => row.assignedExerciseId === id)
  corrected.exerciseResults = createExerciseResults(
    corrected,
    exercises.map(exercise => {
      const { assignedExerciseId: id } = exercise
      return bringBack(exercise, findRow(result, id), findRow(own, id))
    }),
  )
  const correction = { actorName, createdAt, correctionReason, ...describeChanges(result, corrected) }
  return { ...corrected, corrections: [correction, ...(result.corrections ?? [])] }
}

/**
 * A correction by exercises names no figures of the block, which takes none away: the minutes and the effort of
 * the session stand there.
 */
function readBlockFigures(input: Input, result: ExecutionResult, hasExercises: boolean): ActualFigures {
  const figures = readActualFigures(input)
  if (hasExercises) for (const name of FIGURES) figures[name] ??= result[name]
  return figures
}

type Fact = ActualFigures & { completed: boolean }

/** What was taken for not done has no figures; once it counts as done again, the athlete's own are back. */
function bringBack<Corrected extends Fact>(corrected: Corrected, before?: Fact, own?: Fact): Corrected {
  const isBack = corrected.completed && before?.completed === false && own?.completed === true
  if (!isBack || FIGURES.some(name => corrected[name] !== null)) return corrected
  const figures = Object.fromEntries(FIGURES.map(name => [name, own[name]]))
  return { ...corrected, ...figures }
}

function describeChanges(result: ExecutionResult, corrected: ExecutionResult) {
  const fields: readonly ExecutionCorrectionField[] = ['completed', ...FIGURES]
  const changedFields = fields.filter(field => readField(corrected, field) !== readField(result, field))
  const pick = (from: ExecutionResult): ExecutionCorrectionValues =>
    Object.fromEntries(changedFields.map(field => [field, readField(from, field)]))
  return { changedFields, before: pick(result), after: pick(corrected) }
}

/** Where exercises name a figure, theirs are told: "60, 40" for two weights. */
function readField(
  result: ExecutionResult,
  field: ExecutionCorrectionField,
): string | number | boolean | null {
  if (field === 'completed' || field === 'notes') return result[field]
  const figures = (result.exerciseResults ?? []).map(row => row[field]).filter(figure => figure !== null)
  return figures.length > 1 ? figures.join(', ') : (figures[0] ?? result[field])
}
