import { onEach } from '../../../lib/hooks'
import {
  applyMatchingAdaptedPlan,
  getCurrentMobileAdaptation,
} from '../../../lib/training/plans/plan-adaptation'
import { getAssignedPlanById } from '../../../lib/training/training-records'
import type { MobileApp } from '../../app/mobile-app'
import { leadTo } from '../../common/scroll-to'
import { keepInPlace } from '../keep-in-place'
import { getSessionReportState, REPORT_STATUSES } from '../report/session-report-state'

const KEY = 'data-execution-session-key'

/** The state alone decides which session card is open: the browser's own way of opening one is held back. */
export function bindSessionCardHooks(app: MobileApp, root: HTMLElement): void {
  onEach<HTMLDetailsElement>(root, KEY, 'click', (card, event) => {
    const { target } = event
    const isHead = target instanceof Element && target.closest('summary')?.parentElement === card
    if (!isHead) return
    event.preventDefault()
    app.update({ executionOpenSessionKey: card.open ? null : card.getAttribute(KEY) })
  })
  onEach(root, 'data-execution-edit-session', 'click', button => {
    const key = button.getAttribute('data-execution-edit-session')
    app.update({ executionEditSessionKey: key, message: null })
    leadTo(app.root.querySelector<HTMLElement>('[data-execution-session][open] [data-execution-form]'))
  })
  // They reach the card after the control has kept its draft.
  for (const event of ['click', 'input', 'change']) {
    onEach(root, KEY, event, (card, { target }) => {
      if (target instanceof HTMLElement) keepInPlace(target, () => showReportStatus(app, card))
    })
  }
}

/** The head names a draft from the first answer on; the page itself may not be drawn again for a long time. */
function showReportStatus({ state }: MobileApp, card: HTMLElement): void {
  const diary = card.querySelector<HTMLElement>('[data-athlete-session-diary]:not(.is-disabled)')
  const assigned = getAssignedPlanById(state, diary?.dataset['diaryAssignedPlanId'] ?? '')
  // Today's readiness may have taken blocks out of the session: nobody reports those.
  const plan = assigned && applyMatchingAdaptedPlan(assigned, getCurrentMobileAdaptation(state))
  const session = plan?.day.sessions.find(({ id }) => id === diary?.dataset['diarySessionId'])
  const chip = card.querySelector('summary .chip')
  if (!plan || !session || !chip) return
  const { text, tone } = REPORT_STATUSES[getSessionReportState(state, plan, session).status]
  chip.textContent = text
  chip.className = `chip ${tone}`
}
