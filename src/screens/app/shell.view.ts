/*
 * Builds the page of a signed-in user around the selected screen. It first settles which screen
 * the role may see, and passes that choice on in `shownState`, so that the header, the content and
 * the tabs agree. An athlete without a linked profile and the health onboarding each get a reduced
 * page; the others get the full one.
 */
import { html, type Markup } from '../../lib/markup'
import { getActiveAthleteId, getSelectedAthlete, isCoachRole } from '../../lib/selection'
import { renderNutritionInvitationSwitchNotice } from '../account/session.view'
import { renderEmpty } from '../common/empty.view'
import type { AppState } from '../common/state'
import { renderStatus } from '../common/status.view'
import { getScreensForRole, getShownScreen } from '../common/tabs'
import type { NutritionUiState } from '../nutrition/nutrition-ui'
import { renderQueue } from '../outbox/queue.view'
import type { PlansUiState } from '../training/plans-ui-state'
import { isWatchSubscreenActive } from '../watch/watch-subscreen'
import { renderScreen } from './screen.view'
import { renderTabBar } from './tab-bar.view'
import { renderAppTopBar, renderCoachUtilityMenu } from './top-bar.view'

/** Renders the selected screen with everything around it: header, status lines, queue and tabs. */
export function renderAppShell(
  state: AppState,
  nutritionUi: NutritionUiState,
  plansUi: PlansUiState,
): Markup {
  const { user } = state.session
  const screen = getShownScreen(state)
  // Copies the state instead of changing it. For a coach with `readiness` selected, the copy names
  // the first tab, while the app's state still says `readiness`.
  const shownState = screen === state.selectedScreen ? state : { ...state, selectedScreen: screen }
  const notice = renderNutritionInvitationSwitchNotice(shownState)

  // Returns before `renderScreen`, so no screen is rendered for an athlete without an id.
  // `bindShellHooks` connects the `data-logout` button.
  if (user?.role === 'athlete' && !user.athleteId) {
    return html`<main class="mobile-shell">
      ${renderStatus(shownState)}${notice}
      <section class="screen-panel">
        ${renderEmpty(
          'Профиль спортсмена не связан',
          'Выйдите и войдите снова. Если проблема сохранится, обратитесь к тренеру.',
        )}
        <button class="primary-action" type="button" data-logout>Выйти</button>
      </section>
    </main>`
  }

  const body = renderScreen(shownState, getActiveAthleteId(shownState), nutritionUi, plansUi)
  // Leaves out the header, the queue and the tabs, so the shell offers no way to another screen
  // here.
  if (screen === 'health-onboarding') {
    return html`<main class="mobile-shell mobile-shell-health-onboarding">
      ${renderStatus(shownState)}${notice}
      <section class="screen-panel">${body}</section>
    </main>`
  }

  // `renderWatchPanel` keeps the `main` element and toggles `is-watch-detail` on it itself, so a
  // new class name must be changed there too.
  const isDetail = isWatchSubscreenActive(shownState) || shownState.coachDeviceWorkoutDetailId !== null
  const isKitchen = user?.role === 'canteen' && screen === 'nutrition'
  return html`<main class="mobile-shell${isDetail && ' is-watch-detail'}${isKitchen && ' is-kitchen'}">
    ${isCoachRole(user?.role) ? renderCoachUtilityMenu(shownState) : renderAppTopBar(shownState, getSelectedAthlete(shownState))}
    ${renderStatus(shownState)}
    ${renderQueue(shownState)}
    ${notice}
    <section class="screen-panel" data-icon="${screen}">${body}</section>
    ${renderTabBar(shownState, getScreensForRole(user?.role))}
  </main>`
}
