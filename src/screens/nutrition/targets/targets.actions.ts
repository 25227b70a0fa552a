import { getOrCreateNutritionIntent } from '../../../lib/nutrition/mutations'
import { captureNutritionDailyTargetForm } from '../../../lib/nutrition/targets/daily-target-form'
import { isCoachRole } from '../../../lib/selection'
import type { NutritionMutationIntent } from '../../../types/nutrition'
import type { MobileApp } from '../../app/mobile-app'
import { scrollToAndFocus } from '../../common/scroll-to'

/**
 * Saves, publishes and withdraws the daily target, which says how much energy and nutrients an athlete should
 * eat.
 */
export class TargetActions {
  /**
   * The idempotency keys, by user and request. A repeated request uses the same key, so that the server
   * carries it out only once.
   */
  readonly #intents = new Map<string, NutritionMutationIntent>()

  constructor(private readonly app: MobileApp) {}

  async saveNutritionDailyTarget(form: HTMLFormElement): Promise<void> {
    if (!this.checkCoachRole()) return
    const capture = captureNutritionDailyTargetForm(form)
    if (!capture.ok) return this.app.refuse(capture.error)
    const { input } = capture
    const { writes } = this.app.nutrition
    const { nutritionDailyTargetId: targetId, nutritionDailyTargetExpectedVersion } = form.dataset
    if (!targetId) {
      const key = this.getDailyTargetMutationId(`create:${input.athleteId}:${input.targetDate}`, input)
      await writes.runNutritionMutation('Черновик суточной цели создан.', async api => {
        await api.createNutritionDailyTarget(input, key)
        this.deleteSavedInput(form)
      })
      return
    }

    const expectedVersion = Number(nutritionDailyTargetExpectedVersion ?? 0)
    if (!isVersion(expectedVersion)) return this.app.refuse('Версия суточной цели устарела. Обновите данные.')
    const { dayContext, privateCoachNote, referenceBodyMass, values } = input
    const body = { dayContext, expectedVersion, privateCoachNote, referenceBodyMass, values }
    const key = this.getDailyTargetMutationId(`revise:${targetId}:${expectedVersion}`, body)
    await writes.runNutritionMutation('Новая версия суточной цели сохранена как черновик.', async api => {
      await api.reviseNutritionDailyTarget(targetId, body, key)
      this.deleteSavedInput(form)
    })
  }

  async transitionNutritionDailyTarget(
    action: 'publish' | 'cancel',
    targetId: string,
    versionId: string,
    expectedVersion: number,
  ): Promise<void> {
    if (!this.checkCoachRole()) return
    if (!targetId || !versionId || !isVersion(expectedVersion)) {
      return this.app.refuse('Суточная цель уже изменилась. Обновите данные.')
    }
    const body = { expectedVersion }
    const key = this.getDailyTargetMutationId(`${action}:${targetId}:${versionId}:${expectedVersion}`, body)
    const changed = await this.app.nutrition.writes.runNutritionMutation(
      action === 'publish' ? 'Суточная цель опубликована спортсмену.' : 'Версия суточной цели отменена.',
      api => api.transitionNutritionDailyTarget(action, targetId, versionId, body, key),
    )
    // Doesn't scroll if a render was deferred, because the coach is then using the screen.
    if (changed && !this.app.deferredTrainingRender) this.scrollToCard(targetId)
  }

  /**
   * Scrolls to the target, because the form above the pressed button has collapsed. Does nothing if another
   * athlete or day is shown by now.
   */
  private scrollToCard(targetId: string): void {
    const form = this.app.root.querySelector(`[data-nutrition-daily-target-id="${CSS.escape(targetId)}"]`)
    scrollToAndFocus(form?.closest<HTMLElement>('[data-nutrition-daily-target-card]'))
  }

  /**
   * Deletes the saved input of a form after a successful request, and removes `data-keep`, so that the next
   * render doesn't restore it.
   */
  private deleteSavedInput(form: HTMLFormElement): void {
    const { keep = '' } = form.dataset
    this.app.nutrition.unsavedForms.delete(keep)
    const shown = this.app.root.querySelector<HTMLElement>('[data-nutrition-daily-target-form]')
    if (shown?.dataset['keep'] === keep) shown.removeAttribute('data-keep')
  }

  private getDailyTargetMutationId(write: string, payload: unknown): string {
    const name = `${this.app.state.session.user?.id ?? 'anonymous'}:${write}`
    const intent = getOrCreateNutritionIntent(this.#intents.get(name), payload, 'daily-target')
    this.#intents.set(name, intent)
    return intent.idempotencyKey
  }

  private checkCoachRole(): boolean {
    if (isCoachRole(this.app.state.session.user?.role)) return true
    this.app.refuse('Суточную цель может изменять только тренер или администратор.')
    return false
  }
}

function isVersion(value: number): boolean {
  return Number.isInteger(value) && value >= 1
}
