import { isJustPastMidnight, todayValue } from '../../lib/dates'
import type { MobileApp } from '../app/mobile-app'
import { hasFormChanges } from '../common/element-state'

/**
 * Takes a page that stays open for days over to the next one. What was today when it was shown moves on with the date,
 * but never from under somebody's hands; a day that was chosen stays.
 */
export class DayFollower {
  /** As the clock had it at the last look. */
  private today = todayValue()
  /** The day that is over and still on the page. */
  private overdue: string | null = null

  constructor(private readonly app: MobileApp) {}

  followToday(): void {
    const { selectedDayDate, selectedScreen, session } = this.app.state
    const today = todayValue()
    if (this.today !== today) {
      if (selectedDayDate === this.today) this.overdue = selectedDayDate
      this.today = today
    }
    if (selectedDayDate !== this.overdue) this.overdue = null
    const isAthleteHome = selectedScreen === 'dashboard' && session.user?.role === 'athlete'
    const isBehind = this.overdue !== null || (isAthleteHome && selectedDayDate !== today)
    if (!session.user || !isBehind || this.isInUse()) return
    this.overdue = null
    this.app.dayChoice.updateSelectedDayDate(today)
  }

  /** Somebody presses or types, has typed and not sent, or has a report before them. */
  private isInUse(): boolean {
    const { root, state, trainingPointerActive } = this.app
    return (
      state.isBusy ||
      trainingPointerActive ||
      this.isMenuBegun() ||
      (isJustPastMidnight() && root.querySelector(OPEN_FORM) !== null) ||
      Boolean(document.activeElement?.matches('input, textarea, select')) ||
      root.querySelector(`${OPEN_ANSWER}, ${DRAFT}`) !== null ||
      [...root.querySelectorAll('form')].some(hasFormChanges)
    )
  }

  /** A menu is no form of the page's own: what was typed of it is in the state. */
  private isMenuBegun(): boolean {
    const { nutrition, state } = this.app
    const { section, week } = nutrition.nutritionUi
    const menus = section === 'week' ? week.workspace?.drafts : state.nutritionDrafts
    return (
      state.selectedScreen === 'nutrition' &&
      Object.values(menus ?? {}).some(({ serviceDate }) => serviceDate === state.selectedDayDate)
    )
  }
}

/** A report stays chosen while its coach looks at another tab: only the page tells whether it is before them. */
const OPEN_ANSWER = '[data-coach-inbox-back]'

/** A draft offers to be thrown away. */
const DRAFT = ':is([data-discard-session-diary-draft], [data-discard-form-draft]):not([hidden], [hidden] *)'
/** The questions of a session that has yet to be reported, or the report that a coach is about to put right. */
const OPEN_FORM =
  '[data-execution-session][open] [data-athlete-session-diary]:not(.is-disabled), [open] > * > [data-coach-execution-correction-form]'
