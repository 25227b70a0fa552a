/*
 * Compares two prescriptions and returns the differing values as display text. Both sides are
 * formatted first and then compared as text, so values that look the same to the reader do not
 * count as changed.
 */
import type { ExercisePrescription } from '../../../types/training'

/** One value that a coach has changed in a prescription, as text. */
export interface PrescriptionDifference {
  key: keyof ExercisePrescription
  label: string
  before: string
  after: string
}

/**
 * The order here is the order of the result. Each unit starts with its own space, because it is
 * appended directly to the value.
 */
const FIELDS: readonly { key: keyof ExercisePrescription; label: string; unit: string }[] = [
  { key: 'targetWeightKg', label: 'Вес', unit: ' кг' },
  { key: 'targetSets', label: 'Подходы', unit: '' },
  { key: 'targetReps', label: 'Повторения', unit: '' },
  { key: 'targetDurationMinutes', label: 'Время', unit: ' мин' },
  { key: 'targetRpe', label: 'Усилие RPE', unit: '' },
  { key: 'notes', label: 'Задание', unit: '' },
]

export function describePrescriptionChanges(
  before: ExercisePrescription,
  after: ExercisePrescription,
): PrescriptionDifference[] {
  const differences = FIELDS.map(({ key, label, unit }) => ({
    key,
    label,
    before: formatValue(before[key], unit),
    after: formatValue(after[key], unit),
  }))
  return differences.filter(difference => difference.before !== difference.after)
}

/**
 * Zero is a set value: a weight of 0 gives "0 кг", not "не задано".
 */
function formatValue(value: string | number | null | undefined, unit: string): string {
  return value === null || value === undefined || value === '' ? 'не задано' : `${value}${unit}`
}
