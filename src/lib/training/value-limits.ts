/** The lowest and the highest valid value. The forms and the server use the same limits. */

import type { ActualValues, PrescriptionTargets } from '../../types/training'

interface Limits {
  min: number
  max: number
}

/** The values that athletes report, and that coaches correct. */
export const ACTUAL_VALUE_LIMITS: Readonly<Record<keyof ActualValues, Limits>> = {
  setsCompleted: { min: 0, max: 1000 },
  repsCompleted: { min: 0, max: 100_000 },
  weightKg: { min: 0, max: 1000 },
  durationMinutes: { min: 0, max: 1440 },
  rpe: { min: 1, max: 10 },
}
/** The number of characters in the reason for a correction. */
export const CORRECTION_REASON_LENGTH: Limits = { min: 3, max: 500 }

/** The values that coaches prescribe. */
export const TARGET_LIMITS: Readonly<Record<keyof PrescriptionTargets, Limits>> = {
  targetSets: { min: 0, max: 100 },
  targetReps: { min: 0, max: 1000 },
  targetWeightKg: { min: 0, max: 1000 },
  targetDurationMinutes: { min: 0, max: 1440 },
  targetRpe: { min: 1, max: 10 },
}
export const MAX_EXERCISE_NOTE_LENGTH = 2000
export const MAX_CANCELLATION_REASON_LENGTH = 1000
