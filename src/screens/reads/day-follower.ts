import { todayValue } from '../../lib/dates'
import type { MobileApp } from '../app/mobile-app'
import { hasFormChanges } from '../common/kept-parts'

/**
 * Takes a page that stays open for days over to the next one. What was today when it was shown moves on with the date,
 * but never from under somebody's hands; a day that was chosen stays.
 */
export class DayFollower {
  /** As the clock had it at the last look. */
  private today = todayValue()
  /** The day that is over and still on the page. */
  private overdue: string | null = null
  private wasHidden = false

  constructor(private readonly app: MobileApp) {}

  /** False while the day that is over stays, so that the page must be left as it is. */
  followToday(): boolean {
    const { selectedDayDate, selectedScreen, session } = this.app.state
    const isHidden = document.visibilityState === 'hidden'
    const isLeft = isHidden || this.wasHidden
    this.wasHidden = isHidden
    const today = todayValue()
    if (this.today !== today) {
      if (selectedDayDate === this.today) this.overdue = selectedDayDate
      this.today = today
    }
    if (selectedDayDate !== this.overdue) this.overdue = null
    const isAthleteHome = selectedScreen === 'dashboard' && session.user?.role === 'athlete'
    const isBehind = this.overdue !== null || (isAthleteHome && selectedDayDate !== today)
    if (!session.user || !isBehind) return true
    if (this.isInUse() || (!isLeft && this.isReportOpen())) return false
    this.overdue = null
    this.app.refresh.updateSelectedDayDate(today)
    return true
  }

  /** Somebody presses or types, or has typed and not sent. */
  private isInUse(): boolean {
    const { root, state, trainingPointerActive } = this.app
    const { isBusy, nutritionDrafts, selectedDayDate, selectedScreen } = state
    const isMenuBegun =
      selectedScreen === 'nutrition' &&
      Object.values(nutritionDrafts).some(({ serviceDate }) => serviceDate === selectedDayDate)
    return (
      isBusy ||
      trainingPointerActive ||
      isMenuBegun ||
      Boolean(document.activeElement?.matches('input, textarea, select')) ||
      root.querySelector(DRAFT) !== null ||
      [...root.querySelectorAll('form')].some(hasFormChanges)
    )
  }

  /** Nothing is typed yet; whoever has put the phone away since comes back to the new day. */
  private isReportOpen(): boolean {
    const { coachDiaryInboxSignalId, executionEditSessionKey } = this.app.state
    const isOpen = coachDiaryInboxSignalId !== null || executionEditSessionKey !== null
    return isOpen || this.app.root.querySelector(OPEN_REPORT) !== null
  }
}

/** A draft offers to be thrown away. */
const DRAFT = ':is([data-discard-session-diary-draft], [data-discard-form-draft]):not([hidden], [hidden] *)'
/** The questions of a session that has yet to be reported. */
const OPEN_REPORT = '[data-execution-session][open] [data-athlete-session-diary]:not(.is-disabled)'
