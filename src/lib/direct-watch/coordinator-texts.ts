/** Texts for the status of background reads, which the phone makes without the app. */
import type { DirectWatchAndroidPowerStatus } from './service-records'

const STATE_LABELS = new Map([
  ['authorized', 'Часы авторизованы'],
  ['authorizing', 'Авторизация часов'],
  ['bluetooth-busy', 'Bluetooth занят, повторим позже'],
  ['connected', 'Bluetooth подключён'],
  ['connecting', 'Подключаемся к часам'],
  ['error', 'Ошибка синхронизации'],
  ['activity-reading', 'Читаем показатели и тренировки'],
  ['queued', 'Запрос поставлен в очередь'],
  ['waiting-next-sync', 'Ожидаем следующее обновление'],
  ['weather-sent', 'Время и погода отправлены'],
])

/** Reasons why a background read has started or was prevented. */
const REASON_LABELS = new Map([
  ['app-visible', 'возврат в приложение'],
  ['bluetooth-on', 'Bluetooth включён'],
  ['bluetooth-reconnect', 'Bluetooth подключился'],
  ['boot', 'запуск телефона'],
  ['date-changed', 'смена даты'],
  ['disabled', 'автообновление выключено'],
  ['failure-backoff', 'пауза после ошибки'],
  ['interval', 'следующий запуск по расписанию'],
  ['manual-daily-sync', 'ручное чтение дня'],
  ['manual-full-sync', 'ручная синхронизация'],
  ['manual-weather-sync', 'ручная погода/время'],
  ['missing-config', 'нет настройки часов'],
  ['not-supported', 'автообновление недоступно в этой версии приложения'],
  ['other-device', 'другое устройство'],
  ['package-replaced', 'обновление приложения'],
  ['quick-throttle', 'слишком частый запуск'],
  ['service-start', 'запуск автообновления'],
  ['service-timer', 'автообновление'],
  ['sync-in-progress', 'синхронизация уже идёт'],
  ['time-changed', 'изменение времени'],
  ['timezone-changed', 'смена часового пояса'],
  ['user-present', 'разблокировка телефона'],
])

/** Returns the message of the background service, or a standard text for its state. */
export function formatDirectWatchCoordinatorState(state: string, message?: string | null): string {
  return message || (STATE_LABELS.get(state) ?? state)
}

export function formatDirectWatchCoordinatorReason(reason: string): string {
  return REASON_LABELS.get(reason) ?? reason
}

export interface DirectWatchPowerWarning {
  /** Manufacturer and model of the phone. */
  meta: string | null
  tone: 'ok' | 'warning'
  value: string
}

/**
 * Describes the Android settings that can prevent background reads. If there are none, returns a text with
 * the tone "ok". Returns null if the settings are not known yet.
 */
export function getDirectWatchAndroidPowerWarning(
  power: DirectWatchAndroidPowerStatus | null | undefined,
): DirectWatchPowerWarning | null {
  if (!power) return null
  const issues = [
    power.powerSaveMode && 'включён режим энергосбережения',
    power.backgroundRestricted && 'Android ограничил работу приложения в фоне',
    power.needsBatteryUnrestricted &&
      'на Xiaomi/HyperOS нужен режим батареи «Без ограничений» для KALDRIN QEV',
    power.exactAlarmRequired &&
      power.canScheduleExactAlarms === false &&
      'Android не разрешил точные таймеры',
  ].filter(Boolean)
  const meta = [power.manufacturer, power.model].filter(Boolean).join(' ') || null
  return issues.length > 0
    ? { meta, tone: 'warning', value: `${issues.join('. ')}.` }
    : { meta, tone: 'ok', value: NO_LIMITS_MESSAGE }
}

export const NO_LIMITS_MESSAGE = 'Android не сообщает об ограничениях фона'
