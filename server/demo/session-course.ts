import { estimateTrainingBlockLoad } from '../../src/lib/training/day/training-load-calculation'
import type { DiaryBlocker } from '../../src/types/diary'
import type { AssignedPlan, AssignedSession } from '../../src/types/training'
import type { AthleteDay } from './athlete-days'
import { minutesAfter } from './calendar'
import { SETBACKS, type Setback, TODAY, YESTERDAY } from './diary-texts'
import { type Character, type DemoAthlete, isInjured } from './people'
import type { Chance } from './random'
import type { SessionRecipe } from './session-recipe'

/** A session that an athlete has been through. */
export interface TrainedSession {
  plan: AssignedPlan
  session: AssignedSession
  recipe: SessionRecipe
}

/** How it went: the diary and the watch tell of the same session. */
export interface SessionCourse extends Setback {
  trouble: DiaryBlocker
  startsAt: string
  minutes: number
  /** How hard the session as a whole was, from 1 to 10. */
  rpe: number
  /** The felt effort of each part against the planned one. */
  hardness: number
}

/** Part of the planned time that an athlete spends when nothing comes between. */
const THOROUGHNESS: Partial<Record<Character, number>> = { eager: 1.08 }

const HARDNESS: Record<DiaryBlocker, number> = {
  none: 1,
  fatigue: 1.12,
  pain_or_restriction: 0.85,
  time_or_conditions: 1,
  unclear_task: 1,
}

export function createCourse(
  athlete: DemoAthlete,
  day: AthleteDay,
  { session, recipe }: TrainedSession,
  plannedStart: string,
  chance: Chance,
): SessionCourse {
  const told = (isYesterday(day) ? YESTERDAY : day.offset === 0 ? TODAY : {})[athlete.login]
  const trouble = told?.trouble ?? pickTrouble(athlete, day, chance)
  const setback = told ?? pickSetback(trouble, recipe, chance)
  const hardness = HARDNESS[trouble] * (isOverreached(athlete, day) ? 1.05 : 1) * chance.between(0.96, 1.04)

  // Rows without a load, such as a talk at the mat, are no training time.
  const loaded = session.blocks.filter(block => estimateTrainingBlockLoad(block) > 0)
  const plannedMinutes = loaded.reduce((sum, block) => sum + (block.targetDurationMinutes ?? 0), 0)
  const plannedLoad = loaded.reduce((sum, block) => sum + estimateTrainingBlockLoad(block), 0)
  const pace = (THOROUGHNESS[athlete.character] ?? 1) * chance.between(0.95, 1.05)
  return {
    ...setback,
    trouble,
    startsAt: minutesAfter(plannedStart, setback.minutesLate ?? 0),
    minutes: Math.round(plannedMinutes * setback.share * pace),
    rpe: told?.rpe ?? toRpe((plannedLoad / plannedMinutes) * hardness),
    hardness,
  }
}

export function toRpe(value: number): number {
  return Math.min(10, Math.max(1, Math.round(value)))
}

export function isYesterday({ offset }: AthleteDay): boolean {
  return offset === -1
}

function pickTrouble(athlete: DemoAthlete, day: AthleteDay, chance: Chance): DiaryBlocker {
  if (isInjured(athlete, day.offset) && chance.happens(0.3)) return 'pain_or_restriction'
  if (isOverreached(athlete, day)) return 'fatigue'
  if (day.answers.fatigueLevel >= 4 && chance.happens(0.6)) return 'fatigue'
  if (chance.happens(0.04)) return 'time_or_conditions'
  return chance.happens(0.015) ? 'unclear_task' : 'none'
}

function pickSetback(trouble: DiaryBlocker, recipe: SessionRecipe, chance: Chance): Setback {
  if (trouble !== 'none') return chance.pick(SETBACKS[trouble][recipe.workoutType])
  const comment = chance.happens(0.25) ? '' : chance.pick(recipe.comments)
  return { comment, completion: 'completed', share: 1 }
}

/** Three weeks of too much work show in every session of the last nine days. */
function isOverreached({ character }: DemoAthlete, { offset }: AthleteDay): boolean {
  return character === 'overreached' && offset > -9
}
