import { todayValue } from '../../lib/dates'
import { hasActiveEditableControl } from '../../lib/forms'
import { updateTimeZone } from '../../lib/time-zone'
import type { MobileApp } from '../app/mobile-app'
import { TRAINING_SCREENS } from '../common/tabs'
import { DayFollower } from './day-follower'
import { PressTracker } from './press-tracker'
import { FULL_DATA_REFRESH_INTERVAL_MS, isWithinLast, LIVE_DATA_REFRESH_TICK_MS } from './refresh-intervals'
import { TeamReads } from './team-reads'

/** Keeps the data current while the user leaves the page alone, and the page still while they do not. */
export class LiveRefreshActions {
  readonly team: TeamReads
  private liveDataRefreshTimer: ReturnType<typeof setInterval> | null = null
  private liveDataRefreshInFlight = false
  private readonly dayFollower: DayFollower

  constructor(private readonly app: MobileApp) {
    this.dayFollower = new DayFollower(app)
    this.team = new TeamReads(app)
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
    if (updateTimeZone()) this.app.renderedDay = ''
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
    this.team.read()
    if (!isWithinLast(FULL_DATA_REFRESH_INTERVAL_MS, app.lastFullRefreshAt)) app.refresh.refreshData(true)
  }
}

function isPageVisible(): boolean {
  return document.visibilityState === 'visible'
}
