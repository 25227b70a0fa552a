/*
 * Turns the answers of a check-in into warning flags by running them through an ordered table of
 * rules. The table is walked from top to bottom, while a map keyed by field remembers which
 * answers already have a flag, so the order of the rules for one field decides its severity. The
 * flags are then grouped by severity, and each group keeps the order of the table.
 */
import type { ReadinessAnswers, ReadinessFlag } from '../../types/readiness'

/**
 * A condition under which an answer raises a flag, even if the total score is good. Only the first matching
 * rule of each field applies. The answer to a yes/no question is 1 or 0.
 */
type FlagRule = [
  field: keyof ReadinessAnswers,
  severity: ReadinessFlag['severity'],
  code: string,
  matches: (answer: number, baselineRestingHr: number) => boolean,
]

/**
 * For the same field, the stricter rule must stand first. A painLevel of 8 matches both pain rules
 * and becomes review_required only because `pain >= 7` is tried before `pain >= 1`. In the same
 * way, 3.5 hours of sleep is below both 4 and 6.
 */
const FLAG_RULES: FlagRule[] = [
  ['feverFlag', 'review_required', 'fever_reported', reported => reported === 1],
  ['illnessFlag', 'review_required', 'illness_reported', reported => reported === 1],
  ['generalFeeling', 'review_required', 'extreme_general_feeling', feeling => feeling === 1],
  ['generalFeeling', 'attention', 'low_general_feeling', feeling => feeling === 2],
  ['fatigueLevel', 'review_required', 'extreme_fatigue', fatigue => fatigue === 5],
  ['fatigueLevel', 'attention', 'high_fatigue', fatigue => fatigue === 4],
  ['muscleSoreness', 'review_required', 'extreme_soreness', soreness => soreness === 5],
  ['muscleSoreness', 'attention', 'high_soreness', soreness => soreness === 4],
  ['sleepQuality', 'review_required', 'extreme_sleep_quality', quality => quality === 1],
  ['sleepQuality', 'attention', 'poor_sleep_quality', quality => quality === 2],
  ['motivationLevel', 'attention', 'low_motivation', motivation => motivation <= 2],
  ['painLevel', 'review_required', 'high_pain_legacy_threshold', pain => pain >= 7],
  ['painLevel', 'attention', 'pain_reported', pain => pain >= 1],
  ['sleepHours', 'review_required', 'very_short_sleep_legacy_threshold', hours => hours < 4],
  ['sleepHours', 'attention', 'short_sleep', hours => hours < 6],
  ['restingHr', 'attention', 'resting_hr_recheck', (restingHr, baseline) => restingHr >= baseline + 10],
]

/** Returns the flags, starting with those that need a review. Expects valid answers only. */
export function raiseFlags(
  answers: Partial<ReadinessAnswers>,
  baselineRestingHr: number | null,
): ReadinessFlag[] {
  const flags = new Map<string, ReadinessFlag>()
  for (const [field, severity, code, matches] of FLAG_RULES) {
    const value = answers[field]
    // Only undefined counts as unanswered, so 0 and false still reach their rules.
    if (value === undefined || flags.has(field)) continue
    // Number() turns true into 1, which the yes/no rules compare with. Without a baseline the
    // limit is infinite, so no pulse is flagged; with a baseline of 52, a pulse of 62 is flagged
    // and 61 is not.
    const isRaised = matches(Number(value), baselineRestingHr ?? Number.POSITIVE_INFINITY)
    if (isRaised) flags.set(field, { code, field, value, severity })
  }
  const ofSeverity = (severity: ReadinessFlag['severity']) =>
    [...flags.values()].filter(flag => flag.severity === severity)
  return [...ofSeverity('review_required'), ...ofSeverity('attention')]
}
