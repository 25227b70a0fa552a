import {
  clearPushBeforeLogout,
  disablePush,
  enablePush,
  resumePush,
} from '../../integrations/push-notifications'
import { getCoachDiaryInboxSignals } from '../../lib/coach-review/inbox'
import { onFirst } from '../../lib/hooks'
import { getAssignedPlanById } from '../../lib/training/training-records'
import type { PushState, PushTarget } from '../../types/push'
import type { AssignedPlan } from '../../types/training'
import type { MobileApp } from '../app/mobile-app'
import { leadIntoMiddle } from '../common/scroll-to'
import type { SignIn } from '../common/sign-in'
import type { ScreenId } from '../common/state'
import { updatePushSettings } from './push.view'

export class PushActions {
  constructor(private readonly app: MobileApp) {}

  async connectPush(): Promise<void> {
    const { sessionToken, user } = this.app.state.session
    if (!user || !sessionToken) return
    const owner = this.app.captureSignedInUser()
    await resumePush({
      userId: user.id,
      api: owner.api,
      onStateChange: state => this.showState(state),
      onTarget: target => this.openTarget(target, owner),
    })
  }

  clearPushBeforeLogout(): Promise<void> {
    return clearPushBeforeLogout()
  }

  bindPushSettings(): void {
    const { root } = this.app
    onFirst(root, 'data-push-enable', 'click', () => enablePush())
    onFirst(root, 'data-push-disable', 'click', () => disablePush())
    onFirst(root, 'data-push-refresh', 'click', () => this.connectPush())
  }

  private showState(state: PushState): void {
    const block = this.app.root.querySelector('[data-push-settings]')
    if (block && updatePushSettings(block, state)) this.bindPushSettings()
  }

  /**
   * The notification may be newer than everything on the phone, so its plan is read first. Until that is found the
   * page stays with the athlete and the day that the user looks at.
   */
  private async openTarget(target: PushTarget, owner: SignIn): Promise<void> {
    const { app } = this
    if (!owner.isCurrent()) return
    if (!this.findPlan(target)) await this.readPlan(target)
    if (!owner.isCurrent()) return
    const plan = this.findPlan(target)
    if (!plan) {
      app.update({ error: 'Тренировка из уведомления больше недоступна. Обновите данные.' })
      return
    }
    app.setQuietly({
      selectedAthleteId: plan.athleteId,
      selectedDayDate: plan.day.dayDate,
      // With the screen still to come: an athlete's home would go back to today while the answers are awaited.
      selectedScreen: this.getScreen(),
    })
    await app.refresh.refreshData(true)
    if (owner.isCurrent()) this.openPlan(this.findPlan(target) ?? plan, target)
  }

  private readPlan({ athleteId, entryDate }: PushTarget): Promise<void> {
    const day = entryDate ? ({ entryDate, planMode: 'day' } as const) : ({ planMode: 'active' } as const)
    return this.app.reads.refreshTrainingData({ athleteId, domains: ['plans'], force: true, ...day })
  }

  private getScreen(): ScreenId {
    return this.app.state.session.user?.role === 'athlete' ? 'messages' : 'inbox'
  }

  private findPlan({ assignedPlanId, athleteId }: PushTarget): AssignedPlan | null {
    const plan = getAssignedPlanById(this.app.state, assignedPlanId)
    return plan?.athleteId === athleteId ? plan : null
  }

  private openPlan(plan: AssignedPlan, target: PushTarget): void {
    const { app } = this
    const { dayDate } = plan.day
    const isAthlete = app.state.session.user?.role === 'athlete'
    const signal = isAthlete ? null : this.findSignal(plan, target)
    app.update({
      // It would cover the inbox.
      coachDeviceWorkoutDetailId: null,
      coachDiaryInboxSignalId: signal?.id ?? null,
      error: null,
      executionDateFilter: dayDate,
      message: null,
      selectedDayDate: dayDate,
      selectedScreen: this.getScreen(),
    })
    app.scrollToScreenTop()
    if (isAthlete) this.showCard(target)
  }

  private findSignal(plan: AssignedPlan, { sourceId }: PushTarget) {
    return getCoachDiaryInboxSignals(this.app.state).find(
      signal =>
        signal.athleteId === plan.athleteId &&
        signal.assignedPlanId === plan.id &&
        signal.trainingDate === plan.day.dayDate &&
        signal.executionResultIds.includes(sourceId ?? ''),
    )
  }

  private showCard({ kind, sourceId }: PushTarget): void {
    const hook = kind === 'assignment_changed' ? 'data-prescription-change' : 'data-coach-diary-entry-id'
    const cards = [...this.app.root.querySelectorAll<HTMLElement>(`[${hook}]`)]
    const card = cards.find(element => element.getAttribute(hook) === sourceId)
    if (!card) return
    leadIntoMiddle(card)
    // Once more in the frame that scrolls to the top, and after it.
    requestAnimationFrame(() => card.scrollIntoView({ block: 'center' }))
  }
}
