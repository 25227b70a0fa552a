/** The day as it was sent for review; its fields belong to the coach's day analysis. */
export type CoachDayAiPayload = Record<string, unknown>

export interface CoachAiReview {
  /** Absent on the phone's own drafts. */
  id?: string
  athleteId: string
  entryDate: string
  generatedAt: string
  source: 'model' | 'server-rules' | 'local-rules'
  observation: string
  riskNotes: string[]
  tomorrowActions: string[]
  dayPayload: CoachDayAiPayload
}

export interface CoachAthlete {
  athleteId: string
  fullName: string
  email?: string
  sport?: string | null
  discipline?: string | null
  weightClass?: string | null
  /** What is usual for the athlete. */
  baselineWeightKg?: number | null
  baselineRestingHr?: number | null
}
