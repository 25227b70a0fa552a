import { getMatchingNutritionDay, getNutritionCoachOrderById } from '../../../lib/nutrition/day/day-rules'
import { isPersonalNutritionId } from '../../../lib/nutrition/day/personal-plan'
import { NUTRITION_DRAFT_STORAGE_ERROR, NUTRITION_UNSAVED_CHANGES } from '../../../lib/nutrition/messages'
import { createNutritionMutationId, getOrCreateNutritionIntent } from '../../../lib/nutrition/mutations'
import { findNutritionDraft, replaceNutritionDraft } from '../../../lib/nutrition/order/draft-conflicts'
import { findNutritionDraftError } from '../../../lib/nutrition/order/draft-validation'
import { createNutritionCoachDraftFromOrder } from '../../../lib/nutrition/order/order-draft'
import {
  type NutritionOrderUpsertInput,
  nutritionCoachDraftToUpsertInput,
  toNutritionRevisionInput,
} from '../../../lib/nutrition/order/order-input'
import { getPublishedNutritionDailyTargetVersionId } from '../../../lib/nutrition/targets/daily-targets'
import { canDiscardNutritionDraft } from '../../../lib/nutrition/week/week-days'
import { isCoachRole } from '../../../lib/selection'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { MobileApp } from '../../app/mobile-app'
import { blockTapsBriefly } from '../../common/scroll-to'
import { describeNutritionDraftError, scrollToInvalidField } from './invalid-field'

const OUTDATED_ORDER_MESSAGE = 'Рацион уже изменён. Обновите данные.'

/** Saves menus to the server and sends them to the canteen. */
export class OrderActions {
  constructor(private readonly app: MobileApp) {}

  /** Saves a menu as a new order or a new version. The canteen doesn't see it until it is sent. */
  async saveNutritionOrderDraft(form: HTMLElement): Promise<void> {
    const { app } = this
    if (app.state.isBusy) return
    if (!isCoachRole(app.state.session.user?.role)) {
      return app.refuse('Редактировать рацион может только тренер или администратор.')
    }
    const capturedDraft = app.nutrition.drafts.rememberNutritionDraft(form)
    if (!capturedDraft) return app.refuse('Не удалось прочитать черновик рациона.')
    const error = findNutritionDraftError(capturedDraft)
    if (error) {
      app.refuse(describeNutritionDraftError(error))
      scrollToInvalidField(app.root, capturedDraft.key, error.place)
      return
    }

    const { athleteId, serviceDate } = capturedDraft
    const { nutrition } = app.state.data
    const targetId = getPublishedNutritionDailyTargetVersionId(nutrition, athleteId, serviceDate)
    const input = nutritionCoachDraftToUpsertInput(capturedDraft, targetId)
    const { draft, key } = withSaveKey(capturedDraft, input)
    app.setQuietly({ nutritionDrafts: replaceNutritionDraft(app.state.nutritionDrafts, draft.key, draft) })
    // Stores the idempotency key before the request, because a repetition after a restart must use the same
    // key.
    if (!app.nutrition.draftStore.persistNutritionDrafts(true, draft.key)) {
      return app.refuse(NUTRITION_DRAFT_STORAGE_ERROR)
    }
    await this.send(draft, input, key)
  }

  /** Sends the saved version of a menu to the canteen, after asking the coach about possible mistakes. */
  async sendNutritionOrder(orderId: string, expectedVersion: number): Promise<void> {
    const { data, nutritionDrafts, session } = this.app.state
    if (!isCoachRole(session.user?.role)) {
      return this.app.refuse('Отправить рацион может только тренер или администратор.')
    }
    // Doesn't send a menu with unsaved changes, because the canteen would not get them.
    if (findNutritionDraft(nutritionDrafts, orderId)) return this.app.refuse(NUTRITION_UNSAVED_CHANGES)
    const order = getNutritionCoachOrderById(data.nutrition, orderId)?.order
    if (!order) return this.app.refuse(OUTDATED_ORDER_MESSAGE)
    let addition: string | null = null
    await this.app.nutrition.writes.runNutritionMutation(
      () => ['Рацион отправлен в столовую.', addition].filter(Boolean).join(' '),
      async api => {
        addition = await this.app.nutrition.restrictions.confirmBeforeSending(order)
        return api.sendNutritionOrder(orderId, expectedVersion, createNutritionMutationId('send'))
      },
      null,
      {
        recipeConflictCanteenId: order.canteenId,
        getAlreadyDoneMessage: () =>
          this.isSent(orderId, expectedVersion) ? 'Рацион уже отправлен в столовую.' : null,
      },
    )
  }

  private isSent(orderId: string, version: number): boolean {
    const order = getNutritionCoachOrderById(this.app.state.data.nutrition, orderId)?.order
    const sent = order?.versions.find(candidate => candidate.version === version)
    return sent !== undefined && ['sent', 'accepted'].includes(sent.status)
  }

  /** Opens the form for a new version of a menu that was already sent. Continues an existing draft. */
  editNutritionOrder(orderId: string): void {
    const { data, nutritionDrafts } = this.app.state
    const order = getNutritionCoachOrderById(data.nutrition, orderId)?.order
    if (!order || isPersonalNutritionId(order.id)) {
      this.app.refuse(OUTDATED_ORDER_MESSAGE)
      return
    }
    const draft = findNutritionDraft(nutritionDrafts, orderId) ?? createNutritionCoachDraftFromOrder(order)
    this.app.update({
      error: null,
      message: 'Изменения будут сохранены как новая версия и потребуют нового принятия столовой.',
      nutritionDrafts: replaceNutritionDraft(nutritionDrafts, orderId, draft),
    })
    const { nutritionUi, recipes } = this.app.nutrition
    const isKnown = nutritionUi.catalogs.has(order.canteenId)
    if (!isKnown) recipes.refreshNutritionRecipeCatalog(order.canteenId, true)
  }

  /** Discards a draft. Asks the coach first if it contains changes. */
  cancelNutritionEdit(draftKey: string): void {
    const { app } = this
    const draft = findNutritionDraft(app.state.nutritionDrafts, draftKey)
    const order = getNutritionCoachOrderById(app.state.data.nutrition, draftKey)?.order
    const isUntouched =
      !draft || (order && canDiscardNutritionDraft(draft, createNutritionCoachDraftFromOrder(order)))
    if (!isUntouched && !confirm('Отменить правку рациона и потерять введённое?')) return
    app.update({ nutritionDrafts: replaceNutritionDraft(app.state.nutritionDrafts, draftKey, null) })
    app.nutrition.draftStore.persistNutritionDrafts(true)
  }

  private async send(
    draft: NutritionCoachDraft,
    input: NutritionOrderUpsertInput,
    key: string,
  ): Promise<void> {
    const { app } = this
    const { baseVersion, sourceOrderId: orderId } = draft
    const saved = await app.nutrition.writes.runNutritionMutation(
      orderId === null ? 'Черновик рациона создан.' : 'Создана новая версия рациона.',
      async api => {
        await app.nutrition.restrictions.checkBeforeSave([draft], ([changed]) => {
          const { nutritionDrafts } = app.state
          app.setQuietly({ nutritionDrafts: replaceNutritionDraft(nutritionDrafts, draft.key, changed) })
        })
        return orderId === null
          ? api.createNutritionOrder(input, key)
          : api.reviseNutritionOrder(orderId, toNutritionRevisionInput(input, baseVersion), key)
      },
      draft,
      { recipeConflictCanteenId: draft.canteenId },
    )
    if (saved) this.scrollToSendButton(draft)
    else this.scrollToConflict(draft)
  }

  /**
   * Scrolls to the button that sends the saved menu to the canteen. Returns false if there is no such button.
   */
  scrollToSendButton({
    athleteId,
    canteenId,
    serviceDate,
  }: Pick<NutritionCoachDraft, 'athleteId' | 'canteenId' | 'serviceDate'>): boolean {
    const { root, state } = this.app
    const day = getMatchingNutritionDay(state.data.nutrition, 'coach', serviceDate)
    const saved = day?.orders.find(
      ({ order }) => order.athleteId === athleteId && order.canteenId === canteenId,
    )
    const buttons = [...root.querySelectorAll<HTMLElement>('[data-nutrition-send]')]
    const next = buttons.find(({ dataset }) => dataset['nutritionSend'] === saved?.order.id)
    if (!next) return false
    next.scrollIntoView({ block: 'center', behavior: 'instant' })
    // Ignores taps for a moment, because a double tap would send the menu. This also works if the screen is
    // rendered again in between.
    blockTapsBriefly(root)
    return true
  }

  /** Scrolls to the message about the conflict. It is at the top of the form, far from the save button. */
  private scrollToConflict({ athleteId, serviceDate }: NutritionCoachDraft): void {
    const forms = [...this.app.root.querySelectorAll<HTMLElement>('[data-nutrition-version-conflict=true]')]
    const locked = forms.find(
      ({ dataset }) =>
        dataset['nutritionAthleteId'] === athleteId && dataset['nutritionServiceDate'] === serviceDate,
    )
    locked?.querySelector('[role=alert]')?.scrollIntoView({ block: 'center', behavior: 'instant' })
  }
}

/**
 * Returns the draft with the idempotency key of its save. Reuses the previous key if nothing has changed
 * since the last attempt.
 */
function withSaveKey(
  draft: NutritionCoachDraft,
  input: NutritionOrderUpsertInput,
): { draft: NutritionCoachDraft; key: string } {
  const { baseVersion, pendingMutationFingerprint, pendingMutationId, sourceOrderId } = draft
  const pending = { fingerprint: pendingMutationFingerprint ?? '', idempotencyKey: pendingMutationId ?? '' }
  const mode = sourceOrderId === null ? 'create' : 'revision'
  const payload = { expectedVersion: baseVersion, input, mode, sourceOrderId }
  const intent = getOrCreateNutritionIntent(pending, payload, sourceOrderId === null ? 'order' : 'revision')
  const { fingerprint, idempotencyKey } = intent
  return {
    draft: { ...draft, pendingMutationFingerprint: fingerprint, pendingMutationId: idempotencyKey },
    key: idempotencyKey,
  }
}
