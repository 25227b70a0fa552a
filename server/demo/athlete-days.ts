import type { ReadinessAnswers } from '../../src/types/readiness'
import type { DemoDay } from './calendar'
import { isStartDay } from './competitions'
import { type Character, type DemoAthlete, isInjured } from './people'
import { Chance } from './random'
import { getHeldSessions } from './week'

/** One day of an athlete, from which readiness, reports and watch data all follow. */
export interface AthleteDay extends DemoDay {
  /** How hard the day's training was for this athlete, from 0 to 1. */
  strain: number
  answers: ReadinessAnswers
}

interface Traits {
  /** Part of the planned work that the athlete takes on. */
  effort: number
  sleepHours: number
  /** Part of yesterday's fatigue that a night leaves. */
  carryOver: number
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

const STRAIN_OF_A_START = 0.95

/** Hard days lower the next morning, and weeks of them add up. */
export function createAthleteDays(athlete: DemoAthlete, calendar: DemoDay[]): AthleteDay[] {
  const chance = new Chance(athlete.id)
  const traits = TRAITS[athlete.character]
  let fatigue = 0.3
  return calendar.map(day => {
    const answers = answerMorning(
      athlete,
      traits,
      fatigue + getStrainOfWeeks(athlete, day.offset),
      day.offset,
      chance,
    )
    const strain = getPlannedStrain(athlete, day.offset) * traits.effort
    fatigue = fatigue * traits.carryOver + strain * 0.45
    return { ...day, strain, answers }
  })
}

function getPlannedStrain(athlete: DemoAthlete, offset: number): number {
  if (isStartDay(athlete, offset)) return STRAIN_OF_A_START
  return getHeldSessions(athlete, offset).reduce((sum, { strain }) => sum + strain, 0)
}

/** The overreached athlete has slid for three weeks without a word. */
function getStrainOfWeeks({ character }: DemoAthlete, offset: number): number {
  return character === 'overreached' ? Math.max(0, (offset + 20) / 20) * 0.42 : 0
}

function answerMorning(
  athlete: DemoAthlete,
  traits: Traits,
  fatigue: number,
  offset: number,
  chance: Chance,
): ReadinessAnswers {
  const sleepHours = traits.sleepHours - fatigue * 0.9 + chance.between(-0.7, 0.7)
  return {
    sleepHours: toStep(clamp(sleepHours, 4.5, 9.5), 0.5),
    sleepQuality: onScale(sleepHours - 3.4 + chance.between(-0.4, 0.4)),
    generalFeeling: onScale(5.2 - fatigue * 2.6 + chance.between(-0.5, 0.5)),
    fatigueLevel: onScale(1 + fatigue * 3.1 + chance.between(-0.4, 0.6)),
    muscleSoreness: onScale(1 + fatigue * 2.9 + chance.between(-0.4, 0.6)),
    motivationLevel: onScale(traits.motivation - fatigue * 0.9 + chance.between(-0.3, 0.5)),
    restingHr: Math.round(athlete.restingHr + fatigue * 9 + chance.between(-2, 2)),
    bodyWeight: getBodyWeight(athlete, offset, chance),
    painLevel: getPain(athlete, offset),
    illnessFlag: false,
    feverFlag: false,
  }
}

/** Most weigh a little more than their class. */
export function getUsualWeight({ weightClass }: DemoAthlete): number {
  return Number((weightClass * 1.022).toFixed(1))
}

/** One has to come down to the class in time for the cup. */
function getBodyWeight(athlete: DemoAthlete, offset: number, chance: Chance): number {
  const isCutting = athlete.character === 'cutting weight'
  const weight = isCutting
    ? athlete.weightClass + clamp(2.2 - offset * 0.06, 0.6, 4.6)
    : getUsualWeight(athlete)
  return Number((weight + chance.between(-0.3, 0.3)).toFixed(1))
}

/** By now the hurt knee speaks up on two days of three. */
function getPain(athlete: DemoAthlete, offset: number): number {
  if (athlete.character === 'overreached') return offset > -4 ? 2 : 0
  if (!isInjured(athlete, offset)) return 0
  if (offset < -12) return offset < -28 ? 4 : 2
  return offset % 3 === 0 ? 0 : 1
}

function onScale(value: number): number {
  return clamp(Math.round(value), 1, 5)
}

function toStep(value: number, step: number): number {
  return Math.round(value / step) * step
}

function clamp(value: number, lowest: number, highest: number): number {
  return Math.min(highest, Math.max(lowest, value))
}
