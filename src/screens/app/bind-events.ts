import { bindPage } from '../../lib/hooks'
import type { Markup } from '../../lib/markup'
import { bindTrainingAbbreviationHints } from '../training/abbreviation-hints'
import { bindPlansHooks } from '../training/plans.hooks'
import { bindReportHooks } from '../training/report.hooks'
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
]

/** Makes a freshly drawn page answer. */
export function bindEvents(app: MobileApp, page: Markup): void {
  bindPage(page, () => {
    for (const bind of BINDERS) bind(app, app.root)
  })
}
