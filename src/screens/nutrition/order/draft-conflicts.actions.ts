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

/**
 * Handles drafts whose order was changed by someone else. Such a draft is locked until the coach has decided
 * which version to keep.
 */
export class DraftConflictActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Locks a draft after a failed or uncertain save, and stores it. With `canUnlock`, leaves it unlocked if
   * the refreshed day has no newer version. `persisted` is false if the storage is full.
   */
  attachNutritionDraftConflict(
    submittedDraft: NutritionCoachDraft,
    hasFreshNutritionData: boolean,
    canUnlock = false,
  ): { draft: NutritionCoachDraft; persisted: boolean; isUnlocked: boolean } {
    const { data, nutritionDrafts } = this.app.state
    const freshDay = hasFreshNutritionData ? data.nutrition : null
    const conflict = lockNutritionDraft(nutritionDrafts, submittedDraft, freshDay)
    const isUnlocked = canUnlock && conflict.isUpToDate
    const draft = isUnlocked ? { ...conflict.draft, hasVersionConflict: false } : conflict.draft
    this.app.setQuietly({ nutritionDrafts: replaceNutritionDraft(conflict.drafts, draft.key, draft) })
    const persisted = this.app.nutrition.draftStore.persistNutritionDrafts(true, draft.key)
    return { draft, persisted, isUnlocked }
  }

  /** Removes locked drafts if the loaded day shows that their save has succeeded after all. */
  removeSavedDrafts(): void {
    const { data, nutritionDrafts: previousDrafts } = this.app.state
    const nutritionDrafts = removeSavedNutritionDrafts(previousDrafts, data.nutrition)
    if (nutritionDrafts !== previousDrafts) this.app.setQuietly({ nutritionDrafts })
  }

  /** Loads the day again to find out whether a locked draft is outdated, and shows the result. */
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

  /** Replaces a locked draft with the newer version on the server. */
  replaceDraftWithServerVersion(orderId: string): void {
    const conflict = this.findConfirmedConflict(orderId)
    if (!conflict) return
    const message = 'Открыта свежая версия. Проверьте все изменения и заново подтвердите рацион.'
    this.replaceDraft(createNutritionCoachDraftFromOrder(conflict.order), message)
  }

  /**
   * Unlocks the draft and invalidates the confirmations of the whole menu. The draft can then be saved as the
   * version after the one on the server.
   */
  rebaseDraft(orderId: string): void {
    const conflict = this.findConfirmedConflict(orderId)
    if (!conflict) return
    const message = 'Ваши правки станут новой версией. Подтвердите рацион заново.'
    this.replaceDraft(rebaseNutritionDraft(conflict.draft, conflict.order), message)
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

  private replaceDraft(draft: NutritionCoachDraft, message: string): void {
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
  if (attached.isUnlocked) {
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
