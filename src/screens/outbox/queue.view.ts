import { formatDateTime } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { getQueueItemsForOwner } from '../../sync/queue-owner'
import type { PendingSyncAction, SyncActionKind } from '../../types/sync'
import type { AppState } from '../common/state'
import { formatQueueItemStatus, queueRecoveryHint } from './queue-texts'
import { renderQueuedRecordData } from './queued-record.view'

/** These kinds belong to a day that can be opened. */
const OPEN_LABELS: Partial<Record<SyncActionKind, string>> = {
  readiness: 'Восстановить в черновик',
  execution: 'Открыть день на сервере',
  'coach-diary': 'Открыть день на сервере',
}

/** The user's writes that the server has not accepted; nothing when there are none. */
export function renderQueue(state: AppState): Markup | null {
  const { user } = state.session
  const actions = getQueueItemsForOwner(state.queue, user?.id ?? null, user?.role ?? null)
  if (actions.length === 0) return null
  const needsAttention = actions.some(({ status }) => status === 'invalid')
  return html`<details class="queue-panel${needsAttention && ' is-invalid'}" data-keep="queue ${state.selectedScreen}">
    <summary>Отправка записей: ${actions.length} · ${needsAttention ? 'нужно внимание' : 'ожидают отправки'}</summary>
    <div>
      <p class="muted">Записи ниже пока не приняты сервером. «Отправлено» не означает, что тренер уже прочитал отчёт.</p>
      <div class="rows">${actions.map(action => renderEntry(state, action))}</div>
    </div>
  </details>`
}

function renderEntry(state: AppState, action: PendingSyncAction): Markup {
  const { label, createdAt, lastError, status } = action
  const isInvalid = status === 'invalid'
  const tone = isInvalid ? ' is-invalid' : lastError ? ' is-warning' : ''
  return html`<article class="queue-entry${isInvalid && ' is-invalid'}">
    <div class="card-head"><strong>${label}</strong> <p>${formatDateTime(createdAt)}</p></div>
    <span class="chip${tone}">${formatQueueItemStatus(action)}</span>
    ${renderQueuedRecordData(action)}
    ${lastError && html`<p class="muted">${queueRecoveryHint(action)}</p>`}
    <div class="actions">${renderActions(state, action)}</div>
  </article>`
}

/** A write that still waits cannot be deleted, and one that was refused cannot be repeated. */
function renderActions({ isOnline, isSyncing }: AppState, { id, kind, status }: PendingSyncAction): Markup[] {
  const isInvalid = status === 'invalid'
  const openLabel = OPEN_LABELS[kind]
  const retry = html`<button
    class="secondary-action"
    type="button"
    data-queue-retry="${id}"
    ${(isSyncing || !isOnline) && 'disabled'}
  >Повторить отправку</button>`
  const open = html`<button
    class="${isInvalid ? 'primary-action' : 'secondary-action'}"
    type="button"
    data-queue-open="${id}"
  >${openLabel}</button>`
  const discard = html`<button
    class="secondary-action is-danger"
    type="button"
    data-queue-discard="${id}"
    ${isSyncing && 'disabled'}
  >Удалить неотправленную запись…</button>`
  return [...(isInvalid ? [] : [retry]), ...(openLabel ? [open] : []), ...(isInvalid ? [discard] : [])]
}
