import { addDays, todayValue } from '../../lib/dates'
import { hasActiveEditableControl } from '../../lib/forms'
import { isCoachRole } from '../../lib/selection'
import { isDayLoaded } from '../../lib/training/day-coverage'
import type { TrainingDomain } from '../../types/snapshot'
import type { MobileApp } from '../app/mobile-app'
import { runConcurrently, runWithSingleSave } from '../common/concurrent-reads'
import type { ScreenId } from '../common/state'
import { FULL_DATA_REFRESH_INTERVAL_MS, isWithinLast } from './refresh-intervals'

/** The screens that show the whole team, not only the selected athlete. */
const OVERVIEW_SCREENS: ReadonlySet<ScreenId> = new Set<ScreenId>(['dashboard', 'athletes', 'inbox'])
const MAX_CONCURRENT = 3

/** How many past days are refreshed, because reports may arrive late. */
const PAST_DAYS = 3
const PAST_DAYS_INTERVAL_MS = 30 * 60_000
/** The kinds of data that athletes send during the day. */
const REPORTED_DOMAINS: readonly TrainingDomain[] = ['execution', 'readiness', 'diary']

interface AthleteDay {
  athleteId: string
  entryDate: string
}

/**
 * Fetches the training data of a coach's team, one athlete and day at a time. Stops when the coach changes
 * the view or uses a control.
 */
export class TeamRefresh {
  private isRunning = false
  /**
   * When each kind of data was last fetched, for each athlete and day. This lets an interrupted run continue
   * where it has stopped.
   */
  private readonly fetchedAt = new Map<string, number>()
  /**
   * The days for which one of the last requests has failed. `failedReads` is not enough: a refresh repeats
   * the failed requests and removes them from this list, but discards their responses.
   */
  private readonly failedDays = new Set<string>()

  constructor(private readonly app: MobileApp) {}

  /**
   * Fetches the selected day and other days that are due, for all athletes. If the selected day was fetched
   * before, the other days come first. Does nothing on screens that show only one athlete.
   */
  async refreshTeam(): Promise<void> {
    const { app } = this
    const { data, selectedAthleteId, selectedDayDate, selectedScreen, session } = app.state
    const isOverview = isCoachRole(session.user?.role) && OVERVIEW_SCREENS.has(selectedScreen)
    if (!isOverview || this.isRunning) return
    const owner = app.captureSignedInUser()
    const mutation = app.assignedSessionMutationGeneration
    const isSameView = () =>
      app.state.selectedAthleteId === selectedAthleteId &&
      app.state.selectedDayDate === selectedDayDate &&
      app.state.selectedScreen === selectedScreen &&
      app.assignedSessionMutationGeneration === mutation
    const isWanted = () =>
      owner.isCurrent() &&
      isSameView() &&
      // Stops after the login session has expired. The requests for the selected athlete check if it is valid
      // again.
      app.state.connection.session !== 'expired' &&
      navigator.onLine &&
      document.visibilityState === 'visible' &&
      !hasActiveEditableControl()

    // Renders new data immediately, while other requests are still running.
    const renderNewData = () => {
      if (app.state.data !== app.renderedData && isWanted()) app.renderInBackground()
    }

    const shownDay = data.athletes.map(({ athleteId }) => ({ athleteId, entryDate: selectedDayDate }))
    const fetchShownDay = () => this.fetchDays(this.sortOldestFirst(shownDay), isWanted, renderNewData)
    const isShownDayFetched = shownDay.every(day => this.getFetchedAt(day, 'plans') > 0)

    this.isRunning = true
    try {
      await runWithSingleSave(app, async () => {
        if (!isShownDayFetched) await fetchShownDay()
        await this.fetchDays(this.findDueDays(), isWanted)
        if (isShownDayFetched) await fetchShownDay()
        renderNewData()
      })
    } finally {
      this.isRunning = false
    }
    // Continues immediately with the view that the coach has opened in the meantime.
    if (owner.isCurrent() && !isSameView()) this.refreshTeam()
  }

  /**
   * Returns the days to fetch besides the selected one: today and the last three days, if they are due.
   * Returns at most as many as there are athletes.
   */
  private findDueDays(): AthleteDay[] {
    const { data, selectedDayDate } = this.app.state
    const today = todayValue()
    const dueDays = Array.from({ length: PAST_DAYS + 1 }, (_, index) => addDays(today, -index))
      .filter(entryDate => entryDate !== selectedDayDate)
      .flatMap(entryDate => data.athletes.map(({ athleteId }) => ({ athleteId, entryDate })))
      .filter(day => this.isDue(day))
    return this.sortOldestFirst(dueDays).slice(0, data.athletes.length)
  }

  /**
   * True if the day must be fetched again. A past day whose reports are loaded is due after half an hour.
   * Today, incomplete days and days with a failed request are due after a minute.
   */
  private isDue(day: AthleteDay): boolean {
    const { athleteId, entryDate } = day
    const hasFailed = this.failedDays.has(this.getRequestKey(day, 'plans'))
    const isRead = isDayLoaded(this.app.state, athleteId, entryDate, 'execution')
    const isDueSoon = entryDate === todayValue() || hasFailed || !isRead
    const interval = isDueSoon ? FULL_DATA_REFRESH_INTERVAL_MS : PAST_DAYS_INTERVAL_MS
    return !isWithinLast(interval, this.getFetchedAt(day, 'plans'))
  }

  private sortOldestFirst(days: readonly AthleteDay[]): AthleteDay[] {
    return [...days].sort(
      (left, right) => this.getFetchedAt(left, 'execution') - this.getFetchedAt(right, 'execution'),
    )
  }

  private fetchDays(
    days: readonly AthleteDay[],
    isWanted: () => boolean,
    afterEach = () => {},
  ): Promise<void> {
    const mayFetch = () => isWanted() && !this.app.refresh.mustTeamRequestsWait()
    return runConcurrently(days, MAX_CONCURRENT, mayFetch, async day => {
      // Also fetches the plans of the day if they are more than a minute old. Otherwise plans that the server
      // has removed would stay on the screen.
      const arePlansKnown = isWithinLast(FULL_DATA_REFRESH_INTERVAL_MS, this.getFetchedAt(day, 'plans'))
      const domains: TrainingDomain[] = arePlansKnown ? [] : ['plans']
      // Leaves out the data that the live refresh already fetches for the selected athlete and day.
      const { selectedAthleteId, selectedDayDate } = this.app.state
      const isSelectedDay = day.athleteId === selectedAthleteId && day.entryDate === selectedDayDate
      if (!isSelectedDay) domains.push(...REPORTED_DOMAINS)
      if (domains.length === 0) return
      await this.app.reads.refreshTrainingData({ ...day, domains, isOneOfMany: true, planMode: 'day' })
      if (!isWanted()) return
      for (const domain of domains) this.fetchedAt.set(this.getRequestKey(day, domain), Date.now())
      this.updateFailedDays(day)
      afterEach()
    })
  }

  private updateFailedDays(day: AthleteDay): void {
    const { failedReads } = this.app.state.connection
    const hasFailed = failedReads.some(path => path.includes(day.entryDate) && path.includes(day.athleteId))
    this.failedDays[hasFailed ? 'add' : 'delete'](this.getRequestKey(day, 'plans'))
  }

  private getFetchedAt(day: AthleteDay, domain: TrainingDomain): number {
    return this.fetchedAt.get(this.getRequestKey(day, domain)) ?? 0
  }

  /**
   * Returns a key for one kind of data. The key contains today's date, so that every day is fetched again
   * after midnight: data that was fetched before the end of a day is incomplete.
   */
  private getRequestKey({ athleteId, entryDate }: AthleteDay, domain: TrainingDomain): string {
    return [this.app.sessionGeneration, todayValue(), entryDate, athleteId, domain].join()
  }
}
