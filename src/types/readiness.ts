export type ReadinessStatus = 'green' | 'yellow' | 'red'

export type TrainingRelation = 'unknown' | 'before_training' | 'after_training' | 'rest_day'

export interface ReadinessObservationContext {
  /** A moment the athlete reported; never derived from the entry's day or the save time. */
  observedAt: string | null
  trainingRelation: TrainingRelation
}

/** The eleven answers of the morning. */
export interface ReadinessAnswers {
  sleepHours: number
  sleepQuality: number
  generalFeeling: number
  fatigueLevel: number
  muscleSoreness: number
  motivationLevel: number
  restingHr: number
  bodyWeight: number
  painLevel: number
  illnessFlag: boolean
  feverFlag: boolean
}

export interface ReadinessPayload extends ReadinessAnswers {
  entryDate: string
  observationContext: ReadinessObservationContext
}

export interface ReadinessReason {
  code: string
  label: string
  impact: number
}

export interface ReadinessFlag {
  code: string
  field: keyof ReadinessAnswers
  value: number | boolean
  severity: 'review_required' | 'attention'
}

export interface ReadinessAppliedPolicy {
  formulaVersion: string
  flags?: ReadinessFlag[] | null
}

export interface ReadinessAssessment {
  observationContext?: ReadinessObservationContext
  calculatedAt?: string
  applied?: ReadinessAppliedPolicy
}

/** The saved record, shown as the server made it and never recomputed. */
export interface ReadinessEntry extends ReadinessAnswers {
  athleteId: string
  entryDate: string
  score: number
  status: ReadinessStatus
  explanation: ReadinessReason[]
  assessment?: ReadinessAssessment
}

/** One saved fact in words. "neutral" is a plain answer; the others come from a flag of the server. */
export interface ReadinessFactorRow {
  label: string
  value: string
  detail: string
  severity: 'risk' | 'watch' | 'neutral'
}
