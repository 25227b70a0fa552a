/** The health store of an Android phone. */

import { normalizeNumber } from '../lib/device-health/device-health-values'
import {
  type HealthStore,
  normalizeDailySummary,
  normalizeDeviceWorkouts,
  normalizeNullableString,
} from '../lib/device-health/health-records'
import { isGiven, isRecord } from '../lib/guards'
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
  toAnswerRecord,
} from './health-authorization'
import { answerInTime, PLUGIN_AUTH_TIMEOUT_MS, PLUGIN_READ_TIMEOUT_MS } from './plugin-call'
import { shellPlugin } from './shell'

type DayCall = (options: { entryDate: string }) => Promise<unknown>

interface HealthConnectPlugin {
  isAvailable?: () => Promise<unknown>
  getDataOrigins?: DayCall
  requestAuthorization?: () => Promise<unknown>
  getAuthorizationStatus?: () => Promise<unknown>
  readDailySummary?: DayCall
  /** A workout belongs to the day on which it starts, also one that ends after midnight. */
  readDailyWorkouts?: DayCall
}

const STORE: HealthStore = { provider: 'health-connect', label: 'Health Connect' }
const MISSING = 'Health Connect ещё не подключён в Android-сборке. Нужен Android Health Connect bridge.'
const UNAVAILABLE = 'Health Connect недоступен на этом устройстве.'

export async function getHealthConnectAvailability(): Promise<HealthConnectAvailability> {
  const plugin = findPlugin()
  return plugin?.isAvailable ? askAvailability(plugin) : { available: false, reason: MISSING }
}

/** Which applications have written the records of a day. */
export async function getHealthConnectDataOrigins(entryDate: string): Promise<HealthConnectDataOrigins> {
  const plugin = findPlugin()
  const answer = plugin?.getDataOrigins
    ? await withHealthConnectTimeout(
        () => plugin.getDataOrigins?.({ entryDate }),
        'проверку источников данных',
      )
    : { available: false, reason: 'Health Connect bridge ещё не отдаёт источники данных.' }
  const fields = toAnswerRecord(answer)
  const origins = Array.isArray(fields['origins']) ? fields['origins'] : []
  return {
    ...readAvailability(fields),
    entryDate,
    origins: origins.filter(isRecord).map(readOrigin),
    hasHuaweiHealthOrigin: fields['hasHuaweiHealthOrigin'] === true,
    hasHuaweiBridgeOrigin: fields['hasHuaweiBridgeOrigin'] === true,
    hasMiFitnessOrigin: fields['hasMiFitnessOrigin'] === true,
  }
}

export async function requestHealthConnectAuthorization(): Promise<HealthAuthorization> {
  const plugin = findPlugin()
  if (!plugin?.requestAuthorization) {
    return { granted: false, reason: 'Health Connect ещё не подключён в Android-сборке KALDRIN QEV.' }
  }
  const { available, reason } = await askAvailability(plugin)
  if (!available) return { granted: false, reason: reason ?? UNAVAILABLE }
  return readHealthAuthorization(
    await withHealthConnectTimeout(
      () => plugin.requestAuthorization?.(),
      'запрос разрешений',
      PLUGIN_AUTH_TIMEOUT_MS,
    ),
  )
}

/** What has been permitted before; the phone shows nothing. */
export async function getHealthConnectAuthorizationStatus(): Promise<HealthAuthorization> {
  const plugin = findPlugin()
  if (!plugin?.getAuthorizationStatus) {
    return { granted: false, reason: 'Health Connect требует ручной проверки разрешений.' }
  }
  return readHealthAuthorization(
    await withHealthConnectTimeout(() => plugin.getAuthorizationStatus?.(), 'проверку разрешений'),
  )
}

/** Fails with a text for the user. The day may be empty. */
export async function readHealthConnectDailySummary(
  entryDate: string,
  options: HealthReadOptions = {},
): Promise<DeviceHealthDailySummary> {
  const plugin = findPlugin()
  if (!plugin?.readDailySummary) throw new Error(MISSING)
  await requireAccess(options, 'Нет разрешения Health Connect на чтение данных.')
  const answer = await withHealthConnectTimeout(
    () => plugin.readDailySummary?.({ entryDate }),
    'чтение данных',
  )
  return normalizeDailySummary(requireRecord(answer), entryDate, STORE)
}

/** The list may be empty. */
export async function readHealthConnectDeviceWorkouts(
  entryDate: string,
  options: HealthReadOptions = {},
): Promise<DeviceWorkoutsPayload> {
  const plugin = findPlugin()
  if (!plugin?.readDailyWorkouts) {
    throw new Error('Health Connect bridge does not support device workout details yet.')
  }
  const { available, reason } = await askAvailability(plugin)
  if (!available) throw new Error(reason ?? UNAVAILABLE)
  if (plugin.requestAuthorization || plugin.getAuthorizationStatus) {
    await requireAccess(options, 'Нет разрешения Health Connect на чтение тренировок.')
  }
  const answer = await withHealthConnectTimeout(
    () => plugin.readDailyWorkouts?.({ entryDate }),
    'чтение тренировок',
  )
  const workouts = normalizeDeviceWorkouts(requireRecord(answer)['workouts'], entryDate, STORE)
  return { entryDate, provider: STORE.provider, workouts }
}

function findPlugin(): HealthConnectPlugin | null {
  return shellPlugin<HealthConnectPlugin>('HealthConnect')
}

/** A plugin that cannot be asked is taken to be available. */
async function askAvailability(plugin: HealthConnectPlugin): Promise<HealthConnectAvailability> {
  if (!plugin.isAvailable) return { available: true, reason: null }
  const answer = await withHealthConnectTimeout(() => plugin.isAvailable?.(), 'проверку доступности')
  return readAvailability(toAnswerRecord(answer))
}

/** Only a read that someone waits for may bring up the phone's permission screen. */
async function requireAccess({ requestAuthorization }: HealthReadOptions, refusal: string): Promise<void> {
  const { granted, reason } =
    requestAuthorization === false
      ? await getHealthConnectAuthorizationStatus()
      : await requestHealthConnectAuthorization()
  if (!granted) throw new Error(reason ?? refusal)
}

function readAvailability(fields: Record<string, unknown>): HealthConnectAvailability {
  return { available: Boolean(fields['available']), reason: normalizeNullableString(fields['reason']) }
}

function readOrigin(origin: Record<string, unknown>): HealthConnectDataOrigin {
  const recordTypes = Array.isArray(origin['recordTypes']) ? origin['recordTypes'] : []
  return {
    label: normalizeNullableString(origin['label']),
    packageName: normalizeNullableString(origin['packageName']),
    recordCount: normalizeNumber(origin['recordCount']),
    recordTypes: recordTypes.map(normalizeNullableString).filter(isGiven),
    sourceKind: normalizeNullableString(origin['sourceKind']),
  }
}

function requireRecord(answer: unknown): Record<string, unknown> {
  if (isRecord(answer)) return answer
  throw new Error('Health Connect прислал ответ, который не удалось прочитать. Повторите синхронизацию.')
}

function withHealthConnectTimeout(
  call: () => unknown,
  action: string,
  timeoutMs = PLUGIN_READ_TIMEOUT_MS,
): Promise<unknown> {
  const message = `Health Connect не ответил на ${action} за ${timeoutMs / 1000} сек. Проверьте разрешения Health Connect и повторите синхронизацию.`
  return answerInTime(call, timeoutMs, message)
}
