import {
  configureDirectWatchSyncCoordinator,
  getDirectWatchSyncCoordinatorStatus,
  requestDirectWatchCoordinatorSync,
} from '../../integrations/direct-watch/plugin'
import {
  buildDirectWatchWeatherLocationPayload,
  fetchDirectWatchWeatherPayload,
} from '../../integrations/direct-watch/weather'
import type { DirectWatchBackgroundSyncResult } from '../../lib/direct-watch/result-records'
import { isDirectWatchSyncAlreadyRunningMessage } from '../../lib/direct-watch/results'
import type {
  DirectWatchSyncCoordinatorStatus,
  DirectWatchSyncRequest,
  DirectWatchSyncServiceStatus,
} from '../../lib/direct-watch/service-records'
import type { DirectWatchWeatherPayload } from '../../lib/direct-watch/weather-record'
import { getErrorMessage } from '../../lib/friendly-error'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import type { DirectWatchConfig } from '../../types/device-health'
import {
  getSettledDirectWatchSyncServiceStatus,
  isDirectWatchServiceSyncSuccessful,
  waitForDirectWatchNativeBackgroundResult,
} from './background-result'
import type { LinkedWatch } from './linked-watch'

export interface DirectWatchServiceSyncOptions {
  entryDate?: string
  fetchActivity?: boolean
  includeHistory?: boolean
  includeSleep?: boolean
  silent?: boolean
}

/**
 * Options for a service sync that only sends the time and the weather to the watch, and downloads no files.
 */
export const WEATHER_ONLY: DirectWatchServiceSyncOptions = {
  fetchActivity: false,
  includeHistory: false,
  includeSleep: false,
  silent: true,
}

/**
 * The outcome of a service sync: the phone's sync service connects to the watch on request of the app. It
 * sends the time and the weather to the watch, and can download files from it.
 */
export interface ServiceSyncOutcome {
  isOk: boolean
  /** True if the watch is already being read by another sync. */
  isBusy: boolean
  /** What the service has read. Null if the sync has failed, or has not finished in time. */
  result: DirectWatchBackgroundSyncResult | null
  /** Why the sync has failed: a text for the user, or a code of the sync service. */
  error: string | null
}

export const FAILED_SYNC: ServiceSyncOutcome = { isOk: false, isBusy: false, result: null, error: null }
export const BUSY_SYNC: ServiceSyncOutcome = { ...FAILED_SYNC, isBusy: true }

/** Everything that the phone has returned during one service sync. */
export interface ServiceResponse {
  request: DirectWatchSyncRequest
  result: DirectWatchBackgroundSyncResult | null
  coordinatorStatus: DirectWatchSyncCoordinatorStatus | null
  serviceStatus: DirectWatchSyncServiceStatus | null
  weatherError: string | null
}

/**
 * Runs a service sync and waits for its result. Returns null if `isCurrent` returns false in the meantime.
 */
export async function runServiceSync(
  { authKeyHex, deviceId, deviceName, isCurrent }: LinkedWatch,
  options: DirectWatchServiceSyncOptions,
): Promise<ServiceResponse | null> {
  const { entryDate = null } = options
  const { weather, weatherError } = await fetchWeather(loadDirectWatchConfig())
  if (!isCurrent()) return null

  const startedAt = Date.now()
  const isAllowed = { enabled: true, healthDataConsentGranted: true }
  const config = { authKeyHex, deviceId, deviceName, ...isAllowed, weather }
  await configureDirectWatchSyncCoordinator(config).catch(() => {})
  if (!isCurrent()) return null

  const request = await requestDirectWatchCoordinatorSync(
    getDirectWatchNativeSyncReason(options),
    true,
    entryDate,
  )
  const awaited = { deviceId, entryDate, startedAt, isCurrent }
  const result = request.requested ? await waitForDirectWatchNativeBackgroundResult(awaited) : null
  const serviceStatus = await getSettledDirectWatchSyncServiceStatus()
  // Loads the status of the coordinator only after the sync service has stopped. An earlier status would say
  // that the watch is being read, and the watch panel would keep showing this.
  const coordinatorStatus = await getDirectWatchSyncCoordinatorStatus().catch(() => null)
  return isCurrent() ? { request, result, coordinatorStatus, serviceStatus, weatherError } : null
}

/** Returns the reason code from which the sync service derives what to download. */
export function getDirectWatchNativeSyncReason({
  fetchActivity,
  includeHistory,
  includeSleep,
}: DirectWatchServiceSyncOptions): string {
  const isWeatherOnly = [fetchActivity, includeHistory, includeSleep].every(option => option === false)
  if (isWeatherOnly) return 'manual-weather-sync'
  return fetchActivity ? 'manual-daily-sync' : 'manual-full-sync'
}

/**
 * Returns the weather for the watch. If the forecast can't be loaded, returns only the location and the
 * error.
 */
async function fetchWeather(
  config: DirectWatchConfig,
): Promise<{ weather: DirectWatchWeatherPayload; weatherError: string | null }> {
  try {
    return { weather: await fetchDirectWatchWeatherPayload(config), weatherError: null }
  } catch (error) {
    const weather = buildDirectWatchWeatherLocationPayload(config)
    return { weather, weatherError: getErrorMessage(error, 'погода не получена') }
  }
}

export function getServiceSyncOutcome({ request, result }: ServiceResponse): ServiceSyncOutcome {
  const { blockedReason, requested } = request
  const isBusy = blockedReason === 'sync-in-progress' || isDirectWatchSyncAlreadyRunningMessage(result?.error)
  const isOk = result ? isDirectWatchServiceSyncSuccessful(result) : requested === true
  const reason =
    result?.error ||
    result?.authKeyError ||
    blockedReason ||
    'Фоновая синхронизация часов приняла задачу, но результат ещё не вернулся.'
  return { isOk, isBusy, result, error: isOk || isBusy ? null : reason }
}

/** Returns the config fields that store the state of the connection after a service sync. */
export function buildServicePatch(
  { result, serviceStatus }: ServiceResponse,
  { error, isBusy, isOk }: ServiceSyncOutcome,
): Partial<DirectWatchConfig> {
  const now = new Date().toISOString()
  const isRunning = serviceStatus
    ? serviceStatus.running
    : result?.keptBluetoothBridge === true && isFutureDate(result.bridgeUntil)
  const bridgeUntil = serviceStatus?.bridgeUntil ?? result?.bridgeUntil ?? null
  return {
    ...(serviceStatus?.deviceName && { deviceName: serviceStatus.deviceName }),
    lastServiceBridgeUntil: isRunning ? bridgeUntil : null,
    lastServiceError: error,
    lastServiceStatus: isOk ? (isRunning ? 'running' : 'synced') : isBusy ? 'running' : 'error',
    // Stores no sync time without a result, because the watch may not have been reached.
    ...(isOk && result && { lastServiceSyncedAt: result.syncedAt ?? now }),
    lastServiceUpdatedAt: serviceStatus?.updatedAt ?? result?.syncedAt ?? now,
  }
}

const isFutureDate = (value: string | null | undefined): boolean => Date.parse(value ?? '') > Date.now()
