export interface MenstrualConsent {
  enabled: boolean
  shareWithCoach: boolean
  version: number
}

export type MenstrualImpact = 'unknown' | 'none' | 'mild' | 'moderate' | 'severe'

export interface MenstrualEpisode {
  id: string
  version: number
  startDate: string
  endDate: string | null
  painLevel: number | null
  impact: MenstrualImpact
}

/** The whole journal, as the server answers every call. Never stored on the phone. */
export interface MenstrualJournalState {
  consent: MenstrualConsent
  episodes: MenstrualEpisode[]
}

/** A change names the version it was made from; the server refuses it when a newer one exists. */
export type MenstrualConsentInput = Pick<MenstrualConsent, 'enabled' | 'shareWithCoach'> & {
  expectedVersion: number
}

export type MenstrualEpisodeInput = Omit<MenstrualEpisode, 'id' | 'version'> & {
  expectedVersion: number
  consentVersion: number
}
