import type { HeartRateSummary, OxygenSaturationSummary, SleepSummary, WorkoutSummary } from './device-health'
import type { CoachDayStatus, ExecutionStatus } from './training-day'

export interface CoachAiReview {
  /** Missing for reviews that the app creates itself ("local-rules"). */
  id?: string
  athleteId: string
  entryDate: string
  generatedAt: string
  source: 'model' | 'server-rules' | 'local-rules'
  observation: string
  riskNotes: string[]
  tomorrowActions: string[]
  /**
   * The `CoachDayAiPayload` that was reviewed, as it was stored then. Older app versions stored fewer fields.
   */
  dayPayload: object
}

export type CoachDayDataQualityStatus = 'complete' | 'partial' | 'insufficient'

/** One kind of data that a complete day contains, and what to do if it is missing. */
export interface CoachDayDataQualitySignal {
  action: string
  key: string
  label: string
  present: boolean
}

/** How complete the data of a day is. */
export interface CoachDayDataQuality {
  /** One recommendation for each missing signal. */
  actions: string[]
  available: string[]
  missing: string[]
  signals: CoachDayDataQualitySignal[]
  status: CoachDayDataQualityStatus
  statusLabel: string
}

export type CoachAiTrainingIntent =
  | 'recovery_regeneration'
  | 'competition_simulation'
  | 'technical_under_fatigue'
  | 'combat_rounds'
  | 'grip_endurance'
  | 'max_strength'
  | 'explosive_strength'
  | 'glycolytic_intervals'
  | 'aerobic_base'
  | 'technical_clean'
  | 'technical_resisted'
  | 'technical_activation'
  | 'mixed_training'

export type CoachAiEnergySystem =
  'recovery' | 'aerobic_base' | 'alactic_power' | 'glycolytic' | 'mixed' | 'neuromuscular'

export type CoachAiContactIntensity = 'high' | 'moderate' | 'low' | 'none'

/** A training block, classified by the criteria of wrestling training. */
export interface CoachDayAiAnalysisBlock {
  blockName: string
  contactIntensity: CoachAiContactIntensity
  energySystem: CoachAiEnergySystem
  intent: CoachAiTrainingIntent
  localZones: string[]
  rationale: string
  sessionName: string
  technicalFocus: string[]
}

/** The criteria and instructions by which the server reviews the day. */
export interface CoachDayAiAnalysisContext {
  blocks: CoachDayAiAnalysisBlock[]
  contactFocus: string[]
  energySystems: CoachAiEnergySystem[]
  frameworkVersion: string
  keyQuestions: string[]
  localLoadZones: string[]
  phase: string
  primaryIntents: CoachAiTrainingIntent[]
  recoverySignals: string[]
  rules: string[]
  technicalFocus: string[]
  weightCutSignals: string[]
}

export interface CoachDayAiLinkedWorkout {
  averageHeartRateBpm: number | null
  distanceMeters: number | null
  durationMinutes: number | null
  endTime: string
  hasDistance: boolean
  hasGraph: boolean
  hasHeartRate: boolean
  hasSpO2: boolean
  linkedToPlan: true
  linkStatusLabel: string
  maxHeartRateBpm: number | null
  planBlockId: string
  planBlockName: string
  sourceDevice: string
  startTime: string
  workoutId: string | undefined
  workoutType: string
}

export interface CoachDayAiDeviceHealth {
  heartRate: Pick<HeartRateSummary, 'averageBpm' | 'hrvRmssdMs' | 'maxBpm' | 'minBpm' | 'restingBpm'> | null
  linkedWorkouts: CoachDayAiLinkedWorkout[]
  missing: string[]
  oxygenSaturation: Pick<
    OxygenSaturationSummary,
    'averagePercent' | 'latestPercent' | 'maxPercent' | 'minPercent' | 'sampleCount'
  > | null
  sleep: Pick<
    SleepSummary,
    'awakeMinutes' | 'deepMinutes' | 'durationMinutes' | 'lightMinutes' | 'remMinutes' | 'score'
  > | null
  sourceDevice: string | null
  statusLabel: string
  syncedAt: string | null
  workout: Pick<
    WorkoutSummary,
    | 'activeCalories'
    | 'averageHeartRateBpm'
    | 'count'
    | 'maxHeartRateBpm'
    | 'totalDistanceMeters'
    | 'totalDurationMinutes'
  > | null
}

interface StatusCounts {
  completed: number
  missed: number
  partial: number
  total: number
}

export interface CoachDayAiPlanBlock {
  actualLoad: number
  exercises: {
    actual: string
    name: string
    plannedControl: string
    plannedWork: string
    status: ExecutionStatus
  }[]
  name: string
  plannedLoad: number
  sessionName: string
  status: ExecutionStatus
}

/** An athlete's day as it is sent to the server for a review. The same data always gives the same payload. */
export interface CoachDayAiPayload {
  athlete: {
    displayName: string
    discipline: string | null
    sport: string | null
    weightClass: string | null
  }
  coachComment: string | null
  analysisContext: CoachDayAiAnalysisContext
  dataQuality: CoachDayDataQuality
  date: string
  deviceHealth: CoachDayAiDeviceHealth | null
  limitations: string[]
  execution: {
    blocks: StatusCounts
    exercises: StatusCounts
    status: CoachDayStatus
    statusLabel: string
  }
  load: {
    actual: number
    delta: number
    deviceConfirmed: number
    explanation: string[]
    manualActual: number
    planned: number
  }
  plan: {
    blocks: CoachDayAiPlanBlock[]
    count: number
    templates: string[]
  }
  readiness: { flags: string; score: number; status: string; statusLabel: string } | null
}

export interface CoachAthlete {
  athleteId: string
  fullName: string
  email?: string
  sport?: string | null
  discipline?: string | null
  weightClass?: string | null
  /** `baselineWeightKg` and `baselineRestingHr` are the athlete's usual values. */
  baselineWeightKg?: number | null
  baselineRestingHr?: number | null
}
