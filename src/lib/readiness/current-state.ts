/*
 * Turns unchecked readiness answers into a result that holds a score, flags, a conclusion and a
 * record of what was unusable. Answers are first split into accepted, missing and invalid ones,
 * and the later steps see only the accepted ones. Flags are raised even if answers are missing,
 * whereas the score needs the full set. Times are judged separately and affect neither score nor
 * status.
 */
import type { ReadinessAnswers } from '../../types/readiness'
import type {
  ReadinessAssessmentInput,
  ReadinessComponent,
  ReadinessContextField,
  ReadinessContextMetric,
  ReadinessCurrentState,
  ReadinessField,
  ReadinessPersonalReference,
  ReadinessSubjectiveField,
} from '../../types/readiness-state'
import { isDefined, isOneOf, isRecord } from '../guards'
import { validNumber } from './readiness-answers'
import { raiseFlags } from './readiness-flags'
import { temporalContext } from './temporal-context'

/**
 * The order is also the order of the components in the result, and the length is the divisor of
 * the mean score. Adding a field therefore changes the weight of the others.
 */
const SUBJECTIVE_FIELDS: readonly ReadinessSubjectiveField[] = [
  'sleepQuality',
  'generalFeeling',
  'fatigueLevel',
  'muscleSoreness',
  'motivationLevel',
  'painLevel',
]
const REQUIRED_FIELDS: readonly ReadinessField[] = [
  ...SUBJECTIVE_FIELDS,
  'sleepHours',
  'illnessFlag',
  'feverFlag',
]
/**
 * These are optional: if they are missing or invalid, they are reported, but the answers still
 * count as complete.
 */
const CONTEXT_FIELDS: readonly ReadinessField[] = ['restingHr', 'bodyWeight']

/**
 * Evaluates the readiness answers of a day: which are valid, the score, and which answers need attention.
 * Invalid answers don't cause an error, but are listed in `dataQuality`.
 */
export function buildReadinessCurrentStateV2(input: ReadinessAssessmentInput): ReadinessCurrentState {
  const required = validateAnswers(input.values, REQUIRED_FIELDS)
  const measured = validateAnswers(input.values, CONTEXT_FIELDS)
  const answers = { ...required.accepted, ...measured.accepted }
  // An invalid answer blocks the score just like a missing one.
  const requiredAnswersComplete = required.missing.length + required.invalid.length === 0

  // Filled by `describe` as a side effect, so the metrics must be built before the result is
  // complete.
  const unusablePersonalReferences: ReadinessContextField[] = []
  // Combines the accepted answer with its two comparison values. A baseline must lie in the same
  // range as the answer itself, otherwise it becomes null.
  const describe = (field: ReadinessContextField, baseline?: number | null): ReadinessContextMetric => {
    const reference = isRecord(input.personalReferences) ? input.personalReferences[field] : null
    const personalReference = parseReference(field, reference)
    // A reference that was never given is no problem. Only one that was given but rejected is
    // reported.
    if (isDefined(reference) && !personalReference) unusablePersonalReferences.push(field)
    return describeMetric(answers[field], validNumber(field, baseline) ? baseline : null, personalReference)
  }
  const metrics = {
    sleepHours: describe('sleepHours'),
    restingHr: describe('restingHr', input.baseline?.baselineRestingHr),
    bodyWeight: describe('bodyWeight', input.baseline?.baselineWeightKg),
  }

  const components = createComponents(answers)
  // Takes the checked baseline from the metrics, not the raw input, so an invalid baseline can't
  // raise a flag.
  const flags = raiseFlags(answers, metrics.restingHr.profileBaseline)
  const { status, nextAction } = getConclusion(flags, requiredAnswersComplete)
  const { entryDate, calculatedAt, timeZone, observationContext, observationStatus, issues } =
    temporalContext(input)
  return {
    formulaVersion: 'readiness-state-v2.0',
    score: requiredAnswersComplete ? getMeanScore(components) : null,
    status,
    components,
    flags,
    dataQuality: {
      requiredAnswersComplete,
      missingRequiredFields: required.missing,
      invalidRequiredFields: required.invalid,
      missingContextFields: measured.missing,
      invalidContextFields: measured.invalid,
      observationContext: observationStatus,
      temporalIssues: issues,
      unusablePersonalReferences,
    },
    context: { ...metrics, observationContext, entryDate, calculatedAt, timeZone },
    nextAction,
    eligibleForAutomaticPlanChanges: false,
    medicalClearance: false,
  }
}

/**
 * Sorts each field into exactly one of three groups, in the order of `fields`. Fields of `values`
 * that aren't listed are ignored.
 */
function validateAnswers(values: unknown, fields: readonly ReadinessField[]) {
  const given = isRecord(values) ? values : {}
  const accepted: Partial<Record<ReadinessField, unknown>> = {}
  const [missing, invalid]: [ReadinessField[], ReadinessField[]] = [[], []]
  for (const field of fields) {
    const value = given[field]
    if (!isDefined(value)) missing.push(field)
    else if (isAnswer(field, value)) accepted[field] = value
    else invalid.push(field)
  }
  // The cast relies on `isAnswer` having checked each value against the type and range of its own
  // field.
  return { accepted: accepted as Partial<ReadinessAnswers>, missing, invalid }
}

/**
 * Nothing is converted: the text "true" is no answer to a yes/no question, and the text "3" is no
 * number.
 */
function isAnswer(field: ReadinessField, value: unknown): boolean {
  const isQuestion = field === 'illnessFlag' || field === 'feverFlag'
  return isQuestion ? typeof value === 'boolean' : validNumber(field, value)
}

/**
 * Leaves out answers that weren't accepted but keeps a weight of 1/6 for the rest. With five
 * answers, the contributions therefore add up to at most about 83.3, not 100.
 */
function createComponents(answers: Partial<ReadinessAnswers>): ReadinessComponent[] {
  return SUBJECTIVE_FIELDS.flatMap(field => {
    const answer = answers[field]
    // Compares with undefined because 0 is a valid pain level and must not be skipped.
    if (answer === undefined) return []
    const normalizedScore = normalize(field, answer)
    const share = SUBJECTIVE_FIELDS.length
    return [{ field, normalizedScore, weight: 1 / share, contribution: normalizedScore / share }]
  })
}

/**
 * Maps an answer to 0 to 100, where 100 is always the best. A pain level of 3 gives 70, a fatigue
 * level of 2 gives 75 and a sleep quality of 4 gives 75. As these answers are whole numbers, so
 * are the results.
 */
function normalize(field: ReadinessSubjectiveField, answer: number): number {
  if (field === 'painLevel') return (10 - answer) * 10
  const isHighBad = field === 'fatigueLevel' || field === 'muscleSoreness'
  return (isHighBad ? 5 - answer : answer - 1) * 25
}

/**
 * Adds whole numbers and divides only at the end. Otherwise a rounding error could turn an exact half into a
 * lower number.
 */
function getMeanScore(components: readonly ReadinessComponent[]): number {
  const sum = components.reduce((total, { normalizedScore }) => total + normalizedScore, 0)
  // Divides by the number of fields, not of components, so the mean is right only for a complete
  // set. The caller makes sure of that.
  return Math.round(sum / SUBJECTIVE_FIELDS.length)
}

/**
 * Accepts a reference only if `confirmed` is the boolean true, the source is one of the two known
 * ones and the value is in the range of the field. Builds a new object, so that other properties
 * of the input don't reach the result.
 */
function parseReference(field: ReadinessContextField, reference: unknown): ReadinessPersonalReference | null {
  if (!isRecord(reference) || reference['confirmed'] !== true) return null
  const { value, source } = reference
  const isConfirmed = isOneOf(['athlete_confirmed', 'coach_confirmed'], source)
  return isConfirmed && validNumber(field, value) ? { value, confirmed: true, source } : null
}

/**
 * The default turns an answer that wasn't accepted into null. The difference keeps its sign: 70
 * against a reference of 58 gives 12, and a lower measurement gives a negative number.
 */
function describeMetric(
  value: number | null = null,
  profileBaseline: number | null,
  personalReference: ReadinessPersonalReference | null,
): ReadinessContextMetric {
  return {
    value,
    profileBaseline,
    profileBaselineSource: profileBaseline === null ? 'missing' : 'profile_unverified',
    personalReference,
    differenceFromPersonalReference:
      value === null || !personalReference ? null : value - personalReference.value,
  }
}

/**
 * The order of the checks decides. A reported fever asks for a review even if the pain level is
 * missing, but a milder flag gives way to the request to complete the answers. The flag itself
 * stays in the result.
 */
function getConclusion(
  flags: ReadinessCurrentState['flags'],
  isComplete: boolean,
): Pick<ReadinessCurrentState, 'status' | 'nextAction'> {
  if (flags.some(({ severity }) => severity === 'review_required')) {
    return { status: 'review_required', nextAction: 'review_reported_signals' }
  }
  if (!isComplete) return { status: 'insufficient_data', nextAction: 'complete_answers' }
  return flags.length > 0
    ? { status: 'attention', nextAction: 'review_attention_items' }
    : { status: 'no_reported_concerns', nextAction: 'recorded' }
}
