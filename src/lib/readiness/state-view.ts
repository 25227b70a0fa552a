/*
 * Turns a finished readiness assessment into display texts in one language.
 * `getReadinessStateView` picks the copy and a number formatter once and passes both to the
 * helpers for flags, data quality and context metrics. The helpers keep no state and calculate no
 * readiness values: they choose sentences by codes, null checks and empty lists. Wording comes
 * from the copy, so the order and selection of sentences is what is decided here.
 */
import type { ReadinessFlag } from '../../types/readiness'
import type {
  ReadinessContextField,
  ReadinessContextMetric,
  ReadinessCurrentState,
} from '../../types/readiness-state'
import type { CopyLanguage } from '../copy-language'
import { isOneOf } from '../guards'
import { type StateViewCopy, stateViewCopy } from './state-view.copy'

export interface ReadinessStateView {
  title: string
  statusLabel: string
  statusDescription: string
  /** The label for the score. The score itself is in the assessment. */
  scoreLabel: string
  scoreDescription: string
  /**
   * `code` and `severity` pass through untranslated, so clients can branch on them without parsing
   * the label.
   */
  flags: (Pick<ReadinessFlag, 'code' | 'severity'> & { label: string; description: string })[]
  qualityItems: string[]
  contextItems: { label: string; value: string; note: string }[]
  nextActionLabel: string
  limitations: string[]
}

type FormatNumber = (value: number) => string

const LANGUAGES: readonly CopyLanguage[] = ['ru', 'bg', 'en']
/**
 * Sets the order of `contextItems`. The tests find the weight at index 2, so reordering this list
 * changes what clients see at a position.
 */
const METRICS: readonly ReadinessContextField[] = ['sleepHours', 'restingHr', 'bodyWeight']
const LEGACY_THRESHOLDS = new Set(['high_pain_legacy_threshold', 'very_short_sleep_legacy_threshold'])

/**
 * Describes an assessment in texts, for clients that show all of it. Languages other than Russian, Bulgarian
 * and English get English texts, but their own number format.
 */
export function getReadinessStateView(
  assessment: ReadinessCurrentState,
  language: string,
): ReadinessStateView {
  const copy = stateViewCopy[isOneOf(LANGUAGES, language) ? language : 'en']
  // `format` can be taken off the formatter because its getter returns a bound function.
  // `language` must be a well-formed language tag: one such as `en_US`, with an underscore, makes
  // the constructor throw a RangeError.
  const { format } = new Intl.NumberFormat(language, { maximumFractionDigits: 2 })
  const { context, dataQuality, flags, nextAction, status } = assessment
  return {
    title: copy.title,
    statusLabel: copy.statuses[status],
    statusDescription: copy.descriptions[status],
    scoreLabel: copy.scoreLabel,
    scoreDescription: copy.scoreDescription,
    flags: flags.map(flag => describeFlag(flag, copy, format)),
    qualityItems: describeQuality(dataQuality, copy),
    contextItems: METRICS.map(metric => ({
      label: copy.metricLabels[metric],
      value: formatMetric(metric, context[metric].value, copy, format),
      note: describeMetric(context[metric], copy, format),
    })),
    nextActionLabel: copy.actions[nextAction],
    limitations: [...copy.limitations],
  }
}

function describeFlag(
  { code, severity, value }: ReadinessFlag,
  copy: StateViewCopy,
  format: FormatNumber,
): ReadinessStateView['flags'][number] {
  // The cast switches off the compiler's check that the copy has a text for this code. A new flag
  // code needs an entry in `copy.flags`, otherwise its label is undefined.
  const label = copy.flags[code as keyof StateViewCopy['flags']]
  return {
    code,
    severity,
    label: typeof value === 'number' ? `${label} (${format(value)})` : label,
    description: getFlagDescription(code, copy),
  }
}

/**
 * Picks one of three shared descriptions: the one for the heart rate recheck, the one for the two
 * legacy threshold codes, or the general one for any other code.
 */
function getFlagDescription(code: string, copy: StateViewCopy): string {
  if (code === 'resting_hr_recheck') return copy.hrDescription
  return LEGACY_THRESHOLDS.has(code) ? copy.legacyThreshold : copy.flagDescription
}

/**
 * Builds the lines in a fixed order: complete answers, missing and invalid required fields,
 * missing and invalid context, time, then references. Empty lists add no line, but the time line
 * is present in each result.
 */
function describeQuality(quality: ReadinessCurrentState['dataQuality'], copy: StateViewCopy): string[] {
  const lists = [
    [copy.missing, quality.missingRequiredFields],
    [copy.invalid, quality.invalidRequiredFields],
    [copy.missingContext, quality.missingContextFields],
    [copy.invalidContext, quality.invalidContextFields],
  ] as const
  const times = { invalid: copy.invalidTime, unknown: copy.unknownTime, reported: copy.reportedTime }
  // With complete answers, no weight and an unknown time, this gives three lines: the completeness
  // text, the missing context line naming the weight, and the text for the unknown time.
  return [
    ...(quality.requiredAnswersComplete ? [copy.complete] : []),
    ...lists
      .filter(([, fields]) => fields.length > 0)
      .map(([label, fields]) => `${label}: ${fields.map(field => copy.fields[field]).join(', ')}.`),
    times[quality.observationContext],
    ...(quality.unusablePersonalReferences.length > 0 ? [copy.unusableReferences] : []),
  ]
}

function formatMetric(
  metric: ReadinessContextField,
  value: number | null,
  copy: StateViewCopy,
  format: FormatNumber,
): string {
  // Only null counts as unknown. A value of 0 is still shown with its unit.
  return value === null ? copy.unknown : `${format(value)} ${copy.units[metric]}`
}

function describeMetric(
  { differenceFromPersonalReference, personalReference, profileBaseline }: ReadinessContextMetric,
  copy: StateViewCopy,
  format: FormatNumber,
): string {
  const sentences = [copy.contextOnly]
  // The sentence about a missing baseline appears only if there is neither a profile value nor a
  // personal reference. A profile value and a reference can both be listed, in this order.
  if (profileBaseline !== null) sentences.push(`${copy.profile}: ${format(profileBaseline)}.`)
  else if (!personalReference) sentences.push(`${copy.noProfile}.`)
  if (personalReference) sentences.push(`${copy.confirmed}: ${format(personalReference.value)}.`)
  // Compares with null because a difference of 0 is a real result and must still be shown.
  if (differenceFromPersonalReference !== null) {
    sentences.push(`${copy.delta}: ${format(differenceFromPersonalReference)}.`)
  }
  return sentences.join(' ')
}
