import { blurActiveControl } from '../../../lib/forms'
import { onEach, onFirst } from '../../../lib/hooks'
import type { MobileApp } from '../../app/mobile-app'
import { fetchListedReports } from './history-reports'
import { bindPlanHistoryEvents } from './plan-history.hooks'
import { bindAssignedPlanControls, bindPlanSessionEvents } from './plan-session.hooks'

/** Binds the controls of the plans screen, and fetches missing reports if it shows the history. */
export function bindPlansHooks(app: MobileApp, root: HTMLElement): void {
  onEach(root, 'data-mobile-plans-section', 'click', button =>
    showSection(app, button.dataset['mobilePlansSection']),
  )
  onFirst<HTMLSelectElement>(root, 'data-plan-date-filter', 'change', select =>
    app.dayChoice.updateSelectedDayDate(select.value || app.state.selectedDayDate),
  )
  bindAssignedPlanControls(app, root)
  bindPlanSessionEvents(app, root)
  bindPlanHistoryEvents(app, root)
  fetchListedReports(app)
}

function showSection(app: MobileApp, section: string | undefined): void {
  const plansUi = app.getPlansUi()
  if ((section !== 'current' && section !== 'history') || section === plansUi.section) return
  blurActiveControl()
  plansUi.section = section
  // Starts loading before the render, so that the render shows the history as loading.
  if (section === 'history') app.reads.loadPlanHistory()
  app.render()
}
