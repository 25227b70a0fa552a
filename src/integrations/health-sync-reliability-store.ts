/*
 * Keeps the state of the health sync for each user as JSON under a key that ends with the user id.
 * Saving and loading pass through the same normalization, so callers get a complete state even if
 * nothing, something damaged or another schema version is stored. Without a user id, loading gives
 * the default state, and saving and clearing do nothing.
 */
import { isFiniteNumber, isRecord } from '../lib/guards'
import { normalizeIsoString } from '../lib/timestamp-utils'
import { type KeyValueStore, readJson, writeJson } from '../storage/json-records'
import type { HealthSyncProvider, HealthSyncReliabilityState } from '../types/device-health'
import { AUTOMATIC_TRIGGERS } from './health-sync-reliability'
import { healthSyncReliabilityCopy } from './health-sync-reliability.copy'

/**
 * A stored state with another number is discarded as a whole, so raising it puts users back to the
 * default state.
 */
export const HEALTH_SYNC_RELIABILITY_SCHEMA_VERSION = 2
export const HEALTH_SYNC_RELIABILITY_STORAGE_PREFIX = 'kaldrin.mobile.healthSyncReliability'

/**
 * A table instead of a list, so that TypeScript demands an entry for each provider. Only the keys
 * matter.
 */
const PROVIDERS: Record<HealthSyncProvider, true> = {
  apple_health: true,
  health_connect: true,
  direct_watch: true,
  huawei_health: true,
  unknown: true,
}

export function createDefaultHealthSyncReliabilityState(): HealthSyncReliabilityState {
  return {
    schemaVersion: HEALTH_SYNC_RELIABILITY_SCHEMA_VERSION,
    status: 'idle',
    reasonCode: 'not_started',
    provider: 'unknown',
    lastTrigger: null,
    lastAttemptAt: null,
    lastSuccessAt: null,
    nextAutomaticAttemptAt: null,
    consecutiveFailures: 0,
    queuedActionCount: 0,
  }
}

/**
 * Repairs field by field: one bad value falls back to its default and the others stay. Fields that
 * are not listed are dropped.
 */
export function normalizeHealthSyncReliabilityState(value: unknown): HealthSyncReliabilityState {
  const initial = createDefaultHealthSyncReliabilityState()
  const record: Partial<Record<keyof HealthSyncReliabilityState, unknown>> = isRecord(value) ? value : {}
  if (record.schemaVersion !== HEALTH_SYNC_RELIABILITY_SCHEMA_VERSION) return initial
  // The keys of the texts serve as the list of valid codes. Their types demand a text for each
  // code, so any language would do.
  const { statuses, details } = healthSyncReliabilityCopy.en
  return {
    schemaVersion: HEALTH_SYNC_RELIABILITY_SCHEMA_VERSION,
    status: isKeyOf(statuses, record.status) ? record.status : initial.status,
    reasonCode: isKeyOf(details, record.reasonCode) ? record.reasonCode : initial.reasonCode,
    provider: isKeyOf(PROVIDERS, record.provider) ? record.provider : initial.provider,
    lastTrigger: isKeyOf(AUTOMATIC_TRIGGERS, record.lastTrigger) ? record.lastTrigger : null,
    lastAttemptAt: normalizeIsoString(record.lastAttemptAt),
    lastSuccessAt: normalizeIsoString(record.lastSuccessAt),
    nextAutomaticAttemptAt: normalizeIsoString(record.nextAutomaticAttemptAt),
    consecutiveFailures: readCount(record.consecutiveFailures),
    queuedActionCount: readCount(record.queuedActionCount),
  }
}

export function loadHealthSyncReliabilityState(
  userId: string | null,
  storage?: KeyValueStore,
): HealthSyncReliabilityState {
  const stored = userId ? readJson(getHealthSyncReliabilityStorageKey(userId), null, storage) : null
  return normalizeHealthSyncReliabilityState(stored)
}

export function saveHealthSyncReliabilityState(
  userId: string | null,
  state: HealthSyncReliabilityState,
  storage?: KeyValueStore,
): void {
  if (!userId) return
  writeJson(getHealthSyncReliabilityStorageKey(userId), normalizeHealthSyncReliabilityState(state), storage)
}

/**
 * Removes the entry itself, so the next load finds nothing and returns the default state.
 */
export function clearHealthSyncReliabilityState(
  userId: string | null,
  storage: KeyValueStore = localStorage,
): void {
  if (userId) storage.removeItem(getHealthSyncReliabilityStorageKey(userId))
}

export function getHealthSyncReliabilityStorageKey(userId: string): string {
  return `${HEALTH_SYNC_RELIABILITY_STORAGE_PREFIX}.${userId}`
}

/**
 * Looks at own keys only, so a stored text such as 'toString' is not taken for a code.
 */
function isKeyOf<Key extends string>(table: Record<Key, unknown>, value: unknown): value is Key {
  return typeof value === 'string' && Object.hasOwn(table, value)
}

/**
 * Gives a whole number from 0 up: 2.7 becomes 2, -3 becomes 0, and the text '5' becomes 0 because
 * it is not a number.
 */
function readCount(value: unknown): number {
  return isFiniteNumber(value) ? Math.max(0, Math.trunc(value)) : 0
}
