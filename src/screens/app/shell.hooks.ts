/*
 * Connects the controls of the shell, found by their data attributes, to changes of the state and
 * to fetches. A press that opens a screen goes through a fixed order: the state changes first,
 * then the data of the screen is requested, and the focus and the scroll position move last.
 * Refreshing leaves the selected screen as it is and only requests data again. Switching the
 * athlete takes a different path for coaches than for other roles.
 */
import { todayValue } from '../../lib/dates'
import { blurActiveControl } from '../../lib/forms'
import { onEach } from '../../lib/hooks'
import { getDefaultScreenForRole, isCoachRole } from '../../lib/selection'
import { tryToStore } from '../../storage/json-records'
import { saveSelectedAthleteId } from '../../storage/local-store'
import { getHistoryCoverage } from '../../storage/plan-history'
import { scrollToAndFocus } from '../common/scroll-to'
import { type AppState, CLOSED_WATCH_VIEWS, type ScreenId } from '../common/state'
import { getScreensForRole } from '../common/tabs'
import type { MobileApp } from './mobile-app'
import { focusScreenStart } from './screen-start'

export function bindShellHooks(app: MobileApp, root: HTMLElement): void {
  onEach(root, 'data-screen', 'click', button => switchScreen(app, button))
  onEach(root, 'data-open-privacy', 'click', () => openPrivacy(app))
  onEach(root, 'data-refresh', 'click', (button, event) => {
    event.preventDefault()
    handleRefresh(app, button)
  })
  onEach(root, 'data-sync', 'click', () => {
    // A diary field that keeps the focus can make `RenderCycle` put off the next render, so the
    // field is left first.
    blurActiveControl()
    app.queue.tryFlushQueue()
  })
  onEach(root, 'data-logout', 'click', () => app.session.handleLogout())
  onEach<HTMLSelectElement>(root, 'data-athlete-select', 'change', select =>
    switchAthlete(app, select.value || null),
  )
}

/** The change of the state that closes everything that was open on the previous screen. */
const CLOSED_DETAILS: Partial<AppState> = {
  coachDeviceWorkoutDetailId: null,
  confirmedMessageIds: [],
  error: null,
  message: null,
  readinessEditMode: false,
  readinessSelectedDate: undefined,
  ...CLOSED_WATCH_VIEWS,
}

/**
 * Opens the screen in `data-screen` and fetches its data. Scrolls to the element in `data-screen-part`, if
 * there is one. The back button of the phone returns to the previous screen, except after a press on a tab.
 */
function switchScreen(app: MobileApp, button: HTMLElement): void {
  const { screen: target, screenPart: selector } = button.dataset
  const isTab = button.closest('.bottom-nav') !== null
  const { selectedScreen, session } = app.state
  const role = session.user?.role
  // From the privacy screen, a press on the dashboard tab or on a button outside the tab bar means
  // going back, whatever its target. Another tab, such as `plans`, continues below.
  if (selectedScreen === 'privacy' && (target === 'dashboard' || !isTab)) {
    app.nestedViews.closeNestedView()
    return
  }

  const showScreen = (patch: Partial<AppState>) =>
    isTab ? app.nestedViews.replaceView(patch) : app.update(patch)
  // Only the tabs of the user's role count as valid targets. A missing or foreign target, such as
  // `readiness` for a coach, opens the default screen and fetches nothing here.
  const screen = getScreensForRole(role).find(tab => tab.id === target)?.id
  if (!screen) {
    showScreen({ ...CLOSED_DETAILS, selectedScreen: getDefaultScreenForRole(role) })
  } else {
    const today = todayValue()
    const isAthleteHome = screen === 'dashboard' && role === 'athlete'
    // An athlete who goes home returns to today in all three dates, even after choosing another
    // day. `today` is read once, so the dates can't differ around midnight. For other cases the
    // spread of `false` adds nothing.
    showScreen({
      ...CLOSED_DETAILS,
      selectedScreen: screen,
      ...(isAthleteHome && { selectedDayDate: today, executionDateFilter: today, planDateFilter: today }),
    })
    fetchDataOfScreen(app, screen)
  }
  // Searched after the change of the state, because the element may belong to the new screen. The
  // selector must be valid CSS, or `querySelector` throws.
  const element = selector && app.root.querySelector<HTMLElement>(selector)
  if (element) {
    scrollToAndFocus(element)
  } else {
    focusScreenStart(app.root)
    app.scrollToScreenTop()
  }
}

/**
 * The team refresh and the visible history are requested for any screen, but at most one of the
 * three reads between them. The calendar gets none of those.
 */
function fetchDataOfScreen(app: MobileApp, screen: ScreenId): void {
  app.refresh.scheduleTeamRefresh()
  if (screen === 'watches') app.deviceHealth.refreshWatchSourceResolution()
  else if (screen === 'nutrition') app.nutrition.day.refreshNutritionData(true)
  else if (screen !== 'calendar') app.reads.refreshTrainingData()
  app.reads.refreshVisibleHistory()
}

/**
 * Unlike `switchScreen`, this fetches nothing and keeps `error` and `message`. It also withdraws
 * an open confirmation of the account deletion.
 */
function openPrivacy(app: MobileApp): void {
  app.update({
    accountDeletionConfirmationOpen: false,
    coachDeviceWorkoutDetailId: null,
    selectedScreen: 'privacy',
    watchDetailMetric: null,
    watchSettingsOpen: false,
    watchWorkoutDetailId: null,
  })
}

function handleRefresh(app: MobileApp, button: HTMLElement): void {
  blurActiveControl()
  const menu = button.closest('details')
  // Closed before the data is requested, because a render restores the sections that it finds
  // open.
  if (menu) menu.open = false

  const { data, selectedScreen, session } = app.state
  const isResultsScreen = selectedScreen === 'results'
  const athleteId = session.user?.role === 'athlete' ? session.user.athleteId : null
  // Stays falsy for a coach, whose `athleteId` is null here, and for an athlete without history
  // coverage.
  const hasPagedHistory = isResultsScreen && athleteId && getHistoryCoverage(data, athleteId)
  if (hasPagedHistory || isPlanHistoryOpen(app)) app.reads.loadPlanHistory(false, true, true)
  if (isResultsScreen) app.reads.refreshTrainingData({ force: true, planMode: 'day' })
  app.nutrition.menuRecipes.reloadForScreen()
  app.refresh.refreshData()
}

function isPlanHistoryOpen(app: MobileApp): boolean {
  return app.state.selectedScreen === 'plans' && app.getPlansUi().section === 'history'
}

function switchAthlete(app: MobileApp, athleteId: string | null): void {
  tryToStore(() => saveSelectedAthleteId(athleteId))
  const { selectedDayDate, session } = app.state
  // For a coach, the current day is passed on together with the new athlete, so the switch keeps
  // the day.
  if (!isCoachRole(session.user?.role)) app.update({ selectedAthleteId: athleteId })
  else app.dayChoice.updateSelectedDayDate(selectedDayDate, undefined, athleteId)
}
