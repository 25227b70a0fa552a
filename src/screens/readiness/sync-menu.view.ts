/*
 * Condenses the refresh time, the busy flags and the current user's queue into one collapsible
 * card. Writes that can be sent and invalid ones are counted separately, and only the first count
 * enables sending.
 */
import { formatDateTime } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { getInvalidQueueItems, getPendingQueueItems } from '../../sync/queue-owner'
import { disableWhileBusy } from '../common/busy-controls'
import type { AppState } from '../common/state'

/**
 * Renders the time of the last refresh and the number of queued writes, with buttons to refresh the data and
 * to send the queue.
 */
export function renderReadinessSyncMenu(
  state: Pick<AppState, 'data' | 'isBusy' | 'isSyncing' | 'queue' | 'session'>,
): Markup {
  // Without a user both are null, and the queue is counted for that null owner.
  const { id = null, role = null } = state.session.user ?? {}
  const pendingCount = getPendingQueueItems(state.queue, id, role).length
  const invalidCount = getInvalidQueueItems(state.queue, id, role).length
  const { savedAt } = state.data
  const saved = savedAt ? `обновлено ${formatDateTime(savedAt)}` : 'данные ещё не обновлялись'
  // Refreshing is blocked by `isBusy` and sending by `isSyncing` or an empty count, so the two
  // buttons can be disabled independently.
  return html`<details class="card" data-keep="readiness update">
    <summary><span>Обновление <small>${saved} · ${describeQueue(pendingCount, invalidCount)}</small></span></summary>
    <div class="actions">
      <button class="secondary-action" type="button" data-refresh ${disableWhileBusy(state.isBusy)}>Обновить данные</button>
      <button class="secondary-action" type="button" data-sync ${(state.isSyncing || pendingCount === 0) && 'disabled'}>
        Отправить очередь${pendingCount > 0 && ` (${pendingCount})`}
      </button>
    </div>
  </details>`
}

/**
 * Sendable writes take precedence: counts of 2 and 1 give "очередь: 2", while 0 and 1 give "не
 * отправляется: 1".
 */
function describeQueue(pendingCount: number, invalidCount: number): string {
  if (pendingCount > 0) return `очередь: ${pendingCount}`
  return invalidCount > 0 ? `не отправляется: ${invalidCount}` : 'очередь пустая'
}
