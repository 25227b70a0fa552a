/*
 * Checks the status kind and its label together, because the label is derived from the kind. Each
 * row gives the configuration fields that differ from a complete setup, and the live service
 * status or null if it is not loaded.
 */
import { expect, it } from 'vitest'
import type { DirectWatchConfig } from '../../types/device-health'
import { formatDirectWatchServiceStatusLabel, getDirectWatchServiceStatusKind } from './status'

const makeConfig = (fields: Partial<DirectWatchConfig>) =>
  ({ deviceId: 'w', authKeyHex: 'key', lastHistorySyncStatus: null, ...fields }) as DirectWatchConfig

// With null as status, the stored state counts until its end time, here far in the future. A
// loaded status overrides it, as the fifth row shows. "Broken pipe" is matched in lower case and
// gets the Bluetooth label, while an unknown message gets the general one.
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
  [{ lastServiceSyncedAt: '2025-03-10T08:00:00Z' }, null, 'stopped', 'не подключено'],
  [{ lastServiceStatus: 'error', lastServiceError: 'Broken pipe' }, null, 'error', 'Bluetooth занят'],
  [{ lastServiceStatus: 'error', lastServiceError: 'Нет ответа' }, null, 'error', 'ошибка'],
])(
  'with the configuration %o and the service status %o returns %s and the label %s',
  (fields, status, kind, label) => {
    expect(getDirectWatchServiceStatusKind(makeConfig(fields), status)).toBe(kind)
    expect(formatDirectWatchServiceStatusLabel(makeConfig(fields), status)).toBe(label)
  },
)
