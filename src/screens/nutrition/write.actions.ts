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
import { describeNutritionDay } from './day/day-read.actions'

interface NutritionWriteOptions {
  /** The kitchen whose recipes are read again when the server says that one of them is out of use. */
  recipeConflictCanteenId?: string | null
  /** A meal is marked: that it was issued before says nothing about the menu's next version. */
  isAboutMeal?: boolean
  /**
   * Asked on the fresh day after a conflict: what to say when it was done before, by a press whose answer was lost or
   * by somebody else. To do it again would then be the next meal's turn.
   */
  describeDone?: () => string | null
}

/** What a refused write was about, from the server's own words. */
const RETIRED_RECIPE =
  /рецептур\p{L}*[^.!?\r\n]{0,100}выведен\p{L}*[^.!?\r\n]{0,80}использован|recipe[^.!?\r\n]{0,100}(retired|inactive|no longer active)/iu
const ISSUED_MEALS =
  /published menu already has issued meals|действующ[^.!?\r\n]{0,80}выда|уже[^.!?\r\n]{0,80}выдан/iu

/** The one road by which orders, targets and canteens are changed: never queued, and shown as the server then has them. */
export class NutritionWriteActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Runs one call to the server and reads the day again. Gives back the answer of a write that went through, whatever
   * came after it, and null otherwise. A coach's draft that was sent leaves the phone once its order is on the page.
   */
  async runNutritionMutation<Answer>(
    successMessage: string | (() => string),
    action: (api: MobileApiClient) => Promise<Answer>,
    submittedDraft: NutritionCoachDraft | null = null,
    options: NutritionWriteOptions = {},
  ): Promise<Answer | null> {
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

    const operation = beginOperation(app, 'runNutritionMutation', { describeView: describeNutritionDay })
    const write = new NutritionWrite(app, operation, submittedDraft)
    let answer: Answer
    try {
      answer = await action(operation.owner.api)
    } catch (error) {
      await write.fail(error, options)
      return null
    }
    const message = typeof successMessage === 'string' ? successMessage : successMessage()
    return (await write.succeed(message)) ? answer : null
  }
}

class NutritionWrite {
  constructor(
    private readonly app: MobileApp,
    private readonly operation: UserOperation,
    private readonly submitted: NutritionCoachDraft | null,
  ) {}

  /** False when somebody else is signed in by now: they are told nothing. */
  async succeed(successMessage: string): Promise<boolean> {
    const { operation, submitted } = this
    if (!operation.owner.isCurrent()) return false
    this.app.nutrition.restrictions.expire()
    if (!operation.isInView()) {
      this.endUnseen(
        submitted
          ? 'Рацион сохранён на сервере, но вы сменили день или спортсмена. Черновик сохранён и заблокирован до проверки исходного дня.'
          : 'Действие выполнено на сервере, но вы сменили день или спортсмена. Откройте исходный день и обновите данные.',
      )
      return true
    }

    const isFresh = await this.readDay()
    if (!operation.owner.isCurrent()) return false
    if (isFresh === null) {
      this.endUnseen(null)
    } else if (!isFresh) {
      this.endUnseen(
        submitted
          ? 'Рацион сохранён на сервере, но обновить данные не удалось. Черновик оставлен и заблокирован до загрузки свежей версии.'
          : 'Действие выполнено на сервере, но обновить актуальные данные не удалось. Повторите обновление перед следующим действием.',
      )
    } else {
      this.end(submitted ? this.settleDraft(submitted, successMessage) : this.praise(successMessage))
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

    const words = `${error.serverText}\n${error.message}`
    const isRetired = RETIRED_RECIPE.test(words)
    const isFresh = await this.readDay()
    if (!operation.owner.isCurrent()) return
    const done = isFresh === true ? options.describeDone?.() : null
    if (done) {
      this.end(this.praise(done))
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
    } else if (ISSUED_MEALS.test(words) && !options.isAboutMeal) {
      const text =
        'Новую версию нельзя принять: питание по действующей версии уже начали выдавать. Изменения перенесите на следующий день.'
      this.end({ error: text, message: null })
    } else {
      this.end({ error: describeConflict(submitted !== null, isFresh === true), message: null })
    }
  }

  /** A refresh in the background may take the place of this read; the page is still about the same day then. */
  private async readDay(): Promise<boolean | null> {
    const { day } = this.app.nutrition
    const isFresh = await day.refreshNutritionData(true)
    return isFresh === null && this.operation.isInView() ? day.refreshNutritionData(true) : isFresh
  }

  /** The write went through, and its outcome could not be looked at: what was sent stays, locked until it can be. */
  private endUnseen(error: string | null): void {
    const { app, submitted } = this
    const isStored =
      !submitted || app.nutrition.conflicts.attachNutritionDraftConflict(submitted, false).persisted
    if (!isStored) this.end({ error: NUTRITION_POST_WRITE_DRAFT_STORAGE_ERROR, message: null })
    else this.end(error === null ? {} : { error, message: null })
  }

  /** The order is on the page: the draft goes, unless the coach has typed on. */
  private settleDraft(
    submitted: NutritionCoachDraft,
    successMessage: string,
  ): { error: string | null; message: string | null } {
    const { app } = this
    const { nutritionDrafts } = app.state
    const held = findNutritionDraft(nutritionDrafts, submitted.key)
    const isNewer = held !== null && !areNutritionCoachDraftsEqual(held, submitted)
    const kept = isNewer ? { ...held, hasVersionConflict: true } : null
    app.setQuietly({ nutritionDrafts: replaceNutritionDraft(nutritionDrafts, submitted.key, kept) })
    if (app.nutrition.draftStore.persistNutritionDrafts(true, submitted.key)) {
      const addition = isNewer
        ? ' Есть более новые несохранённые правки — проверьте их на фоне актуальной версии.'
        : ''
      return this.praise(successMessage + addition)
    }
    return app.nutrition.conflicts.attachNutritionDraftConflict(submitted, true).persisted
      ? {
          error: null,
          message: `${successMessage} Черновик оставлен заблокированным для контрольной сверки.`,
        }
      : { error: NUTRITION_POST_WRITE_DRAFT_STORAGE_ERROR, message: null }
  }

  /** The mistake in another menu, which keeps that one from the phone, is still told of. */
  private praise(message: string): { error: string | null; message: string } {
    return { error: this.app.nutrition.draftStore.getStorageError(), message }
  }

  /** Also for a user who has gone on to another day: a write is theirs wherever they look. */
  private end(said: { error?: string | null; message?: string | null }): void {
    this.operation.end(said)
  }
}

/** The server may name the dish. */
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
