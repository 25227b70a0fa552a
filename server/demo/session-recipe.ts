/** How the team's coaches write a session down. */

export type Texts = readonly [string, ...string[]]

export interface ExerciseRecipe {
  name: string
  sets: number
  reps?: number
  /** Minutes of one set, where time is counted in place of repetitions. */
  round?: number
  /** Part of the athlete's weight class on the bar. */
  load?: number
  rpe: number
  notes?: string
}

export interface BlockRecipe {
  name: string
  type: string
  priority: number
  minutes: number
  rpe: number
  rowKind?: string
  notes?: string
  exercises?: ExerciseRecipe[]
}

/** What a watch calls a session. */
export type WorkoutType = 'strength' | 'wrestling' | 'outdoor-run' | 'pool-swim'

export interface SessionRecipe {
  name: string
  startsAt: string
  workoutType: WorkoutType
  /** How much the session takes out of an athlete, from 0 to 1. */
  strain: number
  /** Of the first block, where the way is what counts. */
  distanceMeters?: number
  blocks: BlockRecipe[]
  /** What athletes write when it went well, and what a coach notes about such a day. */
  comments: Texts
  remarks: Texts
}

export type Style = 'freestyle' | 'greco-roman'

export const warmUp = (notes: string, minutes = 15): BlockRecipe => ({
  name: 'Разминка',
  type: 'activation',
  priority: 2,
  minutes,
  rpe: 3,
  notes,
})

export const coolDown: BlockRecipe = {
  name: 'Заминка и растяжка',
  type: 'mobility',
  priority: 1,
  minutes: 10,
  rpe: 2,
  rowKind: 'recovery',
  notes: 'Дыхание, бёдра, плечевой пояс',
}
