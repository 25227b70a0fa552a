import { readinessLocale } from '../../lib/copy-language'
import { formatDateTime } from '../../lib/dates'
import { sessionCancellationCopy } from '../../lib/training/session-cancellation.copy'
import type { PendingSyncAction } from '../../types/sync'

/** How far a waiting write has come. */
export function formatQueueItemStatus({ lastError, nextAttemptAt, status }: PendingSyncAction): string {
  if (status === 'invalid') return 'Нужно исправить · не отправлено'
  if (!lastError) return 'Ожидает отправки'
  return nextAttemptAt ? `Повтор после ${formatDateTime(nextAttemptAt)}` : 'Повторим при синхронизации'
}

/** What the user can do about a write that has failed. */
export function queueRecoveryHint({ kind, lastStatusCode, status }: PendingSyncAction): string {
  if (kind === 'execution' && lastStatusCode === 409) return getExecutionConflictText()
  const hint = HINTS_BY_STATUS_CODE.get(lastStatusCode)
  if (hint) return hint
  return status === 'invalid'
    ? 'Сервер не принял запись. Проверьте исходный день и данные. Эту версию можно удалить после исправления.'
    : 'Не удалось связаться с сервером. Данные остаются на телефоне; повтор не создаст дубликат.'
}

const HINTS_BY_STATUS_CODE = new Map<number | null | undefined, string>([
  [401, 'Войдите в свой аккаунт снова, затем повторите отправку.'],
  [403, 'Нет разрешения на отправку. Обратитесь к тренеру; автоматический повтор остановлен.'],
  [
    409,
    'Данные на сервере изменились. Откройте исходный день и сверяйте актуальное задание перед новой отправкой.',
  ],
])

/** The session, or its report, has changed on the server since the athlete began to write. */
export function getExecutionConflictText(): string {
  return sessionCancellationCopy[readinessLocale()].executionConflict
}

export function formatSyncResultMessage(
  syncedCount: number,
  invalidatedCount: number,
  consentBlockedCount: number,
  deferredCount: number,
): string {
  const counts: [string, number][] = [
    ['Синхронизировано', syncedCount],
    ['Не отправляется из-за прав', invalidatedCount],
    ['Health-записи не отправлены без согласия и удалены из очереди', consentBlockedCount],
    ['Ожидают безопасного интервала повтора', deferredCount],
  ]
  const parts = counts.filter(([, count]) => count > 0).map(([label, count]) => `${label}: ${count}`)
  return parts.join('. ') || 'Очередь синхронизации проверена'
}
