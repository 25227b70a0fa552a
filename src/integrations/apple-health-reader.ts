/** What the health store of an iPhone holds of one day. */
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
  APPLE_HEALTH_MISSING,
  type AppleHealthConnectionStatus,
  askAppleHealth,
  askForAppleHealthAccess,
  findAppleHealthPlugin,
  readAppleHealthConnectionStatus,
  requireAppleHealthAccess,
  requireAppleHealthRecord,
} from './apple-health'
import type { HealthReadOptions } from './health-authorization'

const STORE: HealthStore = { provider: 'apple-health', label: 'Apple Health' }

export interface AppleHealthDay {
  summary: DeviceHealthDailySummary
  /** Null when the phone did not give them. */
  workouts: DeviceWorkoutsPayload | null
}

/**
 * The day with its workouts, each counted once. When they cannot be read, the totals go as well: they would
 * count a workout again for every application that passed it on. A day of which nothing is left then has not
 * been read.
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

/** Fails with a text for the user, also when the day is empty. */
export async function readAppleHealthDailySummary(
  entryDate: string,
  { requestAuthorization = true }: HealthReadOptions = {},
): Promise<DeviceHealthDailySummary> {
  const plugin = findAppleHealthPlugin()
  if (!plugin?.readDailySummary) throw new Error(APPLE_HEALTH_MISSING)
  let status: AppleHealthConnectionStatus | null
  if (requestAuthorization) {
    await askForAppleHealthAccess('Нет разрешения Apple Health на чтение данных.')
    status = await readAppleHealthConnectionStatus(plugin, entryDate).catch(() => null)
  } else {
    status = await requireAppleHealthAccess(plugin, entryDate)
  }
  const answer = await askAppleHealth(() => plugin.readDailySummary?.({ entryDate }), 'чтение данных')
  const summary = normalizeDailySummary(requireAppleHealthRecord(answer), entryDate, STORE)
  const day = { ...summary, rawPayload: { ...summary.rawPayload, ...describeConnection(status) } }
  if (!hasMeaningfulAppleHealthData(day)) throw new Error(getAppleHealthEmptyStateMessage(status))
  return day
}

/** The list may be empty. */
export async function readAppleHealthDeviceWorkouts(
  entryDate: string,
  { requestAuthorization = true }: HealthReadOptions = {},
): Promise<DeviceWorkoutsPayload> {
  const plugin = findAppleHealthPlugin()
  if (!plugin?.readDailyWorkouts) {
    throw new Error('Apple Health bridge does not support device workout details yet.')
  }
  if (requestAuthorization) await askForAppleHealthAccess('Нет разрешения Apple Health на чтение тренировок.')
  else await requireAppleHealthAccess(plugin, entryDate)
  const answer = await askAppleHealth(() => plugin.readDailyWorkouts?.({ entryDate }), 'чтение тренировок')
  const workouts = normalizeDeviceWorkouts(requireAppleHealthRecord(answer)['workouts'], entryDate, STORE)
  return { entryDate, provider: STORE.provider, workouts: dedupeAppleHealthWorkouts(workouts) }
}

/** The state of the connection travels with the day, so that a day without data can be explained later. */
function describeConnection(status: AppleHealthConnectionStatus | null): RawHealthPayload {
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

/** Why a day may be empty, and what helps. */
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
