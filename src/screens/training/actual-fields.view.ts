import { html, type Markup } from '../../lib/markup'
import { type NumberRange, numberInput } from '../../lib/number-fields'
import { formatInputValue } from '../../lib/training/day/execution-texts'
import type { ActualValues, PrescriptionTargets } from '../../types/training'

/**
 * The input field for a value that athletes report about a block or exercise, such as the number of sets.
 * Coaches correct the values in the same fields.
 */
export interface ActualField {
  valueName: keyof ActualValues
  targetName: keyof PrescriptionTargets
  /**
   * The middle part of the field name for an exercise: "Sets" in "exerciseSets:squat". For a whole block, the
   * field name is `valueName`.
   */
  exercisePart: string
  label: string
  blockLabel: string
  min: number
  /** The limit of the server, which refuses the whole report if a value is higher. */
  max: number
  step?: number
}

export const ACTUAL_FIELDS: readonly ActualField[] = [
  {
    valueName: 'setsCompleted',
    targetName: 'targetSets',
    exercisePart: 'Sets',
    label: 'Подх.',
    blockLabel: 'Подходы',
    min: 0,
    max: 1000,
  },
  {
    valueName: 'repsCompleted',
    targetName: 'targetReps',
    exercisePart: 'Reps',
    label: 'Повт.',
    blockLabel: 'Повторы',
    min: 0,
    max: 100_000,
  },
  {
    valueName: 'weightKg',
    targetName: 'targetWeightKg',
    exercisePart: 'Weight',
    label: 'Кг',
    blockLabel: 'Вес, кг',
    min: 0,
    max: 1000,
    step: 0.5,
  },
  {
    valueName: 'durationMinutes',
    targetName: 'targetDurationMinutes',
    exercisePart: 'Duration',
    label: 'Мин.',
    blockLabel: 'Минуты',
    min: 0,
    max: 1440,
    // Allows hundredths, because the minutes of a session are divided among its blocks.
    step: 0.01,
  },
  {
    valueName: 'rpe',
    targetName: 'targetRpe',
    exercisePart: 'Rpe',
    label: 'RPE',
    blockLabel: 'RPE',
    min: 1,
    max: 10,
  },
]

interface NumberField extends NumberRange {
  name: string
  label: string
  value: number | null | undefined
  /** The planned value, shown as a hint in the empty field. */
  placeholder?: number | null
  isDisabled?: boolean
}

export function renderNumberField(field: NumberField): Markup {
  const { isDisabled, label, name, placeholder, value } = field
  return html`<label>${label}<input
    name="${name}" ${numberInput(field)} value="${formatInputValue(value)}"
    ${placeholder != null && html`placeholder="${placeholder}"`} ${isDisabled && 'disabled'}
  ></label>`
}
