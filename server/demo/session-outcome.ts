import { estimateTrainingBlockLoad } from '../../src/lib/training/day/training-load-calculation'
import type { DiaryBlocker } from '../../src/types/diary'
import type { AssignedPlan, AssignedSession } from '../../src/types/training'
import type { AthleteDay } from './athlete-days'
import { addMinutes } from './calendar'
import {
  SCRIPTED_REPORTS_TODAY,
  SCRIPTED_REPORTS_YESTERDAY,
  type ScriptedReport,
  SETBACKS,
  type Setback,
} from './diary-texts'
import { type Character, type DemoAthlete, isInjured } from './people'
import type { SeededRandom } from './random'
import type { SessionTemplate } from './session-template'

/** A training session that has taken place, with its plan and the template from which it was created. */
export interface TrainedSession {
  plan: AssignedPlan
  session: AssignedSession
  template: SessionTemplate
}

/**
 * How a training session went. The report and the watch data are created from the same outcome, so that they
 * match.
 */
export interface SessionOutcome extends Setback {
  blocker: DiaryBlocker
  startsAt: string
  minutes: number
  /** The effort of the whole session, from 1 to 10. */
  rpe: number
  /** The perceived effort of each block, as a multiple of the planned effort. */
  effortFactor: number
}

/** How long athletes train, as a multiple of the planned time. 1 for characters that aren't listed. */
const DURATION_FACTORS: Partial<Record<Character, number>> = { eager: 1.08 }

/** How a problem changes the perceived effort. */
const EFFORT_FACTORS: Record<DiaryBlocker, number> = {
  none: 1,
  fatigue: 1.12,
  pain_or_restriction: 0.85,
  time_or_conditions: 1,
  unclear_task: 1,
}

export function createSessionOutcome(
  athlete: DemoAthlete,
  day: AthleteDay,
  { session, template }: TrainedSession,
  plannedStart: string,
  random: SeededRandom,
): SessionOutcome {
  const scripted = findScriptedReport(athlete, day)
  const blocker = scripted?.blocker ?? pickBlocker(athlete, day, random)
  const setback = scripted ?? pickSetback(blocker, template, random)
  const effortFactor =
    EFFORT_FACTORS[blocker] * (isOverreached(athlete, day) ? 1.05 : 1) * random.between(0.96, 1.04)

  // Excludes blocks without a training load, such as a talk at the mat.
  const loaded = session.blocks.filter(block => estimateTrainingBlockLoad(block) > 0)
  const plannedMinutes = loaded.reduce((sum, block) => sum + (block.targetDurationMinutes ?? 0), 0)
  const plannedLoad = loaded.reduce((sum, block) => sum + estimateTrainingBlockLoad(block), 0)
  const pace = (DURATION_FACTORS[athlete.character] ?? 1) * random.between(0.95, 1.05)
  return {
    ...setback,
    blocker,
    startsAt: addMinutes(plannedStart, setback.minutesLate ?? 0),
    minutes: Math.round(plannedMinutes * setback.share * pace),
    rpe: scripted?.rpe ?? roundRpe((plannedLoad / plannedMinutes) * effortFactor),
    effortFactor,
  }
}

function findScriptedReport({ login }: DemoAthlete, day: AthleteDay): ScriptedReport | undefined {
  if (isYesterday(day)) return SCRIPTED_REPORTS_YESTERDAY[login]
  return day.offset === 0 ? SCRIPTED_REPORTS_TODAY[login] : undefined
}

export function roundRpe(value: number): number {
  return Math.min(10, Math.max(1, Math.round(value)))
}

export function isYesterday({ offset }: AthleteDay): boolean {
  return offset === -1
}

function pickBlocker(athlete: DemoAthlete, day: AthleteDay, random: SeededRandom): DiaryBlocker {
  if (isInjured(athlete, day.offset) && random.isTrueWithProbability(0.3)) return 'pain_or_restriction'
  if (isOverreached(athlete, day)) return 'fatigue'
  if (day.answers.fatigueLevel >= 4 && random.isTrueWithProbability(0.6)) return 'fatigue'
  if (random.isTrueWithProbability(0.04)) return 'time_or_conditions'
  return random.isTrueWithProbability(0.015) ? 'unclear_task' : 'none'
}

function pickSetback(blocker: DiaryBlocker, template: SessionTemplate, random: SeededRandom): Setback {
  if (blocker !== 'none') return random.pick(SETBACKS[blocker][template.workoutType])
  const comment = random.isTrueWithProbability(0.25) ? '' : random.pick(template.athleteComments)
  return { comment, completion: 'completed', share: 1 }
}

/** Returns true for the last nine days of the overreached athlete, who reports fatigue in every session. */
function isOverreached({ character }: DemoAthlete, { offset }: AthleteDay): boolean {
  return character === 'overreached' && offset > -9
}
