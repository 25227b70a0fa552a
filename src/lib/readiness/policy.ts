/*
 * Turns a day's answers into a weighted score, a status and a training action. Validation and
 * flags come from `buildReadinessCurrentStateV2`; its equal weights are replaced here by separate
 * ones, and sleep is added as a scored field. Flags take away no points but limit the rounded
 * score, and the status follows from the limited score alone. That is how a single flag can change
 * the status of otherwise perfect answers.
 */
import type { ReadinessFlag, ReadinessReason, ReadinessStatus } from '../../types/readiness'
import type {
  ReadinessAssessmentInput,
  ReadinessComponent,
  ReadinessSubjectiveField,
} from '../../types/readiness-state'
import { buildReadinessCurrentStateV2 } from './current-state'
import { READINESS_FLAG_REASONS } from './readiness-policy.copy'
import { getReadinessReasonLabel } from './readiness-policy-texts'

export { getReadinessReasonLabel, getReadinessRecommendation } from './readiness-policy-texts'

type ScoredField = 'sleepHours' | ReadinessSubjectiveField

export interface ReadinessPolicyResult {
  formulaVersion: 'readiness-v2'
  score: number
  status: ReadinessStatus
  /** The score before flags limit it. */
  baseScore: number
  /**
   * Set whenever there are flags, even if the score was already lower and the limit changed
   * nothing.
   */
  scoreCap: number | null
  /**
   * The contributions add up to `baseScore`, not to the rounded and limited `score`.
   */
  components: ReadinessComponent<ScoredField>[]
  flags: ReadinessFlag[]
  explanation: ReadinessReason[]
  trainingAction: 'planned' | 'reduce' | 'hold'
  limitations: readonly string[]
}

/**
 * Relative weights, which needn't add up to 100. Resting heart rate and body weight are absent
 * because they earn no points.
 */
const WEIGHTS: Record<ScoredField, number> = {
  sleepHours: 17,
  sleepQuality: 10,
  generalFeeling: 14,
  fatigueLevel: 12,
  muscleSoreness: 11,
  motivationLevel: 8,
  painLevel: 10,
}
/**
 * Must equal the sum of `WEIGHTS`. Otherwise the shares no longer add up to 1 and the best answers
 * no longer give 100.
 */
const WEIGHT_TOTAL = 82

const ACTIONS = { red: 'hold', yellow: 'reduce', green: 'planned' } as const

/**
 * These texts mention numbers used in the code below, such as the 60/80 limits, the 8 hours and
 * the 18 points per hour, so they must change together with them.
 */
const LIMITATIONS = [
  'Questionnaire-based operational guidance, not a calibrated probability, physiological measurement or medical clearance.',
  'Relative sleep/subjective weights and 60/80 bands are retained heuristics; caps are explicit safety-policy rules, not validated point deductions.',
  'Sleep retains the original 17 relative weight, 8-hour reference and 18-point shortfall slope; longer sleep is not penalized. These are legacy heuristics, not a universal or individually validated sleep target.',
  'Sleep and profile HR can trigger non-compensable flags. HR contributes no points; body weight and calendar do not change the result.',
  'Profile HR is unverified; its existing +10 threshold prompts measurement recheck, never red on its own. No universal HR baseline is substituted.',
  'Current symptoms are considered through reported answers; menstrual dates or phases do not add penalties.',
  'Historical observations are not recalculated or relabelled; improvement in physiological accuracy remains unproven.',
]

/**
 * Calculates the readiness score and what it means for the day's training. Throws if a required answer is
 * missing or invalid.
 */
export function calculateReadinessPolicy(input: ReadinessAssessmentInput): ReadinessPolicyResult {
  const { components: subjective, context, dataQuality, flags } = buildReadinessCurrentStateV2(input)
  const sleepHours = context.sleepHours.value
  // Complete answers include the hours of sleep, so the second check mainly tells the compiler
  // that the value is a number.
  if (!dataQuality.requiredAnswersComplete || sleepHours === null) {
    throw new Error('Readiness requires complete, valid questionnaire answers')
  }

  const scores = [{ field: 'sleepHours' as const, normalizedScore: scoreSleep(sleepHours) }, ...subjective]
  // Divides only at the end, after adding whole numbers, so that an exact half stays exact.
  const sum = scores.reduce(
    (total, { field, normalizedScore }) => total + normalizedScore * WEIGHTS[field],
    0,
  )
  const baseScore = sum / WEIGHT_TOTAL
  const scoreCap = getScoreCap(flags)
  // Rounds before applying the limit. With flags, 79.66 becomes 80 and then 79; without them it
  // stays 80.
  const score = Math.min(Math.round(baseScore), scoreCap ?? 100)
  const status = getStatus(score)
  return {
    formulaVersion: 'readiness-v2',
    score,
    status,
    baseScore,
    scoreCap,
    components: scores.map(({ field, normalizedScore }) => ({
      field,
      normalizedScore,
      weight: WEIGHTS[field] / WEIGHT_TOTAL,
      contribution: (normalizedScore * WEIGHTS[field]) / WEIGHT_TOTAL,
    })),
    flags,
    explanation: buildExplanation(flags, score),
    trainingAction: ACTIONS[status],
    limitations: LIMITATIONS,
  }
}

/**
 * Takes off 18 points for each hour below 8: 7 hours give 82 and 5 hours give 46. Two hours would
 * give -8, which is raised to 0. More than 8 hours still give 100.
 */
function scoreSleep(hours: number): number {
  return Math.max(0, 100 - Math.max(0, 8 - hours) * 18)
}

/**
 * Returns the highest score that the flags allow, or null. An answer that needs a review always leads to the
 * status red, any other flag at best to yellow.
 */
function getScoreCap(flags: readonly ReadinessFlag[]): number | null {
  // 59 and 79 lie just below the limits in `getStatus`. If one of those limits moves, its
  // counterpart here must move too, or a flag no longer forces the status.
  if (flags.some(({ severity }) => severity === 'review_required')) return 59
  return flags.length > 0 ? 79 : null
}

/**
 * Expects the rounded score: a base score of 59.5 has become 60 by now and is yellow, not red.
 */
function getStatus(score: number): ReadinessStatus {
  if (score < 60) return 'red'
  return score < 80 ? 'yellow' : 'green'
}

function buildExplanation(flags: readonly ReadinessFlag[], score: number): ReadinessReason[] {
  // Several flags can share a reason, and the set keeps it once, at the position of the first. The
  // order of the flags is thus the order of the explanation.
  const codes = new Set<string>(flags.map(({ code }) => READINESS_FLAG_REASONS.get(code) ?? 'unknown'))
  // Explains a yellow or red result that no flag accounts for. With flags, their reasons are
  // enough.
  if (codes.size === 0 && score < 80) codes.add('low_score')
  return [...codes].map(code => ({ code, label: getReadinessReasonLabel({ code }, 'en'), impact: 0 }))
}
