/** Short texts for the status of the linked watch. */
import type { DirectWatchConfig } from '../../types/device-health'
import { getLatestDirectWatchConfigSyncAt } from './sync-time'

/** The status of the plugin's background service, or null if it is not loaded yet. */
type ServiceStatus = Record<string, unknown> | null

/**
 * True if a watch is selected, its key is stored and the user has said whose records are on it. The app does
 * not connect to the watch before that.
 */
export const isDirectWatchLinked = (config: DirectWatchConfig): boolean =>
  getDirectWatchMissingStep(config) === null

/** Returns the missing setup step as text, or null if the setup is complete. */
export function getDirectWatchMissingStep({
  authKeyHex,
  deviceId,
  wearerAskedAt,
}: DirectWatchConfig): string | null {
  if (!deviceId) return 'часы не выбраны'
  if (!authKeyHex) return 'нужен ключ'
  return wearerAskedAt ? 'нужен ответ' : null
}

/**
 * True if the background service is running. Without a current `status` uses the stored one, until the time
 * at which the service was going to stop.
 */
export function isDirectWatchServiceRunning(config: DirectWatchConfig, status: ServiceStatus): boolean {
  if (status) return status['running'] === true
  const until = Date.parse(config.lastServiceBridgeUntil ?? '')
  return config.lastServiceStatus === 'running' && until > Date.now()
}

export function getDirectWatchServiceStatusKind(
  config: DirectWatchConfig,
  status: ServiceStatus,
): 'setup' | 'running' | 'error' | 'stopped' {
  if (!isDirectWatchLinked(config)) return 'setup'
  if (isDirectWatchServiceRunning(config, status)) return 'running'
  return config.lastServiceStatus === 'error' ? 'error' : 'stopped'
}

export function formatDirectWatchServiceStatusLabel(
  config: DirectWatchConfig,
  status: ServiceStatus,
): string {
  switch (getDirectWatchServiceStatusKind(config, status)) {
    case 'setup':
      return getDirectWatchMissingStep(config) ?? ''
    case 'running':
      return 'подключено'
    case 'error':
      return formatDirectWatchUserError(config.lastServiceError)?.includes('Bluetooth занят')
        ? 'Bluetooth занят'
        : 'ошибка'
    case 'stopped':
      return getLatestDirectWatchConfigSyncAt(config) ? 'не подключено' : 'ещё не запускалось'
  }
}

export function formatDirectWatchServiceRuntime(config: DirectWatchConfig, status: ServiceStatus): string {
  if (isDirectWatchServiceRunning(config, status)) return 'Погода и данные обновляются в фоне.'
  switch (getDirectWatchServiceStatusKind(config, status)) {
    case 'setup':
      return config.wearerAskedAt
        ? 'Сначала ответьте, чьи записи на часах.'
        : 'Сначала выберите часы и сохраните ключ.'
    case 'error':
      return 'Последняя синхронизация не завершилась. Можно повторить запуск.'
    default:
      return 'Служба остановлена. Для времени и погоды запустите синхронизацию.'
  }
}

/**
 * Replaces technical error messages of the plugin by texts for the user. Returns other messages unchanged.
 */
export function formatDirectWatchUserError(message: string | null): string | null {
  if (!message) return null
  const text = message.toLowerCase()
  return USER_ERROR_TEXTS.find(([signs]) => signs.some(sign => text.includes(sign)))?.[1] ?? message
}

const USER_ERROR_TEXTS: readonly [signs: string[], text: string][] = [
  [
    ['spp-канал занят', 'mi fitness', 'xiaomi mi connect', 'broken pipe'],
    'Bluetooth занят другим приложением или системной службой Xiaomi. Закройте Mi Fitness/Gadgetbridge и повторите синхронизацию.',
  ],
  [['auth'], 'Часы не прошли авторизацию. Проверьте ключ и подключение часов.'],
  [['crc'], 'Часы отдали повреждённый пакет данных. Повторите синхронизацию рядом с телефоном.'],
]
