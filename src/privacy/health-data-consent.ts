import { isOneOf, isRecord } from '../lib/guards'
import { normalizeIsoString } from '../lib/timestamp-utils'
import { type KeyValueStore, readJson, writeJson } from '../storage/json-records'
import type { HealthDataConsent, UserRole } from '../types/session'
import type { PendingSyncAction, SyncActionKind } from '../types/sync'

/** A new text of the terms gets a new version, and everybody is asked again. */
export const HEALTH_DATA_CONSENT_VERSION = '2026-07-25.v1'
export const HEALTH_DATA_CONSENT_STORAGE_PREFIX = 'kaldrin.mobile.healthDataConsent'
export const HEALTH_DATA_CONSENT_PURPOSES = [
  'readiness_and_training_analytics',
  'athlete_and_linked_coach_visibility',
] as const

const DECISIONS = ['granted', 'declined', 'revoked'] as const

/** Stands for a consent that was never asked for. */
export function createDefaultHealthDataConsent(): HealthDataConsent {
  return {
    version: HEALTH_DATA_CONSENT_VERSION,
    status: 'not_requested',
    grantedAt: null,
    declinedAt: null,
    revokedAt: null,
    rawExternalAiAllowed: false,
    purposes: [...HEALTH_DATA_CONSENT_PURPOSES],
  }
}

export function grantHealthDataConsent(moment = new Date().toISOString()): HealthDataConsent {
  return { ...createDefaultHealthDataConsent(), status: 'granted', grantedAt: moment }
}

export function declineHealthDataConsent(moment = new Date().toISOString()): HealthDataConsent {
  return { ...createDefaultHealthDataConsent(), status: 'declined', declinedAt: moment }
}

export function revokeHealthDataConsent(
  { grantedAt }: HealthDataConsent,
  moment = new Date().toISOString(),
): HealthDataConsent {
  return { ...createDefaultHealthDataConsent(), status: 'revoked', grantedAt, revokedAt: moment }
}

export function normalizeHealthDataConsent(value: unknown): HealthDataConsent {
  const initial = createDefaultHealthDataConsent()
  if (!isRecord(value) || value['version'] !== HEALTH_DATA_CONSENT_VERSION) return initial
  const { status, grantedAt, declinedAt, revokedAt } = value
  if (!isOneOf(DECISIONS, status)) return initial
  return {
    ...initial,
    status,
    grantedAt: normalizeIsoString(grantedAt),
    declinedAt: normalizeIsoString(declinedAt),
    revokedAt: normalizeIsoString(revokedAt),
  }
}

/** What this user has decided on this phone. */
export function loadHealthDataConsent(
  userId: string | null | undefined,
  storage?: KeyValueStore,
): HealthDataConsent {
  return normalizeHealthDataConsent(userId ? readJson(getStorageKey(userId), null, storage) : null)
}

/**
 * Throws when the phone has no room. No decision is stored then: a consent that was withdrawn must not come
 * back with the next start.
 */
export function saveHealthDataConsent(
  userId: string,
  consent: HealthDataConsent,
  storage: KeyValueStore = localStorage,
): void {
  const key = getStorageKey(userId)
  storage.removeItem(key)
  writeJson(key, normalizeHealthDataConsent(consent), storage)
}

export function isHealthDataConsentGranted(consent: HealthDataConsent): boolean {
  return (
    consent.version === HEALTH_DATA_CONSENT_VERSION &&
    consent.status === 'granted' &&
    Boolean(consent.grantedAt) &&
    consent.rawExternalAiAllowed === false
  )
}

/** Writes that need the athlete's consent to be queued or sent. */
export function isHealthDataSyncAction(kind: SyncActionKind): boolean {
  return kind === 'device-health' || kind === 'device-workouts'
}

/** Takes the owner's health data out of the queue, refused records included; without an owner everybody's. */
export function removeQueuedHealthDataActions(
  queue: readonly PendingSyncAction[],
  ownerUserId?: string,
): { removedCount: number; queue: PendingSyncAction[] } {
  const remaining = queue.filter(
    action => !isHealthDataSyncAction(action.kind) || (ownerUserId && action.ownerUserId !== ownerUserId),
  )
  return { removedCount: queue.length - remaining.length, queue: remaining }
}

/** Only an athlete who was never asked sees the question at a start. */
export function shouldShowHealthDataOnboarding(
  role: UserRole | null | undefined,
  consent: HealthDataConsent,
): boolean {
  return role === 'athlete' && consent.status === 'not_requested'
}

function getStorageKey(userId: string): string {
  return `${HEALTH_DATA_CONSENT_STORAGE_PREFIX}.${userId}`
}
