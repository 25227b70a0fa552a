import type { MobileApiClient } from '../../api/client'
import { MobileApiError } from '../../api/request'
import { toFriendlyError } from '../../lib/friendly-error'
import {
  NUTRITION_CONFLICT_DRAFT_STORAGE_ERROR,
  NUTRITION_POST_WRITE_DRAFT_STORAGE_ERROR,
} from '../../lib/nutrition/messages'
import { findNutritionDraft, replaceNutritionDraft } from '../../lib/nutrition/order/draft-conflicts'
import { areNutritionCoachDraftsEqual } from '../../lib/nutrition/order/order-draft'
import type { NutritionCoachDraft } from '../../types/nutrition-draft'
import type { MobileApp } from '../app/mobile-app'
import { isOnline } from '../common/online'
import { beginOperation, type UserOperation } from '../common/user-operation'
import { getNutritionDayKey } from './day/day-refresh.actions'

interface NutritionWriteOptions {
  /**
   * The canteen whose recipes are fetched again if the server refuses the write because of a retired recipe.
   */
  recipeConflictCanteenId?: string | null
  /**
   * True if the write only marks a meal as issued or eaten. After a refusal, the user is then not told that
   * the menu can't be changed any more.
   */
  isAboutMeal?: boolean
  /**
   * Called after a conflict, when the day has been refreshed. Returns a success message if the server already
   * has the intended result, for example because the response to an earlier attempt was lost.
   */
  getAlreadyDoneMessage?: () => string | null
}

/** These patterns recognize the reason of a refusal in the error text of the server. */
const RETIRED_RECIPE =
  /рецептур\p{L}*[^.!?\r\n]{0,100}выведен\p{L}*[^.!?\r\n]{0,80}использован|recipe[^.!?\r\n]{0,100}(retired|inactive|no longer active)/iu
const ISSUED_MEALS =
  /published menu already has issued meals|действующ[^.!?\r\n]{0,80}выда|уже[^.!?\r\n]{0,80}выдан/iu

/**
 * Sends changes of orders, targets and canteens to the server. They are never queued: without a connection,
 * the user gets an error message.
 */
export class NutritionWriteActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Runs `action` as a busy operation, then refreshes the day and shows the outcome. Returns the response, or
   * null if the write failed or another user has signed in. Deletes `submittedDraft` after it was saved, or
   * locks it if the result is uncertain.
   */
  async runNutritionMutation<Result>(
    successMessage: string | (() => string),
    action: (api: MobileApiClient) => Promise<Result>,
    submittedDraft: NutritionCoachDraft | null = null,
    options: NutritionWriteOptions = {},
  ): Promise<Result | null> {
    const { app } = this
    const { isBusy, session } = app.state
    if (isBusy) return null
    if (!isOnline(app.state)) {
      const error = 'Для изменения питания нужно подключение к серверу. Черновик сохранён на этом экране.'
      app.refuse(error)
      return null
    }
    if (!session.user) {
      app.update({ error: 'Войдите заново, чтобы изменить питание.' })
      return null
    }

    const operation = beginOperation(app, 'runNutritionMutation', { describeView: getNutritionDayKey })
    const write = new NutritionWrite(app, operation, submittedDraft)
    let response: Result
    try {
      response = await action(operation.owner.api)
    } catch (error) {
      await write.fail(error, options)
      return null
    }
    const message = typeof successMessage === 'string' ? successMessage : successMessage()
    return (await write.succeed(message)) ? response : null
  }
}

class NutritionWrite {
  constructor(
    private readonly app: MobileApp,
    private readonly operation: UserOperation,
    private readonly submitted: NutritionCoachDraft | null,
  ) {}

  /** Refreshes the day and shows the success message. Returns false if another user has signed in. */
  async succeed(successMessage: string): Promise<boolean> {
    const { operation, submitted } = this
    if (!operation.owner.isCurrent()) return false
    this.app.nutrition.restrictions.markOutdated()
    if (!operation.isSameView()) {
      this.endWithoutRefresh(
        submitted
          ? 'Рацион сохранён на сервере, но вы сменили день или спортсмена. Черновик сохранён и заблокирован до проверки исходного дня.'
          : 'Действие выполнено на сервере, но вы сменили день или спортсмена. Откройте исходный день и обновите данные.',
      )
      return true
    }

    const isFresh = await this.readDay()
    if (!operation.owner.isCurrent()) return false
    if (isFresh === null) {
      this.endWithoutRefresh(null)
    } else if (!isFresh) {
      this.endWithoutRefresh(
        submitted
          ? 'Рацион сохранён на сервере, но обновить данные не удалось. Черновик оставлен и заблокирован до загрузки свежей версии.'
          : 'Действие выполнено на сервере, но обновить актуальные данные не удалось. Повторите обновление перед следующим действием.',
      )
    } else {
      this.end(
        submitted
          ? this.removeSubmittedDraft(submitted, successMessage)
          : this.createSuccessStatus(successMessage),
      )
    }
    return true
  }

  async fail(error: unknown, options: NutritionWriteOptions): Promise<void> {
    const { app, operation, submitted } = this
    if (!operation.owner.isCurrent()) return
    if (!(error instanceof MobileApiError) || error.statusCode !== 409) {
      this.end({ error: toFriendlyError(error), message: null })
      return
    }

    const errorText = `${error.serverText}\n${error.message}`
    const isRetired = RETIRED_RECIPE.test(errorText)
    const isFresh = await this.readDay()
    if (!operation.owner.isCurrent()) return
    const done = isFresh === true ? options.getAlreadyDoneMessage?.() : null
    if (done) {
      this.end(this.createSuccessStatus(done))
      return
    }
    if (isRetired && options.recipeConflictCanteenId && app.state.session.user?.role !== 'athlete') {
      await app.nutrition.recipes.refreshNutritionRecipeCatalog(options.recipeConflictCanteenId, true)
      if (!operation.owner.isCurrent()) return
    }
    const isStored =
      !submitted ||
      app.nutrition.conflicts.attachNutritionDraftConflict(submitted, isFresh === true, isRetired).persisted
    if (!isStored) {
      this.end({ error: NUTRITION_CONFLICT_DRAFT_STORAGE_ERROR, message: null })
    } else if (isRetired) {
      this.end({
        error: describeRetiredRecipe(app.state.session.user?.role, error.serverText),
        message: null,
      })
    } else if (ISSUED_MEALS.test(errorText) && !options.isAboutMeal) {
      const text =
        'Новую версию нельзя принять: питание по действующей версии уже начали выдавать. Изменения перенесите на следующий день.'
      this.end({ error: text, message: null })
    } else {
      this.end({ error: describeConflict(submitted !== null, isFresh === true), message: null })
    }
  }

  /**
   * Refreshes the day. Tries a second time if another refresh has replaced the first one and the same day is
   * still shown.
   */
  private async readDay(): Promise<boolean | null> {
    const { day } = this.app.nutrition
    const isFresh = await day.refreshNutritionData(true)
    return isFresh === null && this.operation.isSameView() ? day.refreshNutritionData(true) : isFresh
  }

  /**
   * Ends a successful write whose result could not be loaded. Locks the submitted draft until it can be
   * compared with the server's version.
   */
  private endWithoutRefresh(error: string | null): void {
    const { app, submitted } = this
    const isStored =
      !submitted || app.nutrition.conflicts.attachNutritionDraftConflict(submitted, false).persisted
    if (!isStored) this.end({ error: NUTRITION_POST_WRITE_DRAFT_STORAGE_ERROR, message: null })
    else this.end(error === null ? {} : { error, message: null })
  }

  /**
   * Deletes the submitted draft. If the coach has changed it during the request, keeps it as a locked draft.
   */
  private removeSubmittedDraft(
    submitted: NutritionCoachDraft,
    successMessage: string,
  ): { error: string | null; message: string | null } {
    const { app } = this
    const { nutritionDrafts } = app.state
    const currentDraft = findNutritionDraft(nutritionDrafts, submitted.key)
    const isNewer = currentDraft !== null && !areNutritionCoachDraftsEqual(currentDraft, submitted)
    const lockedDraft = isNewer ? { ...currentDraft, hasVersionConflict: true } : null
    app.setQuietly({ nutritionDrafts: replaceNutritionDraft(nutritionDrafts, submitted.key, lockedDraft) })
    if (app.nutrition.draftStore.persistNutritionDrafts(true, submitted.key)) {
      const addition = isNewer
        ? ' Есть более новые несохранённые правки — проверьте их на фоне актуальной версии.'
        : ''
      return this.createSuccessStatus(successMessage + addition)
    }
    return app.nutrition.conflicts.attachNutritionDraftConflict(submitted, true).persisted
      ? {
          error: null,
          message: `${successMessage} Черновик оставлен заблокированным для контрольной сверки.`,
        }
      : { error: NUTRITION_POST_WRITE_DRAFT_STORAGE_ERROR, message: null }
  }

  /** Returns a success message, together with the error of another menu that could not be stored. */
  private createSuccessStatus(message: string): { error: string | null; message: string } {
    return { error: this.app.nutrition.draftStore.getStorageError(), message }
  }

  /** Shows the outcome even if the user has switched to another day. */
  private end(status: { error?: string | null; message?: string | null }): void {
    this.operation.end(status)
  }
}

/** Returns the error message for a retired recipe, with the name of the dish if the server has sent it. */
function describeRetiredRecipe(role: string | undefined, serverText: string): string {
  const [name] = /«.+»/.exec(serverText) ?? []
  const fault = `Одна из рецептур выведена из использования${name ? `: ${name}` : ''}.`
  return role === 'canteen'
    ? `${fault} Попросите тренера обновить рацион и отправить новую версию.`
    : `${fault} Выберите актуальную проверенную рецептуру, сохраните и отправьте новую версию рациона.`
}

function describeConflict(hasDraft: boolean, isFresh: boolean): string {
  if (!hasDraft) return 'Рацион уже обновлён — данные перезагружены, повторите действие.'
  return isFresh
    ? 'Рацион уже обновлён на другом устройстве или другим тренером. Ваш черновик сохранён отдельно: сравните его со свежей версией и явно начните правку заново.'
    : 'Рацион изменился, но свежую версию загрузить не удалось. Черновик сохранён; повторите загрузку перед сравнением.'
}
