import { html, type Markup } from '../../lib/markup'
import { type NumberRange, numberInput } from '../../lib/number-fields'
import { formatInputValue } from '../../lib/training/day/execution-texts'
import type { ActualValues, PrescriptionTargets } from '../../types/training'

/** One of the five figures of what was done, as athletes report it and coaches correct it. */
export interface ActualField {
  figure: keyof ActualValues
  target: keyof PrescriptionTargets
  /** Names the field of one exercise: "exerciseSets:squat". The field of a block is named by its figure. */
  exercisePart: string
  label: string
  blockLabel: string
  min: number
  /** The server's own limit: a refused figure would hold up the whole report. */
  max: number
  step?: number
}

export const ACTUAL_FIELDS: readonly ActualField[] = [
  {
    figure: 'setsCompleted',
    target: 'targetSets',
    exercisePart: 'Sets',
    label: 'Подх.',
    blockLabel: 'Подходы',
    min: 0,
    max: 1000,
  },
  {
    figure: 'repsCompleted',
    target: 'targetReps',
    exercisePart: 'Reps',
    label: 'Повт.',
    blockLabel: 'Повторы',
    min: 0,
    max: 100_000,
  },
  {
    figure: 'weightKg',
    target: 'targetWeightKg',
    exercisePart: 'Weight',
    label: 'Кг',
    blockLabel: 'Вес, кг',
    min: 0,
    max: 1000,
    step: 0.5,
  },
  {
    figure: 'durationMinutes',
    target: 'targetDurationMinutes',
    exercisePart: 'Duration',
    label: 'Мин.',
    blockLabel: 'Минуты',
    min: 0,
    max: 1440,
    // Plans ask for 12.5 minutes, and those of a session are shared out among its blocks in hundredths.
    step: 0.01,
  },
  {
    figure: 'rpe',
    target: 'targetRpe',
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
  /** What the plan asks for: a hint, never a value. */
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
