/*
 * Turns queued writes and the result of a flush into texts for the user. One group of functions
 * describes a single write, its status and what to do about it; the other sums up a whole flush.
 * The checks run from the most specific case to the most general and the first match wins, so
 * their order matters. Nothing here changes the queue.
 */
import { readinessLocale } from '../../lib/copy-language'
import { formatDateTime } from '../../lib/dates'
import { sessionCancellationCopy } from '../../lib/training/plans/session-cancellation.copy'
import type { PendingSyncAction, SyncFlushResult } from '../../types/sync'

export function formatQueueItemStatus(action: PendingSyncAction): string {
  const { isSessionCancelled, lastError, nextAttemptAt, status } = action
  // Comes first, because a write of a cancelled session can also be invalid, and the user should
  // wait for the coach instead of correcting it.
  if (isSessionCancelled) return 'Тренировка отменена · отчёт ждёт'
  if (status === 'invalid') return 'Нужно исправить · не отправлено'
  if (!lastError) return 'Ожидает отправки'
  return nextAttemptAt ? `Повтор после ${formatDateTime(nextAttemptAt)}` : 'Повторим при синхронизации'
}

/** Returns advice for the user about a write that has failed. */
export function queueRecoveryHint(action: PendingSyncAction): string {
  const { isSessionCancelled, kind, lastStatusCode, status } = action
  if (isSessionCancelled) return SESSION_CANCELLED
  // Must precede the lookup, which has a general text for 409 that would otherwise be shown for
  // reports too.
  if (kind === 'execution' && lastStatusCode === 409) return getExecutionConflictText()
  const hint = HINTS_BY_STATUS_CODE.get(lastStatusCode)
  if (hint) return hint
  return status === 'invalid'
    ? 'Сервер не принял запись. Проверьте исходный день и данные. Эту версию можно удалить после исправления.'
    : 'Не удалось связаться с сервером. Данные остаются на телефоне; повтор не создаст дубликат.'
}

const SESSION_CANCELLED =
  'Тренер отменил эту тренировку. Отчёт остаётся на телефоне, тренер его не видит. Когда он восстановит тренировку, повторите отправку.'

/**
 * The key type includes null and undefined, so that a write without a status code can be looked up
 * directly. It finds nothing and gets the general advice.
 */
const HINTS_BY_STATUS_CODE = new Map<number | null | undefined, string>([
  [401, 'Войдите в свой аккаунт снова, затем повторите отправку.'],
  [403, 'Нет разрешения на отправку. Обратитесь к тренеру; автоматический повтор остановлен.'],
  [
    409,
    'Данные на сервере изменились. Откройте исходный день и сверяйте актуальное задание перед новой отправкой.',
  ],
])

/**
 * Returns the message for a report that conflicts with the server: its training session or an earlier version
 * of the report has changed there.
 */
export function getExecutionConflictText(): string {
  return sessionCancellationCopy[readinessLocale()].executionConflict
}

/** Returns a summary of a flush, or null if there is nothing to report. */
export function formatSyncResult(result: SyncFlushResult): string | null {
  const { consentBlockedCount, deferredCount, healthFailedCount, refusedWrites, syncedCount } = result
  const refusals = refusedWrites.map(describeRefusal)
  // Refusals are grouped by their text, in order of first appearance. Two writes refused with 403
  // and one with 409 give two parts, with the counts 2 and 1.
  const counts: [string, number][] = [
    ['Синхронизировано', syncedCount],
    ...[...new Set(refusals)].map((reason): [string, number] => [
      reason,
      refusals.filter(other => other === reason).length,
    ]),
    ['Health-записи не отправлены без согласия и удалены из очереди', consentBlockedCount],
    ['Ожидают безопасного интервала повтора', deferredCount],
  ]
  const parts = counts.filter(([, count]) => count > 0).map(([label, count]) => `${label}: ${count}`)
  // Failed health writes are mentioned only if all other counts are 0. With one write sent and two
  // health writes failed, the text is just "Синхронизировано: 1".
  return parts.join('. ') || (healthFailedCount > 0 ? 'Очередь синхронизации проверена' : null)
}

function describeRefusal({ isSessionCancelled, lastStatusCode }: PendingSyncAction): string {
  if (isSessionCancelled) return 'Тренировка отменена, записи отчёта ждут на телефоне'
  if (lastStatusCode === 409) return 'На сервере данные новее, нужно ваше решение'
  // A refusal without a status code counts as a missing permission, like 403. Other codes, such as
  // 422, get the general text.
  const isForbidden = lastStatusCode === 403 || !lastStatusCode
  return isForbidden ? 'Не отправляется из-за прав' : 'Сервер не принял'
}
