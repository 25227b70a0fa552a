/*
 * Renders the bottom navigation from the state and the tabs that the caller passes. The unread
 * count is read once and goes only to the tab with the id `messages`. The other tabs get 0 and
 * therefore no badge.
 */
import { getAthleteUnreadCoachMessageCount } from '../../lib/diary/coach-messages'
import { html, type Markup } from '../../lib/markup'
import type { AppState } from '../common/state'
import type { ScreenTab } from '../common/tabs'

const MIN_DENSE_TABS = 7
/**
 * Limits only the visible badge. With 120 unread messages the badge shows 99, while the button's
 * label still says `новых 120`.
 */
const MAX_BADGE = 99

export function renderTabBar(state: AppState, tabs: readonly ScreenTab[]): Markup {
  const unreadCount = getAthleteUnreadCoachMessageCount(state)
  return html`<nav
    class="bottom-nav${tabs.length >= MIN_DENSE_TABS && ' is-dense'}"
    aria-label="Разделы"
    style="--bottom-nav-count: ${tabs.length}"
  >${tabs.map(tab =>
    renderTab(tab, tab.id === state.selectedScreen, tab.id === 'messages' ? unreadCount : 0),
  )}</nav>`
}

function renderTab(tab: ScreenTab, isActive: boolean, unreadCount: number): Markup {
  return html`<button
    type="button"
    class="${isActive && 'is-active'}"
    data-screen="${tab.id}"
    data-icon="${tab.id}"
    aria-current="${isActive ? 'page' : 'false'}"
    aria-label="${unreadCount > 0 ? `${tab.label}: новых ${unreadCount}` : tab.label}"
  ><span class="icon" aria-hidden="true">${tab.icon}${
    unreadCount > 0 && html`<span class="tab-badge">${Math.min(unreadCount, MAX_BADGE)}</span>`
  }</span><span>${tab.label}</span></button>`
}
