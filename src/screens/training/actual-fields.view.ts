import { html, type Markup } from '../../lib/markup'
import { type NumberRange, numberInput } from '../../lib/number-fields'
import { formatInputValue } from '../../lib/training/day/execution-texts'
import { ACTUAL_VALUE_LIMITS } from '../../lib/training/value-limits'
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
    ...ACTUAL_VALUE_LIMITS.setsCompleted,
  },
  {
    valueName: 'repsCompleted',
    targetName: 'targetReps',
    exercisePart: 'Reps',
    label: 'Повт.',
    blockLabel: 'Повторы',
    ...ACTUAL_VALUE_LIMITS.repsCompleted,
  },
  {
    valueName: 'weightKg',
    targetName: 'targetWeightKg',
    exercisePart: 'Weight',
    label: 'Кг',
    blockLabel: 'Вес, кг',
    ...ACTUAL_VALUE_LIMITS.weightKg,
    step: 0.5,
  },
  {
    valueName: 'durationMinutes',
    targetName: 'targetDurationMinutes',
    exercisePart: 'Duration',
    label: 'Мин.',
    blockLabel: 'Минуты',
    ...ACTUAL_VALUE_LIMITS.durationMinutes,
    // Allows hundredths, because the minutes of a session are divided among its blocks.
    step: 0.01,
  },
  {
    valueName: 'rpe',
    targetName: 'targetRpe',
    exercisePart: 'Rpe',
    label: 'RPE',
    blockLabel: 'RPE',
    ...ACTUAL_VALUE_LIMITS.rpe,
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

/** Renders a number field. If it is disabled and empty, it is only for screen readers. */
export function renderNumberField(field: NumberField): Markup {
  const { isDisabled, label, name, placeholder, value } = field
  return html`<label class="${isDisabled && formatInputValue(value) === '' && 'visually-hidden'}">${label}<input
    name="${name}" ${numberInput(field)} value="${formatInputValue(value)}"
    ${placeholder != null && html`placeholder="${placeholder}"`} ${isDisabled && 'disabled'}
  ></label>`
}
