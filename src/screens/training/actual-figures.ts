import { readOptionalNumber } from '../../lib/forms'
import type { ActualFigures } from '../../types/training'
import { ACTUAL_FIELDS, type ActualField } from './actual-fields.view'

/** What a form says of a block. */
export function readBlockFigures(form: HTMLFormElement): ActualFigures {
  return readFigures(form, ({ figure }) => figure)
}

/** What it says of one exercise, whose fields begin with this word. */
export function readExerciseFigures(form: HTMLFormElement, word: string, exerciseId: string): ActualFigures {
  return readFigures(form, ({ exercisePart }) => `${word}${exercisePart}:${exerciseId}`)
}

function readFigures(form: HTMLFormElement, nameField: (field: ActualField) => string): ActualFigures {
  const figures = ACTUAL_FIELDS.map(field => [field.figure, readOptionalNumber(form, nameField(field))])
  return Object.fromEntries(figures)
}
