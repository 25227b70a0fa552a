/*
 * Connects the controls of the results screen to the app: the choice of a day and the button for
 * more history. The role is read when an event arrives, not when the handler is bound. The history
 * button has its own function because its footer can be rendered without the rest of the screen.
 */
import { normalizeDateValue, todayValue } from '../../../lib/dates'
import { onDateSelected, onEach, onFirst } from '../../../lib/hooks'
import { isCoachRole } from '../../../lib/selection'
import type { MobileApp } from '../../app/mobile-app'
import { getActiveHistoryCoverage } from '../history-coverage'

export function bindResultsHooks(app: MobileApp, root: HTMLElement): void {
  onFirst<HTMLSelectElement>(root, 'data-execution-date-filter', 'change', select =>
    selectDay(app, select.value),
  )
  onDateSelected(root, 'data-athlete-execution-date', date => {
    const day = normalizeDateValue(date)
    if (day && isAthlete(app)) app.dayChoice.updateSelectedDayDate(day, 'results')
  })
  onFirst(root, 'data-athlete-execution-today', 'click', () =>
    app.dayChoice.updateSelectedDayDate(todayValue(), 'results'),
  )
  bindAthleteHistoryEvents(app, root)
}

/**
 * Binds the button that loads more of the plan history. `scope` is the whole screen, or the footer if only
 * the footer was rendered again.
 */
export function bindAthleteHistoryEvents(app: MobileApp, scope: ParentNode): void {
  const plansUi = app.getPlansUi()
  onEach<HTMLButtonElement>(scope, 'data-athlete-history-more', 'click', button => {
    // Ignores a click on a button that was replaced or that was bound for an earlier plans UI.
    if (!button.isConnected || app.getPlansUi() !== plansUi || !isAthlete(app)) return
    button.disabled = true
    button.textContent = 'Загрузка…'
    app.reads.loadPlanHistory(getActiveHistoryCoverage(app.state) !== undefined)
  })
}

/**
 * An emptied choice keeps the current day for a coach, but clears the date filter for other users.
 */
function selectDay(app: MobileApp, day: string): void {
  const { selectedDayDate, session } = app.state
  if (isCoachRole(session.user?.role)) app.dayChoice.updateSelectedDayDate(day || selectedDayDate)
  else if (day) app.dayChoice.updateSelectedDayDate(day, 'results')
  else app.update({ executionDateFilter: null })
}

function isAthlete({ state }: MobileApp): boolean {
  return state.session.user?.role === 'athlete'
}
