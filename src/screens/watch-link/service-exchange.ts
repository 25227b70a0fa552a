import {
  configureDirectWatchSyncCoordinator,
  getDirectWatchSyncCoordinatorStatus,
  requestDirectWatchCoordinatorSync,
} from '../../integrations/direct-watch/plugin'
import type { DirectWatchBackgroundSyncResult } from '../../integrations/direct-watch/result-records'
import type {
  DirectWatchSyncCoordinatorStatus,
  DirectWatchSyncRequest,
  DirectWatchSyncServiceStatus,
} from '../../integrations/direct-watch/service-records'
import {
  buildDirectWatchWeatherLocationPayload,
  fetchDirectWatchWeatherPayload,
} from '../../integrations/direct-watch/weather'
import type { DirectWatchWeatherPayload } from '../../integrations/direct-watch/weather-record'
import { isDirectWatchSyncAlreadyRunningMessage } from '../../lib/direct-watch/results'
import { getErrorMessage } from '../../lib/friendly-error'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import type { DirectWatchConfig } from '../../types/device-health'
import {
  getSettledDirectWatchSyncServiceStatus,
  isDirectWatchServiceSyncSuccessful,
  waitForDirectWatchNativeBackgroundResult,
} from './coordinator-result'
import type { LinkedWatch } from './linked-watch'

export interface DirectWatchServiceSyncOptions {
  entryDate?: string
  fetchActivity?: boolean
  includeHistory?: boolean
  includeSleep?: boolean
  silent?: boolean
}

/** The watch is given the time and the weather, and asked for nothing. */
export const WEATHER_ONLY: DirectWatchServiceSyncOptions = {
  fetchActivity: false,
  includeHistory: false,
  includeSleep: false,
  silent: true,
}

/** How an exchange with the watch has ended. */
export interface ServiceSync {
  isOk: boolean
  /** The watch is being read already. */
  isBusy: boolean
  /** What the phone's service has brought; null when it has failed, or takes longer than anybody waits. */
  result: DirectWatchBackgroundSyncResult | null
  /** Why nothing was brought: in words, or a code of the phone's service. */
  error: string | null
}

export const FAILED: ServiceSync = { isOk: false, isBusy: false, result: null, error: null }
export const BUSY: ServiceSync = { ...FAILED, isBusy: true }

/** Everything that was said during one exchange. */
export interface ServiceAnswer {
  request: DirectWatchSyncRequest
  result: DirectWatchBackgroundSyncResult | null
  coordinatorStatus: DirectWatchSyncCoordinatorStatus | null
  serviceStatus: DirectWatchSyncServiceStatus | null
  weatherError: string | null
}

/** Has the phone's own service speak to the watch. Null when nobody waits for the answer any more. */
export async function askService(
  { authKeyHex, deviceId, deviceName, isCurrent }: LinkedWatch,
  options: DirectWatchServiceSyncOptions,
): Promise<ServiceAnswer | null> {
  const { entryDate = null } = options
  const { weather, weatherError } = await getWeather(loadDirectWatchConfig())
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
  // Asked any earlier, it would say that the watch is being read, and the panel would go on saying so.
  const coordinatorStatus = await getDirectWatchSyncCoordinatorStatus().catch(() => null)
  return isCurrent() ? { request, result, coordinatorStatus, serviceStatus, weatherError } : null
}

/** The phone's service decides by it what it asks of the watch. */
export function getDirectWatchNativeSyncReason({
  fetchActivity,
  includeHistory,
  includeSleep,
}: DirectWatchServiceSyncOptions): string {
  const isWeatherOnly = [fetchActivity, includeHistory, includeSleep].every(wish => wish === false)
  if (isWeatherOnly) return 'manual-weather-sync'
  return fetchActivity ? 'manual-daily-sync' : 'manual-full-sync'
}

/** Without the forecast the watch still learns for which place it is to show one. */
async function getWeather(
  config: DirectWatchConfig,
): Promise<{ weather: DirectWatchWeatherPayload; weatherError: string | null }> {
  try {
    return { weather: await fetchDirectWatchWeatherPayload(config), weatherError: null }
  } catch (error) {
    const weather = buildDirectWatchWeatherLocationPayload(config)
    return { weather, weatherError: getErrorMessage(error, 'погода не получена') }
  }
}

export function judgeAnswer({ request, result }: ServiceAnswer): ServiceSync {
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

/** How the link stands after the exchange. */
export function describeLink(
  { result, serviceStatus }: ServiceAnswer,
  { error, isBusy, isOk }: ServiceSync,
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
    // An answer that nobody has seen yet proves nothing.
    ...(isOk && result && { lastServiceSyncedAt: result.syncedAt ?? now }),
    lastServiceUpdatedAt: serviceStatus?.updatedAt ?? result?.syncedAt ?? now,
  }
}

const isFutureDate = (value: string | null | undefined): boolean => Date.parse(value ?? '') > Date.now()
