/** Access to Apple Health: the plugin, the permission, and the apps that write health data. */

import { normalizeNumber } from '../lib/device-health/device-health-values'
import { normalizeCount, normalizeNullableString } from '../lib/device-health/health-records'
import { isDefined, isRecord } from '../lib/guards'
import { type HealthAuthorization, readHealthAuthorization, readRecordOrEmpty } from './health-authorization'
import { callWithTimeout, PLUGIN_AUTH_TIMEOUT_MS, PLUGIN_READ_TIMEOUT_MS } from './plugin-call'
import { shellPlatform, shellPlugin } from './shell'

type PluginMethod<Options = void> = (options: Options) => Promise<unknown>

export interface AppleHealthPlugin {
  isAvailable?: PluginMethod
  requestAuthorization?: PluginMethod
  readConnectionStatus?: PluginMethod<{ entryDate: string; lookbackDays: number }>
  readDailySummary?: PluginMethod<{ entryDate: string }>
  /** Returns the workouts that start on this date, also if they end after midnight. */
  readDailyWorkouts?: PluginMethod<{ entryDate: string }>
}

/** Shows which apps have written health data, recently and on the requested date. */
export interface AppleHealthConnectionStatus {
  /**
   * "unnecessary" if the user has answered all permission requests. The phone does not say what was
   * permitted.
   */
  authorizationRequestStatus: string
  lookbackDays: number
  queryErrorsPresent: boolean
  recentHasHealthSyncOrigin: boolean
  recentHasHuaweiOrigin: boolean
  recentHasWatchBridgeOrigin: boolean
  recentHasKnownSource: boolean
  recentOriginCount: number
  recentRecordTypes: string[]
  selectedDateHasHealthSyncOrigin: boolean
  selectedDateHasHuaweiOrigin: boolean
  selectedDateHasWatchBridgeOrigin: boolean
  selectedDateHasKnownSource: boolean
}

export const APPLE_HEALTH_MISSING_MESSAGE = 'Apple Health ещё не подключён в iOS-сборке KALDRIN QEV.'
const MANUAL_CHECK_MESSAGE =
  'Apple Health требует ручной проверки разрешений. Откройте синхронизацию в приложении.'

const LOOKBACK_DAYS = 14
const MAX_LOOKBACK_DAYS = 90

/** True if the phone stores its health data in Apple Health. */
export function isAppleHealthRuntime(): boolean {
  return shellPlatform() === 'ios' || findAppleHealthPlugin() !== null
}

export function findAppleHealthPlugin(): AppleHealthPlugin | null {
  return shellPlugin<AppleHealthPlugin>('AppleHealth')
}

/** Opens the phone's permission screen if necessary, and returns whether access is granted. */
export async function requestAppleHealthAuthorization(): Promise<HealthAuthorization> {
  const plugin = findAppleHealthPlugin()
  if (!plugin?.requestAuthorization) return { granted: false, reason: APPLE_HEALTH_MISSING_MESSAGE }
  if (plugin.isAvailable) {
    const response = await callAppleHealth(() => plugin.isAvailable?.(), 'проверку доступности')
    const { available, reason } = readRecordOrEmpty(response)
    if (!available) {
      return {
        granted: false,
        reason: normalizeNullableString(reason) ?? 'Apple Health недоступен на этом iPhone.',
      }
    }
  }
  return readHealthAuthorization(
    await callAppleHealth(() => plugin.requestAuthorization?.(), 'запрос разрешений', PLUGIN_AUTH_TIMEOUT_MS),
  )
}

/** Opens the phone's permission screen if necessary. Throws if access is not granted. */
export async function requestAppleHealthAccess(refusal: string): Promise<void> {
  const { granted, reason } = await requestAppleHealthAuthorization()
  if (!granted) throw new Error(reason ?? refusal)
}

/**
 * Like `requestAppleHealthAccess`, but never opens the permission screen: throws if the user still has to
 * answer a permission request.
 */
export async function requireAppleHealthAccess(
  plugin: AppleHealthPlugin,
  entryDate: string,
): Promise<AppleHealthConnectionStatus> {
  const status = await readAppleHealthConnectionStatus(plugin, entryDate)
  if (status?.authorizationRequestStatus !== 'unnecessary') throw new Error(MANUAL_CHECK_MESSAGE)
  return status
}

/** Reads which apps have written health data. Returns null if the plugin does not support this. */
export async function readAppleHealthConnectionStatus(
  plugin: AppleHealthPlugin,
  entryDate: string,
): Promise<AppleHealthConnectionStatus | null> {
  if (!plugin.readConnectionStatus) return null
  const options = { entryDate, lookbackDays: LOOKBACK_DAYS }
  const response = await callAppleHealth(() => plugin.readConnectionStatus?.(options), 'проверку подключения')
  const status = requireAppleHealthRecord(response)
  const hasFlag = (...names: string[]): boolean => names.some(name => status[name] === true)
  const lookbackDays = Math.trunc(normalizeNumber(status['lookbackDays']) ?? LOOKBACK_DAYS)
  const recordTypes = Array.isArray(status['recentRecordTypes']) ? status['recentRecordTypes'] : []
  return {
    authorizationRequestStatus: normalizeNullableString(status['authorizationRequestStatus']) ?? 'unknown',
    lookbackDays: Math.min(MAX_LOOKBACK_DAYS, Math.max(1, lookbackDays)),
    queryErrorsPresent: hasFlag('queryErrorsPresent'),
    recentHasHealthSyncOrigin: hasFlag('recentHasHealthSyncOrigin'),
    recentHasHuaweiOrigin: hasFlag('recentHasHuaweiOrigin'),
    recentHasWatchBridgeOrigin: hasFlag(
      'recentHasWatchBridgeOrigin',
      'recentHasHuaweiOrigin',
      'recentHasHealthSyncOrigin',
    ),
    recentHasKnownSource: hasFlag('recentHasKnownSource'),
    recentOriginCount: normalizeCount(status['recentOriginCount']),
    recentRecordTypes: recordTypes.map(normalizeNullableString).filter(isDefined),
    selectedDateHasHealthSyncOrigin: hasFlag('selectedDateHasHealthSyncOrigin'),
    selectedDateHasHuaweiOrigin: hasFlag('selectedDateHasHuaweiOrigin'),
    selectedDateHasWatchBridgeOrigin: hasFlag(
      'selectedDateHasWatchBridgeOrigin',
      'selectedDateHasHuaweiOrigin',
      'selectedDateHasHealthSyncOrigin',
    ),
    selectedDateHasKnownSource: hasFlag('selectedDateHasKnownSource'),
  }
}

/** Returns the response of the plugin. Throws with a text for the user if it is not a record. */
export function requireAppleHealthRecord(response: unknown): Record<string, unknown> {
  if (isRecord(response)) return response
  throw new Error('Apple Health прислал ответ, который не удалось прочитать. Повторите синхронизацию.')
}

/** Calls the plugin. Throws with a text for the user if it does not respond in time. */
export function callAppleHealth(
  call: () => unknown,
  action: string,
  timeoutMs = PLUGIN_READ_TIMEOUT_MS,
): Promise<unknown> {
  const message = `Apple Health не ответил на ${action} за ${timeoutMs / 1000} сек. Повторите синхронизацию.`
  return callWithTimeout(call, timeoutMs, message)
}
