import { isOneOf, isRecord } from '../lib/guards'
import type { DirectWatchConfig } from '../types/device-health'
import { readJson, tryToStore, writeJson } from './json-records'
import { writeProtectedValue } from './secure-store'

export const DIRECT_WATCH_CONFIG_KEY = 'kaldrin.mobile.directWatchConfig'

const AUTH_KEY_LENGTH = 32

/** The authentication key of the watch. Local storage never contains it, only protected storage does. */
let protectedDirectWatchAuthKey: string | null = null

export function setProtectedDirectWatchAuthKey(authKeyHex: string | null): void {
  protectedDirectWatchAuthKey = authKeyHex
}

export function loadDirectWatchConfig(): DirectWatchConfig {
  const config = readConfig(readJson(DIRECT_WATCH_CONFIG_KEY, null), protectedDirectWatchAuthKey)
  return config.isKeyMissing ? { ...config, authKeyHex: null } : config
}

export async function saveDirectWatchConfig(config: DirectWatchConfig): Promise<void> {
  const authKeyHex = normalizeAuthKey(config.authKeyHex)
  const isKeyMissing = config.isKeyMissing === true && authKeyHex === null
  // Stores the key last. The config may say that the watch must not be read yet (`wearerAskedAt`), and this
  // must be stored before the new key can be used.
  writeJson(DIRECT_WATCH_CONFIG_KEY, readConfig({ ...config, isKeyMissing }, null))
  protectedDirectWatchAuthKey = authKeyHex
  await writeProtectedValue('direct-watch-auth-key', authKeyHex)
}

/**
 * Stores changed fields of the config. Does nothing if the storage is full, because the next sync stores
 * newer values.
 */
export function rememberDirectWatchConfig(patch: Partial<Omit<DirectWatchConfig, 'authKeyHex'>>): void {
  tryToStore(() =>
    writeJson(DIRECT_WATCH_CONFIG_KEY, readConfig({ ...loadDirectWatchConfig(), ...patch }, null)),
  )
}

export async function clearDirectWatchConfig(): Promise<void> {
  protectedDirectWatchAuthKey = null
  // Deletes the record first, because this can't fail. Without the record, no watch is linked.
  localStorage.removeItem(DIRECT_WATCH_CONFIG_KEY)
  await writeProtectedValue('direct-watch-auth-key', null)
}

/**
 * Stores which watch is linked. Returns true if it is another watch than before. In this case, the sync
 * results of the previous watch are discarded, its key is no longer used, and the fields of `wearer` are
 * stored.
 */
export function linkDirectWatch(
  deviceId: string,
  deviceName: string | null,
  wearer: Pick<DirectWatchConfig, 'ownSince' | 'wearerAskedAt'> = {},
): boolean {
  const config = loadDirectWatchConfig()
  const { weatherCity, weatherLatitude, weatherLongitude } = config
  const isOther = config.deviceId?.toLowerCase() !== deviceId.toLowerCase()
  const isKeyMissing = config.isKeyMissing || (config.deviceId !== null && config.authKeyHex !== null)
  const kept = isOther ? { weatherCity, weatherLatitude, weatherLongitude, isKeyMissing, ...wearer } : config
  writeJson(DIRECT_WATCH_CONFIG_KEY, readConfig({ ...kept, deviceId, deviceName }, null))
  return isOther
}

/** Reopens the question whose records are on the watch, so that the user can change the answer. */
export function reopenWatchOwnerQuestion(): void {
  const config = loadDirectWatchConfig()
  writeJson(DIRECT_WATCH_CONFIG_KEY, readConfig({ ...config, wearerAskedAt: config.ownSince }, null))
}

/**
 * Stores the user's answer to the question whether all records on the watch are their own. If not, only
 * records from after the question count. Returns the timestamp from which the records count, or null if all
 * of them do.
 */
export function saveWatchOwnerAnswer(isOwn: boolean): string | null {
  const { wearerAskedAt = null, ownSince: former = null, ...config } = loadDirectWatchConfig()
  const ownSince = !isOwn ? wearerAskedAt : former === wearerAskedAt ? null : former
  writeJson(DIRECT_WATCH_CONFIG_KEY, readConfig({ ...config, ownSince }, null))
  return ownSince
}

/** Returns the config without the errors that occurred with the previous authentication key. */
export function withoutDirectWatchErrors(config: DirectWatchConfig): DirectWatchConfig {
  return {
    ...config,
    lastServiceError: null,
    ...(config.lastServiceStatus === 'error' && { lastServiceStatus: null }),
    ...(config.lastActivitySyncStatus === 'error' && {
      lastActivitySyncAt: null,
      lastActivitySyncDiagnostic: null,
      lastActivitySyncStatus: null,
    }),
    ...(config.lastHistorySyncStatus === 'error' && {
      lastHistorySyncError: null,
      lastHistorySyncStatus: null,
    }),
  }
}

/**
 * Returns the key as 32 lowercase hexadecimal digits, or null if it is invalid. Accepts spaces, colons and
 * capital letters.
 */
export function normalizeAuthKey(value: unknown): string | null {
  if (typeof value !== 'string') return null
  const digits = value.replace(/[^0-9a-f]/gi, '').toLowerCase()
  return digits.length === AUTH_KEY_LENGTH ? digits : null
}

function readConfig(value: unknown, authKeyHex: string | null): DirectWatchConfig {
  const record: Partial<Record<keyof DirectWatchConfig, unknown>> = isRecord(value) ? value : {}
  return {
    authKeyHex,
    deviceId: readText(record.deviceId),
    deviceName: readText(record.deviceName),
    ...(record.isKeyMissing === true && { isKeyMissing: true }),
    ...(readText(record.wearerAskedAt) && { wearerAskedAt: readText(record.wearerAskedAt) }),
    ...(readText(record.ownSince) && { ownSince: readText(record.ownSince) }),
    ...(readCount(record.unreadDays) && { unreadDays: readCount(record.unreadDays) ?? 0 }),
    lastHistorySyncAvailableDays: readCount(record.lastHistorySyncAvailableDays),
    lastHistorySyncCompletedDays: readCount(record.lastHistorySyncCompletedDays),
    lastHistorySyncCurrentDate: readText(record.lastHistorySyncCurrentDate),
    lastHistorySyncError: readText(record.lastHistorySyncError),
    lastHistorySyncFileCount: readCount(record.lastHistorySyncFileCount),
    lastHistorySyncStartedAt: readText(record.lastHistorySyncStartedAt),
    lastHistorySyncStatus: readOneOf(record.lastHistorySyncStatus, [
      'completed',
      'error',
      'partial',
      'running',
    ]),
    lastHistorySyncSuccessDays: readCount(record.lastHistorySyncSuccessDays),
    lastHistorySyncTotalDays: readCount(record.lastHistorySyncTotalDays),
    lastHistorySyncedAt: readText(record.lastHistorySyncedAt),
    lastActivitySyncAt: readText(record.lastActivitySyncAt),
    lastActivitySyncDiagnostic: readText(record.lastActivitySyncDiagnostic),
    lastActivitySyncFileCount: readCount(record.lastActivitySyncFileCount),
    lastActivitySyncSportsFileCount: readCount(record.lastActivitySyncSportsFileCount),
    lastActivitySyncStatus: readOneOf(record.lastActivitySyncStatus, ['error', 'ok', 'warning']),
    lastActivitySyncWorkoutCount: readCount(record.lastActivitySyncWorkoutCount),
    lastServiceBridgeUntil: readText(record.lastServiceBridgeUntil),
    lastServiceError: readText(record.lastServiceError),
    lastServiceStatus: readOneOf(record.lastServiceStatus, ['error', 'running', 'stopped', 'synced']),
    lastServiceSyncedAt: readText(record.lastServiceSyncedAt),
    lastServiceUpdatedAt: readText(record.lastServiceUpdatedAt),
    weatherCity: readText(record.weatherCity),
    weatherLatitude: readNumber(record.weatherLatitude),
    weatherLongitude: readNumber(record.weatherLongitude),
  }
}

function readText(value: unknown): string | null {
  return typeof value === 'string' ? value.trim() || null : null
}

function readNumber(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : null
}

function readCount(value: unknown): number | null {
  const number = readNumber(value)
  return number !== null && number >= 0 ? number : null
}

function readOneOf<Value extends string>(value: unknown, known: readonly Value[]): Value | null {
  return isOneOf(known, value) ? value : null
}
