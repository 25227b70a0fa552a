/*
 * Ties push notifications to the signed-in user and to the screens. `connectPush` hands over two
 * callbacks: one redraws the settings block when the push state changes, the other leads from a
 * tapped notification to its training plan. That second path finds or fetches the plan, selects
 * its day, refreshes the data and then opens the inbox or the messages. The user can change during
 * any of these waits, so it checks after each of them that the captured sign-in is still current.
 */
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
import { scrollToCenterAndFocus } from '../common/scroll-to'
import type { SignIn } from '../common/sign-in'
import type { ScreenId } from '../common/state'
import { updatePushSettings } from './push.view'

export class PushActions {
  constructor(private readonly app: MobileApp) {}

  async connectPush(): Promise<void> {
    const { sessionToken, user } = this.app.state.session
    if (!user || !sessionToken) return
    // Captured before the wait and kept by the callback, so a notification tapped later is
    // compared with this sign-in and not with whoever is signed in by then.
    const owner = this.app.captureSignedInUser()
    await resumePush({
      userId: user.id,
      api: owner.api,
      onStateChange: state => this.renderPushState(state),
      onTarget: target => this.openTarget(target, owner),
    })
  }

  clearPushBeforeLogout(): Promise<void> {
    // The bare name is the imported function, not this method, so nothing calls itself.
    return clearPushBeforeLogout()
  }

  bindPushSettings(): void {
    const { root } = this.app
    onFirst(root, 'data-push-enable', 'click', () => enablePush())
    onFirst(root, 'data-push-disable', 'click', () => disablePush())
    onFirst(root, 'data-push-refresh', 'click', () => this.connectPush())
  }

  private renderPushState(state: PushState): void {
    const block = this.app.root.querySelector('[data-push-settings]')
    // The block is missing while another screen is open, and nothing is lost by that:
    // `renderPushSettingsContent` reads the current push state when it is rendered. New buttons
    // have no handlers yet, hence the binding.
    if (block && updatePushSettings(block, state)) this.bindPushSettings()
  }

  /**
   * Opens the training plan of a notification that the user has tapped. If the plan is not loaded yet,
   * fetches it first. Meanwhile the selected athlete and day stay as they are.
   */
  private async openTarget(target: PushTarget, owner: SignIn): Promise<void> {
    const { app } = this
    if (!owner.isCurrent()) return
    if (!this.findPlan(target)) await this.fetchPlan(target)
    if (!owner.isCurrent()) return
    // Looked up again, because `fetchPlan` returns nothing and leaves its result in the app state.
    const plan = this.findPlan(target)
    if (!plan) {
      app.update({ error: 'Тренировка из уведомления больше недоступна. Обновите данные.' })
      return
    }
    app.setQuietly({
      selectedAthleteId: plan.athleteId,
      selectedDayDate: plan.day.dayDate,
      // Selects the screen before the refresh. The athlete's dashboard would select today while the refresh
      // is running.
      selectedScreen: this.getTargetScreen(),
    })
    await app.refresh.refreshData(true)
    // The refresh may have brought a newer version of the plan, which is preferred. If the plan is
    // no longer in the state, the one found before is opened.
    if (owner.isCurrent()) this.openPlan(this.findPlan(target) ?? plan, target)
  }

  private fetchPlan({ athleteId, entryDate }: PushTarget): Promise<void> {
    // With an entry date the plans of that day are requested, without one the active plans.
    const day = entryDate ? ({ entryDate, planMode: 'day' } as const) : ({ planMode: 'active' } as const)
    return this.app.reads.refreshTrainingData({ athleteId, domains: ['plans'], force: true, ...day })
  }

  private getTargetScreen(): ScreenId {
    return this.app.state.session.user?.role === 'athlete' ? 'messages' : 'inbox'
  }

  private findPlan({ assignedPlanId, athleteId }: PushTarget): AssignedPlan | null {
    const plan = getAssignedPlanById(this.app.state, assignedPlanId)
    // A plan that belongs to another athlete than the target names counts as not found.
    return plan?.athleteId === athleteId ? plan : null
  }

  private openPlan(plan: AssignedPlan, target: PushTarget): void {
    const { app } = this
    const { dayDate } = plan.day
    const isAthlete = app.state.session.user?.role === 'athlete'
    // Signals belong to the inbox, so athletes get none. They are taken to the card in their
    // messages instead.
    const signal = isAthlete ? null : this.findSignal(plan, target)
    app.update({
      // Closes the workout details, which would cover the inbox.
      coachDeviceWorkoutDetailId: null,
      coachDiaryInboxSignalId: signal?.id ?? null,
      error: null,
      executionDateFilter: dayDate,
      message: null,
      selectedDayDate: dayDate,
      selectedScreen: this.getTargetScreen(),
    })
    app.scrollToScreenTop()
    if (isAthlete) this.scrollToCard(target)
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

  private scrollToCard({ kind, sourceId }: PushTarget): void {
    const attribute = kind === 'assignment_changed' ? 'data-prescription-change' : 'data-coach-diary-entry-id'
    const cards = [...this.app.root.querySelectorAll<HTMLElement>(`[${attribute}]`)]
    // Compares the values in code instead of writing `sourceId` into the selector, where a quote
    // in it would break the query.
    const card = cards.find(element => element.getAttribute(attribute) === sourceId)
    if (!card) return
    scrollToCenterAndFocus(card)
    // `scrollToScreenTop` scrolls to the top in the next frame. This runs after it and scrolls back to the
    // card.
    requestAnimationFrame(() => card.scrollIntoView({ block: 'center' }))
  }
}
