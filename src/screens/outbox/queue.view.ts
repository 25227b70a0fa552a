import { formatDateTime } from '../../lib/dates'
import { isSameSessionNote } from '../../lib/diary/athlete-session-diary'
import { html, type Markup } from '../../lib/markup'
import { findSessionOfBlock } from '../../lib/training/plans/session-cancellation'
import { getExecutionSessionStoredNote } from '../../lib/training/report/session-notes'
import { getAssignedPlanById } from '../../lib/training/training-records'
import { findRecord } from '../../sync/base-records'
import { getQueueItemsForOwner } from '../../sync/queue-owner'
import { listWritesDecidedTogether } from '../../sync/related-writes'
import type { PendingSyncAction, SyncActionKind } from '../../types/sync'
import type { AppState } from '../common/state'
import { formatQueueItemStatus, queueRecoveryHint } from './queue-texts'
import { renderRecords, type ShownRecord } from './queued-record.view'

/** True for the kinds of writes that belong to a day that the user can open. */
const HAS_DAY: Record<SyncActionKind, boolean> = {
  readiness: true,
  execution: true,
  'device-health': false,
  'device-workouts': false,
  'competition-result': false,
  'coach-diary': true,
  'coach-response-acknowledgement': false,
}
const RESTORE = 'Восстановить в черновик'
const OPEN_DAY = 'Открыть день на сервере'

/** Renders the user's writes that the server has not accepted. Returns null if there are none. */
export function renderQueue(state: AppState): Markup | null {
  const { user } = state.session
  const actions = getQueueItemsForOwner(state.queue, user?.id ?? null, user?.role ?? null)
  if (actions.length === 0) return null
  const entries = actions.filter(action => !isPartOfEarlierEntry(actions, action))
  const needsAttention = actions.some(({ status }) => status === 'invalid')
  return html`<details class="queue-panel${needsAttention && ' is-invalid'}" data-keep="queue ${state.selectedScreen}">
    <summary>Отправка записей: ${actions.length} · ${needsAttention ? 'нужно внимание' : 'ожидают отправки'}</summary>
    <div>
      <p class="muted">Записи ниже пока не приняты сервером. «Отправлено» не означает, что тренер уже прочитал отчёт.</p>
      <div class="rows">${entries.map(action => renderEntry(state, action))}</div>
    </div>
  </details>`
}

/**
 * True if a refused write is shown in the entry of an earlier one: the user decides about all writes of a
 * report together.
 */
function isPartOfEarlierEntry(actions: readonly PendingSyncAction[], action: PendingSyncAction): boolean {
  return action.status === 'invalid' && listWritesDecidedTogether(actions, action)[0] !== action
}

function renderEntry(state: AppState, action: PendingSyncAction): Markup {
  const { id, label, createdAt, lastError, status } = action
  const isInvalid = status === 'invalid'
  const tone = isInvalid ? ' is-invalid' : lastError ? ' is-warning' : ''
  const writes = isInvalid ? listWritesDecidedTogether(state.queue, action) : [action]
  const serverRecords = writes.flatMap(write => findServerRecord(state, write))
  const hasConflict = serverRecords.length > 0
  const mustShowDiary = !isDiaryOnServer(state, action)
  const toShown = (values: Record<string, unknown>) =>
    toShownRecord(state, mustShowDiary ? values : { ...values, notes: null })
  return html`<article class="queue-entry${isInvalid && ' is-invalid'}">
    <div class="card-head"><strong>${label}</strong> <p>${formatDateTime(createdAt)}</p></div>
    <span class="chip${tone}">${formatQueueItemStatus(action)}</span>
    ${renderRecords(
      'Данные неотправленной записи',
      writes.map(({ body }) => toShown(body)),
      // Shows both versions if there is a conflict. In this case the key is a different one, so that the
      // section opens even if the user had closed it before the conflict.
      { key: `${hasConflict ? 'held' : 'queued'} ${id}`, isOpen: hasConflict },
    )}
    ${renderRecords('Сейчас на сервере', serverRecords.map(toShown), { key: `newer ${id}`, isOpen: hasConflict })}
    ${lastError && html`<p class="muted">${queueRecoveryHint(action)}</p>`}
    <div class="actions">${renderActions(state, action)}</div>
  </article>`
}

/** Returns the newer record with which a refused write conflicts. Returns [] if there is no conflict. */
function findServerRecord({ data }: AppState, action: PendingSyncAction): Record<string, unknown>[] {
  const { isSessionCancelled, known, lastStatusCode, status } = action
  if (status !== 'invalid' || lastStatusCode !== 409 || isSessionCancelled || !known) return []
  const { coachEntry, entry, result } = findRecord(data, action, known.athleteId)
  const record = coachEntry ?? entry ?? result
  return record ? [{ ...record }] : []
}

/**
 * True if the server already has the diary of this report. All blocks of a report contain the same diary, so
 * it may have arrived with another block.
 */
function isDiaryOnServer(state: AppState, { body }: PendingSyncAction): boolean {
  const plan = getAssignedPlanById(state, String(body['assignedPlanId']))
  const session = findSessionOfBlock(plan, body['assignedBlockId'])
  if (!plan || !session) return false
  return isSameSessionNote(getExecutionSessionStoredNote(state, plan.id, session), String(body['notes']))
}

/** Returns the values together with the name of their block, because a report can contain several blocks. */
function toShownRecord(state: AppState, values: Record<string, unknown>): ShownRecord {
  const { assignedBlockId, assignedPlanId } = values
  const plan = getAssignedPlanById(state, String(assignedPlanId))
  const block = findSessionOfBlock(plan, assignedBlockId)?.blocks.find(({ id }) => id === assignedBlockId)
  return { name: block?.name ?? null, values }
}

/**
 * Renders the buttons of a write. Only a refused write can be deleted. It can be retried only if its training
 * session was cancelled: the server accepts the report after the coach has restored the session.
 */
function renderActions({ isOnline, isSyncing }: AppState, action: PendingSyncAction): Markup[] {
  const { id, isSessionCancelled, kind, status } = action
  const isInvalid = status === 'invalid'
  const openLabel = HAS_DAY[kind] && (isInvalid || kind === 'readiness' ? RESTORE : OPEN_DAY)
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
    class="text-action is-danger"
    type="button"
    data-queue-discard="${id}"
    ${isSyncing && 'disabled'}
  >Удалить неотправленную запись…</button>`
  const canRetry = !isInvalid || isSessionCancelled === true
  return [...(canRetry ? [retry] : []), ...(openLabel ? [open] : []), ...(isInvalid ? [discard] : [])]
}
