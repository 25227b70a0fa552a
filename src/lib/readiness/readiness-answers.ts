import type { ReadinessAnswers, TrainingRelation } from '../../types/readiness'

export type ReadinessNumber = Exclude<keyof ReadinessAnswers, 'illnessFlag' | 'feverFlag'>

const SCALE = { min: 1, max: 5, isWhole: true }

/**
 * The valid range of each numeric answer, including both limits, for the form and the server. The answers are
 * sent in this order.
 */
export const numericBounds: Record<ReadinessNumber, { min: number; max: number; isWhole: boolean }> = {
  sleepHours: { min: 0, max: 16, isWhole: false },
  sleepQuality: SCALE,
  generalFeeling: SCALE,
  fatigueLevel: SCALE,
  muscleSoreness: SCALE,
  motivationLevel: SCALE,
  restingHr: { min: 30, max: 140, isWhole: true },
  bodyWeight: { min: 20, max: 250, isWhole: false },
  painLevel: { min: 0, max: 10, isWhole: true },
}

/** In the order in which the form lists them. */
export const TRAINING_RELATIONS: readonly TrainingRelation[] = [
  'unknown',
  'before_training',
  'after_training',
  'rest_day',
]

export function validNumber(field: ReadinessNumber, value: unknown): value is number {
  const { min, max, isWhole } = numericBounds[field]
  return typeof value === 'number' && value >= min && value <= max && (!isWhole || Number.isInteger(value))
}
