import { beforeEach, expect, it, vi } from 'vitest'
import type {
  DirectWatchSyncCoordinatorStatus,
  DirectWatchSyncServiceStatus,
} from '../../integrations/direct-watch/service-records'
import type { DirectWatchConfig } from '../../types/device-health'
import { formatDateTime } from '../dates'
import { getDirectWatchAndroidPowerWarning } from './coordinator-texts'
import { type DirectWatchUserDiagnostics, getDirectWatchUserDiagnostics } from './diagnostics'

const NOW = Date.parse('2026-03-11T12:00:00Z')
const minutesAgo = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString()

beforeEach(() => {
  vi.useFakeTimers({ now: NOW })
  return () => vi.useRealTimers()
})

interface Link {
  config?: Partial<DirectWatchConfig>
  service?: Partial<DirectWatchSyncServiceStatus>
  coordinator?: Partial<DirectWatchSyncCoordinatorStatus>
}

function diagnose({ config, coordinator, service }: Link): DirectWatchUserDiagnostics {
  return getDirectWatchUserDiagnostics(
    { deviceId: 'watch', authKeyHex: 'key', lastActivitySyncStatus: null, ...config } as DirectWatchConfig,
    service ? { running: true, ...service } : null,
    coordinator ? { configured: true, enabled: true, ...coordinator } : null,
  )
}

const synced = (minutes: number) => ({
  available: true,
  dataUpdatedAt: minutesAgo(minutes),
  weatherUpdatedAt: minutesAgo(minutes),
})
const SAVES_POWER = { manufacturer: 'Xiaomi', model: '13T', powerSaveMode: true }

it.each<[headline: string, connection: string, link: Link]>([
  ['Для прямой синхронизации выберите часы', 'часы не выбраны', { config: { deviceId: null } }],
  ['Часы готовы к синхронизации.', 'не подключено', {}],
  [
    'Часы готовы к синхронизации.',
    'не подключено',
    { config: { unreadDays: 2, lastHistorySyncStatus: 'running' } },
  ],
  ['Android может ограничивать фон', 'подключено', { service: { androidPower: SAVES_POWER } }],
  ['Часы подключены.', 'подключено', { service: { androidPower: SAVES_POWER, backgroundSync: synced(30) } }],
  ['погода давно не обновлялась', 'подключено', { service: { backgroundSync: synced(31) } }],
  [
    'Часы подключены.',
    'подключено',
    { service: { backgroundSync: synced(60) }, coordinator: { intervalMs: 1_200_000 } },
  ],
  ['Подключаемся к часам', 'синхронизация идёт', { coordinator: { currentState: 'connecting' } }],
  [
    'Ищу часы',
    'синхронизация идёт',
    { coordinator: { currentState: 'connecting', currentStateMessage: 'Ищу часы' } },
  ],
  ['Часы готовы к синхронизации.', 'не подключено', { coordinator: { currentState: 'queued' } }],
  ['Ошибка синхронизации', 'ошибка', { coordinator: { currentState: 'error' } }],
  ['Bluetooth занят, повторим', 'Bluetooth занят', { coordinator: { currentState: 'bluetooth-busy' } }],
  ['Bluetooth занят другим', 'Bluetooth занят', { config: { lastServiceError: 'SPP-канал занят' } }],
  ['Часы не прошли авторизацию.', 'ошибка', { config: { lastServiceError: 'Auth failed' } }],
  ['автообновление недоступно', 'ошибка', { config: { lastServiceError: 'not-supported' } }],
  [
    'повреждённый пакет',
    'ошибка',
    { config: { lastActivitySyncStatus: 'error', lastActivitySyncDiagnostic: 'CRC 3' } },
  ],
])('says "%s" and "%s" of the link', (headline, connection, link) => {
  const said = diagnose(link)
  expect(said.headline).toContain(headline)
  expect(said.connectionLabel).toBe(connection)
})

it.each<[string, Link]>([
  ['синхронизация в очереди', { coordinator: { pendingRequestId: '1', retryAfterMs: 90_000 } }],
  ['через 2 мин', { coordinator: { retryAfterMs: 90_000, lastBlockedReason: 'interval' } }],
  ['следующий запуск по расписанию', { coordinator: { retryAfterMs: 0, lastBlockedReason: 'interval' } }],
  [formatDateTime(minutesAgo(-5)), { coordinator: { nextAllowedAt: minutesAgo(-5) } }],
  [
    'автоматически каждые 10 минут и при подключении часов',
    { service: {}, coordinator: { nextAllowedAt: minutesAgo(50) } },
  ],
  ['после запуска синхронизации', {}],
])('promises the next update: %s', (promise, link) => {
  expect(diagnose(link).autoLabel).toBe(promise)
})

it('tells of a link that is not set up, of a new one, and of one that has failed', () => {
  const rowsOf = (link: Link) => diagnose(link).updates.map(({ tone, value }) => `${tone}: ${value}`)
  const waiting = { currentState: 'waiting-next-sync' }
  expect(rowsOf({ config: { deviceId: null }, coordinator: waiting })).toEqual([
    'muted: Ждём следующую синхронизацию',
    'muted: ещё не было',
    'muted: не настроена',
    'muted: Ожидает первой синхронизации',
    'muted: после запуска синхронизации',
    'warning: Нужно выбрать часы и сохранить ключ. Настройка ещё не завершена.',
  ])
  expect(rowsOf({ service: { androidPower: SAVES_POWER } }).slice(2)).toEqual([
    'warning: ждёт первой синхронизации',
    'warning: Ожидает первой синхронизации',
    'ok: автоматически каждые 10 минут и при подключении часов',
    'warning: Подключение настроено, часы отвечают при обновлении. Автообновление активно. включён режим энергосбережения.',
  ])
  const failed = { lastActivitySyncAt: minutesAgo(1), lastActivitySyncStatus: 'error' } as const
  const { lastActivityLabel, updates } = diagnose({
    config: failed,
    service: { backgroundSync: { available: true } },
  })
  expect(lastActivityLabel).toBe('ещё не получались')
  expect(updates[3]).toMatchObject({ meta: null, tone: 'error', value: 'Ошибка чтения дневных данных' })
})

it('names what the phone does to the background, and only what it is sure of', () => {
  const power = { ...SAVES_POWER, exactAlarmRequired: true }
  expect(getDirectWatchAndroidPowerWarning({ ...power, canScheduleExactAlarms: false })).toEqual({
    meta: 'Xiaomi 13T',
    tone: 'warning',
    value: 'включён режим энергосбережения. Android не разрешил точные таймеры.',
  })
  expect(getDirectWatchAndroidPowerWarning({ exactAlarmRequired: true })).toEqual({
    meta: null,
    tone: 'ok',
    value: 'Android не сообщает об ограничениях фона',
  })
})
