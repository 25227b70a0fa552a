import { shellPlatform } from '../integrations/shell'
import { todayValue } from '../lib/dates'
import { isOneOf, isRecord } from '../lib/guards'
import { normalizeIsoString } from '../lib/timestamp-utils'
import { type KeyValueStore, listKeys, readJson, writeJson } from '../storage/json-records'
import { isHeldByWatch } from '../storage/queued-action'
import type { HealthDataConsent, HealthDataPhone, HealthDataRefusal, UserRole } from '../types/session'
import type { PendingSyncAction, SyncActionKind } from '../types/sync'
import { getHealthDataConsentCopy } from './consent.copy'

const terms = getHealthDataConsentCopy('ru')

/** A new text of the terms gets a new version, and everybody is asked again. */
export const HEALTH_DATA_CONSENT_VERSION = '2026-07-25.v1'
export const HEALTH_DATA_CONSENT_STORAGE_PREFIX = 'kaldrin.mobile.healthDataConsent'
export const HEALTH_DATA_CONSENT_PURPOSES = [
  'readiness_and_training_analytics',
  'athlete_and_linked_coach_visibility',
] as const

const DECISIONS = ['granted', 'declined', 'revoked'] as const

/** Whoever agrees again so soon has refused by mistake, and keeps nothing back. */
const MISTAKE_MS = 3_600_000

const PHONES = ['first', 'unanswered', 'own', 'borrowed'] as const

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

/**
 * Each decision takes over from the `former` one whose the phone is, and when a consent was withdrawn. Whoever goes on
 * without one at the first start keeps nothing back: they may ask for the history of their watch later.
 */
export function grantHealthDataConsent(
  moment = new Date().toISOString(),
  former = createDefaultHealthDataConsent(),
): HealthDataConsent {
  const refusals = listRefusals(former)
    .map(({ from, until }) => ({ from, until: until ?? moment }))
    .filter(({ from, until }) => Date.parse(until) - Date.parse(from) > MISTAKE_MS)
  return describe({ status: 'granted', grantedAt: moment }, former.phone, refusals)
}

export function declineHealthDataConsent(
  moment = new Date().toISOString(),
  former = createDefaultHealthDataConsent(),
): HealthDataConsent {
  // Whose the phone is was settled with an earlier answer: a "no" to new terms ends it.
  const ended = former.phone ? [{ from: moment, until: null }] : []
  const refusals = [...listRefusals(former), ...ended]
  return describe({ status: 'declined', declinedAt: moment }, former.phone, refusals)
}

export function revokeHealthDataConsent(
  former: HealthDataConsent,
  moment = new Date().toISOString(),
): HealthDataConsent {
  const { grantedAt, phone } = former
  return describe({ status: 'revoked', grantedAt, revokedAt: moment }, phone, listRefusals(former))
}

/** The last withdrawal stands in a field of its own. */
function listRefusals({
  refusals = [],
  revokedAt,
}: Pick<HealthDataConsent, 'refusals' | 'revokedAt'>): HealthDataRefusal[] {
  return revokedAt ? [...refusals, { from: revokedAt, until: null }] : refusals
}

/** What has nothing to say is not written. */
function describe(
  decision: Partial<HealthDataConsent>,
  phone: HealthDataPhone | undefined,
  refusals: HealthDataRefusal[],
): HealthDataConsent {
  return {
    ...createDefaultHealthDataConsent(),
    ...decision,
    ...(phone && { phone }),
    ...(refusals.length > 0 && { refusals }),
  }
}

/** New terms ask anew, and change neither whose the phone is nor what was kept back. */
export function normalizeHealthDataConsent(value: unknown): HealthDataConsent {
  if (!isRecord(value)) return createDefaultHealthDataConsent()
  const { status, version } = value
  const phone = isOneOf(PHONES, value['phone']) ? value['phone'] : undefined
  const refusals = readRefusals(value['refusals'])
  const revokedAt = normalizeIsoString(value['revokedAt'])
  if (version !== HEALTH_DATA_CONSENT_VERSION || !isOneOf(DECISIONS, status)) {
    return describe({}, phone, listRefusals({ refusals, revokedAt }))
  }
  const grantedAt = normalizeIsoString(value['grantedAt'])
  const declinedAt = normalizeIsoString(value['declinedAt'])
  return describe({ status, grantedAt, declinedAt, revokedAt }, phone, refusals)
}

function readRefusals(value: unknown): HealthDataRefusal[] {
  const records = Array.isArray(value) ? value.filter(isRecord) : []
  return records.flatMap(record => {
    const from = normalizeIsoString(record['from'])
    return from ? [{ from, until: normalizeIsoString(record['until']) }] : []
  })
}

/**
 * A day between the end of a consent and the next one, which the athlete has kept back. It is read when they ask for it, and
 * never by itself.
 */
export function isKeptBack({ refusals = [] }: HealthDataConsent, date: string): boolean {
  const toDay = (moment: string) => todayValue(new Date(moment))
  return refusals.some(({ from, until }) => until && toDay(from) <= date && date < toDay(until))
}

/** What this user has decided on this phone. */
export function loadHealthDataConsent(
  userId: string | null | undefined,
  storage?: KeyValueStore,
): HealthDataConsent {
  if (!userId) return createDefaultHealthDataConsent()
  return settleHealthDataPhone(userId, readConsent(getStorageKey(userId), storage), storage)
}

const readConsent = (key: string, storage?: KeyValueStore): HealthDataConsent =>
  normalizeHealthDataConsent(readJson(key, null, storage))

/**
 * The phone belongs to whoever was the first to answer on it, with a "yes" or a "no": whoever agrees after them is asked.
 * Earlier versions have not noted whose it is.
 */
export function settleHealthDataPhone(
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

/** Whatever the terms were. */
const readAnswerTime = ({ declinedAt, grantedAt }: { declinedAt?: unknown; grantedAt?: unknown }) =>
  normalizeIsoString(grantedAt ?? declinedAt)

/** Whether the sleep, the pulse and the trainings in the phone's health store may be somebody else's. */
export function isPhoneForeign({ phone }: HealthDataConsent): boolean {
  return phone === 'unanswered' || phone === 'borrowed'
}

/** For whoever looks for them there; null on their own phone. */
export function explainForeignPhone({ phone }: HealthDataConsent): string | null {
  if (phone === 'borrowed') return terms.phoneBorrowed
  return phone === 'unanswered' ? terms.phoneUnread : null
}

/**
 * Throws when the phone has no room. A consent that was withdrawn does not come back with the next start even so, nor
 * does a team-mate's phone that was taken for their own.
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
    const isTakenBack = isPhoneForeign(consent) && !isPhoneForeign(readConsent(key, storage))
    if (isTakenBack || !isHealthDataConsentGranted(consent)) storage.removeItem(key)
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

/** Writes that need the athlete's consent to be queued or sent. */
export function isHealthDataSyncAction(kind: SyncActionKind): boolean {
  return kind === 'device-health' || kind === 'device-workouts'
}

export type HealthWriteJudgement = 'allowed' | 'waiting' | 'forbidden'

/**
 * Asked before a write that has waited leaves the phone. What the phone's health store has given waits on until its user
 * has said whose the phone is; on a team-mate's, only what their own watch has recorded is theirs.
 */
export function judgeHealthWrite(
  consent: HealthDataConsent,
  action: Pick<PendingSyncAction, 'body' | 'kind'>,
): HealthWriteJudgement {
  if (!isHealthDataSyncAction(action.kind)) return 'allowed'
  if (!isHealthDataConsentGranted(consent)) return 'forbidden'
  if (!isPhoneForeign(consent) || isHeldByWatch(action)) return 'allowed'
  return consent.phone === 'borrowed' ? 'forbidden' : 'waiting'
}

/**
 * Takes the owner's health data out of the queue, refused records included; without an owner everybody's. What their
 * `consent` does not forbid stays.
 */
export function removeQueuedHealthDataActions(
  queue: readonly PendingSyncAction[],
  ownerUserId?: string,
  consent = createDefaultHealthDataConsent(),
): { removedCount: number; queue: PendingSyncAction[] } {
  const remaining = queue.filter(
    action =>
      (ownerUserId && action.ownerUserId !== ownerUserId) ||
      judgeHealthWrite(consent, action) !== 'forbidden',
  )
  return { removedCount: queue.length - remaining.length, queue: remaining }
}

/** Only an athlete who was never asked sees the question at a start, or who owes the answer whose the phone is. */
export function shouldShowHealthDataOnboarding(
  role: UserRole | null | undefined,
  consent: HealthDataConsent,
): boolean {
  return role === 'athlete' && (consent.status === 'not_requested' || isPhoneAsked(consent))
}

export function isPhoneAsked(consent: HealthDataConsent): boolean {
  return consent.phone === 'unanswered' && isHealthDataConsentGranted(consent)
}

function getStorageKey(userId: string): string {
  return `${HEALTH_DATA_CONSENT_STORAGE_PREFIX}.${userId}`
}
