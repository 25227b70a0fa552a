// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { html, type Markup, setMarkup } from '../../lib/markup'
import { NOTHING_RENDERED, rememberPanels, restorePanels } from './render-memory'

/**
 * The two contexts differ only in execution, the one that cancellation panels depend on.
 */
const TODAY = { ...NOTHING_RENDERED, execution: 'today' }
const TOMORROW = { ...NOTHING_RENDERED, execution: 'tomorrow' }

it.each([
  { shown: TODAY, next: TODAY, reasons: ['', 'Температура', ''] },
  { shown: TODAY, next: TOMORROW, reasons: ['', '', ''] },
])('keeps a typed cancellation for its plan, session, revision and day', ({ shown, next, reasons }) => {
  const page = document.createElement('main')
  const panel = (planId: string, revision: number) => html`
    <details data-session-status-action="session-1" data-session-status-revision="${revision}">
      <form><input type="hidden" name="assignedPlanId" value="${planId}"><textarea name="reason"></textarea></form>
    </details>`
  const readReasons = () => [...page.querySelectorAll('textarea')]

  // The day around the panels has an unchanged context in both cases, so it is restored too. It
  // must not take the reason of a panel inside it as its own, or the text would land in the first
  // panel of the next render.
  const showInOpenDay = (panels: Markup[]) =>
    setMarkup(page, html`<details data-mobile-assigned-plan-history-day="plan-1" open>${panels}</details>`)

  showInOpenDay([panel('plan-1', 3), panel('plan-2', 3)])
  const [typed] = readReasons()
  if (typed) typed.value = 'Температура'
  const memory = rememberPanels(page, shown, next)

  // A panel with revision 4 now comes first. The text has to follow its key to the second place,
  // not stay in the first.
  showInOpenDay([panel('plan-1', 4), panel('plan-1', 3), panel('plan-2', 3)])
  restorePanels(page, memory)
  expect(readReasons().map(reason => reason.value)).toEqual(reasons)
})
