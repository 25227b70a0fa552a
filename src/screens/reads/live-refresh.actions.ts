import { todayValue } from '../../lib/dates'
import { hasActiveEditableControl } from '../../lib/forms'
import { updateTimeZone } from '../../lib/time-zone'
import type { MobileApp } from '../app/mobile-app'
import { TRAINING_SCREENS } from '../common/tabs'
import { DayFollower } from './day-follower'
import { PressTracker } from './press-tracker'
import { FULL_DATA_REFRESH_INTERVAL_MS, isWithinLast, LIVE_DATA_REFRESH_TICK_MS } from './refresh-intervals'
import { TeamRefresh } from './team-reads'

/** The live refresh: fetches new data every few seconds while no control is in use. */
export class LiveRefreshActions {
  readonly team: TeamRefresh
  private liveDataRefreshTimer: ReturnType<typeof setInterval> | null = null
  private liveDataRefreshInFlight = false
  private readonly dayFollower: DayFollower

  constructor(private readonly app: MobileApp) {
    this.dayFollower = new DayFollower(app)
    this.team = new TeamRefresh(app)
  }

  startLiveDataRefreshLifecycle(): void {
    if (this.liveDataRefreshTimer !== null) return
    const catchUp = () => this.catchUp()
    // The timer also runs deferred renders, because some browsers send no event when a disabled or removed
    // control loses the focus.
    this.liveDataRefreshTimer = setInterval(catchUp, LIVE_DATA_REFRESH_TICK_MS)
    document.addEventListener('visibilitychange', catchUp)
    this.app.root.addEventListener('focusout', ({ target }) => {
      setTimeout(() => {
        // Ignores the event if a render has removed the focused element. Otherwise every render would trigger
        // the next one.
        if (target instanceof Node && target.isConnected) catchUp()
      })
    })
    new PressTracker(this.app, catchUp).start()
  }

  /**
   * Flushes the queue. If nothing was sent, fetches the data of the open screen. Does nothing while a control
   * is in use.
   */
  async refreshLiveData(): Promise<void> {
    const { session, isSyncing } = this.app.state
    const canFetch = session.user !== null && navigator.onLine && isPageVisible()
    if (this.liveDataRefreshInFlight || isSyncing || !canFetch || !this.isIdle()) return
    this.liveDataRefreshInFlight = true
    try {
      const flushed = await this.app.queue.tryFlushQueue({ silent: true })
      // Doesn't fetch anything if the flush has sent a write, because the flush then fetches the new data
      // itself.
      if (!flushed?.syncedCount) this.fetchScreenData()
    } finally {
      this.liveDataRefreshInFlight = false
    }
  }

  /** Runs a deferred render, then refreshes the data. While a control is in use, does neither. */
  private catchUp(): void {
    // Forces a render after a change of the time zone, because all visible times have changed.
    if (updateTimeZone()) this.app.renderedDay = ''
    // Selects the new day if the app has been open since yesterday.
    this.dayFollower.selectNewDay()
    if (!this.isIdle()) return
    const isOfToday = this.app.renderedDay === todayValue()
    if (this.app.deferredTrainingRender || !isOfToday) this.app.renderInBackground()
    this.refreshLiveData()
  }

  private isIdle(): boolean {
    const { state, trainingPointerActive } = this.app
    return !state.isBusy && !trainingPointerActive && !hasActiveEditableControl()
  }

  private fetchScreenData(): void {
    const { app } = this
    const { selectedScreen } = app.state
    if (TRAINING_SCREENS.has(selectedScreen)) app.reads.refreshTrainingData()
    app.readiness.fetchShownDay()
    app.coachMessages.refreshMessageDays()
    this.team.refreshTeam()
    const isFresh = isWithinLast(FULL_DATA_REFRESH_INTERVAL_MS, app.lastFullRefreshAt)
    if (!isFresh && !app.refresh.isRunningRefreshUseful()) app.refresh.refreshData(true)
  }
}

function isPageVisible(): boolean {
  return document.visibilityState === 'visible'
}
