import { onEach } from '../../../lib/hooks'
import {
  applyMatchingAdaptedPlan,
  getCurrentMobileAdaptation,
} from '../../../lib/training/plans/plan-adaptation'
import { getAssignedPlanById } from '../../../lib/training/training-records'
import type { MobileApp } from '../../app/mobile-app'
import { scrollToAndFocus } from '../../common/scroll-to'
import { keepInPlace } from '../keep-in-place'
import { getSessionReportState, REPORT_STATUSES } from './session-report-state'

const KEY = 'data-execution-session-key'

/**
 * Binds the session cards. Only the state decides which card is open, so this prevents the browser from
 * opening and closing them.
 */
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
    scrollToAndFocus(
      app.root.querySelector<HTMLElement>('[data-execution-session][open] [data-execution-form]'),
    )
  })
  // Updates the status after the control has stored its draft: events reach the control before the card.
  for (const event of ['click', 'input', 'change']) {
    onEach(root, KEY, event, (card, { target }) => {
      if (target instanceof HTMLElement) keepInPlace(target, () => updateReportStatus(app, card))
    })
  }
}

/**
 * Updates the status in the heading of a card as soon as there is a draft. The next render may come much
 * later.
 */
function updateReportStatus({ state }: MobileApp, card: HTMLElement): void {
  const diary = card.querySelector<HTMLElement>('[data-athlete-session-diary]:not(.is-disabled)')
  const assigned = getAssignedPlanById(state, diary?.dataset['diaryAssignedPlanId'] ?? '')
  // Uses the plan as it was adapted to today's readiness. Blocks that the adaptation has removed don't have
  // to be reported.
  const plan = assigned && applyMatchingAdaptedPlan(assigned, getCurrentMobileAdaptation(state))
  const session = plan?.day.sessions.find(({ id }) => id === diary?.dataset['diarySessionId'])
  const chip = card.querySelector('summary .chip')
  if (!plan || !session || !chip) return
  const { text, tone } = REPORT_STATUSES[getSessionReportState(state, plan, session).status]
  chip.textContent = text
  chip.className = `chip ${tone}`
}
