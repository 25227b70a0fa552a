/** What the phone's own service says of itself, in the athlete's words. */
import type { DirectWatchAndroidPowerStatus } from '../../integrations/direct-watch/service-records'

const STATES = new Map([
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

/** Why the service reads the watch now, or why it does not. */
const REASONS = new Map([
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

/** The service's own words come first. */
export function formatDirectWatchCoordinatorState(state: string, message?: string | null): string {
  return message || (STATES.get(state) ?? state)
}

export function formatDirectWatchCoordinatorReason(reason: string): string {
  return REASONS.get(reason) ?? reason
}

export interface DirectWatchPowerWarning {
  /** The phone: its maker and model. */
  meta: string | null
  tone: 'ok' | 'warning'
  value: string
}

/** What keeps the phone from reading the watch in the background; null while it has not said. */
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
    : { meta, tone: 'ok', value: NO_LIMITS }
}

export const NO_LIMITS = 'Android не сообщает об ограничениях фона'
