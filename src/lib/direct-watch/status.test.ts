import { expect, it } from 'vitest'
import type { DirectWatchConfig } from '../../types/device-health'
import {
  getLatestDirectWatchConfigSyncAt,
  getLatestDirectWatchSyncAt,
} from '../device-health/watch-sync-time'
import { formatDirectWatchServiceStatusLabel, getDirectWatchServiceStatusKind } from './status'

const [EARLY, LATE, LATEST] = ['2025-03-10T08:00:00Z', '2025-03-10T09:00:00Z', '2025-03-10T10:00:00Z']
const configOf = (fields: Partial<DirectWatchConfig>) =>
  ({ deviceId: 'w', authKeyHex: 'key', lastHistorySyncStatus: null, ...fields }) as DirectWatchConfig

it('takes no failed reading of the watch for its last update', () => {
  const config = configOf({
    lastServiceSyncedAt: EARLY,
    lastActivitySyncAt: LATE,
    lastActivitySyncStatus: 'error',
  })
  expect(getLatestDirectWatchConfigSyncAt(config)).toBe(EARLY)
  expect(getLatestDirectWatchConfigSyncAt({ ...config, lastActivitySyncStatus: 'warning' })).toBe(LATE)

  const tried = { updatedAt: LATEST, backgroundSync: { updatedAt: LATEST, serviceUpdatedAt: null } }
  expect(getLatestDirectWatchSyncAt(config, tried, { lastCompletedAt: LATEST })).toBe(EARLY)
  expect(getLatestDirectWatchSyncAt(config, { backgroundSync: { serviceUpdatedAt: LATE } }, null)).toBe(LATE)
  expect(getLatestDirectWatchSyncAt(config, null, { lastSuccessfulAt: LATEST })).toBe(LATEST)
})

it.each<[Partial<DirectWatchConfig>, status: { running: boolean } | null, kind: string, label: string]>([
  [{ deviceId: null }, { running: true }, 'setup', 'часы не выбраны'],
  [{ authKeyHex: null }, null, 'setup', 'нужен ключ'],
  [{}, { running: true }, 'running', 'подключено'],
  [{ lastServiceStatus: 'running', lastServiceBridgeUntil: '2999-01-01' }, null, 'running', 'подключено'],
  [
    { lastServiceStatus: 'running', lastServiceBridgeUntil: '2999-01-01' },
    { running: false },
    'stopped',
    'ещё не запускалось',
  ],
  [{ lastServiceSyncedAt: EARLY }, null, 'stopped', 'не подключено'],
  [{ lastServiceStatus: 'error', lastServiceError: 'Broken pipe' }, null, 'error', 'Bluetooth занят'],
  [{ lastServiceStatus: 'error', lastServiceError: 'Нет ответа' }, null, 'error', 'ошибка'],
])('the watch with %o and the service with %o is %s: %s', (fields, status, kind, label) => {
  expect(getDirectWatchServiceStatusKind(configOf(fields), status)).toBe(kind)
  expect(formatDirectWatchServiceStatusLabel(configOf(fields), status)).toBe(label)
})
