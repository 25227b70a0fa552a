import type { TeamAnswers } from '../../api/training-data'
import { addDays, todayValue } from '../../lib/dates'
import { hasActiveEditableControl } from '../../lib/forms'
import { isCoachRole } from '../../lib/selection'
import type { TrainingDomain } from '../../types/snapshot'
import type { MobileApp } from '../app/mobile-app'
import { readEach, storeOnce } from '../common/many-reads'
import type { ScreenId } from '../common/state'
import { FULL_DATA_REFRESH_INTERVAL_MS, isWithinLast } from './refresh-intervals'

/** They show the whole team, not only the chosen athlete. */
const OVERVIEW_SCREENS: ReadonlySet<ScreenId> = new Set<ScreenId>(['dashboard', 'athletes', 'inbox'])
const MOST_READS = 3

/** A report of the evening, or one that has waited for a network, comes when nobody looks at its day. */
const PAST_DAYS = 3
const PAST_DAYS_INTERVAL_MS = 30 * 60_000
/** What an inbox is made of: a report without its plan is not shown. */
const REPORTS: readonly TrainingDomain[] = ['plans', 'execution', 'diary']
/** No other read of the team names the plans that were taken off. */
const PLANS: readonly TrainingDomain[] = ['plans']

/** The training of a coach's team, for as long as the coach stays with the same view of it. */
export class TeamReads {
  private isReading = false
  /** What was read of a day in whichever sign-in, and when. */
  private readonly readAt = new Map<string, number>()

  constructor(private readonly app: MobileApp) {}

  /** The shown day, then one of the other days whose time has come. */
  async read(): Promise<void> {
    const { app } = this
    const { data, selectedAthleteId, selectedDayDate, selectedScreen, session } = app.state
    const isOverview = isCoachRole(session.user?.role) && OVERVIEW_SCREENS.has(selectedScreen)
    if (!isOverview || this.isReading) return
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
      // The read of the chosen athlete asks whether the user is known again, and that is enough.
      app.state.connection.session !== 'expired' &&
      navigator.onLine &&
      document.visibilityState === 'visible' &&
      !hasActiveEditableControl()

    // What one of them has brought is drawn once, though the others are under way.
    let shown = data
    const draw = () => {
      if (app.state.data === shown || !isWanted()) return
      shown = app.state.data
      app.renderInBackground()
    }

    this.isReading = true
    try {
      await storeOnce(app, async () => {
        if (!this.isFresh(selectedDayDate, PLANS, FULL_DATA_REFRESH_INTERVAL_MS)) {
          await this.readWholeTeam(selectedDayDate, PLANS, isWanted)
        }
        // The chosen athlete's day is read by itself.
        const others = data.athletes.filter(({ athleteId }) => athleteId !== selectedAthleteId)
        await this.readDay(selectedDayDate, others, ['execution', 'readiness', 'diary'], isWanted, draw)
        draw()
        await this.readOtherDay(isWanted)
      })
    } finally {
      this.isReading = false
    }
    // The day that the coach has gone on to need not wait for the next tick.
    if (owner.isCurrent() && !isSameView()) this.read()
  }

  /** Today, while a coach has stayed with another day, and the last days. */
  private async readOtherDay(isWanted: () => boolean): Promise<void> {
    const { app } = this
    const { connection, selectedDayDate } = app.state
    const today = todayValue()
    const days = Array.from({ length: PAST_DAYS + 1 }, (_, index) => addDays(today, -index))
    const due = days.find(day => {
      if (day === today && day === selectedDayDate) return false
      const hasFailed = connection.failedReads.some(path => path.includes(day))
      const isSoon = day === today || hasFailed
      return !this.isFresh(day, REPORTS, isSoon ? FULL_DATA_REFRESH_INTERVAL_MS : PAST_DAYS_INTERVAL_MS)
    })
    if (!due || !isWanted()) return
    const applied = app.trainingApplyGeneration
    await this.readWholeTeam(due, REPORTS, isWanted)
    if (isWanted() && app.trainingApplyGeneration !== applied) app.renderInBackground()
  }

  private async readWholeTeam(
    day: string,
    domains: readonly TrainingDomain[],
    isWanted: () => boolean,
  ): Promise<void> {
    const { athletes } = this.app.state.data
    await this.readDay(day, athletes, domains, isWanted)
    if (athletes.length > 0 && isWanted()) this.readAt.set(this.nameRead(day, domains), Date.now())
  }

  private async readDay(
    entryDate: string,
    athletes: readonly { athleteId: string }[],
    domains: readonly TrainingDomain[],
    isWanted: () => boolean,
    afterEach = () => {},
  ): Promise<void> {
    const team: TeamAnswers = {}
    await readEach(athletes, MOST_READS, isWanted, async ({ athleteId }) => {
      await this.app.reads.refreshTrainingData({
        athleteId,
        entryDate,
        domains,
        isOneOfMany: true,
        planMode: 'day',
        team,
      })
      if (isWanted()) afterEach()
    })
  }

  private isFresh(day: string, domains: readonly TrainingDomain[], interval: number): boolean {
    return isWithinLast(interval, this.readAt.get(this.nameRead(day, domains)) ?? 0)
  }

  private nameRead(day: string, domains: readonly TrainingDomain[]): string {
    return [this.app.sessionGeneration, day, ...domains].join()
  }
}
