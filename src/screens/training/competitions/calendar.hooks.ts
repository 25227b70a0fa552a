/*
 * Connects the calendar's result form and day buttons to the app's actions. A press on a day
 * button passes on the date and the target screen together.
 */
import { onEach, onSubmit } from '../../../lib/hooks'
import type { MobileApp } from '../../app/mobile-app'
import { getScreensForRole } from '../../common/tabs'

export function bindCalendarHooks(app: MobileApp, root: HTMLElement): void {
  onSubmit(root, 'data-competition-result-form', form => app.competitionResults.submitCompetitionResult(form))
  onEach(root, 'data-coach-open-day', 'click', ({ dataset }) => {
    const { selectedDayDate, session } = app.state
    const tabs = getScreensForRole(session.user?.role)
    // A screen without a tab for the user's role is replaced by the dashboard.
    const screen = tabs.find(({ id }) => id === dataset['coachOpenScreen'])?.id ?? 'dashboard'
    app.dayChoice.updateSelectedDayDate(dataset['coachOpenDay'] || selectedDayDate, screen)
  })
}
