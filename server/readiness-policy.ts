/*
 * Turns the answers of one morning into a score, a status and the reasons for them. Two
 * calculations run on the same answers: a weighted mean of seven of them, and a table of rules
 * that flag single answers. The flags then limit the mean, and the status is read from the limited
 * score, so one serious answer outweighs an otherwise good morning. The flags also supply the
 * reasons.
 */
import { getReadinessReasonLabel } from '../src/lib/readiness/readiness-policy-texts'
import type {
  ReadinessAnswers,
  ReadinessEntry,
  ReadinessFlag,
  ReadinessObservationContext,
  ReadinessStatus,
} from '../src/types/readiness'

/** How much each answer counts, once it is brought to 0 (worst) to 100 (best). */
const WEIGHTED_SCORES: [weight: number, score: (answers: ReadinessAnswers) => number][] = [
  [17, ({ sleepHours }) => Math.max(0, 100 - Math.max(0, 8 - sleepHours) * 18)],
  [10, ({ sleepQuality }) => (sleepQuality - 1) * 25],
  [14, ({ generalFeeling }) => (generalFeeling - 1) * 25],
  [12, ({ fatigueLevel }) => (5 - fatigueLevel) * 25],
  [11, ({ muscleSoreness }) => (5 - muscleSoreness) * 25],
  [8, ({ motivationLevel }) => (motivationLevel - 1) * 25],
  [10, ({ painLevel }) => (10 - painLevel) * 10],
]
/**
 * The weights add up to 82, so the sum is divided by this total to get back to the range of a
 * single score. A weight can change without adjusting the others.
 */
const TOTAL_WEIGHT = WEIGHTED_SCORES.reduce((total, [weight]) => total + weight, 0)

/** A sign that a good sum must not hide; the first rule of an answer that holds gives its flag. */
type FlagRule = [
  field: keyof ReadinessAnswers,
  severity: ReadinessFlag['severity'],
  code: string,
  holds: (answers: ReadinessAnswers, usualRestingHr: number | null) => boolean,
]

/**
 * If a field has two rules, the stricter one must come first: pain of 8 satisfies both pain rules
 * and gives only the first flag. The resting heart rate is compared with the athlete's usual one:
 * if that is 52, the rule holds from 62, and if it is null, never.
 */
const FLAG_RULES: FlagRule[] = [
  ['feverFlag', 'review_required', 'fever_reported', answers => answers.feverFlag],
  ['illnessFlag', 'review_required', 'illness_reported', answers => answers.illnessFlag],
  ['generalFeeling', 'review_required', 'extreme_general_feeling', answers => answers.generalFeeling === 1],
  ['generalFeeling', 'attention', 'low_general_feeling', answers => answers.generalFeeling === 2],
  ['fatigueLevel', 'review_required', 'extreme_fatigue', answers => answers.fatigueLevel === 5],
  ['fatigueLevel', 'attention', 'high_fatigue', answers => answers.fatigueLevel === 4],
  ['muscleSoreness', 'review_required', 'extreme_soreness', answers => answers.muscleSoreness === 5],
  ['muscleSoreness', 'attention', 'high_soreness', answers => answers.muscleSoreness === 4],
  ['sleepQuality', 'review_required', 'extreme_sleep_quality', answers => answers.sleepQuality === 1],
  ['sleepQuality', 'attention', 'poor_sleep_quality', answers => answers.sleepQuality === 2],
  ['motivationLevel', 'attention', 'low_motivation', answers => answers.motivationLevel <= 2],
  ['painLevel', 'review_required', 'high_pain_legacy_threshold', answers => answers.painLevel >= 7],
  ['painLevel', 'attention', 'pain_reported', answers => answers.painLevel >= 1],
  ['sleepHours', 'review_required', 'very_short_sleep_legacy_threshold', answers => answers.sleepHours < 4],
  ['sleepHours', 'attention', 'short_sleep', answers => answers.sleepHours < 6],
  [
    'restingHr',
    'attention',
    'resting_hr_recheck',
    (answers, usual) => usual !== null && answers.restingHr >= usual + 10,
  ],
]

/**
 * A rule for a new field needs an entry here too, or its reason becomes "unknown".
 */
const REASON_OF_FIELD: Partial<Record<keyof ReadinessAnswers, string>> = {
  feverFlag: 'fever',
  illnessFlag: 'illness',
  generalFeeling: 'general_feeling',
  fatigueLevel: 'fatigue',
  muscleSoreness: 'soreness',
  sleepQuality: 'sleep_quality',
  motivationLevel: 'motivation',
  painLevel: 'pain',
  sleepHours: 'sleep_hours',
  restingHr: 'resting_hr',
}

export interface AssessmentContext {
  /** The resting heart rate of the athlete's profile. */
  restingHr: number | null
  calculatedAt: string
  observationContext: ReadinessObservationContext
}

/** What the answers of a morning come to. */
export function assessReadiness(
  answers: ReadinessAnswers,
  { restingHr, calculatedAt, observationContext }: AssessmentContext,
): Pick<ReadinessEntry, 'score' | 'status' | 'explanation' | 'assessment'> {
  const flags = raiseFlags(answers, restingHr)
  // With 6 hours of sleep, no pain and 3 for the other five answers, the sum is 64 × 17 + 50 × 55
  // + 100 × 10 = 4838, and 4838 / 82 gives 59.
  const sum = WEIGHTED_SCORES.reduce((total, [weight, score]) => total + score(answers) * weight, 0)
  // The cap can only lower the score. A mean of 90 with one attention flag becomes 79.
  const score = Math.min(Math.round(sum / TOTAL_WEIGHT), getScoreCap(flags))
  const codes = new Set(flags.map(({ field }) => REASON_OF_FIELD[field] ?? 'unknown'))
  // Several middling answers can give a low score without raising a flag, as in the example with
  // 59. This code keeps such a result from having no explanation.
  if (codes.size === 0 && score < 80) codes.add('low_score')
  return {
    score,
    status: getStatus(score),
    explanation: [...codes].map(code => ({
      code,
      label: getReadinessReasonLabel({ code }, 'en'),
      impact: 0,
    })),
    assessment: { observationContext, calculatedAt, applied: { formulaVersion: 'readiness-v2', flags } },
  }
}

function raiseFlags(answers: ReadinessAnswers, usualRestingHr: number | null): ReadinessFlag[] {
  const flags = new Map<string, ReadinessFlag>()
  for (const [field, severity, code, holds] of FLAG_RULES) {
    // Skips the field once it has a flag, so a milder rule further down can't replace the stricter
    // one.
    if (flags.has(field) || !holds(answers, usualRestingHr)) continue
    flags.set(field, { code, field, value: answers[field], severity })
  }
  // A map keeps the order of insertion, so within one severity the flags follow the order of the
  // rules. The reasons inherit this order, with the most serious first.
  const ofSeverity = (severity: ReadinessFlag['severity']) =>
    [...flags.values()].filter(flag => flag.severity === severity)
  return [...ofSeverity('review_required'), ...ofSeverity('attention')]
}

/** A sign that wants a review always gives red, any other at most yellow. */
function getScoreCap(flags: ReadinessFlag[]): number {
  // 59 and 79 are the highest scores that getStatus still rates red and yellow. Change them
  // together with its limits.
  if (flags.some(({ severity }) => severity === 'review_required')) return 59
  return flags.length > 0 ? 79 : 100
}

function getStatus(score: number): ReadinessStatus {
  if (score < 60) return 'red'
  return score < 80 ? 'yellow' : 'green'
}
