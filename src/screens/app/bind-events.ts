/*
 * Connects rendered controls with the code that reacts to them. A full render goes through
 * `bindEvents`, which hands the markup and a callback to `bindScreens`; the callback runs the
 * whole list of binders on the root element of the app. If just the watch panel has been replaced,
 * `bindWatchPanelEvents` runs three of the same binders on that panel. No state is kept here, so
 * the caller must call the matching function again after a render.
 */
import { bindScreens } from '../../lib/hooks'
import type { Markup } from '../../lib/markup'
import { bindAccountHooks } from '../account/account.hooks'
import { bindSignInHooks } from '../account/session.hooks'
import { bindCoachReviewHooks } from '../coach-review/coach-review.hooks'
import { bindDeviceHealthHooks } from '../device-health/device-health.hooks'
import { bindNutritionHooks } from '../nutrition/nutrition.hooks'
import { bindQueueHooks } from '../outbox/queue.hooks'
import { bindCoachAthleteHooks } from '../readiness/coach/athlete.hooks'
import { bindReadinessHooks } from '../readiness/readiness.hooks'
import { bindTrainingAbbreviationHints } from '../training/abbreviation-hints'
import { bindCalendarHooks } from '../training/competitions/calendar.hooks'
import { bindCoachMessageHooks } from '../training/home/coach-messages.hooks'
import { bindPlansHooks } from '../training/plans/plans.hooks'
import { bindReportHooks } from '../training/report/report.hooks'
import { bindSessionCardHooks } from '../training/report/session-card.hooks'
import { bindReportAnswerHooks } from '../training/results/report-answers.hooks'
import { bindResultsHooks } from '../training/results/results.hooks'
import { bindWatchHooks } from '../watch/watch.hooks'
import { bindWatchLinkHooks } from '../watch-link/watch-link.hooks'
import type { MobileApp } from './mobile-app'
import { bindShellHooks } from './shell.hooks'

/** Functions that bind event handlers to the controls on the page. Their order doesn't matter. */
const BINDERS: readonly ((app: MobileApp, root: HTMLElement) => void)[] = [
  bindShellHooks,
  bindSignInHooks,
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
  bindReadinessHooks,
  bindCoachAthleteHooks,
  bindWatchHooks,
  bindWatchLinkHooks,
  bindCoachReviewHooks,
  bindNutritionHooks,
]

/** Binds the event handlers of the watch screen after a render that has replaced only this screen. */
export function bindWatchPanelEvents(app: MobileApp, panel: HTMLElement): void {
  // Passes the panel as the root, not `app.root`, because the elements outside it were not
  // replaced and still have their handlers. These binders are also in `BINDERS`, so a new one for
  // this screen belongs in both lists.
  for (const bind of [bindDeviceHealthHooks, bindWatchHooks, bindWatchLinkHooks]) bind(app, panel)
}

/** Binds the event handlers of all controls after a render. */
export function bindEvents(app: MobileApp, page: Markup): void {
  bindScreens(page, () => {
    // An exception in one binder ends the loop, so the binders after it would not run.
    for (const bind of BINDERS) bind(app, app.root)
  })
}
