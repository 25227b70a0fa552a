import { isRecord } from '../../lib/guards'
import { answerInTime, PLUGIN_AUTH_TIMEOUT_MS, PLUGIN_READ_TIMEOUT_MS } from '../plugin-call'
import { shellPlugin } from '../shell'
import {
  type DirectWatchDevice,
  normalizeDirectWatchDevice,
  normalizeDirectWatchInspection,
  normalizeDirectWatchPairing,
  normalizeDirectWatchSessionPacket,
  normalizeDirectWatchSessionStatus,
} from './device-records'
import { leaveOutForeignFiles } from './own-files'
import {
  type DirectWatchBackgroundSyncResult,
  type DirectWatchProbeResult,
  type DirectWatchServiceSyncResult,
  normalizeDirectWatchBackgroundSyncResult,
  normalizeDirectWatchClassicProbe,
  normalizeDirectWatchServiceSyncResult,
} from './result-records'
import {
  type DirectWatchBackgroundSyncStatus,
  type DirectWatchSyncCoordinatorStatus,
  type DirectWatchSyncRequest,
  type DirectWatchSyncServiceStatus,
  normalizeDirectWatchBackgroundSyncStatus,
  normalizeDirectWatchSyncCoordinatorRequest,
  normalizeDirectWatchSyncCoordinatorStatus,
  normalizeDirectWatchSyncServiceStatus,
} from './service-records'
import { normalizeListOf, normalizeString } from './values'
import type { DirectWatchWeatherPayload } from './weather-record'

type Call = (options?: object) => unknown

type Method =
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

interface DirectWatchPlugin extends Partial<Record<Method, Call>> {
  addListener?: (name: string, listener: (event: unknown) => void) => unknown
}

const SCAN_MS = 6000
/** To find the watch and to greet it takes its time. */
const CONNECTION_TIMEOUT_MS = 60_000
/** A watch hands over its files one by one. */
const READING_TIMEOUT_MS = 10 * 60_000
const DIRECT_WATCH_TIME_OFFSET_MINUTES = 0

const ONLY_ON_ANDROID = 'Прямое подключение часов доступно только в Android-сборке KALDRIN QEV.'
const NO_ANSWER = 'Часы не ответили вовремя. Держите их рядом с телефоном и повторите.'
const NOT_ALLOWED = 'Нужно разрешить KALDRIN QEV подключение к Bluetooth-устройствам.'
const NO_SEARCH_ALLOWED = 'Нужно разрешить KALDRIN QEV поиск и подключение Bluetooth-устройств.'

const getDirectWatchPlugin = (): DirectWatchPlugin | null => shellPlugin<DirectWatchPlugin>('DirectWatch')

/** Whether this build can speak to a watch by itself. */
export const isDirectWatchRuntime = (): boolean => getDirectWatchPlugin() !== null

export interface DirectWatchScanResult {
  devices: DirectWatchDevice[]
  scannedAt: string | null
}

export async function scanDirectWatchDevices(): Promise<DirectWatchScanResult> {
  const plugin = findMethod('scanDevices', ONLY_ON_ANDROID)
  await requireBluetooth(plugin)
  await requireAuthorization(plugin, NO_SEARCH_ALLOWED)
  const answer = await call(plugin, 'scanDevices', { durationMs: SCAN_MS })
  const { devices, scannedAt } = isRecord(answer) ? answer : {}
  return {
    devices: normalizeListOf(normalizeDirectWatchDevice)(devices),
    scannedAt: normalizeString(scannedAt),
  }
}

export async function inspectDirectWatchDevice(deviceId: string) {
  const missing = 'Проверка сервисов часов доступна только в Android-сборке KALDRIN QEV.'
  return normalizeDirectWatchInspection(await callAllowed('inspectDevice', { deviceId }, missing))
}

export async function pairDirectWatchDevice(deviceId: string) {
  const missing = 'Системное сопряжение часов доступно только в Android-сборке KALDRIN QEV.'
  return normalizeDirectWatchPairing(await callAllowed('pairDevice', { deviceId }, missing))
}

export async function unpairDirectWatchDevice(deviceId: string) {
  const missing = 'Сброс системного сопряжения часов доступен только в Android-сборке KALDRIN QEV.'
  return normalizeDirectWatchPairing(await callAllowed('unpairDevice', { deviceId }, missing))
}

export async function startDirectWatchSession(deviceId: string) {
  return normalizeDirectWatchSessionStatus(await callAllowed('startSession', { deviceId }, ONLY_ON_ANDROID))
}

export async function stopDirectWatchSession() {
  const plugin = findMethod('stopSession', ONLY_ON_ANDROID)
  return normalizeDirectWatchSessionStatus(await call(plugin, 'stopSession'))
}

export async function getDirectWatchSessionStatus() {
  return normalizeDirectWatchSessionStatus(await ask('getSessionStatus'))
}

/** Reads the watch: with its key and `postAuthProbe`, the files of a day. */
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
  const answer = await callAllowed('probeClassicSession', options, missing, READING_TIMEOUT_MS)
  return leaveOutForeignFiles(normalizeDirectWatchClassicProbe(answer))
}

/** The one call that makes a watch forget: the server has to hold whatever these files feed. */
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
  return normalizeDirectWatchClassicProbe(await callAllowed('ackActivityFiles', options, missing))
}

interface DirectWatchServiceCallOptions {
  entryDate?: string | null
  fetchActivity?: boolean
  includeHistory?: boolean
  includeSleep?: boolean
}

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
    await callAllowed('syncService', options, missing, READING_TIMEOUT_MS),
  )
}

/** What the phone has read of the watch by itself and nobody has taken over yet. */
export async function getDirectWatchBackgroundSyncResult(): Promise<DirectWatchBackgroundSyncResult | null> {
  const answer = await ask('getBackgroundSyncResult')
  return isRecord(answer) && answer['available'] !== false
    ? leaveOutForeignFiles(normalizeDirectWatchBackgroundSyncResult(answer))
    : null
}

export async function clearDirectWatchBackgroundSyncResult(): Promise<DirectWatchBackgroundSyncStatus> {
  return normalizeDirectWatchBackgroundSyncStatus(await ask('clearBackgroundSyncResult'))
}

export async function getDirectWatchSyncServiceStatus(): Promise<DirectWatchSyncServiceStatus> {
  return normalizeDirectWatchSyncServiceStatus(await ask('getSyncServiceStatus'))
}

export async function stopDirectWatchSyncService(): Promise<DirectWatchSyncServiceStatus> {
  const plugin = findMethod(
    'stopSyncService',
    'Служебный режим часов доступен только в Android-сборке KALDRIN QEV.',
  )
  return normalizeDirectWatchSyncServiceStatus(await call(plugin, 'stopSyncService'))
}

export interface DirectWatchSyncCoordinatorConfig {
  authKeyHex: string | null
  deviceId: string | null
  deviceName: string | null
  enabled: boolean
  healthDataConsentGranted: boolean
  weather?: DirectWatchWeatherPayload | null
}

/** Tells the phone which watch it may read by itself while the application is closed. */
export async function configureDirectWatchSyncCoordinator(
  input: DirectWatchSyncCoordinatorConfig,
): Promise<DirectWatchSyncCoordinatorStatus> {
  return normalizeDirectWatchSyncCoordinatorStatus(await ask('configureSyncCoordinator', input))
}

export async function getDirectWatchSyncCoordinatorStatus(): Promise<DirectWatchSyncCoordinatorStatus> {
  return normalizeDirectWatchSyncCoordinatorStatus(await ask('getSyncCoordinatorStatus'))
}

export async function notifyDirectWatchAppVisible(): Promise<DirectWatchSyncCoordinatorStatus> {
  return normalizeDirectWatchSyncCoordinatorStatus(await ask('notifyAppVisible'))
}

export async function requestDirectWatchCoordinatorSync(
  reason: string,
  force = false,
  entryDate?: string | null,
): Promise<DirectWatchSyncRequest> {
  if (!getDirectWatchPlugin()?.requestCoordinatorSync) {
    return { blockedReason: 'not-supported', reason, requested: false }
  }
  const options = { ...(entryDate && { entryDate }), force, reason }
  return normalizeDirectWatchSyncCoordinatorRequest(await ask('requestCoordinatorSync', options))
}

export async function markDirectWatchSyncRequestHandled(
  requestId: string,
  outcome = 'handled',
): Promise<DirectWatchSyncCoordinatorStatus> {
  return normalizeDirectWatchSyncCoordinatorStatus(
    await ask('markSyncRequestHandled', { outcome, requestId }),
  )
}

export const addDirectWatchPacketListener = createListener(
  'directWatchPacket',
  normalizeDirectWatchSessionPacket,
)
export const addDirectWatchSessionListener = createListener(
  'directWatchSession',
  normalizeDirectWatchSessionStatus,
)
export const addDirectWatchSyncRequestListener = createListener(
  'directWatchSyncRequested',
  normalizeDirectWatchSyncCoordinatorRequest,
)

/** The plugin's own handle for the listener, or null without the plugin. */
function createListener<Event>(name: string, normalize: (event: unknown) => Event) {
  return async (listen: (event: Event) => void): Promise<unknown> => {
    const plugin = getDirectWatchPlugin()
    if (!plugin?.addListener) return null
    return (await plugin.addListener(name, event => listen(normalize(event)))) ?? null
  }
}

/** For what only tells how things stand: a phone without it has nothing to tell. */
async function ask(method: Method, options?: object): Promise<unknown> {
  const plugin = getDirectWatchPlugin()
  return plugin?.[method] ? call(plugin, method, options, PLUGIN_READ_TIMEOUT_MS) : null
}

async function callAllowed(
  method: Method,
  options: object,
  missing: string,
  timeoutMs?: number,
): Promise<unknown> {
  const plugin = findMethod(method, missing)
  await requireAuthorization(plugin, NOT_ALLOWED)
  return call(plugin, method, options, timeoutMs)
}

function findMethod(method: Method, missing: string): DirectWatchPlugin {
  const plugin = getDirectWatchPlugin()
  if (!plugin?.[method]) throw new Error(missing)
  return plugin
}

function call(
  plugin: DirectWatchPlugin,
  method: Method,
  options?: object,
  timeoutMs = CONNECTION_TIMEOUT_MS,
): Promise<unknown> {
  // Called on the plugin itself: the shell's bridge is an object of its own.
  return answerInTime(() => (options ? plugin[method]?.(options) : plugin[method]?.()), timeoutMs, NO_ANSWER)
}

async function requireBluetooth(plugin: DirectWatchPlugin): Promise<void> {
  if (!plugin.isAvailable) return
  const answer = await call(plugin, 'isAvailable', undefined, PLUGIN_READ_TIMEOUT_MS)
  const { available, bluetoothEnabled, reason } = isRecord(answer) ? answer : {}
  if (available !== true) {
    throw new Error(normalizeString(reason) ?? 'Bluetooth LE недоступен на этом телефоне.')
  }
  if (bluetoothEnabled !== true) throw new Error('Включите Bluetooth на телефоне и повторите поиск часов.')
}

/** Asked at every call: the permission may be taken back while the application runs. */
async function requireAuthorization(plugin: DirectWatchPlugin, refusal: string): Promise<void> {
  if (!plugin.requestAuthorization) return
  const answer = await call(plugin, 'requestAuthorization', undefined, PLUGIN_AUTH_TIMEOUT_MS)
  const { granted, reason } = isRecord(answer) ? answer : {}
  if (granted !== true) throw new Error(normalizeString(reason) ?? refusal)
}
