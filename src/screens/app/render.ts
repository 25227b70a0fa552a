import { todayValue } from '../../lib/dates'
import { hasActiveEditableControl } from '../../lib/forms'
import { setMarkup } from '../../lib/markup'
import { getActiveAthleteId } from '../../lib/selection'
import { renderLogin } from '../account/session.view'
import { showBusyState } from '../common/busy-controls'
import { type KeptParts, rememberParts, restoreParts } from '../common/element-state'
import { describePage } from '../common/page-context'
import { findFocusedDiaryField } from '../reads/diary-viewport'
import {
  getAssignedExerciseEditContext,
  updateAssignedExercisePendingControls,
} from '../training/assigned-exercise-edit'
import {
  capturePlanSessionActions,
  capturePlanSessionExpansion,
  restorePlanSessionActions,
} from '../training/plans/plans-view-memory'
import type { PlansSection, PlansUiState } from '../training/plans-ui-state'
import { resetMobileChartPayloads } from '../watch/charts/chart-payloads'
import { mountMobileLineCharts } from '../watch/charts/line-charts'
import { isWatchSubscreenActive } from '../watch/watch-subscreen'
import { bindEvents, bindWatchPanelEvents } from './bind-events'
import { KeyboardPlace } from './focus-position'
import type { MobileApp } from './mobile-app'
import { renderScreen } from './screen.view'
import { holdFocusIn, holdScreenStart, showOpenTab } from './screen-start'
import { holdReadingPlace } from './scroll-anchor'
import { renderAppShell } from './shell.view'

/**
 * Draws the whole page from the state. Whatever the user has open, typed or under the finger must outlive
 * that: a render waits while it would take a field or a button away, and puts open sections back.
 */
export class RenderCycle {
  /** What the page on the screen is about. */
  private shownPage = ''
  private shownGeneration = 0
  private shownError: string | null = null
  private shownPlansSection: PlansSection = 'current'
  /** What is open and typed below the sign-in page of a user whose session has ended. */
  private coveredParts: KeptParts | null = null
  private readonly keyboardPlace = new KeyboardPlace()

  constructor(private readonly app: MobileApp) {}

  render(): void {
    const plansUi = this.app.getPlansUi()
    this.rememberPlansView()
    const page = describePage(this.app)
    const isSamePage = page === this.shownPage

    if (this.isPressedOrTypedIn(isSamePage)) {
      this.owePage()
    } else if (isSamePage && this.isEditingExercise()) {
      this.owePage()
      updateAssignedExercisePendingControls(this.app)
    } else {
      this.drawPage(page, plansUi)
    }
  }

  /** Nobody waits for this result, so any control in use keeps the page as it is. */
  renderInBackground(): void {
    if (this.app.trainingPointerActive || hasActiveEditableControl()) this.owePage()
    else this.app.render()
  }

  /**
   * A step inside the watch tab draws its panel alone: the header, the status lines and the tabs stay as they are,
   * and a tap is answered at once on a day of ten thousand samples.
   */
  renderWatchPanel(): void {
    const { root, state } = this.app
    const panel = root.querySelector<HTMLElement>('.screen-panel')
    const athleteId = getActiveAthleteId(state)
    if (!panel || state.selectedScreen !== 'watches' || !athleteId) {
      this.render()
      return
    }

    const restoreFocus = holdFocusIn(panel)
    const showView = this.app.nestedViews.followPage()
    root.querySelector('.mobile-shell')?.classList.toggle('is-watch-detail', isWatchSubscreenActive(state))
    resetMobileChartPayloads()
    setMarkup(panel, renderScreen(state, athleteId, this.app.nutrition.nutritionUi))
    bindWatchPanelEvents(this.app, panel)
    this.app.mountedLineCharts = mountMobileLineCharts(panel, this.app.mountedLineCharts)
    restoreFocus()
    showView()
  }

  private drawPage(description: string, plansUi: PlansUiState): void {
    const { root, state } = this.app
    const wasPlansScreen = this.app.renderedPlansUi !== null
    const kept = this.uncover(rememberParts(root))
    const restoreReadingPlace = holdReadingPlace(root)
    const restoreScreenStart = holdScreenStart(root)
    const noteMovedButtons = this.app.nutrition.kitchen.taps.followButtons(root)
    const showView = this.app.nestedViews.followPage()
    this.keyboardPlace.remember(root)

    resetMobileChartPayloads()
    const isShell = state.session.user !== null && !state.isSignInOpen
    const page = isShell ? renderAppShell(state, this.app.nutrition.nutritionUi, plansUi) : renderLogin(state)
    setMarkup(root, page)
    this.shownPage = description
    this.shownGeneration = this.app.sessionGeneration
    this.shownError = state.error
    this.app.deferredTrainingRender = false
    this.app.renderedDay = todayValue()
    this.app.renderedData = state.data

    bindEvents(this.app, page)
    this.mountMenstrualJournal()
    restoreParts(root, kept)
    showBusyState(root, state)

    const isPlansScreen = isShell && state.selectedScreen === 'plans'
    if (isPlansScreen) restorePlanSessionActions(root, plansUi)
    this.app.mountedLineCharts = mountMobileLineCharts(root, this.app.mountedLineCharts)
    this.app.renderedPlansUi = isPlansScreen ? plansUi : null
    this.shownPlansSection = plansUi.section
    // Each athlete's plans and each section of them have a place of their own.
    if (isPlansScreen && wasPlansScreen) window.scrollTo(0, plansUi.scrollTop[plansUi.section])
    restoreReadingPlace()
    restoreScreenStart()
    this.keyboardPlace.restore(root)
    showView()
    noteMovedButtons()
    showOpenTab(root)
    this.app.statusLines.keepClear()
  }

  /** The next page has its parts from the present one, and after the same user's sign-in from the one before. */
  private uncover(present: KeptParts): KeptParts {
    const { sessionGeneration, state } = this.app
    const covered = sessionGeneration === this.shownGeneration ? this.coveredParts : null
    this.coveredParts = state.isSignInOpen ? (covered ?? present) : null
    return state.isSignInOpen ? present : (covered ?? present)
  }

  /** The plans that are on the page, not those that the next render may show. */
  private rememberPlansView(): void {
    const plansUi = this.app.renderedPlansUi
    if (!plansUi) return
    plansUi.scrollTop[this.shownPlansSection] = window.scrollY
    capturePlanSessionExpansion(this.app.root, plansUi)
    capturePlanSessionActions(this.app.root, plansUi)
  }

  /** Leaving a field can change the day between the press of a button and its click: that click must not be lost. */
  private isPressedOrTypedIn(isSamePage: boolean): boolean {
    const { sessionGeneration, state, trainingPointerActive } = this.app
    if (state.isBusy || state.error !== this.shownError) return false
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

  /** Shows what can be shown without touching a control; the page itself follows on release. */
  private owePage(): void {
    const { root, state } = this.app
    this.app.deferredTrainingRender = true
    this.app.connection.updateConnectionDisplay()
    showBusyState(root, state)
    this.app.statusLines.show()
    this.shownError = state.error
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
