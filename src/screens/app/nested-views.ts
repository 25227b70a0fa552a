import { blurActiveControl } from '../../lib/forms'
import { getDefaultScreenForRole } from '../../lib/selection'
import { findOpenReport } from '../coach-review/open-report'
import type { AppState } from '../common/state'
import { FocusPosition } from './focus-position'
import type { MobileApp } from './mobile-app'
import { focusScreenStart } from './screen-start'

/** The fields of the state that determine which view is visible. Add the field of a new view here. */
const VIEW_FIELDS = [
  'selectedScreen',
  'isSignInOpen',
  'coachDeviceWorkoutDetailId',
  'coachDiaryInboxSignalId',
  'watchDetailMetric',
  'watchSettingsOpen',
  'watchWorkoutDetailId',
  'watchWorkoutHistoryOpen',
] as const satisfies readonly (keyof AppState)[]

type View = Pick<AppState, (typeof VIEW_FIELDS)[number]>

interface OpenView {
  view: View
  /** The scroll position when another view covered this one. */
  scrollTop: number
  /** The `data-keep` names of the sections on the screen, and whether each was open. */
  sections: ReadonlyMap<string, boolean>
  focusPosition: FocusPosition
}

/**
 * Nested views: the views that are open, each covering the one before. The browser history has one entry for
 * each covered view, so the back button of the phone closes the last view. A view is opened or closed by
 * changing one of `VIEW_FIELDS`: each render compares them with the open views.
 */
export class NestedViews {
  /** From the outermost view to the visible one. */
  private views: OpenView[] = []
  private generation = 0
  private isReplacing = false
  /**
   * The number of the current history entry, or of the entry to which the browser is returning. After a
   * reload, it can be greater than 0 although no view is covered.
   */
  private historyPosition = readHistoryEntry()
  private isHistoryMoving = false

  constructor(private readonly app: MobileApp) {
    // Turns off the browser's own scroll restoration, which would scroll to the position of another view
    // after the render.
    history.scrollRestoration = 'manual'
  }

  /**
   * Changes the state and renders. Use this for tabs and back controls: the back button of the phone will not
   * return to the view that is left.
   */
  replaceView(patch: Partial<AppState>): void {
    this.isReplacing = true
    this.app.update(patch)
  }

  /**
   * Closes the view that covers a screen: an open report, the details of a workout, or the privacy screen.
   */
  closeNestedView(): void {
    const { coachDeviceWorkoutDetailId, selectedScreen, session } = this.app.state
    const covered = this.views.at(-2)
    if (selectedScreen !== 'privacy') {
      this.replaceView(
        coachDeviceWorkoutDetailId ? { coachDeviceWorkoutDetailId: null } : { coachDiaryInboxSignalId: null },
      )
    } else if (covered) {
      this.showCoveredView(covered.view)
    } else {
      this.replaceView({ selectedScreen: getDefaultScreenForRole(session.user?.role) })
    }
  }

  /** Shows the covered view after the user has pressed the back button of the phone. */
  handlePopState(): void {
    const position = readHistoryEntry()
    const stepsBack = this.historyPosition - position
    this.historyPosition = position
    this.isHistoryMoving = false
    const target = this.views.at(-1 - stepsBack) ?? this.views[0]
    if (stepsBack > 0 && target) this.showCoveredView(target.view)
    this.syncHistory()
  }

  private showCoveredView(view: View): void {
    const { selectedScreen } = this.app.state
    // Removes the focus, because a field in use would delay the render.
    blurActiveControl()
    const isInWatchTab = selectedScreen === 'watches' && view.selectedScreen === 'watches'
    if (isInWatchTab) this.app.updateWatchState(view)
    else this.app.update(view)
  }

  /**
   * Updates the open views and the browser history if the state shows another view. Call this before a
   * render, and the returned function after it: it sets the scroll position and the focus in the new view.
   */
  updateOpenViews(): () => void {
    const { app } = this
    const { selectedScreen, session } = app.state
    const isReplacing = this.isReplacing
    this.isReplacing = false
    if (this.generation !== app.sessionGeneration || !session.user) this.views = []
    this.generation = app.sessionGeneration
    const view = getView(app.state)
    const previous = this.views.at(-1)
    if (!session.user || (previous && isSameView(previous.view, view))) {
      if (previous) previous.view = view
      this.syncHistory()
      return () => {}
    }

    if (previous) {
      previous.scrollTop = window.scrollY
      previous.sections = new Map(
        findSections(app.root).map(section => [getSectionName(section), section.open]),
      )
      previous.focusPosition.capture(app.root)
    }
    const index = this.views.findIndex(covered => isSameView(covered.view, view))
    const returnedView = this.views[index]
    // After the onboarding, discards the previous views, so that the back button never returns to its
    // questions.
    const isOutermost = isReplacing || previous?.view.selectedScreen === 'health-onboarding'
    if (returnedView) this.views.length = index + 1
    else this.views = [...(isOutermost ? listViewsBelow(view) : this.views), createOpenView(view)]
    this.syncHistory()
    if (!previous || selectedScreen === 'health-onboarding') return () => {}
    return () => {
      // Opens the sections first, because the focused control may be in one of them.
      for (const section of findSections(app.root)) {
        section.open = returnedView?.sections.get(getSectionName(section)) ?? section.open
      }
      if (!returnedView?.focusPosition.focus(app.root)) focusScreenStart(app.root)
      if (returnedView) app.scrollToPlace(returnedView.scrollTop)
      // Scrolls immediately and not on the next frame, because the caller may then scroll to a part of the
      // view.
      else window.scrollTo(0, 0)
    }
  }

  /**
   * Adds or removes history entries until there is one for each covered view. Does nothing while the browser
   * is still going back: `handlePopState` calls this again afterwards.
   */
  private syncHistory(): void {
    const covered = Math.max(0, this.views.length - 1)
    if (this.isHistoryMoving) return
    if (this.historyPosition > covered) {
      const steps = covered - this.historyPosition
      this.isHistoryMoving = true
      this.historyPosition = covered
      history.go(steps)
    }
    while (this.historyPosition < covered) {
      this.historyPosition += 1
      history.pushState({ kaldrinNestedView: this.historyPosition }, document.title)
    }
  }
}

/** True if this change of the state leaves the screen, or closes a view that covers it. */
export function isLeavingView(state: AppState, patch: Partial<AppState>): boolean {
  return VIEW_FIELDS.some(field => field in patch && state[field] && patch[field] !== state[field])
}

function createOpenView(view: View): OpenView {
  return { view, scrollTop: 0, sections: new Map(), focusPosition: new FocusPosition() }
}

function findSections(root: ParentNode): HTMLDetailsElement[] {
  return [...root.querySelectorAll<HTMLDetailsElement>('.screen-panel details[data-keep]')]
}

function getSectionName({ dataset }: HTMLDetailsElement): string {
  return dataset['keep'] ?? ''
}

/**
 * Returns the views that a view covers if it was opened from a tab. Only an open report in the inbox covers
 * one: the list of reports.
 */
function listViewsBelow(view: View): OpenView[] {
  const isReport = view.selectedScreen === 'inbox' && view.coachDiaryInboxSignalId !== null
  return isReport ? [createOpenView({ ...view, coachDiaryInboxSignalId: null })] : []
}

function getView(state: AppState): View {
  const view = Object.fromEntries(VIEW_FIELDS.map(field => [field, state[field]])) as unknown as View
  const isList = view.selectedScreen === 'inbox' && !findOpenReport(state)
  return isList ? { ...view, coachDiaryInboxSignalId: null } : view
}

function isSameView(left: View, right: View): boolean {
  // Ignores which report is open in the inbox if another screen is visible.
  const isReportShown = right.selectedScreen === 'inbox'
  return VIEW_FIELDS.every(
    field => left[field] === right[field] || (field === 'coachDiaryInboxSignalId' && !isReportShown),
  )
}

function readHistoryEntry(): number {
  const entry: unknown = history.state?.kaldrinNestedView
  return typeof entry === 'number' ? entry : 0
}
