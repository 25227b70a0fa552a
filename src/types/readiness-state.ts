import type { ReadinessAnswers, ReadinessFlag, ReadinessObservationContext } from './readiness'

export type ReadinessField = keyof ReadinessAnswers

/** Measured on a scale, from bad to good or the other way round. */
export type ReadinessSubjectiveField =
  'sleepQuality' | 'generalFeeling' | 'fatigueLevel' | 'muscleSoreness' | 'motivationLevel' | 'painLevel'

export type ReadinessContextField = 'sleepHours' | 'restingHr' | 'bodyWeight'

/** What is known of one morning. Everything may be missing or wrong: the result says what was of use. */
export interface ReadinessAssessmentInput {
  /** The answers by their names. */
  values?: unknown
  /** What the athlete's profile holds. */
  baseline?: { baselineRestingHr?: number | null; baselineWeightKg?: number | null } | null
  /** A value that athlete or coach confirmed, for each context field. */
  personalReferences?: unknown
  entryDate?: string | null
  /** The moment of the calculation, with an offset. */
  calculatedAt?: string | null
  timeZone?: string | null
  observationContext?: unknown
}

export interface ReadinessComponent<Field = ReadinessSubjectiveField> {
  field: Field
  /** From 0, the worst answer, to 100. */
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

/** When the athlete felt so, as far as the times that came with the answers can be believed. */
export interface ReadinessTemporalContext {
  entryDate: string | null
  calculatedAt: string | null
  timeZone: string
  observationContext: ReadinessObservationContext
  observationStatus: 'reported' | 'unknown' | 'invalid'
  issues: ReadinessTemporalIssue[]
}

/** One morning's report in figures. It allows no training and changes no plan. */
export interface ReadinessCurrentState {
  formulaVersion: 'readiness-state-v2.0'
  /** Null while a required answer is missing. */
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
