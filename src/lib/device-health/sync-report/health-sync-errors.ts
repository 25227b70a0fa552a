/** Error messages for the athlete if a source had no data for the day or could not be read. */
import type {
  DeviceHealthDailySummary,
  DeviceHealthPayload,
  DeviceWorkoutsPayload,
} from '../../../types/device-health'
import { getErrorMessage } from '../../friendly-error'
import {
  hasAutoDeviceHealthPayloadData,
  readDeviceHealthRawBoolean,
  readDeviceHealthRawText,
} from '../device-health-values'

type HealthSource = 'direct-watch' | 'health-connect'
type DayPayload = DeviceHealthDailySummary | DeviceHealthPayload

/**
 * `error` is unknown because any value can be thrown; it is turned into text only when the message
 * is built.
 */
export interface HealthSourceFailure {
  error: unknown
  source: HealthSource
}

export function getAutoDeviceHealthSyncSourceLabel(source: HealthSource): string {
  return source === 'direct-watch' ? 'прямые часы' : 'Health Connect'
}

export function getAutoDeviceHealthSyncErrorMessage(error: unknown): string {
  return getErrorMessage(error, 'источник недоступен')
}

/** Lists all sources that failed, with their reasons. */
export function formatAutoDeviceHealthSyncError(failures: readonly HealthSourceFailure[]): string {
  if (failures.length === 0) return 'Данные часов недоступны.'
  // Keeps the order of `failures`, so the caller decides which source is named first. Two failures
  // give, for example, "прямые часы: часы заняты · Health Connect: источник недоступен".
  const reasons = failures.map(
    ({ error, source }) =>
      `${getAutoDeviceHealthSyncSourceLabel(source)}: ${getAutoDeviceHealthSyncErrorMessage(error)}`,
  )
  return `Не удалось автоматически синхронизировать часы. ${reasons.join(' · ')}`
}

/** Throws an error if the day is empty, so that the caller tries the next source. */
export function assertAutoDeviceHealthPayloadHasData(
  source: HealthSource,
  payload: DayPayload,
  workoutsPayload: DeviceWorkoutsPayload | null,
): void {
  // Both payloads go into the check, so the workouts must be passed as well if they were loaded
  // separately from the day.
  if (hasAutoDeviceHealthPayloadData(payload, workoutsPayload)) return
  throw new Error(
    source === 'health-connect'
      ? formatEmptyHealthConnectSyncError(payload)
      : formatEmptyDirectWatchSyncError(payload),
  )
}

/**
 * Tries the most specific explanation first: missing Huawei data, then known sources that sent
 * nothing, then a general message. A `null` payload ends at the general one with "нет записей".
 */
function formatEmptyHealthConnectSyncError({ rawPayload }: DayPayload): string {
  // Compares with `true`, so a missing flag counts as not set.
  const hasFlag = (key: string): boolean => readDeviceHealthRawBoolean(rawPayload, key) === true
  const allOrigins = readDeviceHealthRawText(rawPayload, 'allDataOrigins')
  const knownOrigins = readDeviceHealthRawText(rawPayload, 'knownHealthSourceOrigins')
  const visible = `Сейчас видны источники: ${allOrigins ?? 'нет записей'}.`

  // Mind the similar keys: `hasHuaweiBridge` alone leads to the advice to start the Huawei apps,
  // while either of these origin flags shows that Huawei data has arrived and suppresses it.
  const hasHuaweiData = hasFlag('hasHuaweiBridgeOrigin') || hasFlag('hasHuaweiHealthOrigin')
  if (hasFlag('hasHuaweiBridge') && !hasHuaweiData) {
    return `Health Connect доступен, но Health Sync ещё не записал Huawei-данные за выбранный день. ${visible} Запустите Huawei Health и Health Sync, затем повторите синхронизацию KALDRIN QEV.`
  }
  // Applies only without `allOrigins`. If that list exists, the last message shows it instead,
  // even when known origins are stored too.
  if (knownOrigins && !allOrigins) {
    return `Health Connect доступен, но поддержанные источники (${knownOrigins}) не передали сон, пульс, тренировки или шаги за выбранный день.`
  }
  return `Health Connect не передал сон, пульс, тренировки или шаги за выбранный день. ${visible}`
}

function formatEmptyDirectWatchSyncError({ sourceDevice }: DayPayload): string {
  // A name such as " Band " becomes "Band". A blank name becomes an empty string, which is falsy
  // and so selects the lead without a name.
  const device = sourceDevice?.trim()
  const lead = device ? `${device} подключились` : 'Прямой канал часов подключился'
  return `${lead}, но не передал сон, пульс, тренировки или шаги за выбранный день.`
}
