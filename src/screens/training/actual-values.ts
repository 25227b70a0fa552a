import { readOptionalNumber } from '../../lib/forms'
import type { ActualValues } from '../../types/training'
import { ACTUAL_FIELDS, type ActualField } from './actual-fields.view'

/** `notes` is always empty here. The athlete's comment is part of the session diary. */
type EnteredValues = ActualValues & { notes: string }

/** Reads the values of a whole block from a form. */
export function readBlockValues(form: HTMLFormElement): EnteredValues {
  return readActualValues(form, ({ valueName }) => valueName)
}

/**
 * Reads the values of one exercise. `prefix` is the beginning of the field names, for example "exercise" in
 * "exerciseSets:squat".
 */
export function readExerciseValues(form: HTMLFormElement, prefix: string, exerciseId: string): EnteredValues {
  return readActualValues(form, ({ exercisePart }) => `${prefix}${exercisePart}:${exerciseId}`)
}

/** Returns the values sorted by name, so that equal values always produce equal reports. */
function readActualValues(
  form: HTMLFormElement,
  getFieldName: (field: ActualField) => string,
): EnteredValues {
  const values = ACTUAL_FIELDS.map(field => [field.valueName, readOptionalNumber(form, getFieldName(field))])
  return Object.fromEntries([...values, ['notes', '']].sort())
}
