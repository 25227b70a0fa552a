import { blurActiveControl } from '../../lib/forms'
import { getDefaultScreenForRole } from '../../lib/selection'
import { findOpenReport } from '../coach-review/open-report'
import type { AppState } from '../common/state'
import { KeyboardPlace } from './focus-position'
import type { MobileApp } from './mobile-app'
import { focusScreenStart } from './screen-start'

/** What says together which view is on the page. A new view that covers another joins here. */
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
  /** How its user left it for the next one. */
  scrollTop: number
  control: KeyboardPlace
}

/**
 * The way back. Whatever the page shows next lies over what it showed before, and the page's history has an entry for
 * each covered view: the phone's own "back" closes the last one, and finds no entry where nothing is covered. Nobody
 * has to announce a view: each render compares.
 */
export class NestedViews {
  /** From the outermost view to the one on the page. */
  private views: OpenView[] = []
  private generation = 0
  private isTurning = false
  /** Where the page's history stands, or is on its way to. A reload leaves the entries of the page before. */
  private entries = readEntry()
  private isOnTheWay = false

  constructor(private readonly app: MobileApp) {
    // The browser would scroll a moment later, to a place in the view that was left.
    history.scrollRestoration = 'manual'
  }

  /** For tabs and for the page's own ways back: the phone's "back" does not lead to the view that is left. */
  turnTo(patch: Partial<AppState>): void {
    this.isTurning = true
    this.app.update(patch)
  }

  /** For the back controls of what lies over a screen. */
  closeNestedView(): void {
    const { coachDeviceWorkoutDetailId, selectedScreen, session } = this.app.state
    const covered = this.views.at(-2)
    if (selectedScreen !== 'privacy') {
      this.turnTo(
        coachDeviceWorkoutDetailId ? { coachDeviceWorkoutDetailId: null } : { coachDiaryInboxSignalId: null },
      )
    } else if (covered) {
      this.returnTo(covered.view)
    } else {
      this.turnTo({ selectedScreen: getDefaultScreenForRole(session.user?.role) })
    }
  }

  /** The "popstate" listener of start-up. */
  followHistory(): void {
    const arrived = readEntry()
    const pressed = this.entries - arrived
    this.entries = arrived
    this.isOnTheWay = false
    const target = this.views.at(-1 - pressed) ?? this.views[0]
    if (pressed > 0 && target) this.returnTo(target.view)
    this.moveHistory()
  }

  private returnTo(view: View): void {
    const { error, selectedScreen } = this.app.state
    // A field in use would hold the page as it is.
    blurActiveControl()
    const isInWatchTab = selectedScreen === 'watches' && view.selectedScreen === 'watches'
    if (isInWatchTab && !error) this.app.updateWatchState(view)
    // What was refused in the view that is left says nothing about the next.
    else this.app.update({ ...view, error: null })
  }

  /** Call it before the page is drawn anew, and the result after. */
  followPage(): () => void {
    const { app } = this
    const { selectedScreen, session } = app.state
    const isTurning = this.isTurning
    this.isTurning = false
    if (this.generation !== app.sessionGeneration || !session.user) this.views = []
    this.generation = app.sessionGeneration
    const view = readView(app.state)
    const former = this.views.at(-1)
    if (!session.user || (former && isSameView(former.view, view))) {
      if (former) former.view = view
      this.moveHistory()
      return () => {}
    }

    if (former) {
      former.scrollTop = window.scrollY
      former.control.remember(app.root)
    }
    const known = this.views.findIndex(covered => isSameView(covered.view, view))
    const returned = this.views[known]
    // Nobody goes back to the questions of the first start.
    const isOutermost = isTurning || former?.view.selectedScreen === 'health-onboarding'
    if (returned) this.views.length = known + 1
    else this.views = [...(isOutermost ? findListBelow(view) : this.views), createOpenView(view)]
    this.moveHistory()
    if (!former || selectedScreen === 'health-onboarding') return () => {}
    return () => {
      if (!returned?.control.focus(app.root)) focusScreenStart(app.root)
      if (returned) app.scrollToPlace(returned.scrollTop)
      // At once: whoever opens the view may lead on to a part of it.
      else window.scrollTo(0, 0)
    }
  }

  /** The browser goes back a moment after it was asked to: what is opened meanwhile gets its entry then. */
  private moveHistory(): void {
    const covered = Math.max(0, this.views.length - 1)
    if (this.isOnTheWay) return
    if (this.entries > covered) {
      const steps = covered - this.entries
      this.isOnTheWay = true
      this.entries = covered
      history.go(steps)
    }
    while (this.entries < covered) {
      this.entries += 1
      history.pushState({ kaldrinNestedView: this.entries }, document.title)
    }
  }
}

function createOpenView(view: View): OpenView {
  return { view, scrollTop: 0, control: new KeyboardPlace() }
}

/** A report stays open while its coach looks at another tab. */
function findListBelow(view: View): OpenView[] {
  const isReport = view.selectedScreen === 'inbox' && view.coachDiaryInboxSignalId !== null
  return isReport ? [createOpenView({ ...view, coachDiaryInboxSignalId: null })] : []
}

function readView(state: AppState): View {
  const view = Object.fromEntries(VIEW_FIELDS.map(field => [field, state[field]])) as unknown as View
  const isList = view.selectedScreen === 'inbox' && !findOpenReport(state)
  return isList ? { ...view, coachDiaryInboxSignalId: null } : view
}

function isSameView(left: View, right: View): boolean {
  // No other screen shows the report that is open in the inbox.
  const isReportShown = right.selectedScreen === 'inbox'
  return VIEW_FIELDS.every(
    field => left[field] === right[field] || (field === 'coachDiaryInboxSignalId' && !isReportShown),
  )
}

function readEntry(): number {
  const entry: unknown = history.state?.kaldrinNestedView
  return typeof entry === 'number' ? entry : 0
}
