/**
 * Stores an athlete's consent to the use of health data. Several athletes may use one phone, so the consent
 * also contains whose data the phone's health store (Apple Health or Health Connect) holds, in the field
 * `phone`.
 */
import { shellPlatform } from '../integrations/shell'
import { todayValue } from '../lib/dates'
import { isOneOf, isRecord } from '../lib/guards'
import { normalizeIsoString } from '../lib/timestamp-utils'
import { type KeyValueStore, listKeys, readJson, writeJson } from '../storage/json-records'
import { isFromLinkedWatch } from '../storage/queued-action'
import type { HealthDataConsent, HealthDataRefusal, PhoneOwnership, UserRole } from '../types/session'
import type { PendingSyncAction, SyncActionKind } from '../types/sync'
import { getHealthDataConsentCopy } from './consent.copy'

const copy = getHealthDataConsentCopy('ru')

/** Must change together with the terms. All athletes are then asked again. */
export const HEALTH_DATA_CONSENT_VERSION = '2026-07-25.v1'
export const HEALTH_DATA_CONSENT_STORAGE_PREFIX = 'kaldrin.mobile.healthDataConsent'
export const HEALTH_DATA_CONSENT_PURPOSES = [
  'readiness_and_training_analytics',
  'athlete_and_linked_coach_visibility',
] as const

const DECISIONS = ['granted', 'declined', 'revoked'] as const

/** If the athlete agrees again within this time, the refusal was a mistake and excludes no days. */
const MAX_MISTAKE_MS = 3_600_000

const PHONE_ANSWERS = ['first', 'unanswered', 'own', 'borrowed'] as const

/** Returns the state before the athlete has been asked. */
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

/**
 * Returns a granted consent. Keeps the phone's owner from `former`, and its periods without consent if they
 * were longer than an hour.
 */
export function grantHealthDataConsent(
  timestamp = new Date().toISOString(),
  former = createDefaultHealthDataConsent(),
): HealthDataConsent {
  const refusals = listRefusals(former)
    .map(({ from, until }) => ({ from, until: until ?? timestamp }))
    .filter(({ from, until }) => Date.parse(until) - Date.parse(from) > MAX_MISTAKE_MS)
  return createConsent({ status: 'granted', grantedAt: timestamp }, former.phone, refusals)
}

/**
 * Returns a declined consent. If the athlete has answered the consent question before, health data from the
 * days until the next consent will not be read automatically.
 */
export function declineHealthDataConsent(
  timestamp = new Date().toISOString(),
  former = createDefaultHealthDataConsent(),
): HealthDataConsent {
  // Stores no period without consent if this is the first answer, when `phone` is not set yet. The athlete
  // may want to import the history of the watch after a later consent.
  const newRefusals = former.phone ? [{ from: timestamp, until: null }] : []
  const refusals = [...listRefusals(former), ...newRefusals]
  return createConsent({ status: 'declined', declinedAt: timestamp }, former.phone, refusals)
}

/** Returns a revoked consent. The days until the next consent will not be read automatically. */
export function revokeHealthDataConsent(
  former: HealthDataConsent,
  timestamp = new Date().toISOString(),
): HealthDataConsent {
  const { grantedAt, phone } = former
  return createConsent({ status: 'revoked', grantedAt, revokedAt: timestamp }, phone, listRefusals(former))
}

/** Returns all periods without consent. The current one is stored separately, in `revokedAt`. */
function listRefusals({
  refusals = [],
  revokedAt,
}: Pick<HealthDataConsent, 'refusals' | 'revokedAt'>): HealthDataRefusal[] {
  return revokedAt ? [...refusals, { from: revokedAt, until: null }] : refusals
}

/**
 * Returns a consent with default values for missing fields. Leaves out `phone` and `refusals` if they are
 * empty.
 */
function createConsent(
  decision: Partial<HealthDataConsent>,
  phone: PhoneOwnership | undefined,
  refusals: HealthDataRefusal[],
): HealthDataConsent {
  return {
    ...createDefaultHealthDataConsent(),
    ...decision,
    ...(phone && { phone }),
    ...(refusals.length > 0 && { refusals }),
  }
}

/**
 * Reads a stored consent. If the terms have changed since then, the athlete will be asked again, but the
 * phone's owner and the excluded days stay.
 */
export function normalizeHealthDataConsent(value: unknown): HealthDataConsent {
  if (!isRecord(value)) return createDefaultHealthDataConsent()
  const { status, version } = value
  const phone = isOneOf(PHONE_ANSWERS, value['phone']) ? value['phone'] : undefined
  const refusals = readRefusals(value['refusals'])
  const revokedAt = normalizeIsoString(value['revokedAt'])
  if (version !== HEALTH_DATA_CONSENT_VERSION || !isOneOf(DECISIONS, status)) {
    return createConsent({}, phone, listRefusals({ refusals, revokedAt }))
  }
  const grantedAt = normalizeIsoString(value['grantedAt'])
  const declinedAt = normalizeIsoString(value['declinedAt'])
  return createConsent({ status, grantedAt, declinedAt, revokedAt }, phone, refusals)
}

function readRefusals(value: unknown): HealthDataRefusal[] {
  const records = Array.isArray(value) ? value.filter(isRecord) : []
  return records.flatMap(record => {
    const from = normalizeIsoString(record['from'])
    return from ? [{ from, until: normalizeIsoString(record['until']) }] : []
  })
}

/**
 * True for a day between a refusal or withdrawal of the consent and the next consent. Days after the latest
 * refusal don't count until the athlete consents again. An excluded day is read only if the athlete opens it
 * and starts a sync, never automatically.
 */
export function isExcludedDay({ refusals = [] }: HealthDataConsent, date: string): boolean {
  const toDay = (timestamp: string) => todayValue(new Date(timestamp))
  return refusals.some(({ from, until }) => until && toDay(from) <= date && date < toDay(until))
}

/** Returns what the user has decided on this phone. */
export function loadHealthDataConsent(
  userId: string | null | undefined,
  storage?: KeyValueStore,
): HealthDataConsent {
  if (!userId) return createDefaultHealthDataConsent()
  return withPhoneOwner(userId, readConsent(getStorageKey(userId), storage), storage)
}

const readConsent = (key: string, storage?: KeyValueStore): HealthDataConsent =>
  normalizeHealthDataConsent(readJson(key, null, storage))

/**
 * Adds the phone's owner to the consent if it is missing, for example in consents from older app versions.
 * The first athlete who answers the consent question on a phone counts as its owner. Later ones are asked
 * whose phone it is.
 */
export function withPhoneOwner(
  userId: string,
  consent: HealthDataConsent,
  storage?: KeyValueStore,
): HealthDataConsent {
  const answeredAt = readAnswerTime(consent)
  if (consent.phone || !answeredAt || shellPlatform() === 'web') return consent
  const isEarlier = (other: Record<string, unknown>) =>
    other['phone'] === 'first' || (readAnswerTime(other) ?? answeredAt) < answeredAt
  const hasOwner = listKeys(`${HEALTH_DATA_CONSENT_STORAGE_PREFIX}.`, storage)
    .filter(key => key !== getStorageKey(userId))
    .map(key => readJson(key, null, storage))
    .some(other => isRecord(other) && isEarlier(other))
  return { ...consent, phone: hasOwner ? 'unanswered' : 'first' }
}

/** Returns the time of the answer, even if it was given to older terms. */
const readAnswerTime = ({ declinedAt, grantedAt }: { declinedAt?: unknown; grantedAt?: unknown }) =>
  normalizeIsoString(grantedAt ?? declinedAt)

/** True if the phone's health store may contain the data of another person. */
export function isOtherUsersPhone({ phone }: HealthDataConsent): boolean {
  return phone === 'unanswered' || phone === 'borrowed'
}

/**
 * Explains why data from the phone's health store is not used, or returns null if it is the athlete's own
 * phone.
 */
export function explainOtherUsersPhone({ phone }: HealthDataConsent): string | null {
  if (phone === 'borrowed') return copy.phoneBorrowed
  return phone === 'unanswered' ? copy.phoneUnread : null
}

/**
 * Stores the consent, or throws if the storage is full. Before it throws, it deletes the stored consent if
 * the new one is stricter, so that the old one doesn't become active again at the next start.
 */
export function saveHealthDataConsent(
  userId: string,
  consent: HealthDataConsent,
  storage: KeyValueStore = localStorage,
): void {
  const key = getStorageKey(userId)
  try {
    writeJson(key, normalizeHealthDataConsent(consent), storage)
  } catch (error) {
    const isPhoneNowForeign = isOtherUsersPhone(consent) && !isOtherUsersPhone(readConsent(key, storage))
    if (isPhoneNowForeign || !isHealthDataConsentGranted(consent)) storage.removeItem(key)
    throw error
  }
}

export function isHealthDataConsentGranted(consent: HealthDataConsent): boolean {
  return (
    consent.version === HEALTH_DATA_CONSENT_VERSION &&
    consent.status === 'granted' &&
    Boolean(consent.grantedAt) &&
    consent.rawExternalAiAllowed === false
  )
}

const IS_HEALTH_DATA: Record<SyncActionKind, boolean> = {
  readiness: false,
  execution: false,
  'device-health': true,
  'device-workouts': true,
  'competition-result': false,
  'coach-diary': false,
  'coach-response-acknowledgement': false,
}

/**
 * True for writes that may be queued and sent only with the athlete's consent. False for unknown kinds, which
 * a stored write can contain.
 */
export function isHealthDataSyncAction(kind: SyncActionKind): boolean {
  return IS_HEALTH_DATA[kind] === true
}

export type HealthWritePermission = 'allowed' | 'waiting' | 'forbidden'

/**
 * Decides whether a queued write may be sent. Data from the phone's health store has to wait until the
 * athlete has said whose phone it is, and is forbidden on a borrowed phone. Data from a linked watch needs
 * only the consent.
 */
export function getHealthWritePermission(
  consent: HealthDataConsent,
  action: Pick<PendingSyncAction, 'body' | 'kind'>,
): HealthWritePermission {
  if (!isHealthDataSyncAction(action.kind)) return 'allowed'
  if (!isHealthDataConsentGranted(consent)) return 'forbidden'
  if (!isOtherUsersPhone(consent) || isFromLinkedWatch(action)) return 'allowed'
  return consent.phone === 'borrowed' ? 'forbidden' : 'waiting'
}

/**
 * Removes the user's queued health writes that `consent` forbids, also those that the server has refused. By
 * default, this applies to all health writes. Without `ownerUserId`, checks the writes of all users.
 */
export function removeQueuedHealthDataActions(
  queue: readonly PendingSyncAction[],
  ownerUserId?: string,
  consent = createDefaultHealthDataConsent(),
): { removedCount: number; queue: PendingSyncAction[] } {
  const remaining = queue.filter(
    action =>
      (ownerUserId && action.ownerUserId !== ownerUserId) ||
      getHealthWritePermission(consent, action) !== 'forbidden',
  )
  return { removedCount: queue.length - remaining.length, queue: remaining }
}

/** True for an athlete who has not been asked for consent yet, or who still has to say whose phone it is. */
export function shouldShowHealthDataOnboarding(
  role: UserRole | null | undefined,
  consent: HealthDataConsent,
): boolean {
  return role === 'athlete' && (consent.status === 'not_requested' || isPhoneOwnerUnknown(consent))
}

/** True if the athlete has given consent, but still has to say whose phone it is. False without consent. */
export function isPhoneOwnerUnknown(consent: HealthDataConsent): boolean {
  return consent.phone === 'unanswered' && isHealthDataConsentGranted(consent)
}

function getStorageKey(userId: string): string {
  return `${HEALTH_DATA_CONSENT_STORAGE_PREFIX}.${userId}`
}
