import { todayValue } from '../../lib/dates'
import { hasActiveEditableControl } from '../../lib/forms'
import { isCoachRole } from '../../lib/selection'
import { followTimeZone } from '../../lib/time-zone'
import type { TrainingDomain } from '../../types/snapshot'
import type { MobileApp } from '../app/mobile-app'
import type { ScreenId } from '../common/state'
import { TRAINING_SCREENS } from '../common/tabs'
import { DayFollower } from './day-follower'
import { PressTracker } from './press-tracker'
import { FULL_DATA_REFRESH_INTERVAL_MS, isWithinLast, LIVE_DATA_REFRESH_TICK_MS } from './refresh-intervals'

/** They show the whole team, not only the chosen athlete. */
const OVERVIEW_SCREENS: ReadonlySet<ScreenId> = new Set<ScreenId>(['dashboard', 'athletes', 'inbox'])
const OVERVIEW_DOMAINS: readonly TrainingDomain[] = ['execution', 'readiness', 'diary']
/** The plans of days gone by come with no other read of the team, and a report without its plan is not shown. */
const PAST_OVERVIEW_DOMAINS: readonly TrainingDomain[] = ['plans', ...OVERVIEW_DOMAINS]
const MOST_OVERVIEW_READS = 3

/** Keeps the data current while the user leaves the page alone, and the page still while they do not. */
export class LiveRefreshActions {
  private liveDataRefreshTimer: ReturnType<typeof setInterval> | null = null
  private liveDataRefreshInFlight = false
  private overviewRefreshInFlight = false
  private readonly dayFollower: DayFollower

  constructor(private readonly app: MobileApp) {
    this.dayFollower = new DayFollower(app)
  }

  startLiveDataRefreshLifecycle(): void {
    if (this.liveDataRefreshTimer !== null) return
    const catchUp = () => this.catchUp()
    // The timer also finds a render that has stayed owed: not every engine tells when a control that is
    // disabled or removed loses the focus.
    this.liveDataRefreshTimer = setInterval(catchUp, LIVE_DATA_REFRESH_TICK_MS)
    document.addEventListener('visibilitychange', catchUp)
    this.app.root.addEventListener('focusout', ({ target }) => {
      setTimeout(() => {
        // A render takes the focused heading off the page, and nobody has left a field then: catching up would draw
        // the page again, without end.
        if (target instanceof Node && target.isConnected) catchUp()
      })
    })
    new PressTracker(this.app, catchUp).start()
  }

  /** One tick: sends what waits in the queue and, when that was nothing, reads what the screen shows. */
  async refreshLiveData(): Promise<void> {
    const { session, isSyncing } = this.app.state
    const canRead = session.user !== null && navigator.onLine && isPageVisible()
    if (this.liveDataRefreshInFlight || isSyncing || !canRead || !this.isLeftAlone()) return
    this.liveDataRefreshInFlight = true
    try {
      const flushed = await this.app.queue.tryFlushQueue({ silent: true })
      // A flush that has sent something starts the reads that follow from it.
      if (!flushed?.syncedCount) this.startReads()
    } finally {
      this.liveDataRefreshInFlight = false
    }
  }

  /** Draws what was held back while a control was in use, then looks for something new. */
  private catchUp(): void {
    // All times on the page are those of the place that the phone has left.
    if (followTimeZone()) this.app.renderedDay = ''
    // A phone keeps the page open overnight: in the morning "today" on it would be yesterday.
    this.dayFollower.followToday()
    if (!this.isLeftAlone()) return
    const isOfToday = this.app.renderedDay === todayValue()
    if (this.app.deferredTrainingRender || !isOfToday) this.app.renderInBackground()
    this.refreshLiveData()
  }

  private isLeftAlone(): boolean {
    const { state, trainingPointerActive } = this.app
    return !state.isBusy && !trainingPointerActive && !hasActiveEditableControl()
  }

  private startReads(): void {
    const { app } = this
    const { selectedScreen } = app.state
    if (TRAINING_SCREENS.has(selectedScreen)) app.reads.refreshTrainingData()
    app.readiness.readShownDay()
    app.coachMessages.readMessageDays()
    this.readOverview()
    if (!isWithinLast(FULL_DATA_REFRESH_INTERVAL_MS, app.lastFullRefreshAt)) app.refresh.refreshData(true)
  }

  /** The other athletes of the team, a few at a time, for as long as the coach stays with the same view. */
  async readOverview(): Promise<void> {
    const { app } = this
    const { data, selectedAthleteId, selectedDayDate, selectedScreen, session } = app.state
    const isOverview = isCoachRole(session.user?.role) && OVERVIEW_SCREENS.has(selectedScreen)
    if (!isOverview || this.overviewRefreshInFlight) return
    const owner = app.captureSignedInUser()
    const domains = selectedDayDate < todayValue() ? PAST_OVERVIEW_DOMAINS : OVERVIEW_DOMAINS
    const waiting = data.athletes.map(({ athleteId }) => athleteId).filter(id => id !== selectedAthleteId)
    const isSameView = () =>
      app.state.selectedAthleteId === selectedAthleteId &&
      app.state.selectedDayDate === selectedDayDate &&
      app.state.selectedScreen === selectedScreen
    // What one of them has brought is drawn once, though the others are under way.
    let shown = data
    const readWaiting = async () => {
      while (owner.isCurrent() && isSameView() && isPageVisible() && !hasActiveEditableControl()) {
        const athleteId = waiting.shift()
        if (!athleteId) return
        const later = { isShownLater: true, isStoredLater: true }
        await app.reads.refreshTrainingData({ athleteId, domains, planMode: 'day', ...later })
        if (!owner.isCurrent() || app.state.data === shown) continue
        shown = app.state.data
        app.renderInBackground()
      }
    }
    this.overviewRefreshInFlight = true
    try {
      await Promise.all(Array.from({ length: MOST_OVERVIEW_READS }, readWaiting))
    } finally {
      this.overviewRefreshInFlight = false
      if (owner.isCurrent() && app.state.data !== data) app.changeData(present => present)
    }
    // The day that the coach has gone on to need not wait for the next tick.
    if (owner.isCurrent() && !isSameView()) this.readOverview()
  }
}

function isPageVisible(): boolean {
  return document.visibilityState === 'visible'
}
