import { isFirstHourOfDay, todayValue } from '../../lib/dates'
import type { MobileApp } from '../app/mobile-app'
import { hasFormChanges } from '../common/element-state'

/**
 * Selects the new day after midnight if the app has stayed open. Waits while the user is using the screen.
 * Keeps a day that was not today when it was selected, except on the home screen of an athlete.
 */
export class DayFollower {
  /** The date at the last check. */
  private today = todayValue()
  /** The selected day if it was today when it was selected, but is over now. */
  private outdatedDay: string | null = null

  constructor(private readonly app: MobileApp) {}

  selectNewDay(): void {
    const { selectedDayDate, selectedScreen, session } = this.app.state
    const today = todayValue()
    if (this.today !== today) {
      if (selectedDayDate === this.today) this.outdatedDay = selectedDayDate
      this.today = today
    }
    if (selectedDayDate !== this.outdatedDay) this.outdatedDay = null
    const isAthleteHome = selectedScreen === 'dashboard' && session.user?.role === 'athlete'
    const isOutdated = this.outdatedDay !== null || (isAthleteHome && selectedDayDate !== today)
    if (!session.user || !isOutdated || this.isInUse()) return
    this.outdatedDay = null
    this.removeOldMessages(today)
    this.app.dayChoice.updateSelectedDayDate(today)
  }

  /**
   * Removes the messages of the previous day, except the error about input that is not in local storage.
   * Keeps today's messages: after midnight, the user may have just saved the report of the previous day.
   */
  private removeOldMessages(today: string): void {
    const { nutrition, statusLines } = this.app
    const { error, message } = statusLines.appearedOn
    this.app.setQuietly({
      ...(error !== today && { error: nutrition.getStorageError() }),
      ...(message !== today && { message: null }),
    })
  }

  /**
   * True if the user presses or types, has unsent input, or has a report open. Just after midnight, an open
   * form without input is enough.
   */
  private isInUse(): boolean {
    const { root, state, trainingPointerActive } = this.app
    return (
      state.isBusy ||
      trainingPointerActive ||
      this.hasUnsavedMenu() ||
      (isFirstHourOfDay() && root.querySelector(OPEN_FORM) !== null) ||
      Boolean(document.activeElement?.matches('input, textarea, select')) ||
      root.querySelector(`${OPEN_REPORT}, ${DRAFT}`) !== null ||
      [...root.querySelectorAll('form')].some(hasFormChanges)
    )
  }

  /**
   * True if the selected day has an unsaved menu. Menus are stored in the state, so `hasFormChanges` doesn't
   * find them.
   */
  private hasUnsavedMenu(): boolean {
    const { nutrition, state } = this.app
    const { section, week } = nutrition.nutritionUi
    const menus = section === 'week' ? week.workspace?.drafts : state.nutritionDrafts
    return (
      state.selectedScreen === 'nutrition' &&
      Object.values(menus ?? {}).some(({ serviceDate }) => serviceDate === state.selectedDayDate)
    )
  }
}

/**
 * The back button of an open report. The state doesn't show if a report is visible, because the report stays
 * selected while the coach uses another tab.
 */
const OPEN_REPORT = '[data-coach-inbox-back]'

/** The visible buttons that discard a draft. They are hidden if there is no draft. */
const DRAFT = ':is([data-discard-session-diary-draft], [data-discard-form-draft]):not([hidden], [hidden] *)'
/** The open diary of a training session that is not reported yet, or an open correction by the coach. */
const OPEN_FORM =
  '[data-execution-session][open] [data-athlete-session-diary]:not(.is-disabled), [open] > * > [data-coach-execution-correction-form]'
