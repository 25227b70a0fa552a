/** Templates for training sessions, from which the plans of the team are created. */

export type Texts = readonly [string, ...string[]]

export interface ExerciseTemplate {
  name: string
  sets: number
  reps?: number
  /** The minutes of one set, for exercises that are measured in time instead of repetitions. */
  setMinutes?: number
  /** The weight on the barbell, as a multiple of the athlete's weight class. */
  weightFactor?: number
  rpe: number
  notes?: string
}

export interface BlockTemplate {
  name: string
  type: string
  priority: number
  minutes: number
  rpe: number
  rowKind?: string
  notes?: string
  exercises?: ExerciseTemplate[]
}

/** The types of workout that a watch records during team training. */
export type WorkoutType = 'strength' | 'wrestling' | 'outdoor-run' | 'pool-swim'

export interface SessionTemplate {
  name: string
  startsAt: string
  workoutType: WorkoutType
  /** How tiring the session is, from 0 to 1. */
  strain: number
  /** The distance of the first block, for a run. */
  distanceMeters?: number
  blocks: BlockTemplate[]
  /** What athletes write about a session without problems, and what coaches write about such a day. */
  athleteComments: Texts
  coachComments: Texts
}

export type Style = 'freestyle' | 'greco-roman'

export const warmUp = (notes: string, minutes = 15): BlockTemplate => ({
  name: 'Разминка',
  type: 'activation',
  priority: 2,
  minutes,
  rpe: 3,
  notes,
})

export const coolDown: BlockTemplate = {
  name: 'Заминка и растяжка',
  type: 'mobility',
  priority: 1,
  minutes: 10,
  rpe: 2,
  rowKind: 'recovery',
  notes: 'Дыхание, бёдра, плечевой пояс',
}
