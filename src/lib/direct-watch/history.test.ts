/*
 * Runs `getDirectWatchHistorySyncProgress` on stored sync states and compares the status, label
 * and percentage exactly, but only a part of the detail text. Since the stored total is null in
 * all rows, the 30 in the expected texts comes from the default number of days.
 */
import { expect, it } from 'vitest'
import type { DirectWatchConfig } from '../../types/device-health'
import { getDirectWatchHistorySyncProgress } from './history'

/**
 * The order is that of the destructuring in the test body. `completed` may be left out because
 * only a running sync reads it.
 */
type Stored = [
  status: DirectWatchConfig['lastHistorySyncStatus'],
  success: number | null,
  available: number | null,
  completed?: number,
]

// The rows with 0 available days fall back to 30 as the total: 7 successful days give 7/30, or 23
// percent. In the running row with 13 successes and 12 available days, the count is cut to 12/12.
it.each<[Stored, kind: string, label: string, percent: string, detail: string]>([
  [[null, null, null], 'idle', '0/30', '0', 'При первом подключении'],
  [['running', 3, null, 4], 'running', '4/30', '13', 'Сейчас читаем 08 мар. 2025 г. Загружено 4/30.'],
  [['running', 3, 0, 4], 'running', '4/30', '13', 'Загружено 4/30. Часы нашли данные за 0 из 30 дней.'],
  [['running', 13, 12, 20], 'running', '12/12', '100', 'Часы нашли данные за 12 из 30 дней.'],
  [['completed', 0, null], 'completed', '30/30', '100', 'История за 30 дней загружена.'],
  [['partial', 12, 12], 'completed', '12/12', '100', 'Загружены все доступные дни: 12/12. Часы нашли'],
  [['partial', 7, 12], 'partial', '7/12', '58', 'за 12 из 30 дней. Можно повторить, чтобы добрать пропуски.'],
  [['partial', 7, 0], 'partial', '7/30', '23', 'Загружено 7/30. Часы нашли данные за 0 из 30 дней.'],
  [['error', 0, null], 'error', 'ошибка', '0', 'Последняя попытка не получила данные с часов.'],
])('shows the stored progress %o as %s with %s', (stored, statusKind, label, percent, detail) => {
  const [status, success, available, completed = null] = stored
  const config = {
    lastHistorySyncStatus: status,
    lastHistorySyncSuccessDays: success,
    lastHistorySyncAvailableDays: available,
    lastHistorySyncCompletedDays: completed,
    lastHistorySyncCurrentDate: '2025-03-08',
    lastHistorySyncTotalDays: null,
    lastHistorySyncError: null,
    lastHistorySyncedAt: null,
  } as DirectWatchConfig
  // `stringContaining` lets a row check one sentence of a longer detail, such as its start or its
  // end.
  expect(getDirectWatchHistorySyncProgress(config)).toMatchObject({
    statusKind,
    label,
    percent,
    detail: expect.stringContaining(detail),
  })
})
