/** The health store of an iPhone: whether there is one, who may read it, and which applications fill it. */

import { normalizeNumber } from '../lib/device-health/device-health-values'
import { normalizeCount, normalizeNullableString } from '../lib/device-health/health-records'
import { isGiven, isRecord } from '../lib/guards'
import { type HealthAuthorization, readHealthAuthorization, toAnswerRecord } from './health-authorization'
import { answerInTime, PLUGIN_AUTH_TIMEOUT_MS, PLUGIN_READ_TIMEOUT_MS } from './plugin-call'
import { shellPlatform, shellPlugin } from './shell'

type Call<Options = void> = (options: Options) => Promise<unknown>

export interface AppleHealthPlugin {
  isAvailable?: Call
  requestAuthorization?: Call
  readConnectionStatus?: Call<{ entryDate: string; lookbackDays: number }>
  readDailySummary?: Call<{ entryDate: string }>
  /** A workout belongs to the day on which it starts, also one that ends after midnight. */
  readDailyWorkouts?: Call<{ entryDate: string }>
}

/** Which watch applications have written into the store, lately and on the asked day. */
export interface AppleHealthConnectionStatus {
  /** "unnecessary" once everything has been asked; the phone never tells what was permitted. */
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

export const APPLE_HEALTH_MISSING = 'Apple Health ещё не подключён в iOS-сборке KALDRIN QEV.'
const NEEDS_MANUAL_CHECK =
  'Apple Health требует ручной проверки разрешений. Откройте синхронизацию в приложении.'

const LOOKBACK_DAYS = 14
const MOST_LOOKBACK_DAYS = 90

/** Whether this phone's health store is Apple Health. */
export function isAppleHealthRuntime(): boolean {
  return shellPlatform() === 'ios' || findAppleHealthPlugin() !== null
}

export function findAppleHealthPlugin(): AppleHealthPlugin | null {
  return shellPlugin<AppleHealthPlugin>('AppleHealth')
}

export async function requestAppleHealthAuthorization(): Promise<HealthAuthorization> {
  const plugin = findAppleHealthPlugin()
  if (!plugin?.requestAuthorization) return { granted: false, reason: APPLE_HEALTH_MISSING }
  if (plugin.isAvailable) {
    const answer = await askAppleHealth(() => plugin.isAvailable?.(), 'проверку доступности')
    const { available, reason } = toAnswerRecord(answer)
    if (!available) {
      return {
        granted: false,
        reason: normalizeNullableString(reason) ?? 'Apple Health недоступен на этом iPhone.',
      }
    }
  }
  return readHealthAuthorization(
    await askAppleHealth(() => plugin.requestAuthorization?.(), 'запрос разрешений', PLUGIN_AUTH_TIMEOUT_MS),
  )
}

/** For a read that someone waits for: the phone may show its question. */
export async function askForAppleHealthAccess(refusal: string): Promise<void> {
  const { granted, reason } = await requestAppleHealthAuthorization()
  if (!granted) throw new Error(reason ?? refusal)
}

/** For every other read: all questions must have been asked before. */
export async function requireAppleHealthAccess(
  plugin: AppleHealthPlugin,
  entryDate: string,
): Promise<AppleHealthConnectionStatus> {
  const status = await readAppleHealthConnectionStatus(plugin, entryDate)
  if (status?.authorizationRequestStatus !== 'unnecessary') throw new Error(NEEDS_MANUAL_CHECK)
  return status
}

/** Null where the plugin cannot tell. */
export async function readAppleHealthConnectionStatus(
  plugin: AppleHealthPlugin,
  entryDate: string,
): Promise<AppleHealthConnectionStatus | null> {
  if (!plugin.readConnectionStatus) return null
  const options = { entryDate, lookbackDays: LOOKBACK_DAYS }
  const answer = await askAppleHealth(() => plugin.readConnectionStatus?.(options), 'проверку подключения')
  const status = requireAppleHealthRecord(answer)
  const isSet = (...names: string[]): boolean => names.some(name => status[name] === true)
  const lookbackDays = Math.trunc(normalizeNumber(status['lookbackDays']) ?? LOOKBACK_DAYS)
  const recordTypes = Array.isArray(status['recentRecordTypes']) ? status['recentRecordTypes'] : []
  return {
    authorizationRequestStatus: normalizeNullableString(status['authorizationRequestStatus']) ?? 'unknown',
    lookbackDays: Math.min(MOST_LOOKBACK_DAYS, Math.max(1, lookbackDays)),
    queryErrorsPresent: isSet('queryErrorsPresent'),
    recentHasHealthSyncOrigin: isSet('recentHasHealthSyncOrigin'),
    recentHasHuaweiOrigin: isSet('recentHasHuaweiOrigin'),
    recentHasWatchBridgeOrigin: isSet(
      'recentHasWatchBridgeOrigin',
      'recentHasHuaweiOrigin',
      'recentHasHealthSyncOrigin',
    ),
    recentHasKnownSource: isSet('recentHasKnownSource'),
    recentOriginCount: normalizeCount(status['recentOriginCount']),
    recentRecordTypes: recordTypes.map(normalizeNullableString).filter(isGiven),
    selectedDateHasHealthSyncOrigin: isSet('selectedDateHasHealthSyncOrigin'),
    selectedDateHasHuaweiOrigin: isSet('selectedDateHasHuaweiOrigin'),
    selectedDateHasWatchBridgeOrigin: isSet(
      'selectedDateHasWatchBridgeOrigin',
      'selectedDateHasHuaweiOrigin',
      'selectedDateHasHealthSyncOrigin',
    ),
    selectedDateHasKnownSource: isSet('selectedDateHasKnownSource'),
  }
}

/** An answer that is no record says nothing, neither of the day nor of the permissions. */
export function requireAppleHealthRecord(answer: unknown): Record<string, unknown> {
  if (isRecord(answer)) return answer
  throw new Error('Apple Health прислал ответ, который не удалось прочитать. Повторите синхронизацию.')
}

/** One call of the plugin, with an end. */
export function askAppleHealth(
  call: () => unknown,
  action: string,
  timeoutMs = PLUGIN_READ_TIMEOUT_MS,
): Promise<unknown> {
  const message = `Apple Health не ответил на ${action} за ${timeoutMs / 1000} сек. Повторите синхронизацию.`
  return answerInTime(call, timeoutMs, message)
}
