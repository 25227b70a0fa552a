import {
  type DirectWatchDevice,
  normalizeDirectWatchDevice,
  normalizeDirectWatchInspection,
  normalizeDirectWatchPairing,
  normalizeDirectWatchSessionPacket,
  normalizeDirectWatchSessionStatus,
} from '../../lib/direct-watch/device-records'
import {
  type DirectWatchBackgroundSyncResult,
  type DirectWatchProbeResult,
  type DirectWatchServiceSyncResult,
  normalizeDirectWatchBackgroundSyncResult,
  normalizeDirectWatchClassicProbe,
  normalizeDirectWatchServiceSyncResult,
} from '../../lib/direct-watch/result-records'
import {
  type DirectWatchBackgroundSyncStatus,
  type DirectWatchSyncCoordinatorStatus,
  type DirectWatchSyncRequest,
  type DirectWatchSyncServiceStatus,
  normalizeDirectWatchBackgroundSyncStatus,
  normalizeDirectWatchSyncCoordinatorRequest,
  normalizeDirectWatchSyncCoordinatorStatus,
  normalizeDirectWatchSyncServiceStatus,
} from '../../lib/direct-watch/service-records'
import { normalizeListOf, normalizeString } from '../../lib/direct-watch/values'
import type { DirectWatchWeatherPayload } from '../../lib/direct-watch/weather-record'
import { isRecord } from '../../lib/guards'
import { callWithTimeout, PLUGIN_AUTH_TIMEOUT_MS, PLUGIN_READ_TIMEOUT_MS } from '../plugin-call'
import { shellPlugin } from '../shell'
import { removePreviousOwnersRecords } from './current-owner-files'

type PluginMethod = (options?: object) => unknown

type MethodName =
  | 'isAvailable'
  | 'requestAuthorization'
  | 'scanDevices'
  | 'inspectDevice'
  | 'pairDevice'
  | 'unpairDevice'
  | 'startSession'
  | 'stopSession'
  | 'getSessionStatus'
  | 'probeClassicSession'
  | 'ackActivityFiles'
  | 'syncService'
  | 'getBackgroundSyncResult'
  | 'clearBackgroundSyncResult'
  | 'getSyncServiceStatus'
  | 'stopSyncService'
  | 'configureSyncCoordinator'
  | 'getSyncCoordinatorStatus'
  | 'notifyAppVisible'
  | 'requestCoordinatorSync'
  | 'markSyncRequestHandled'

interface DirectWatchPlugin extends Partial<Record<MethodName, PluginMethod>> {
  addListener?: (name: string, listener: (event: unknown) => void) => unknown
}

const SCAN_DURATION_MS = 6000
/** Long enough to find the watch and to authenticate. */
const CONNECTION_TIMEOUT_MS = 60_000
/** Long enough to download all files, which the watch sends one after another. */
const DEVICE_READ_TIMEOUT_MS = 10 * 60_000
const DIRECT_WATCH_TIME_OFFSET_MINUTES = 0

const ANDROID_ONLY_MESSAGE = 'Прямое подключение часов доступно только в Android-сборке KALDRIN QEV.'
const TIMEOUT_MESSAGE = 'Часы не ответили вовремя. Держите их рядом с телефоном и повторите.'
const CONNECT_PERMISSION_MESSAGE = 'Нужно разрешить KALDRIN QEV подключение к Bluetooth-устройствам.'
const SCAN_PERMISSION_MESSAGE = 'Нужно разрешить KALDRIN QEV поиск и подключение Bluetooth-устройств.'

const getDirectWatchPlugin = (): DirectWatchPlugin | null => shellPlugin<DirectWatchPlugin>('DirectWatch')

/** True if this build of the app has the native plugin that connects to a watch. */
export const isDirectWatchRuntime = (): boolean => getDirectWatchPlugin() !== null

export interface DirectWatchScanResult {
  devices: DirectWatchDevice[]
  scannedAt: string | null
}

/**
 * Lists the Bluetooth devices nearby. Throws with a text for the user if Bluetooth is off or not permitted.
 */
export async function scanDirectWatchDevices(): Promise<DirectWatchScanResult> {
  const plugin = requirePluginWith('scanDevices', ANDROID_ONLY_MESSAGE)
  await requireBluetoothEnabled(plugin)
  await requirePermission(plugin, SCAN_PERMISSION_MESSAGE)
  const response = await callPlugin(plugin, 'scanDevices', { durationMs: SCAN_DURATION_MS })
  const { devices, scannedAt } = isRecord(response) ? response : {}
  return {
    devices: normalizeListOf(normalizeDirectWatchDevice)(devices),
    scannedAt: normalizeString(scannedAt),
  }
}

export async function inspectDirectWatchDevice(deviceId: string) {
  const missing = 'Проверка сервисов часов доступна только в Android-сборке KALDRIN QEV.'
  return normalizeDirectWatchInspection(await callWithPermission('inspectDevice', { deviceId }, missing))
}

export async function pairDirectWatchDevice(deviceId: string) {
  const missing = 'Системное сопряжение часов доступно только в Android-сборке KALDRIN QEV.'
  return normalizeDirectWatchPairing(await callWithPermission('pairDevice', { deviceId }, missing))
}

export async function unpairDirectWatchDevice(deviceId: string) {
  const missing = 'Сброс системного сопряжения часов доступен только в Android-сборке KALDRIN QEV.'
  return normalizeDirectWatchPairing(await callWithPermission('unpairDevice', { deviceId }, missing))
}

export async function startDirectWatchSession(deviceId: string) {
  return normalizeDirectWatchSessionStatus(
    await callWithPermission('startSession', { deviceId }, ANDROID_ONLY_MESSAGE),
  )
}

export async function stopDirectWatchSession() {
  const plugin = requirePluginWith('stopSession', ANDROID_ONLY_MESSAGE)
  return normalizeDirectWatchSessionStatus(await callPlugin(plugin, 'stopSession'))
}

export async function getDirectWatchSessionStatus() {
  return normalizeDirectWatchSessionStatus(await callIfSupported('getSessionStatus'))
}

/**
 * Connects to the watch. With `authStep1`, `authKeyHex` and `postAuthProbe` also downloads the activity files
 * of `entryDate`. The result contains no records of a previous owner of the watch.
 */
export async function probeDirectWatchClassicSession(
  deviceId: string,
  authStep1 = false,
  authKeyHex?: string | null,
  postAuthProbe = false,
  entryDate?: string | null,
  includeHistory = true,
  includeSleep = true,
): Promise<DirectWatchProbeResult> {
  const options = {
    ...(authKeyHex && { authKeyHex }),
    authStep1,
    deviceId,
    ...(entryDate && { entryDate }),
    includeHistory,
    includeSleep,
    postAuthProbe,
  }
  const missing = 'Проверка прямого подключения часов доступна только в Android-сборке KALDRIN QEV.'
  const response = await callWithPermission('probeClassicSession', options, missing, DEVICE_READ_TIMEOUT_MS)
  return removePreviousOwnersRecords(normalizeDirectWatchClassicProbe(response))
}

/** Makes the watch delete these files. The server must have all their data, because no other copy is left. */
export async function ackDirectWatchActivityFiles(
  deviceId: string,
  authKeyHex: string,
  fileIds: readonly string[],
): Promise<DirectWatchProbeResult> {
  const ids = [...new Set(fileIds.map(id => id.trim()).filter(Boolean))]
  if (ids.length === 0) {
    return { activityFileAckCount: 0, activityFileAckIds: [], sentActivityFileAck: false }
  }
  const missing = 'Подтверждение файлов часов доступно только в Android-сборке KALDRIN QEV.'
  const options = { authKeyHex, deviceId, fileIds: ids }
  return normalizeDirectWatchClassicProbe(await callWithPermission('ackActivityFiles', options, missing))
}

interface DirectWatchServiceCallOptions {
  entryDate?: string | null
  fetchActivity?: boolean
  includeHistory?: boolean
  includeSleep?: boolean
}

/** Sends the time and the weather to the watch. Downloads its activity files only with `fetchActivity`. */
export async function syncDirectWatchService(
  deviceId: string,
  authKeyHex: string,
  weather?: DirectWatchWeatherPayload | null,
  keepAliveMs?: number | null,
  { entryDate, fetchActivity, includeHistory, includeSleep }: DirectWatchServiceCallOptions = {},
): Promise<DirectWatchServiceSyncResult> {
  const options = {
    authKeyHex,
    deviceId,
    ...(entryDate && { entryDate }),
    ...(fetchActivity && { fetchActivity }),
    ...(includeHistory !== undefined && { includeHistory }),
    ...(includeSleep !== undefined && { includeSleep }),
    ...(keepAliveMs && { keepAliveMs }),
    timeOffsetMinutes: DIRECT_WATCH_TIME_OFFSET_MINUTES,
    ...(weather && { weather }),
  }
  const missing = 'Служебная синхронизация часов доступна только в Android-сборке KALDRIN QEV.'
  return normalizeDirectWatchServiceSyncResult(
    await callWithPermission('syncService', options, missing, DEVICE_READ_TIMEOUT_MS),
  )
}

/** Returns the stored result of the last background read, or null if there is none. */
export async function getDirectWatchBackgroundSyncResult(): Promise<DirectWatchBackgroundSyncResult | null> {
  const response = await callIfSupported('getBackgroundSyncResult')
  return isRecord(response) && response['available'] !== false
    ? removePreviousOwnersRecords(normalizeDirectWatchBackgroundSyncResult(response))
    : null
}

export async function clearDirectWatchBackgroundSyncResult(): Promise<DirectWatchBackgroundSyncStatus> {
  return normalizeDirectWatchBackgroundSyncStatus(await callIfSupported('clearBackgroundSyncResult'))
}

export async function getDirectWatchSyncServiceStatus(): Promise<DirectWatchSyncServiceStatus> {
  return normalizeDirectWatchSyncServiceStatus(await callIfSupported('getSyncServiceStatus'))
}

export async function stopDirectWatchSyncService(): Promise<DirectWatchSyncServiceStatus> {
  const plugin = requirePluginWith(
    'stopSyncService',
    'Служебный режим часов доступен только в Android-сборке KALDRIN QEV.',
  )
  return normalizeDirectWatchSyncServiceStatus(await callPlugin(plugin, 'stopSyncService'))
}

export interface DirectWatchSyncCoordinatorConfig {
  authKeyHex: string | null
  deviceId: string | null
  deviceName: string | null
  enabled: boolean
  healthDataConsentGranted: boolean
  weather?: DirectWatchWeatherPayload | null
}

/** Sets which watch the phone reads in the background, also while the app is closed. */
export async function configureDirectWatchSyncCoordinator(
  input: DirectWatchSyncCoordinatorConfig,
): Promise<DirectWatchSyncCoordinatorStatus> {
  return normalizeDirectWatchSyncCoordinatorStatus(await callIfSupported('configureSyncCoordinator', input))
}

export async function getDirectWatchSyncCoordinatorStatus(): Promise<DirectWatchSyncCoordinatorStatus> {
  return normalizeDirectWatchSyncCoordinatorStatus(await callIfSupported('getSyncCoordinatorStatus'))
}

/** Tells the phone that the app is visible, whereupon the phone may start a background read. */
export async function notifyDirectWatchAppVisible(): Promise<DirectWatchSyncCoordinatorStatus> {
  return normalizeDirectWatchSyncCoordinatorStatus(await callIfSupported('notifyAppVisible'))
}

/** Requests a background read. With `force` the phone does not wait until the next one is due. */
export async function requestDirectWatchCoordinatorSync(
  reason: string,
  force = false,
  entryDate?: string | null,
): Promise<DirectWatchSyncRequest> {
  if (!getDirectWatchPlugin()?.requestCoordinatorSync) {
    return { blockedReason: 'not-supported', reason, requested: false }
  }
  const options = { ...(entryDate && { entryDate }), force, reason }
  return normalizeDirectWatchSyncCoordinatorRequest(await callIfSupported('requestCoordinatorSync', options))
}

/** Tells the phone that the app has processed the result of this request. */
export async function markDirectWatchSyncRequestHandled(
  requestId: string,
  outcome = 'handled',
): Promise<DirectWatchSyncCoordinatorStatus> {
  return normalizeDirectWatchSyncCoordinatorStatus(
    await callIfSupported('markSyncRequestHandled', { outcome, requestId }),
  )
}

export const addDirectWatchPacketListener = createAddListener(
  'directWatchPacket',
  normalizeDirectWatchSessionPacket,
)
export const addDirectWatchSessionListener = createAddListener(
  'directWatchSession',
  normalizeDirectWatchSessionStatus,
)
export const addDirectWatchSyncRequestListener = createAddListener(
  'directWatchSyncRequested',
  normalizeDirectWatchSyncCoordinatorRequest,
)

/**
 * Returns a function that subscribes to an event of the plugin. That function returns the plugin's listener
 * handle, or null if the plugin is missing.
 */
function createAddListener<Event>(name: string, normalize: (event: unknown) => Event) {
  return async (listen: (event: Event) => void): Promise<unknown> => {
    const plugin = getDirectWatchPlugin()
    if (!plugin?.addListener) return null
    return (await plugin.addListener(name, event => listen(normalize(event)))) ?? null
  }
}

/** Calls a method that needs no permission. Returns null if the plugin or the method is missing. */
async function callIfSupported(method: MethodName, options?: object): Promise<unknown> {
  const plugin = getDirectWatchPlugin()
  return plugin?.[method] ? callPlugin(plugin, method, options, PLUGIN_READ_TIMEOUT_MS) : null
}

async function callWithPermission(
  method: MethodName,
  options: object,
  missing: string,
  timeoutMs?: number,
): Promise<unknown> {
  const plugin = requirePluginWith(method, missing)
  await requirePermission(plugin, CONNECT_PERMISSION_MESSAGE)
  return callPlugin(plugin, method, options, timeoutMs)
}

function requirePluginWith(method: MethodName, missing: string): DirectWatchPlugin {
  const plugin = getDirectWatchPlugin()
  if (!plugin?.[method]) throw new Error(missing)
  return plugin
}

function callPlugin(
  plugin: DirectWatchPlugin,
  method: MethodName,
  options?: object,
  timeoutMs = CONNECTION_TIMEOUT_MS,
): Promise<unknown> {
  // Calls the method on `plugin`, not through a variable, because the bridge may need `this`.
  return callWithTimeout(
    () => (options ? plugin[method]?.(options) : plugin[method]?.()),
    timeoutMs,
    TIMEOUT_MESSAGE,
  )
}

async function requireBluetoothEnabled(plugin: DirectWatchPlugin): Promise<void> {
  if (!plugin.isAvailable) return
  const response = await callPlugin(plugin, 'isAvailable', undefined, PLUGIN_READ_TIMEOUT_MS)
  const { available, bluetoothEnabled, reason } = isRecord(response) ? response : {}
  if (available !== true) {
    throw new Error(normalizeString(reason) ?? 'Bluetooth LE недоступен на этом телефоне.')
  }
  if (bluetoothEnabled !== true) throw new Error('Включите Bluetooth на телефоне и повторите поиск часов.')
}

/** Requests the Bluetooth permission before every call, because the user can revoke it while the app runs. */
async function requirePermission(plugin: DirectWatchPlugin, refusal: string): Promise<void> {
  if (!plugin.requestAuthorization) return
  const response = await callPlugin(plugin, 'requestAuthorization', undefined, PLUGIN_AUTH_TIMEOUT_MS)
  const { granted, reason } = isRecord(response) ? response : {}
  if (granted !== true) throw new Error(normalizeString(reason) ?? refusal)
}
