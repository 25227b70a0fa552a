/** How the link to the athlete's watch stands, in a word or two. */
import type { DirectWatchConfig } from '../../types/device-health'
import { getLatestDirectWatchConfigSyncAt } from './sync-time'

/** What the plugin says of its background service; null while nobody has asked it. */
type ServiceStatus = Record<string, unknown> | null

/** A watch is chosen, its key is there, and its wearer is known: nothing speaks to it before. */
export const isDirectWatchLinked = (config: DirectWatchConfig): boolean =>
  getDirectWatchMissingStep(config) === null

/** What the link still wants; null for one that is complete. */
export function getDirectWatchMissingStep({
  authKeyHex,
  deviceId,
  wearerAskedAt,
}: DirectWatchConfig): string | null {
  if (!deviceId) return 'часы не выбраны'
  if (!authKeyHex) return 'нужен ключ'
  return wearerAskedAt ? 'нужен ответ' : null
}

/** Without word from the service itself, its last note on the phone counts for as long as it promised to run. */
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

/** What the link itself says of a failure is for engineers. */
export function formatDirectWatchUserError(message: string | null): string | null {
  if (!message) return null
  const text = message.toLowerCase()
  return USER_ERRORS.find(([signs]) => signs.some(sign => text.includes(sign)))?.[1] ?? message
}

const USER_ERRORS: readonly [signs: string[], said: string][] = [
  [
    ['spp-канал занят', 'mi fitness', 'xiaomi mi connect', 'broken pipe'],
    'Bluetooth занят другим приложением или системной службой Xiaomi. Закройте Mi Fitness/Gadgetbridge и повторите синхронизацию.',
  ],
  [['auth'], 'Часы не прошли авторизацию. Проверьте ключ и подключение часов.'],
  [['crc'], 'Часы отдали повреждённый пакет данных. Повторите синхронизацию рядом с телефоном.'],
]
