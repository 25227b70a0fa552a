import { getNutritionCoachOrderById } from '../../../lib/nutrition/day/day-rules'
import { NUTRITION_DRAFT_STORAGE_ERROR } from '../../../lib/nutrition/messages'
import {
  findNutritionDraft,
  lockNutritionDraft,
  rebaseNutritionDraft,
  removeSavedNutritionDrafts,
  replaceNutritionDraft,
} from '../../../lib/nutrition/order/draft-conflicts'
import { createNutritionCoachDraftFromOrder } from '../../../lib/nutrition/order/order-draft'
import type { NutritionOrder } from '../../../types/nutrition'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { MobileApp } from '../../app/mobile-app'

/** A menu that somebody else has changed meanwhile: nothing typed is lost, and the coach decides. */
export class DraftConflictActions {
  constructor(private readonly app: MobileApp) {}

  /** `isReleased`: the fresh day holds nothing newer, so the draft may be edited again. */
  attachNutritionDraftConflict(
    submittedDraft: NutritionCoachDraft,
    hasFreshNutritionData: boolean,
    mayRelease = false,
  ): { draft: NutritionCoachDraft; persisted: boolean; isReleased: boolean } {
    const { data, nutritionDrafts } = this.app.state
    const freshDay = hasFreshNutritionData ? data.nutrition : null
    const conflict = lockNutritionDraft(nutritionDrafts, submittedDraft, freshDay)
    const isReleased = mayRelease && conflict.isUpToDate
    const draft = isReleased ? { ...conflict.draft, hasVersionConflict: false } : conflict.draft
    this.app.setQuietly({ nutritionDrafts: replaceNutritionDraft(conflict.drafts, draft.key, draft) })
    const persisted = this.app.nutrition.draftStore.persistNutritionDrafts(true, draft.key)
    return { draft, persisted, isReleased }
  }

  /** After each read of a day. */
  forgetArrivedDrafts(): void {
    const { data, nutritionDrafts: held } = this.app.state
    const nutritionDrafts = removeSavedNutritionDrafts(held, data.nutrition)
    if (nutritionDrafts !== held) this.app.setQuietly({ nutritionDrafts })
  }

  async refreshNutritionDraftConflict(draftKey: string): Promise<void> {
    const { app } = this
    const draft = findNutritionDraft(app.state.nutritionDrafts, draftKey)
    if (!draft?.hasVersionConflict) {
      app.update({ error: 'Конфликтный черновик уже изменён. Обновите экран.' })
      return
    }
    const isFresh = await app.nutrition.day.refreshNutritionData(false)
    if (isFresh === null) return
    if (!isFresh) {
      const error =
        'Не удалось загрузить свежую версию. Черновик сохранён; проверьте соединение и повторите загрузку.'
      app.updateInBackground({ error, message: null })
      return
    }
    if (!findNutritionDraft(app.state.nutritionDrafts, draftKey)) {
      app.updateInBackground({ error: null, message: 'На сервере ваш рацион, без изменений.' })
      return
    }
    const attached = this.attachNutritionDraftConflict(draft, true, true)
    app.updateInBackground(describeFreshVersion(attached))
  }

  /** Gives up what the coach has typed for the version that the server has now. */
  startNutritionEditAfresh(orderId: string): void {
    const conflict = this.findConfirmedConflict(orderId)
    if (!conflict) return
    const message = 'Открыта свежая версия. Проверьте все изменения и заново подтвердите рацион.'
    this.settle(createNutritionCoachDraftFromOrder(conflict.order), message)
  }

  /** Makes what the coach has typed the version after the server's; nothing in it counts as confirmed. */
  continueNutritionEdit(orderId: string): void {
    const conflict = this.findConfirmedConflict(orderId)
    if (!conflict) return
    const message = 'Ваши правки станут новой версией. Подтвердите рацион заново.'
    this.settle(rebaseNutritionDraft(conflict.draft, conflict.order), message)
  }

  private findConfirmedConflict(
    orderId: string,
  ): { draft: NutritionCoachDraft; order: NutritionOrder } | null {
    const { data, nutritionDrafts } = this.app.state
    const order = getNutritionCoachOrderById(data.nutrition, orderId)?.order
    const draft = findNutritionDraft(nutritionDrafts, orderId)
    const isConfirmed =
      order &&
      draft?.hasVersionConflict &&
      draft.conflictServerVersion === order.currentVersion &&
      order.currentVersion > draft.baseVersion
    if (isConfirmed) return { draft, order }
    this.app.update({ error: 'Свежая версия рациона не подтверждена. Сначала повторите загрузку.' })
    return null
  }

  private settle(draft: NutritionCoachDraft, message: string): void {
    const { app } = this
    const nutritionDrafts = replaceNutritionDraft(app.state.nutritionDrafts, draft.key, draft)
    app.update({ error: null, message, nutritionDrafts })
    app.nutrition.draftStore.persistNutritionDrafts(true)
  }
}

function describeFreshVersion(attached: ReturnType<DraftConflictActions['attachNutritionDraftConflict']>): {
  error: string | null
  message: string | null
} {
  if (!attached.persisted) return { error: NUTRITION_DRAFT_STORAGE_ERROR, message: null }
  if (attached.isReleased) {
    return {
      error: null,
      message: 'На сервере нет более новой версии. Черновик снова можно править.',
    }
  }
  if (attached.draft.conflictServerVersion === null) {
    const error =
      'Свежий заказ для этого черновика пока не найден. Черновик сохранён; повторите загрузку позже.'
    return { error, message: null }
  }
  return { error: null, message: 'Свежая версия загружена. Сравните её с сохранённым черновиком.' }
}
