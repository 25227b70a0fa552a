import type { ReadinessAnswers } from '../../src/types/readiness'
import type { DemoDay } from './calendar'
import { isCompetitionDay } from './competitions'
import { type Character, type DemoAthlete, isInjured } from './people'
import { SeededRandom } from './random'
import { listHeldSessions } from './week'

/** One day of an athlete. The readiness answers, reports and watch data of the day are derived from this. */
export interface AthleteDay extends DemoDay {
  /** How hard the training of the day was for this athlete, from 0 to 1. */
  strain: number
  answers: ReadinessAnswers
}

interface Traits {
  /** The share of the planned work that the athlete does. */
  effort: number
  sleepHours: number
  /** The share of the fatigue that is left after a night. */
  carryOver: number
  /** The usual motivation, from 1 to 5. */
  motivation: number
}

const TRAITS: Record<Character, Traits> = {
  steady: { effort: 0.85, sleepHours: 8, carryOver: 0.35, motivation: 4.4 },
  eager: { effort: 1, sleepHours: 7.9, carryOver: 0.4, motivation: 5 },
  overreached: { effort: 1, sleepHours: 7.4, carryOver: 0.5, motivation: 4 },
  'cutting weight': { effort: 0.85, sleepHours: 7.4, carryOver: 0.45, motivation: 3.8 },
  'back from injury': { effort: 0.55, sleepHours: 8.2, carryOver: 0.35, motivation: 4.2 },
  'never reports': { effort: 0.9, sleepHours: 7.6, carryOver: 0.4, motivation: 4 },
  'short of sleep': { effort: 0.85, sleepHours: 6.1, carryOver: 0.45, motivation: 3.8 },
}

const COMPETITION_STRAIN = 0.95

/**
 * Creates the history of an athlete. A hard day lowers the readiness of the next morning, and several hard
 * days add up.
 */
export function createAthleteDays(athlete: DemoAthlete, calendar: DemoDay[]): AthleteDay[] {
  const random = new SeededRandom(athlete.id)
  const traits = TRAITS[athlete.character]
  let fatigue = 0.3
  return calendar.map(day => {
    const answers = createReadinessAnswers(
      athlete,
      traits,
      fatigue + getAccumulatedStrain(athlete, day.offset),
      day.offset,
      random,
    )
    const strain = getPlannedStrain(athlete, day.offset) * traits.effort
    fatigue = fatigue * traits.carryOver + strain * 0.45
    return { ...day, strain, answers }
  })
}

function getPlannedStrain(athlete: DemoAthlete, offset: number): number {
  if (isCompetitionDay(athlete, offset)) return COMPETITION_STRAIN
  return listHeldSessions(athlete, offset).reduce((sum, { strain }) => sum + strain, 0)
}

/**
 * Returns the fatigue of the overreached athlete, which has been growing for three weeks. It is 0 for the
 * others.
 */
function getAccumulatedStrain({ character }: DemoAthlete, offset: number): number {
  return character === 'overreached' ? Math.max(0, (offset + 20) / 20) * 0.42 : 0
}

function createReadinessAnswers(
  athlete: DemoAthlete,
  traits: Traits,
  fatigue: number,
  offset: number,
  random: SeededRandom,
): ReadinessAnswers {
  const sleepHours = traits.sleepHours - fatigue * 0.9 + random.between(-0.7, 0.7)
  return {
    sleepHours: roundToStep(clamp(sleepHours, 4.5, 9.5), 0.5),
    sleepQuality: toScaleOf5(sleepHours - 3.4 + random.between(-0.4, 0.4)),
    generalFeeling: toScaleOf5(5.2 - fatigue * 2.6 + random.between(-0.5, 0.5)),
    fatigueLevel: toScaleOf5(1 + fatigue * 3.1 + random.between(-0.4, 0.6)),
    muscleSoreness: toScaleOf5(1 + fatigue * 2.9 + random.between(-0.4, 0.6)),
    motivationLevel: toScaleOf5(traits.motivation - fatigue * 0.9 + random.between(-0.3, 0.5)),
    restingHr: Math.round(athlete.restingHr + fatigue * 9 + random.between(-2, 2)),
    bodyWeight: getBodyWeight(athlete, offset, random),
    painLevel: getPainLevel(athlete, offset),
    illnessFlag: false,
    feverFlag: false,
  }
}

/** Returns a weight slightly above the weight class, in kilograms. */
export function getUsualWeight({ weightClass }: DemoAthlete): number {
  return Number((weightClass * 1.022).toFixed(1))
}

/**
 * Returns the weight of the day. One athlete is losing weight before the cup to stay in their weight class.
 */
function getBodyWeight(athlete: DemoAthlete, offset: number, random: SeededRandom): number {
  const isCutting = athlete.character === 'cutting weight'
  const weight = isCutting
    ? athlete.weightClass + clamp(2.2 - offset * 0.06, 0.6, 4.6)
    : getUsualWeight(athlete)
  return Number((weight + random.between(-0.3, 0.3)).toFixed(1))
}

/**
 * Returns the pain from 0 to 10. The knee of the injured athlete has been getting better. In the last 12 days
 * it hurts on two days of three.
 */
function getPainLevel(athlete: DemoAthlete, offset: number): number {
  if (athlete.character === 'overreached') return offset > -4 ? 2 : 0
  if (!isInjured(athlete, offset)) return 0
  if (offset < -12) return offset < -28 ? 4 : 2
  return offset % 3 === 0 ? 0 : 1
}

function toScaleOf5(value: number): number {
  return clamp(Math.round(value), 1, 5)
}

function roundToStep(value: number, step: number): number {
  return Math.round(value / step) * step
}

function clamp(value: number, lowest: number, highest: number): number {
  return Math.min(highest, Math.max(lowest, value))
}
