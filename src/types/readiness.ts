export type ReadinessStatus = 'green' | 'yellow' | 'red'

export type TrainingRelation = 'unknown' | 'before_training' | 'after_training' | 'rest_day'

export interface ReadinessObservationContext {
  /** A timestamp that the athlete reported. Never derived from `entryDate` or from the time of saving. */
  observedAt: string | null
  trainingRelation: TrainingRelation
}

/** The eleven answers of a readiness entry. */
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

/** A readiness entry as the server saved it. The app never recalculates its score. */
export interface ReadinessEntry extends ReadinessAnswers {
  athleteId: string
  entryDate: string
  score: number
  status: ReadinessStatus
  explanation: ReadinessReason[]
  assessment?: ReadinessAssessment
}

/** One value of a readiness entry as text. "neutral" means that the server set no flag for it. */
export interface ReadinessFactorRow {
  label: string
  value: string
  detail: string
  severity: 'risk' | 'watch' | 'neutral'
}
