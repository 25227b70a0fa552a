/*
 * Checks the texts and tones that a user sees about the state of the watch connection. Each case
 * is a small Link that states only how it differs from a watch that is set up, and getDiagnostics
 * turns it into the three arguments of the tested function. The clock stands still at one instant,
 * so ages in minutes are exact. The tables cover headline, connection and next update; the last
 * tests compare whole rows and the Android warning.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { DirectWatchConfig } from '../../types/device-health'
import { formatDateTime } from '../dates'
import { getDirectWatchAndroidPowerWarning } from './coordinator-texts'
import { type DirectWatchUserDiagnostics, getDirectWatchUserDiagnostics } from './diagnostics'
import type { DirectWatchSyncCoordinatorStatus, DirectWatchSyncServiceStatus } from './service-records'

const NOW = Date.parse('2026-03-11T12:00:00Z')
/**
 * A negative number gives a time in the future: minutesAgo(-5) is 12:05 UTC, and minutesAgo(50) is
 * 11:10 UTC.
 */
const minutesAgo = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString()

beforeEach(() => {
  // Fake timers also replace Date, so the tested code sees NOW as the current time. Vitest runs
  // the function returned from beforeEach after each test, which restores the real clock.
  vi.useFakeTimers({ now: NOW })
  return () => vi.useRealTimers()
})

/**
 * Leaving out service or coordinator differs from passing an empty object: the first becomes null,
 * the second an object with the default fields.
 */
interface Link {
  config?: Partial<DirectWatchConfig>
  service?: Partial<DirectWatchSyncServiceStatus>
  coordinator?: Partial<DirectWatchSyncCoordinatorStatus>
}

function getDiagnostics({ config, coordinator, service }: Link): DirectWatchUserDiagnostics {
  // The case is spread after the defaults, so deviceId: null replaces 'watch'. The cast is needed
  // because a partial config may lack required fields.
  return getDirectWatchUserDiagnostics(
    { deviceId: 'watch', authKeyHex: 'key', lastActivitySyncStatus: null, ...config } as DirectWatchConfig,
    service ? { running: true, ...service } : null,
    coordinator ? { configured: true, enabled: true, ...coordinator } : null,
  )
}

/**
 * Both times get the same age, so neither the data nor the weather alone decides whether the
 * update is old.
 */
const syncedBefore = (minutes: number) => ({
  available: true,
  dataUpdatedAt: minutesAgo(minutes),
  weatherUpdatedAt: minutesAgo(minutes),
})
const POWER_SAVING = { manufacturer: 'Xiaomi', model: '13T', powerSaveMode: true }

// The cases at 30 and 31 minutes fix the limit without a given interval: 30 is still fresh, 31 is
// not. With an interval of 1,200,000 ms, which is 20 minutes, an age of 60 minutes is still fresh,
// so the limit grows with the interval. The two power saving cases differ only in the fresh
// update, which is enough to remove the warning.
it.each<[condition: string, headline: string, connection: string, link: Link]>([
  [
    'no watch is selected',
    'Для прямой синхронизации выберите часы',
    'часы не выбраны',
    { config: { deviceId: null } },
  ],
  ['the watch is set up', 'Часы готовы к синхронизации.', 'не подключено', {}],
  [
    'the history sync is already reading the unread days',
    'Часы готовы к синхронизации.',
    'не подключено',
    { config: { unreadDays: 2, lastHistorySyncStatus: 'running' } },
  ],
  [
    'Android saves power and there was no update',
    'Android может ограничивать фон',
    'подключено',
    { service: { androidPower: POWER_SAVING } },
  ],
  [
    'Android saves power but the last update is fresh',
    'Часы подключены.',
    'подключено',
    { service: { androidPower: POWER_SAVING, backgroundSync: syncedBefore(30) } },
  ],
  [
    'the last update was 31 minutes ago',
    'погода давно не обновлялась',
    'подключено',
    { service: { backgroundSync: syncedBefore(31) } },
  ],
  [
    'the last update was 60 minutes ago, which is three intervals',
    'Часы подключены.',
    'подключено',
    { service: { backgroundSync: syncedBefore(60) }, coordinator: { intervalMs: 1_200_000 } },
  ],
  [
    'the service is connecting',
    'Подключаемся к часам',
    'синхронизация идёт',
    { coordinator: { currentState: 'connecting' } },
  ],
  [
    'the service has its own message',
    'Ищу часы',
    'синхронизация идёт',
    { coordinator: { currentState: 'connecting', currentStateMessage: 'Ищу часы' } },
  ],
  [
    'the service is waiting',
    'Часы готовы к синхронизации.',
    'не подключено',
    { coordinator: { currentState: 'queued' } },
  ],
  [
    'the service reports an error',
    'Ошибка синхронизации',
    'ошибка',
    { coordinator: { currentState: 'error' } },
  ],
  [
    'the service reports that Bluetooth is busy',
    'Bluetooth занят, повторим',
    'Bluetooth занят',
    { coordinator: { currentState: 'bluetooth-busy' } },
  ],
  [
    'another app is connected to the watch',
    'Bluetooth занят другим',
    'Bluetooth занят',
    { config: { lastServiceError: 'SPP-канал занят' } },
  ],
  [
    'the authentication failed',
    'Часы не прошли авторизацию.',
    'ошибка',
    { config: { lastServiceError: 'Auth failed' } },
  ],
  [
    'the last error is a reason code',
    'автообновление недоступно',
    'ошибка',
    { config: { lastServiceError: 'not-supported' } },
  ],
  [
    'the last device read had a checksum error',
    'повреждённый пакет',
    'ошибка',
    { config: { lastActivitySyncStatus: 'error', lastActivitySyncDiagnostic: 'CRC 3' } },
  ],
])('if %s, shows the headline "%s" and the connection "%s"', (_, headline, connection, link) => {
  const diagnostics = getDiagnostics(link)
  // The headline is compared as a part of the text, so its remaining words can change without
  // breaking a case. The connection label must match completely.
  expect(diagnostics.headline).toContain(headline)
  expect(diagnostics.connectionLabel).toBe(connection)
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
])('shows as next update: %s', (autoLabel, link) => {
  expect(getDiagnostics(link).autoLabel).toBe(autoLabel)
})

it('shows rows without a watch, before the first sync, and after a failed device read', () => {
  // Joins tone and value, so that one comparison covers the order, the tone and the text of the
  // rows.
  const getRows = (link: Link) => getDiagnostics(link).updates.map(({ tone, value }) => `${tone}: ${value}`)
  const waiting = { currentState: 'waiting-next-sync' }
  // Without a selected watch only the last row warns. The empty rows before it stay muted, since
  // no sync can be expected yet.
  expect(getRows({ config: { deviceId: null }, coordinator: waiting })).toEqual([
    'muted: Ждём следующую синхронизацию',
    'muted: ещё не было',
    'muted: не настроена',
    'muted: Ожидает первой синхронизации',
    'muted: после запуска синхронизации',
    'warning: Нужно выбрать часы и сохранить ключ. Настройка ещё не завершена.',
  ])
  // The first two rows are skipped. With a watch set up, the missing first sync changes from muted
  // to warning, and the last row joins the connection text with the power saving text.
  expect(getRows({ service: { androidPower: POWER_SAVING } }).slice(2)).toEqual([
    'warning: ждёт первой синхронизации',
    'warning: Ожидает первой синхронизации',
    'ok: автоматически каждые 10 минут и при подключении часов',
    'warning: Подключение настроено, часы отвечают при обновлении. Автообновление активно. включён режим энергосбережения.',
  ])
  // The const assertion keeps 'error' as a literal type instead of widening it to string.
  const failed = { lastActivitySyncAt: minutesAgo(1), lastActivitySyncStatus: 'error' } as const
  const { lastActivityLabel, updates } = getDiagnostics({
    config: failed,
    service: { backgroundSync: { available: true } },
  })
  // A failed read one minute ago must not appear as received data, so the label still says that
  // nothing was received. The index 3 depends on the row order checked above.
  expect(lastActivityLabel).toBe('ещё не получались')
  expect(updates[3]).toMatchObject({ meta: null, tone: 'error', value: 'Ошибка чтения дневных данных' })
})

it('warns only about Android settings that are known to restrict background reads', () => {
  // Both restrictions apply here, and the expected value joins their sentences in a fixed order.
  const power = { ...POWER_SAVING, exactAlarmRequired: true }
  expect(getDirectWatchAndroidPowerWarning({ ...power, canScheduleExactAlarms: false })).toEqual({
    meta: 'Xiaomi 13T',
    tone: 'warning',
    value: 'включён режим энергосбережения. Android не разрешил точные таймеры.',
  })
  // canScheduleExactAlarms is missing, which means unknown and not refused, so the tone stays ok.
  // Without a manufacturer and model, meta is null.
  expect(getDirectWatchAndroidPowerWarning({ exactAlarmRequired: true })).toEqual({
    meta: null,
    tone: 'ok',
    value: 'Android не сообщает об ограничениях фона',
  })
})
