/*
 * Checks that changed prescription values are listed in the fixed field order with their units,
 * and that unchanged ones are left out.
 */
import { expect, it } from 'vitest'
import type { ExercisePrescription } from '../../../types/training'
import { describePrescriptionChanges } from './prescription-changes'

const before: ExercisePrescription = {
  targetWeightKg: 80,
  targetSets: 3,
  targetReps: null,
  targetDurationMinutes: null,
  targetRpe: 7,
  notes: null,
}

it('lists the values that a coach has changed, before and after', () => {
  // The notes are changed first here but come last in the result, so the order does not depend on
  // the object's keys.
  const after = { ...before, notes: '2×10', targetWeightKg: 82.5, targetReps: 5, targetDurationMinutes: 12 }
  const lines = describePrescriptionChanges(before, after).map(
    row => `${row.label}: ${row.before} → ${row.after}`,
  )
  expect(lines).toEqual([
    'Вес: 80 кг → 82.5 кг',
    'Повторения: не задано → 5',
    'Время: не задано → 12 мин',
    'Задание: не задано → 2×10',
  ])
  // Null and empty notes both read "не задано", so this is no change.
  expect(describePrescriptionChanges(before, { ...before, notes: '' })).toEqual([])
})
