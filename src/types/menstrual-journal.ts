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

/** The complete journal, which the server returns for every request. Never stored on the phone. */
export interface MenstrualJournalState {
  consent: MenstrualConsent
  episodes: MenstrualEpisode[]
}

/** The server refuses a change if there is a newer version than `expectedVersion`. */
export type MenstrualConsentInput = Pick<MenstrualConsent, 'enabled' | 'shareWithCoach'> & {
  expectedVersion: number
}

export type MenstrualEpisodeInput = Omit<MenstrualEpisode, 'id' | 'version'> & {
  expectedVersion: number
  consentVersion: number
}
