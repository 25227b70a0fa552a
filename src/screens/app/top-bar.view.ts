/*
 * Renders two forms of the header, each a `details` element with the name, the connection status
 * and the initials in its summary and the same buttons in its body. Both count queued writes
 * through `countOwnQueue`, which passes the signed-in user's id and role to the given selection
 * function. The code only reads the state and returns markup: the buttons carry attributes such as
 * `data-sync`, and no handler is attached here.
 */
import { formatDateTime } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { formatAthleteInitials, getRoleLabel } from '../../lib/text'
import { getPrivacyAccountCopy } from '../../privacy/privacy-account.copy'
import { getInvalidQueueItems, getPendingQueueItems } from '../../sync/queue-owner'
import type { CoachAthlete } from '../../types/coach-review'
import { disableWhileBusy } from '../common/busy-controls'
import type { AppState } from '../common/state'
import { renderMobileConnectionStatus } from './connection.view'

const SYMBOL = html`<img src="./assets/kaldrin-qev-symbol.png" alt="">`

/** Renders the header of coaches and administrators. */
export function renderCoachUtilityMenu(state: AppState): Markup {
  const { savedAt } = state.data
  const saved = savedAt ? `сохранено ${formatDateTime(savedAt)}` : 'данные ещё не сохранены'
  // An empty name also gets the fallback, because `||` is used instead of `??`.
  const name = state.session.user?.fullName || 'Тренер'
  return html`<details class="top-bar coach-utility-menu" data-keep="menu ${state.selectedScreen}">
    <summary aria-label="Открыть меню тренера" title="Открыть меню тренера">
      ${SYMBOL}
      <h1 class="top-bar-name">${name}</h1>
      ${renderMobileConnectionStatus(state)}
      ${renderInitials(name)}
    </summary>
    <div class="top-bar-actions" role="group" aria-label="Действия тренера">
      <p class="visually-hidden">${saved} · ${describeQueue(state)}</p>
      ${renderActions(state)}
    </div>
  </details>`
}

/** Renders the header of athletes and the canteen. */
export function renderAppTopBar(state: AppState, selectedAthlete: CoachAthlete | null): Markup {
  const { user } = state.session
  const { assignedPlans, nutrition } = state.data
  const name = user?.fullName || 'KALDRIN QEV'
  // The canteen sees its number of orders, or 0 while there is no nutrition data. Other roles see
  // the number of assigned plans.
  const count =
    user?.role === 'canteen' ? `Заказов: ${nutrition?.orders.length ?? 0}` : `Планов: ${assignedPlans.length}`
  return html`<details class="top-bar app-topbar" data-keep="menu ${state.selectedScreen}">
    <summary aria-label="Открыть действия профиля" title="Открыть действия профиля">
      ${SYMBOL}
      <h1 class="top-bar-name">${name}</h1>
      <span class="top-bar-facts">
        <span class="top-bar-login">${user?.email}</span>
        <span>${getRoleLabel(user?.role)}</span>
        <span>${count}${selectedAthlete && ` · ${selectedAthlete.fullName}`}</span>
      </span>
      ${renderMobileConnectionStatus(state)}
      ${renderInitials(name)}
    </summary>
    <div class="top-bar-actions" role="group" aria-label="Действия приложения">${renderActions(state)}</div>
  </details>`
}

/**
 * Renders the user's initials. The closed header shows only these, and the connection line if there is a
 * problem.
 */
function renderInitials(name: string): Markup {
  // Hidden from screen readers, because the heading in the same summary already contains the full
  // name.
  return html`<span class="initials" aria-hidden="true">${formatAthleteInitials(name)}</span>`
}

function renderActions(state: AppState): Markup {
  const pendingCount = countOwnQueue(state, getPendingQueueItems)
  const syncLabel = pendingCount > 0 ? `Синхр. (${pendingCount})` : 'Синхр.'
  // With three pending writes the label is `Синхр. (3)`, and the button works unless a sync is
  // running. `isBusy` affects only the refresh button above it.
  const cannotSync = state.isSyncing || pendingCount === 0
  return html`<button class="secondary-action" type="button" data-refresh ${disableWhileBusy(state.isBusy)}>↻ Обновить</button>
    <button
      class="secondary-action"
      type="button"
      data-sync
      aria-label="${syncLabel}"
      title="${syncLabel}"
      ${cannotSync && 'disabled'}
    >⇄ ${syncLabel}</button>
    <button class="secondary-action" type="button" data-open-privacy>${getPrivacyAccountCopy('ru').menu}</button>
    <button class="secondary-action" type="button" data-logout>Выйти</button>`
}

function describeQueue(state: AppState): string {
  const pendingCount = countOwnQueue(state, getPendingQueueItems)
  const invalidCount = countOwnQueue(state, getInvalidQueueItems)
  // Pending writes take precedence: with two pending and one invalid, the text is `очередь 2`. The
  // error count appears only when nothing is pending.
  if (pendingCount > 0) return `очередь ${pendingCount}`
  return invalidCount > 0 ? `ошибка ${invalidCount}` : 'очередь пустая'
}

/**
 * Without a signed-in user, the selection function receives null for both the id and the role.
 */
function countOwnQueue(state: AppState, select: typeof getPendingQueueItems): number {
  const { user } = state.session
  return select(state.queue, user?.id ?? null, user?.role ?? null).length
}
