import { todayValue } from '../../lib/dates'
import { hasActiveEditableControl } from '../../lib/forms'
import { setMarkup } from '../../lib/markup'
import { getActiveAthleteId } from '../../lib/selection'
import { renderLogin } from '../account/session.view'
import { updateBusyControls } from '../common/busy-controls'
import { captureElementStates, type ElementStates, restoreElementStates } from '../common/element-state'
import { getScreenContextKey } from '../common/screen-context'
import { findFocusedDiaryField } from '../reads/diary-viewport'
import {
  getAssignedExerciseEditContext,
  updateAssignedExercisePendingControls,
} from '../training/assigned-exercise-edit'
import {
  capturePlanSessionActions,
  capturePlanSessionExpansion,
  restorePlanSessionActions,
} from '../training/plans/plans-ui-capture'
import type { PlansSection, PlansUiState } from '../training/plans-ui-state'
import { resetMobileChartPayloads } from '../watch/charts/chart-payloads'
import { mountMobileLineCharts } from '../watch/charts/line-charts'
import { isWatchSubscreenActive } from '../watch/watch-subscreen'
import { bindEvents, bindWatchPanelEvents } from './bind-events'
import { FocusPosition } from './focus-position'
import type { MobileApp } from './mobile-app'
import { renderScreen } from './screen.view'
import { capturePanelFocus, captureScreenStartFocus, scrollToOpenTab } from './screen-start'
import { captureScrollAnchor } from './scroll-anchor'
import { renderAppShell } from './shell.view'

/**
 * Renders the whole app from the state without disturbing the user. Defers a render that would replace a
 * control in use. After a render, restores open sections, unsaved input, scroll positions and the focus.
 */
export class RenderCycle {
  /** The `getScreenContextKey` key of the last render. */
  private renderedPageKey = ''
  private shownGeneration = 0
  private shownError: string | null = null
  private shownPlansSection: PlansSection = 'current'
  /** The element states of the screen that the sign-in form covers after the login session has expired. */
  private coveredStates: ElementStates | null = null
  private readonly focusPosition = new FocusPosition()

  constructor(private readonly app: MobileApp) {}

  render(): void {
    const plansUi = this.app.getPlansUi()
    this.capturePlansView()
    const page = getScreenContextKey(this.app)
    const isSamePage = page === this.renderedPageKey

    if (this.mustDeferRender(isSamePage)) {
      this.deferRender()
    } else if (isSamePage && this.isEditingExercise()) {
      this.deferRender()
      updateAssignedExercisePendingControls(this.app)
    } else {
      this.renderPage(page, plansUi)
    }
  }

  /** Renders now, or later if a control is in use. Use this for results that the user doesn't wait for. */
  renderInBackground(): void {
    if (this.app.trainingPointerActive || hasActiveEditableControl()) this.deferRender()
    else this.app.render()
  }

  /**
   * Renders only the watch screen and the status lines, without the header and the tabs. This is faster than a
   * full render on a day with ten thousand samples. On other screens, renders the whole app.
   */
  renderWatchPanel(): void {
    const { root, state } = this.app
    const panel = root.querySelector<HTMLElement>('.screen-panel')
    const athleteId = getActiveAthleteId(state)
    if (!panel || state.selectedScreen !== 'watches' || !athleteId) {
      this.render()
      return
    }

    const restoreFocus = capturePanelFocus(panel)
    const showView = this.app.nestedViews.updateOpenViews()
    root.querySelector('.mobile-shell')?.classList.toggle('is-watch-detail', isWatchSubscreenActive(state))
    resetMobileChartPayloads()
    setMarkup(panel, renderScreen(state, athleteId, this.app.nutrition.nutritionUi))
    bindWatchPanelEvents(this.app, panel)
    this.app.mountedLineCharts = mountMobileLineCharts(panel, this.app.mountedLineCharts)
    restoreFocus()
    showView()
    this.updateStatusLines()
  }

  private renderPage(pageKey: string, plansUi: PlansUiState): void {
    const { root, state } = this.app
    const wasPlansScreen = this.app.renderedPlansUi !== null
    const elementStates = this.selectElementStates(captureElementStates(root))
    const restoreScrollPosition = captureScrollAnchor(root)
    const restoreScreenStart = captureScreenStartFocus(root)
    const trackMovedButtons = this.app.nutrition.kitchen.taps.trackMovedButtons(root)
    const showView = this.app.nestedViews.updateOpenViews()
    this.focusPosition.capture(root)

    resetMobileChartPayloads()
    const isShell = state.session.user !== null && !state.isSignInOpen
    const page = isShell ? renderAppShell(state, this.app.nutrition.nutritionUi, plansUi) : renderLogin(state)
    setMarkup(root, page)
    this.renderedPageKey = pageKey
    this.shownGeneration = this.app.sessionGeneration
    this.shownError = state.error
    this.app.deferredTrainingRender = false
    this.app.renderedDay = todayValue()
    this.app.renderedData = state.data

    bindEvents(this.app, page)
    this.mountMenstrualJournal()
    restoreElementStates(root, elementStates)
    updateBusyControls(root, state)

    const isPlansScreen = isShell && state.selectedScreen === 'plans'
    if (isPlansScreen) restorePlanSessionActions(root, plansUi)
    this.app.mountedLineCharts = mountMobileLineCharts(root, this.app.mountedLineCharts)
    this.app.renderedPlansUi = isPlansScreen ? plansUi : null
    this.shownPlansSection = plansUi.section
    // Restores the scroll position of the plans screen, which is stored for each athlete and each section.
    if (isPlansScreen && wasPlansScreen) window.scrollTo(0, plansUi.scrollTop[plansUi.section])
    restoreScrollPosition()
    restoreScreenStart()
    this.focusPosition.restore(root)
    showView()
    trackMovedButtons()
    scrollToOpenTab(root)
    this.app.statusLines.avoidControls()
  }

  /**
   * Returns the element states that the render must restore. While the sign-in form covers the screen, stores
   * those of the screen, and returns them after the same user has signed in again.
   */
  private selectElementStates(current: ElementStates): ElementStates {
    const { sessionGeneration, state } = this.app
    const covered = sessionGeneration === this.shownGeneration ? this.coveredStates : null
    this.coveredStates = state.isSignInOpen ? (covered ?? current) : null
    return state.isSignInOpen ? current : (covered ?? current)
  }

  /**
   * Stores the scroll position and the open sessions of the visible plans, because the next render may show
   * the plans of another athlete.
   */
  private capturePlansView(): void {
    const plansUi = this.app.renderedPlansUi
    if (!plansUi) return
    plansUi.scrollTop[this.shownPlansSection] = window.scrollY
    capturePlanSessionExpansion(this.app.root, plansUi)
    capturePlanSessionActions(this.app.root, plansUi)
  }

  /**
   * True if the render must wait for a pressed button or for a diary field in use. Never waits during an
   * operation or if there is a new error.
   */
  private mustDeferRender(isSamePage: boolean): boolean {
    const { sessionGeneration, state, trainingPointerActive } = this.app
    if (state.isBusy || state.error !== this.shownError) return false
    // Waits for a pressed button even if leaving a field has just selected another day. Replacing the button
    // before its click would lose the click.
    if (trainingPointerActive) return sessionGeneration === this.shownGeneration
    return isSamePage && findFocusedDiaryField(this.app) !== null
  }

  private isEditingExercise(): boolean {
    const field = document.activeElement
    const form = field?.matches('input, textarea') && field.closest('form[data-assigned-exercise-edit]')
    return (
      form instanceof HTMLFormElement &&
      this.app.root.contains(form) &&
      getAssignedExerciseEditContext(this.app.state, form) !== null
    )
  }

  /**
   * Marks the render as deferred: the live refresh renders when no control is in use. Updates the status
   * lines and the busy controls now.
   */
  private deferRender(): void {
    const { root, state } = this.app
    this.app.deferredTrainingRender = true
    this.app.connection.updateConnectionDisplay()
    updateBusyControls(root, state)
    this.updateStatusLines()
  }

  private updateStatusLines(): void {
    this.app.statusLines.updateStatusLines()
    this.shownError = this.app.state.error
  }

  private mountMenstrualJournal(): void {
    const { root, state, menstrualJournal } = this.app
    const { apiBaseUrl, user } = state.session
    const isAthlete = user?.role === 'athlete'
    menstrualJournal.mount(
      root.querySelector<HTMLElement>('[data-menstrual-journal]'),
      isAthlete ? JSON.stringify([apiBaseUrl, user.id, this.app.sessionGeneration]) : null,
      isAthlete ? user.athleteId : null,
      this.app.connection.client(),
      state.isOnline,
    )
  }
}
