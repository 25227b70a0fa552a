import { bindPage } from '../../lib/hooks'
import type { Markup } from '../../lib/markup'
import { bindDeviceHealthHooks } from '../device-health/device-health.hooks'
import { bindTrainingAbbreviationHints } from '../training/abbreviation-hints'
import { bindCalendarHooks } from '../training/calendar.hooks'
import { bindCoachMessageHooks } from '../training/coach-messages.hooks'
import { bindPlansHooks } from '../training/plans.hooks'
import { bindReportHooks } from '../training/report.hooks'
import { bindReportAnswerHooks } from '../training/report-answers.hooks'
import { bindResultsHooks } from '../training/results.hooks'
import { bindSessionCardHooks } from '../training/session-card.hooks'
import { bindAccountHooks } from './account.hooks'
import type { MobileApp } from './mobile-app'
import { bindQueueHooks } from './queue.hooks'
import { bindSessionHooks } from './session.hooks'
import { bindShellHooks } from './shell.hooks'

/** Each looks for its hooks on the page and binds what it finds. The order matters to none of them. */
const BINDERS: readonly ((app: MobileApp, root: HTMLElement) => void)[] = [
  bindShellHooks,
  bindSessionHooks,
  bindQueueHooks,
  bindAccountHooks,
  (_app, root) => bindTrainingAbbreviationHints(root),
  bindPlansHooks,
  bindReportHooks,
  bindResultsHooks,
  bindSessionCardHooks,
  bindReportAnswerHooks,
  bindCoachMessageHooks,
  bindCalendarHooks,
  bindDeviceHealthHooks,
]

/** Makes a freshly drawn page answer. */
export function bindEvents(app: MobileApp, page: Markup): void {
  bindPage(page, () => {
    for (const bind of BINDERS) bind(app, app.root)
  })
}
