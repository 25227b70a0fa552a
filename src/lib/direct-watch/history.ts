/** Progress of the history sync, which reads the last 30 days from the watch. */
import type { DirectWatchConfig } from '../../types/device-health'
import { formatDate, formatDateTime } from '../dates'
import { withFullStop } from '../text'
import { formatDirectWatchUserError } from './status'

/**
 * Used as the total when the config stores none. The button labels and the idle texts contain the
 * number 30 as plain text, so a change here has to be made there too.
 */
export const DIRECT_WATCH_HISTORY_SYNC_DAYS = 30

export interface DirectWatchHistorySyncProgress {
  buttonLabel: string
  detail: string
  /** "7/12" */
  label: string
  /** An integer from 0 to 100. */
  percent: string
  /**
   * Can differ from the stored status: null becomes `idle`, and `partial` becomes `completed` once
   * all days available on the watch are loaded.
   */
  statusKind: 'completed' | 'error' | 'idle' | 'partial' | 'running'
}

/**
 * The switch has no default branch. With strict type checks, a new status without a case is a
 * compile error, because the function could then end without returning a value.
 */
export function getDirectWatchHistorySyncProgress(config: DirectWatchConfig): DirectWatchHistorySyncProgress {
  switch (config.lastHistorySyncStatus) {
    case 'running':
      return buildRunningProgress(config)
    case 'completed':
      return buildCompletedProgress(config)
    case 'partial':
      return buildPartialProgress(config)
    case 'error':
      return {
        buttonLabel: 'Повторить историю 30 дней',
        detail:
          formatDirectWatchUserError(config.lastHistorySyncError) ??
          'Последняя попытка не получила данные с часов.',
        label: 'ошибка',
        percent: '0',
        statusKind: 'error',
      }
    case null:
      return {
        buttonLabel: 'Считать историю 30 дней',
        detail: 'При первом подключении загрузим сегодня, вчера и ещё 28 дней назад.',
        label: '0/30',
        percent: '0',
        statusKind: 'idle',
      }
  }
}

function buildRunningProgress(config: DirectWatchConfig): DirectWatchHistorySyncProgress {
  const { available, completed, found, success, total } = getDayCounts(config)
  // `||` instead of `??` also replaces 0 available days by the total, which keeps the divisor in
  // `toPercent` above zero.
  const all = available || total
  // Once the watch has reported its available days, only successful ones count, so 13 of 12
  // becomes 12/12. Before that, all checked days count: 4 checked and 3 successful give 4/30.
  const done = available ? Math.min(success, available) : completed
  const { lastHistorySyncCurrentDate: date } = config
  // Without a current date the detail leaves out the counts, but the label still shows them.
  return {
    buttonLabel: 'Синхронизация идёт',
    detail: date
      ? `${withFullStop(`Сейчас читаем ${formatDate(date)}`)} Загружено ${done}/${all}.${found}`
      : `Читаем последние ${total} дней.${found}`,
    label: `${done}/${all}`,
    percent: toPercent(done, all),
    statusKind: 'running',
  }
}

function buildCompletedProgress(config: DirectWatchConfig): DirectWatchHistorySyncProgress {
  const { success, total } = getDayCounts(config)
  const { lastHistorySyncedAt: syncedAt } = config
  // A success count of 0 or null is shown as the full total, so a completed sync reads 30/30 and
  // not 0/30.
  return {
    buttonLabel: 'Обновить историю 30 дней',
    detail: syncedAt
      ? `Последняя полная загрузка: ${formatDateTime(syncedAt)}.`
      : 'История за 30 дней загружена.',
    label: `${success || total}/${total}`,
    percent: '100',
    statusKind: 'completed',
  }
}

/**
 * Returns the progress of a history that was read in part. It counts as completed if the watch has no other
 * days.
 */
function buildPartialProgress(config: DirectWatchConfig): DirectWatchHistorySyncProgress {
  const { available, found, success, total } = getDayCounts(config)
  const all = available || total
  // The cap makes the equality check below work even if more days succeeded than the watch
  // reported: 13 of 12 becomes 12.
  const done = Math.min(success, all)
  const label = `${done}/${all}`
  // The first condition excludes 0 available days. Without it, 0 successful days would equal 0
  // available ones and the sync would pass as completed.
  if (available && done === available) {
    return {
      buttonLabel: 'Проверить историю снова',
      detail: `Загружены все доступные дни: ${label}.${found}`,
      label,
      percent: '100',
      statusKind: 'completed',
    }
  }
  const error = formatDirectWatchUserError(config.lastHistorySyncError)
  const end = error ? `Последняя ошибка: ${error}` : 'Можно повторить, чтобы добрать пропуски.'
  return {
    buttonLabel: 'Дочитать историю',
    detail: `Загружено ${label}.${found} ${end}`,
    label,
    percent: toPercent(done, all),
    statusKind: 'partial',
  }
}

function getDayCounts(config: DirectWatchConfig) {
  // The minimum of 1 protects the division in `toPercent` from a stored total of 0. `completed`
  // and `success` are capped at this total, while `available` is returned as stored.
  const total = Math.max(1, config.lastHistorySyncTotalDays ?? DIRECT_WATCH_HISTORY_SYNC_DAYS)
  const available = config.lastHistorySyncAvailableDays
  // `found` starts with a space because callers append it directly to a sentence. It is empty only
  // for null, so a watch that reported 0 days still gets its sentence.
  return {
    available,
    /** The number of days that were checked, including days without data on the watch. */
    completed: Math.min(total, config.lastHistorySyncCompletedDays ?? 0),
    found: available === null ? '' : ` Часы нашли данные за ${available} из ${total} дней.`,
    success: Math.min(total, config.lastHistorySyncSuccessDays ?? 0),
    total,
  }
}

/**
 * Callers pass a `done` that is capped at `all`, so the result stays at or below 100. For example,
 * 7 of 12 is 58.33 and becomes "58".
 */
function toPercent(done: number, all: number): string {
  return String(Math.round((done / all) * 100))
}
