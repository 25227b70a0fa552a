import { addDays, todayValue } from '../../lib/dates'
import { hasActiveEditableControl } from '../../lib/forms'
import { isCoachRole } from '../../lib/selection'
import type { CoachAthlete } from '../../types/coach-review'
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
/** What else than reports an athlete sends in the course of the shown day. */
const NEWS: readonly TrainingDomain[] = ['execution', 'readiness', 'diary']
/** No other read of the team names the plans that were taken off. */
const PLANS: readonly TrainingDomain[] = ['plans']

/** The training of a coach's team, for as long as the coach stays with the same view of it. */
export class TeamReads {
  private isReading = false
  /** When each athlete's day was last asked for: whatever breaks a pass off, the next one goes on where it ended. */
  private readonly readAt = new Map<string, number>()

  constructor(private readonly app: MobileApp) {}

  /** The shown day, and one of the other days whose time has come: that comes first once the shown one has been read. */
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

    // The chosen athlete's day is read by itself.
    const others = data.athletes.filter(({ athleteId }) => athleteId !== selectedAthleteId)
    const readShownDay = async () => {
      await this.readDay(selectedDayDate, data.athletes, PLANS, isWanted)
      await this.readDay(selectedDayDate, others, NEWS, isWanted, draw)
      draw()
    }
    const readOtherDay = async () => {
      const applied = app.trainingApplyGeneration
      await this.readOtherDay(isWanted)
      if (app.trainingApplyGeneration !== applied) draw()
      // That a day was read without anything new is seen on its own page alone.
      shown = app.state.data
    }
    const isShownRead = others.every(athlete =>
      this.readAt.has(this.nameRead(selectedDayDate, athlete, NEWS)),
    )

    this.isReading = true
    try {
      await storeOnce(app, async () => {
        if (!isShownRead) await readShownDay()
        await readOtherDay()
        if (isShownRead) await readShownDay()
      })
    } finally {
      this.isReading = false
    }
    // The day that the coach has gone on to need not wait for the next tick.
    if (owner.isCurrent() && !isSameView()) this.read()
  }

  /** Today, while a coach has stayed with another day, and the last days. */
  private async readOtherDay(isWanted: () => boolean): Promise<void> {
    const { data, selectedDayDate } = this.app.state
    const { athletes } = data
    const today = todayValue()
    const days = Array.from({ length: PAST_DAYS + 1 }, (_, index) => addDays(today, -index))
    // The shown day has its own reads.
    const others = today === selectedDayDate ? days.slice(1) : days
    const isDue = (day: string) => athletes.some(athlete => this.isDue(day, athlete, REPORTS))
    const due = others.find(isDue)
    if (due) await this.readDay(due, athletes, REPORTS, isWanted)
  }

  /** Those who were read longest ago come first. */
  private async readDay(
    entryDate: string,
    athletes: readonly CoachAthlete[],
    domains: readonly TrainingDomain[],
    isWanted: () => boolean,
    afterEach = () => {},
  ): Promise<void> {
    const name = (athlete: CoachAthlete) => this.nameRead(entryDate, athlete, domains)
    const waiting = athletes
      .filter(athlete => this.isDue(entryDate, athlete, domains))
      .sort((one, other) => (this.readAt.get(name(one)) ?? 0) - (this.readAt.get(name(other)) ?? 0))
    await readEach(waiting, MOST_READS, isWanted, async athlete => {
      const { athleteId } = athlete
      await this.app.reads.refreshTrainingData({
        athleteId,
        entryDate,
        domains,
        isOneOfMany: true,
        planMode: 'day',
      })
      if (!isWanted()) return
      this.readAt.set(name(athlete), Date.now())
      afterEach()
    })
  }

  /** The news of the shown day always are; what is known of a day gone by is good for longer. */
  private isDue(day: string, athlete: CoachAthlete, domains: readonly TrainingDomain[]): boolean {
    if (domains === NEWS) return true
    const { failedReads } = this.app.state.connection
    const hasFailed = failedReads.some(path => path.includes(day) && path.includes(athlete.athleteId))
    const isSoon = domains === PLANS || day === todayValue() || hasFailed
    const interval = isSoon ? FULL_DATA_REFRESH_INTERVAL_MS : PAST_DAYS_INTERVAL_MS
    return !isWithinLast(interval, this.readAt.get(this.nameRead(day, athlete, domains)) ?? 0)
  }

  private nameRead(day: string, { athleteId }: CoachAthlete, domains: readonly TrainingDomain[]): string {
    return [this.app.sessionGeneration, day, athleteId, ...domains].join()
  }
}
