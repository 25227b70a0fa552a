import { CORRECTION_REASON_LENGTH } from '../../src/lib/training/value-limits'
import type {
  ActualValues,
  ExecutionCorrection,
  ExecutionCorrectionField,
  ExecutionCorrectionValues,
  ExecutionExercisePayload,
  ExecutionResult,
} from '../../src/types/training'
import { Refusal } from '../http-error'
import type { Input } from '../input'
import { createExerciseResults, readActualValues } from './execution-values'

const VALUE_FIELDS: readonly (keyof ActualValues)[] = [
  'durationMinutes',
  'repsCompleted',
  'rpe',
  'setsCompleted',
  'weightKg',
]

interface ReportToCorrect {
  currentReport: ExecutionResult
  /** The report as the athlete has sent it, before the first correction. */
  athleteReport: ExecutionResult
}

/**
 * Returns the report with the values that the coach has corrected, and adds the changes to its history. The
 * diary in `notes` doesn't change.
 */
export function correctExecution(
  { athleteReport, currentReport }: ReportToCorrect,
  input: Input,
  exercises: ExecutionExercisePayload[],
  { actorName, createdAt }: Pick<ExecutionCorrection, 'actorName' | 'createdAt'>,
): ExecutionResult {
  const { min, max } = CORRECTION_REASON_LENGTH
  const correctionReason = input.text('correctionReason', max).trim()
  if (correctionReason.length < min)
    throw new Refusal(400, `correctionReason must be at least ${min} characters long`)
  const reportedExercises = currentReport.exerciseResults ?? []
  if (
    !reportedExercises.every(row =>
      exercises.some(exercise => exercise.assignedExerciseId === row.assignedExerciseId),
    )
  ) {
    throw new Refusal(400, 'A complete exercise-level correction is required for this block')
  }

  const completed =
    exercises.length > 0 ? exercises.every(exercise => exercise.completed) : input.boolean('completed')
  const values = readBlockValues(input, currentReport, exercises.length > 0)
  const corrected: ExecutionResult = {
    ...currentReport,
    ...restoreAthleteValues({ ...values, completed }, currentReport, athleteReport),
    latestCorrection: { actorName },
    updatedAt: createdAt,
    completedAt: completed ? (currentReport.completedAt ?? createdAt) : null,
  }
  const findRow = ({ exerciseResults }: ExecutionResult, id: string) =>
    exerciseResults?.find(row => row.assignedExerciseId === id)
  corrected.exerciseResults = createExerciseResults(
    corrected,
    exercises.map(exercise => {
      const { assignedExerciseId: id } = exercise
      return restoreAthleteValues(exercise, findRow(currentReport, id), findRow(athleteReport, id))
    }),
  )
  const correction = { actorName, createdAt, correctionReason, ...listChanges(currentReport, corrected) }
  return { ...corrected, corrections: [correction, ...(currentReport.corrections ?? [])] }
}

/**
 * Reads the values of the block. If the coach corrects single exercises, the request contains no values for
 * the block: its minutes and effort stay as they are.
 */
function readBlockValues(input: Input, currentReport: ExecutionResult, hasExercises: boolean): ActualValues {
  const values = readActualValues(input)
  if (hasExercises) for (const name of VALUE_FIELDS) values[name] ??= currentReport[name]
  return values
}

type ReportedValues = ActualValues & { completed: boolean }

/**
 * Restores the athlete's values if an earlier correction has marked the work as not done, and this one marks
 * it as done without new values.
 */
function restoreAthleteValues<Corrected extends ReportedValues>(
  corrected: Corrected,
  current?: ReportedValues,
  athleteValues?: ReportedValues,
): Corrected {
  const isDoneAgain = corrected.completed && current?.completed === false && athleteValues?.completed === true
  if (!isDoneAgain || VALUE_FIELDS.some(name => corrected[name] !== null)) return corrected
  const values = Object.fromEntries(VALUE_FIELDS.map(name => [name, athleteValues[name]]))
  return { ...corrected, ...values }
}

function listChanges(currentReport: ExecutionResult, corrected: ExecutionResult) {
  const fields: readonly ExecutionCorrectionField[] = ['completed', ...VALUE_FIELDS]
  const changedFields = fields.filter(
    field => getFieldValue(corrected, field) !== getFieldValue(currentReport, field),
  )
  const pick = (from: ExecutionResult): ExecutionCorrectionValues =>
    Object.fromEntries(changedFields.map(field => [field, getFieldValue(from, field)]))
  return { changedFields, before: pick(currentReport), after: pick(corrected) }
}

/**
 * Returns a value for the correction history. If the exercises have this value, returns theirs, for example
 * "60, 40" for two weights.
 */
function getFieldValue(
  report: ExecutionResult,
  field: ExecutionCorrectionField,
): string | number | boolean | null {
  if (field === 'completed' || field === 'notes') return report[field]
  const values = (report.exerciseResults ?? []).map(row => row[field]).filter(value => value !== null)
  return values.length > 1 ? values.join(', ') : (values[0] ?? report[field])
}
