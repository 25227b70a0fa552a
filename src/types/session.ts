export const USER_ROLES = ['admin', 'coach', 'athlete', 'canteen'] as const
export type UserRole = (typeof USER_ROLES)[number]

export interface MobileUser {
  id: string
  fullName: string
  email: string
  role: UserRole
  /** The user's own athlete id. Null for users who are not athletes. */
  athleteId: string | null
  /** The cycle journal is available only for "female". */
  sex?: string | null
}

export interface MobileSession {
  apiBaseUrl: string
  /** Kept only in protected storage and in memory, never in local storage. */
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
  /** Whose health data the phone contains. Missing in a browser, and until the athlete has answered. */
  phone?: PhoneOwnership
  /** Periods without consent. After a revocation, the current period is stored in `revokedAt` instead. */
  refusals?: HealthDataRefusal[]
}

/**
 * Whose data the phone's health store contains. The first athlete who answers on a phone counts as its owner
 * ("first"). Athletes who answer later are asked whether the phone is their own.
 */
export type PhoneOwnership = 'first' | 'unanswered' | 'own' | 'borrowed'

export interface HealthDataRefusal {
  from: string
  /** Null until the athlete agrees again. */
  until: string | null
}

/** What the latest responses of the server say about the login session and about failed requests. */
export interface MobileConnectionState {
  session: 'verified' | 'unverified' | 'expired'
  /** The paths of GET requests that failed at their last attempt, in the order of their first failure. */
  failedReads: string[]
  /**
   * The paths of data that a screen needs, but that the last request did not return. Maps each path to the
   * time of this request in milliseconds.
   */
  missedReads?: Readonly<Record<string, number>>
}

/** How a request to the server has ended. */
export interface RequestOutcome {
  /** The path with its query, but without the address of the server. */
  path: string
  method: string
  /** Null if there was no response, or if its body could not be read. */
  statusCode: number | null
  /** True if the request failed to return data that a screen needs. Undefined if no screen needs the data. */
  isMissed?: boolean
}
