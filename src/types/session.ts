export const USER_ROLES = ['admin', 'coach', 'athlete', 'canteen'] as const
export type UserRole = (typeof USER_ROLES)[number]

export interface MobileUser {
  id: string
  fullName: string
  email: string
  role: UserRole
  /** The user's own athlete id; null for everyone who is no athlete. */
  athleteId: string | null
  /** "female" opens the cycle journal. */
  sex?: string | null
}

export interface MobileSession {
  apiBaseUrl: string
  /** Lives only in the protected store and in memory, never in the stored record. */
  sessionToken: string | null
  user: MobileUser | null
}

export interface AccountDeletionRequest {
  status: 'requested' | 'cancelled' | 'completed'
  requestedAt: string
  scheduledDeletionAt: string | null
}

export type HealthDataConsentStatus = 'not_requested' | 'granted' | 'declined' | 'revoked'

export interface HealthDataConsent {
  version: string
  status: HealthDataConsentStatus
  grantedAt: string | null
  declinedAt: string | null
  revokedAt: string | null
  rawExternalAiAllowed: boolean
  purposes: string[]
  /** Whose the phone's own health store is; missing in a browser, and before the first answer. */
  phone?: HealthDataPhone
  /** Days that were kept back before the last withdrawal, which stands in `revokedAt`. */
  refusals?: HealthDataRefusal[]
}

/** The first athlete who answers on a phone is taken for its owner, whoever agrees after them is asked. */
export type HealthDataPhone = 'first' | 'unanswered' | 'own' | 'borrowed'

export interface HealthDataRefusal {
  from: string
  /** Null until the next consent. */
  until: string | null
}

/** What the server's last answers say about the sign-in and the reads. Shown, never acted upon. */
export interface MobileConnectionState {
  session: 'verified' | 'unverified' | 'expired'
  /** Paths whose last read failed, in the order of their first failure. */
  failedReads: string[]
  /** Of what the page waits for: the paths whose last read has not brought it, and when. */
  missedReads?: Readonly<Record<string, number>>
}
