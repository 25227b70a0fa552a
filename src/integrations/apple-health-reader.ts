/** Reads the data of one day from Apple Health. */
import { hasMeaningfulAppleHealthData } from '../lib/device-health/day/apple-health-day'
import {
  type HealthStore,
  normalizeDailySummary,
  normalizeDeviceWorkouts,
} from '../lib/device-health/health-records'
import { reconcileAppleHealthWorkoutSummary } from '../lib/device-health/workouts/apple-health-workout-totals'
import { dedupeAppleHealthWorkouts } from '../lib/device-health/workouts/apple-health-workouts'
import type {
  DeviceHealthDailySummary,
  DeviceWorkoutsPayload,
  RawHealthPayload,
} from '../types/device-health'
import {
  APPLE_HEALTH_MISSING_MESSAGE,
  type AppleHealthConnectionStatus,
  callAppleHealth,
  findAppleHealthPlugin,
  readAppleHealthConnectionStatus,
  requestAppleHealthAccess,
  requireAppleHealthAccess,
  requireAppleHealthRecord,
} from './apple-health'
import type { HealthReadOptions } from './health-authorization'

const STORE: HealthStore = { provider: 'apple-health', label: 'Apple Health' }

export interface AppleHealthDay {
  summary: DeviceHealthDailySummary
  /** Null if the workouts could not be read. */
  workouts: DeviceWorkoutsPayload | null
}

/**
 * Reads the summary of a day and its workouts without duplicates. If the workouts can't be read, removes
 * their totals from the summary, because these also count copies made by other apps. Throws if no data is
 * left then.
 */
export async function readAppleHealthDay(
  entryDate: string,
  options: HealthReadOptions = {},
): Promise<AppleHealthDay> {
  const summary = await readAppleHealthDailySummary(entryDate, options)
  if (!findAppleHealthPlugin()?.readDailyWorkouts) return { summary, workouts: null }
  try {
    const workouts = await readAppleHealthDeviceWorkouts(entryDate, options)
    return { summary: reconcileAppleHealthWorkoutSummary(summary, workouts), workouts }
  } catch (error) {
    const rest = { ...summary, workout: null }
    if (!hasMeaningfulAppleHealthData(rest)) throw error
    return { summary: rest, workouts: null }
  }
}

/**
 * Reads the summary of a day. Opens the phone's permission screen if necessary, unless `requestAuthorization`
 * is false. Throws with a text for the user if the day can't be read or contains no data.
 */
export async function readAppleHealthDailySummary(
  entryDate: string,
  { requestAuthorization = true }: HealthReadOptions = {},
): Promise<DeviceHealthDailySummary> {
  const plugin = findAppleHealthPlugin()
  if (!plugin?.readDailySummary) throw new Error(APPLE_HEALTH_MISSING_MESSAGE)
  let status: AppleHealthConnectionStatus | null
  if (requestAuthorization) {
    await requestAppleHealthAccess('Нет разрешения Apple Health на чтение данных.')
    status = await readAppleHealthConnectionStatus(plugin, entryDate).catch(() => null)
  } else {
    status = await requireAppleHealthAccess(plugin, entryDate)
  }
  const response = await callAppleHealth(() => plugin.readDailySummary?.({ entryDate }), 'чтение данных')
  const summary = normalizeDailySummary(requireAppleHealthRecord(response), entryDate, STORE)
  const day = { ...summary, rawPayload: { ...summary.rawPayload, ...buildConnectionFields(status) } }
  if (!hasMeaningfulAppleHealthData(day)) throw new Error(getAppleHealthEmptyStateMessage(status))
  return day
}

/** Returns the workouts of a day without duplicates. The list can be empty. */
export async function readAppleHealthDeviceWorkouts(
  entryDate: string,
  { requestAuthorization = true }: HealthReadOptions = {},
): Promise<DeviceWorkoutsPayload> {
  const plugin = findAppleHealthPlugin()
  if (!plugin?.readDailyWorkouts) {
    throw new Error('Apple Health bridge does not support device workout details yet.')
  }
  if (requestAuthorization)
    await requestAppleHealthAccess('Нет разрешения Apple Health на чтение тренировок.')
  else await requireAppleHealthAccess(plugin, entryDate)
  const response = await callAppleHealth(() => plugin.readDailyWorkouts?.({ entryDate }), 'чтение тренировок')
  const workouts = normalizeDeviceWorkouts(requireAppleHealthRecord(response)['workouts'], entryDate, STORE)
  return { entryDate, provider: STORE.provider, workouts: dedupeAppleHealthWorkouts(workouts) }
}

/** Returns the connection status as fields of the raw payload. They explain later why a day has no data. */
function buildConnectionFields(status: AppleHealthConnectionStatus | null): RawHealthPayload {
  if (!status) return {}
  return {
    appleHealthAuthorizationRequestStatus: status.authorizationRequestStatus,
    appleHealthQueryErrorsPresent: status.queryErrorsPresent,
    appleHealthRecentHasHealthSyncOrigin: status.recentHasHealthSyncOrigin,
    appleHealthRecentHasHuaweiOrigin: status.recentHasHuaweiOrigin,
    appleHealthRecentHasWatchBridgeOrigin: status.recentHasWatchBridgeOrigin,
    appleHealthRecentHasKnownSource: status.recentHasKnownSource,
    appleHealthRecentOriginCount: status.recentOriginCount,
    appleHealthRecentRecordTypes: status.recentRecordTypes,
    appleHealthSelectedDateHasHealthSyncOrigin: status.selectedDateHasHealthSyncOrigin,
    appleHealthSelectedDateHasHuaweiOrigin: status.selectedDateHasHuaweiOrigin,
    appleHealthSelectedDateHasWatchBridgeOrigin: status.selectedDateHasWatchBridgeOrigin,
    appleHealthSelectedDateHasKnownSource: status.selectedDateHasKnownSource,
    appleHealthSourceLookbackDays: status.lookbackDays,
  }
}

/** Explains why the day may be empty and what the user can do. */
function getAppleHealthEmptyStateMessage(status: AppleHealthConnectionStatus | null): string {
  if (status?.authorizationRequestStatus === 'should_request') {
    return 'KALDRIN QEV ожидает разрешение Apple Health. Откройте на iPhone: Здоровье → Доступ к данным и устройства → KALDRIN QEV и разрешите чтение данных.'
  }
  if (status?.recentHasWatchBridgeOrigin && !status.selectedDateHasWatchBridgeOrigin) {
    const bridge = status.recentHasHealthSyncOrigin ? 'Health Sync' : 'Huawei Health'
    return `${bridge} связан с Apple Health, но за выбранный день ещё не передал данные часов. Откройте HUAWEI Health или Health Sync, дождитесь синхронизации и повторите в KALDRIN QEV.`
  }
  return 'Apple Health подключён, но за выбранный день не отдал сон, пульс, шаги или тренировки. Проверьте в iPhone: Здоровье → Доступ к данным и устройства → KALDRIN QEV должен иметь чтение данных, а HUAWEI Health, Health Sync или другое приложение часов должно записывать данные в Apple Health.'
}
