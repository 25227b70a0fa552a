import type { ReadinessAnswers, ReadinessFlag, ReadinessObservationContext } from './readiness'

export type ReadinessField = keyof ReadinessAnswers

/** The names of answers on a scale. For some of them the highest value is the best, for others the lowest. */
export type ReadinessSubjectiveField =
  'sleepQuality' | 'generalFeeling' | 'fatigueLevel' | 'muscleSoreness' | 'motivationLevel' | 'painLevel'

export type ReadinessContextField = 'sleepHours' | 'restingHr' | 'bodyWeight'

/** The input of an assessment. All of it may be missing or invalid: the result says what was used. */
export interface ReadinessAssessmentInput {
  /** The answers by field name. */
  values?: unknown
  /** The usual values from the athlete's profile. */
  baseline?: { baselineRestingHr?: number | null; baselineWeightKg?: number | null } | null
  /** Usual values that the athlete or the coach has confirmed, by `ReadinessContextField`. */
  personalReferences?: unknown
  entryDate?: string | null
  /** The time of the calculation, with a UTC offset. */
  calculatedAt?: string | null
  timeZone?: string | null
  observationContext?: unknown
}

export interface ReadinessComponent<Field = ReadinessSubjectiveField> {
  field: Field
  /** From 0 (the worst answer) to 100. */
  normalizedScore: number
  weight: number
  contribution: number
}

export interface ReadinessPersonalReference {
  value: number
  confirmed: true
  source: 'athlete_confirmed' | 'coach_confirmed'
}

export interface ReadinessContextMetric {
  value: number | null
  profileBaseline: number | null
  profileBaselineSource: 'missing' | 'profile_unverified'
  personalReference: ReadinessPersonalReference | null
  differenceFromPersonalReference: number | null
}

export type ReadinessTemporalIssue =
  | 'entry_date_missing'
  | 'invalid_entry_date'
  | 'calculated_at_missing'
  | 'invalid_calculated_at'
  | 'invalid_time_zone'
  | 'entry_date_after_calculation'
  | 'observation_context_unknown'
  | 'invalid_observation_context'
  | 'observation_after_calculation'
  | 'observation_date_mismatch'
  | 'observation_time_unknown'
  | 'training_relation_unknown'

/** The times to which the answers refer. `issues` lists missing and contradictory times. */
export interface ReadinessTemporalContext {
  entryDate: string | null
  calculatedAt: string | null
  timeZone: string
  observationContext: ReadinessObservationContext
  observationStatus: 'reported' | 'unknown' | 'invalid'
  issues: ReadinessTemporalIssue[]
}

/** The assessment of one readiness entry. It never changes a plan and is no medical clearance. */
export interface ReadinessCurrentState {
  formulaVersion: 'readiness-state-v2.0'
  /** Null if a required answer is missing. */
  score: number | null
  status: 'review_required' | 'insufficient_data' | 'attention' | 'no_reported_concerns'
  components: ReadinessComponent[]
  flags: ReadinessFlag[]
  dataQuality: {
    requiredAnswersComplete: boolean
    missingRequiredFields: ReadinessField[]
    invalidRequiredFields: ReadinessField[]
    missingContextFields: ReadinessField[]
    invalidContextFields: ReadinessField[]
    observationContext: ReadinessTemporalContext['observationStatus']
    temporalIssues: ReadinessTemporalIssue[]
    unusablePersonalReferences: ReadinessContextField[]
  }
  context: Record<ReadinessContextField, ReadinessContextMetric> &
    Pick<ReadinessTemporalContext, 'observationContext' | 'entryDate' | 'calculatedAt' | 'timeZone'>
  nextAction: 'review_reported_signals' | 'complete_answers' | 'review_attention_items' | 'recorded'
  eligibleForAutomaticPlanChanges: false
  medicalClearance: false
}
