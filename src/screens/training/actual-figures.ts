import { readOptionalNumber } from '../../lib/forms'
import type { ActualValues } from '../../types/training'
import { ACTUAL_FIELDS, type ActualField } from './actual-fields.view'

/** The words of a report stand in the diary of its session. */
type EnteredFact = ActualValues & { notes: string }

/** What a form says of a block. */
export function readBlockFigures(form: HTMLFormElement): EnteredFact {
  return readFigures(form, ({ figure }) => figure)
}

/** What it says of one exercise, whose fields begin with this word. */
export function readExerciseFigures(form: HTMLFormElement, word: string, exerciseId: string): EnteredFact {
  return readFigures(form, ({ exercisePart }) => `${word}${exercisePart}:${exerciseId}`)
}

/** Reports are written in the order of the names. */
function readFigures(form: HTMLFormElement, nameField: (field: ActualField) => string): EnteredFact {
  const figures = ACTUAL_FIELDS.map(field => [field.figure, readOptionalNumber(form, nameField(field))])
  return Object.fromEntries([...figures, ['notes', '']].sort())
}
