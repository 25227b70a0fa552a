/** Reads health data from Health Connect, the health store of Android. */

import { normalizeNumber } from '../lib/device-health/device-health-values'
import {
  type HealthStore,
  normalizeDailySummary,
  normalizeDeviceWorkouts,
  normalizeNullableString,
} from '../lib/device-health/health-records'
import { isDefined, isRecord } from '../lib/guards'
import type { DeviceHealthDailySummary, DeviceWorkoutsPayload } from '../types/device-health'
import type {
  HealthConnectAvailability,
  HealthConnectDataOrigin,
  HealthConnectDataOrigins,
} from '../types/watch-source'
import {
  type HealthAuthorization,
  type HealthReadOptions,
  readHealthAuthorization,
  readRecordOrEmpty,
} from './health-authorization'
import { callWithTimeout, PLUGIN_AUTH_TIMEOUT_MS, PLUGIN_READ_TIMEOUT_MS } from './plugin-call'
import { shellPlugin } from './shell'

type DayMethod = (options: { entryDate: string }) => Promise<unknown>

/**
 * The part of the native plugin that is used here. Each method is optional, so callers check that
 * it exists before they rely on it. Responses are `unknown` and have to be parsed. The calls
 * inside callbacks repeat `?.` because TypeScript doesn't keep the earlier check of a property
 * within a callback.
 */
interface HealthConnectPlugin {
  isAvailable?: () => Promise<unknown>
  getDataOrigins?: DayMethod
  requestAuthorization?: () => Promise<unknown>
  getAuthorizationStatus?: () => Promise<unknown>
  readDailySummary?: DayMethod
  /** Returns the workouts that start on this date, also if they end after midnight. */
  readDailyWorkouts?: DayMethod
}

const STORE: HealthStore = { provider: 'health-connect', label: 'Health Connect' }
const PLUGIN_MISSING_MESSAGE =
  'Health Connect ещё не подключён в Android-сборке. Нужен Android Health Connect bridge.'
/**
 * Used where the plugin reports that the store is unavailable but gives no reason.
 */
const UNAVAILABLE_MESSAGE = 'Health Connect недоступен на этом устройстве.'

/**
 * A plugin without `isAvailable` counts as not connected here, although `checkAvailability` alone
 * would assume that it can be used.
 */
export async function getHealthConnectAvailability(): Promise<HealthConnectAvailability> {
  const plugin = getPlugin()
  return plugin?.isAvailable
    ? checkAvailability(plugin)
    : { available: false, reason: PLUGIN_MISSING_MESSAGE }
}

/** Returns the apps that wrote health data for this date. */
export async function getHealthConnectDataOrigins(entryDate: string): Promise<HealthConnectDataOrigins> {
  const plugin = getPlugin()
  // Without the method, a substitute response takes the same path through the parsing below, so
  // the caller gets a complete result with no origins instead of an error.
  const response = plugin?.getDataOrigins
    ? await withHealthConnectTimeout(
        () => plugin.getDataOrigins?.({ entryDate }),
        'проверку источников данных',
      )
    : { available: false, reason: 'Health Connect bridge ещё не отдаёт источники данных.' }
  // A response that is not a record becomes an empty one: `available` is then false, `reason` null
  // and `origins` empty.
  const fields = readRecordOrEmpty(response)
  const origins = Array.isArray(fields['origins']) ? fields['origins'] : []
  // The date is the requested one, not one from the response. Entries of `origins` that are not
  // records are dropped, and a flag is set only by exactly `true`.
  return {
    ...parseAvailability(fields),
    entryDate,
    origins: origins.filter(isRecord).map(parseOrigin),
    hasHuaweiHealthOrigin: fields['hasHuaweiHealthOrigin'] === true,
    hasHuaweiBridgeOrigin: fields['hasHuaweiBridgeOrigin'] === true,
    hasMiFitnessOrigin: fields['hasMiFitnessOrigin'] === true,
  }
}

/** Opens the phone's permission screen if necessary, and returns whether access is granted. */
export async function requestHealthConnectAuthorization(): Promise<HealthAuthorization> {
  const plugin = getPlugin()
  if (!plugin?.requestAuthorization) {
    return { granted: false, reason: 'Health Connect ещё не подключён в Android-сборке KALDRIN QEV.' }
  }
  // Checked before the request, so that no permission is asked for when the store can't be used.
  const { available, reason } = await checkAvailability(plugin)
  if (!available) return { granted: false, reason: reason ?? UNAVAILABLE_MESSAGE }
  // The user has to answer a screen here, so the call has its own time limit instead of the one
  // for reads. A timeout rejects and is not turned into `granted: false`.
  return readHealthAuthorization(
    await withHealthConnectTimeout(
      () => plugin.requestAuthorization?.(),
      'запрос разрешений',
      PLUGIN_AUTH_TIMEOUT_MS,
    ),
  )
}

/** Returns the current permission without opening the phone's permission screen. */
export async function getHealthConnectAuthorizationStatus(): Promise<HealthAuthorization> {
  // Doesn't check the availability first, unlike the request above. Without the method the
  // permission is unknown, which is reported as not granted.
  const plugin = getPlugin()
  if (!plugin?.getAuthorizationStatus) {
    return { granted: false, reason: 'Health Connect требует ручной проверки разрешений.' }
  }
  return readHealthAuthorization(
    await withHealthConnectTimeout(() => plugin.getAuthorizationStatus?.(), 'проверку разрешений'),
  )
}

/** Reads the summary of a day, which can be empty. Throws with a text for the user if it can't be read. */
export async function readHealthConnectDailySummary(
  entryDate: string,
  options: HealthReadOptions = {},
): Promise<DeviceHealthDailySummary> {
  const plugin = getPlugin()
  // Comes before the access check, so that a user isn't asked for a permission that no read could
  // use.
  if (!plugin?.readDailySummary) throw new Error(PLUGIN_MISSING_MESSAGE)
  await requireAccess(options, 'Нет разрешения Health Connect на чтение данных.')
  const response = await withHealthConnectTimeout(
    () => plugin.readDailySummary?.({ entryDate }),
    'чтение данных',
  )
  // An unreadable response throws here, so it can't pass for a day without data.
  return normalizeDailySummary(requireRecord(response), entryDate, STORE)
}

/** Reads the workouts of a day. The list can be empty. */
export async function readHealthConnectDeviceWorkouts(
  entryDate: string,
  options: HealthReadOptions = {},
): Promise<DeviceWorkoutsPayload> {
  const plugin = getPlugin()
  if (!plugin?.readDailyWorkouts) {
    throw new Error('Health Connect bridge does not support device workout details yet.')
  }
  // Checked here as well, because the access check below can be skipped, and with
  // `requestAuthorization: false` it asks only for the permission.
  const { available, reason } = await checkAvailability(plugin)
  if (!available) throw new Error(reason ?? UNAVAILABLE_MESSAGE)
  // A plugin with neither permission method is read without an access check, since there is
  // nothing to ask. One of the two is enough to make the check necessary.
  if (plugin.requestAuthorization || plugin.getAuthorizationStatus) {
    await requireAccess(options, 'Нет разрешения Health Connect на чтение тренировок.')
  }
  const response = await withHealthConnectTimeout(
    () => plugin.readDailyWorkouts?.({ entryDate }),
    'чтение тренировок',
  )
  const workouts = normalizeDeviceWorkouts(requireRecord(response)['workouts'], entryDate, STORE)
  return { entryDate, provider: STORE.provider, workouts }
}

/**
 * Looks the plugin up anew for each call and keeps no reference, so a plugin that appears or goes
 * later is noticed.
 */
function getPlugin(): HealthConnectPlugin | null {
  return shellPlugin<HealthConnectPlugin>('HealthConnect')
}

/** Returns whether Health Connect can be used. Assumes that it can if the plugin has no `isAvailable`. */
async function checkAvailability(plugin: HealthConnectPlugin): Promise<HealthConnectAvailability> {
  if (!plugin.isAvailable) return { available: true, reason: null }
  const response = await withHealthConnectTimeout(() => plugin.isAvailable?.(), 'проверку доступности')
  return parseAvailability(readRecordOrEmpty(response))
}

/**
 * Throws if access is not granted. Opens the phone's permission screen if necessary, unless the option
 * `requestAuthorization` is false.
 */
async function requireAccess({ requestAuthorization }: HealthReadOptions, refusal: string): Promise<void> {
  // Compares with `false` exactly: a read without the option may open the permission screen.
  const { granted, reason } =
    requestAuthorization === false
      ? await getHealthConnectAuthorizationStatus()
      : await requestHealthConnectAuthorization()
  // The plugin's own reason takes precedence; `refusal` is the text for a refusal without one.
  if (!granted) throw new Error(reason ?? refusal)
}

/**
 * Accepts each truthy `available`, such as 1, while `readHealthAuthorization` demands exactly
 * `true` for a permission.
 */
function parseAvailability(fields: Record<string, unknown>): HealthConnectAvailability {
  return { available: Boolean(fields['available']), reason: normalizeNullableString(fields['reason']) }
}

/**
 * Values in `recordTypes` that normalize to null are dropped, so the list holds only texts. A
 * `recordTypes` that is not an array gives an empty list.
 */
function parseOrigin(origin: Record<string, unknown>): HealthConnectDataOrigin {
  const recordTypes = Array.isArray(origin['recordTypes']) ? origin['recordTypes'] : []
  return {
    label: normalizeNullableString(origin['label']),
    packageName: normalizeNullableString(origin['packageName']),
    recordCount: normalizeNumber(origin['recordCount']),
    recordTypes: recordTypes.map(normalizeNullableString).filter(isDefined),
    sourceKind: normalizeNullableString(origin['sourceKind']),
  }
}

/**
 * Throws where `readRecordOrEmpty` would go on with an empty object, because for a read that would
 * look like a day without data.
 */
function requireRecord(response: unknown): Record<string, unknown> {
  if (isRecord(response)) return response
  throw new Error('Health Connect прислал ответ, который не удалось прочитать. Повторите синхронизацию.')
}

/**
 * `action` is put into a Russian sentence after «на», so it must be in the accusative. The limit
 * is shown in seconds: 45,000 ms reads as 45. The text mentions permissions whatever the cause, so
 * `classifyHealthSyncFailure` has to recognize a timeout by its class.
 */
function withHealthConnectTimeout(
  call: () => unknown,
  action: string,
  timeoutMs = PLUGIN_READ_TIMEOUT_MS,
): Promise<unknown> {
  const message = `Health Connect не ответил на ${action} за ${timeoutMs / 1000} сек. Проверьте разрешения Health Connect и повторите синхронизацию.`
  return callWithTimeout(call, timeoutMs, message)
}
