import { addDays, todayValue } from '../../lib/dates'
import { hasActiveEditableControl } from '../../lib/forms'
import { isCoachRole } from '../../lib/selection'
import { isDayLoaded } from '../../lib/training/day-coverage'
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
/** What an athlete sends in the course of a day. */
const NEWS: readonly TrainingDomain[] = ['execution', 'readiness', 'diary']

interface AthleteDay {
  athleteId: string
  entryDate: string
}

/** The training of a coach's team, for as long as the coach stays with the same view of it. */
export class TeamReads {
  private isReading = false
  /** When the parts of each athlete's day were last asked for: what breaks a pass off loses none of what it has read. */
  private readonly readAt = new Map<string, number>()
  /**
   * Days of athletes of which the last read has failed in part. `failedReads` doesn't show this for long: a refresh
   * repeats the failed requests and discards their responses.
   */
  private readonly failedDays = new Set<string>()

  constructor(private readonly app: MobileApp) {}

  /** The shown day, and what is due of the others: that comes first once the shown one has been read. */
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
    const draw = () => {
      if (app.state.data !== app.renderedData && isWanted()) app.renderInBackground()
    }

    const shownDay = data.athletes.map(({ athleteId }) => ({ athleteId, entryDate: selectedDayDate }))
    const readShownDay = () => this.readDays(this.takeTurns(shownDay), isWanted, draw)
    const isShownRead = shownDay.every(day => this.whenRead(day, 'plans') > 0)

    this.isReading = true
    try {
      await storeOnce(app, async () => {
        if (!isShownRead) await readShownDay()
        await this.readDays(this.findDueDays(), isWanted)
        if (isShownRead) await readShownDay()
        draw()
      })
    } finally {
      this.isReading = false
    }
    // The day that the coach has gone on to need not wait for the next tick.
    if (owner.isCurrent() && !isSameView()) this.read()
  }

  /** Of today, while a coach has stayed with another day, and of the last days. No more at a time than one day holds. */
  private findDueDays(): AthleteDay[] {
    const { data, selectedDayDate } = this.app.state
    const today = todayValue()
    const due = Array.from({ length: PAST_DAYS + 1 }, (_, index) => addDays(today, -index))
      .filter(entryDate => entryDate !== selectedDayDate)
      .flatMap(entryDate => data.athletes.map(({ athleteId }) => ({ athleteId, entryDate })))
      .filter(day => this.isDue(day))
    return this.takeTurns(due).slice(0, data.athletes.length)
  }

  /** What is known of a day gone by is good for longer, once its reports are there and unless a read of it has failed. */
  private isDue(day: AthleteDay): boolean {
    const { athleteId, entryDate } = day
    const hasFailed = this.failedDays.has(this.nameRead(day, 'plans'))
    const isRead = isDayLoaded(this.app.state, athleteId, entryDate, 'execution')
    const isSoon = entryDate === todayValue() || hasFailed || !isRead
    const interval = isSoon ? FULL_DATA_REFRESH_INTERVAL_MS : PAST_DAYS_INTERVAL_MS
    return !isWithinLast(interval, this.whenRead(day, 'plans'))
  }

  /** Those that were read longest ago come first. */
  private takeTurns(days: readonly AthleteDay[]): AthleteDay[] {
    return [...days].sort((one, other) => this.whenRead(one, 'execution') - this.whenRead(other, 'execution'))
  }

  private readDays(
    days: readonly AthleteDay[],
    isWanted: () => boolean,
    afterEach = () => {},
  ): Promise<void> {
    const mayAsk = () => isWanted() && !this.app.refresh.needsLine()
    return readEach(days, MOST_READS, mayAsk, async day => {
      // No other read names the plans that were taken off; once a minute is enough.
      const arePlansKnown = isWithinLast(FULL_DATA_REFRESH_INTERVAL_MS, this.whenRead(day, 'plans'))
      const domains: TrainingDomain[] = arePlansKnown ? [] : ['plans']
      // What the chosen athlete sends is read by itself.
      const { selectedAthleteId, selectedDayDate } = this.app.state
      const isOfChosen = day.athleteId === selectedAthleteId && day.entryDate === selectedDayDate
      if (!isOfChosen) domains.push(...NEWS)
      if (domains.length === 0) return
      await this.app.reads.refreshTrainingData({ ...day, domains, isOneOfMany: true, planMode: 'day' })
      if (!isWanted()) return
      for (const domain of domains) this.readAt.set(this.nameRead(day, domain), Date.now())
      this.noteFailure(day)
      afterEach()
    })
  }

  private noteFailure(day: AthleteDay): void {
    const { failedReads } = this.app.state.connection
    const hasFailed = failedReads.some(path => path.includes(day.entryDate) && path.includes(day.athleteId))
    this.failedDays[hasFailed ? 'add' : 'delete'](this.nameRead(day, 'plans'))
  }

  private whenRead(day: AthleteDay, domain: TrainingDomain): number {
    return this.readAt.get(this.nameRead(day, domain)) ?? 0
  }

  /** What was read of a day before it was over says little of it afterwards. */
  private nameRead({ athleteId, entryDate }: AthleteDay, domain: TrainingDomain): string {
    return [this.app.sessionGeneration, todayValue(), entryDate, athleteId, domain].join()
  }
}
