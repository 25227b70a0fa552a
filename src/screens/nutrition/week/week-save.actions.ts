/*
 * Sends a week's changed drafts, or a template built from its days, to the server and brings the
 * answer back into the week state. Both saves take the same path: capture the open form, check the
 * content, store an idempotency key with the workspace, set `saving`, and call the API. Success
 * then goes to an apply method and failure to `fail`; both clear `saving` and end the operation.
 * The key has to be stored before the request starts, and the answer is dropped if the signed-in
 * user is no longer the one who began the save.
 */
import { MobileApiError } from '../../../api/request'
import { formatShortDate } from '../../../lib/dates'
import { toFriendlyError } from '../../../lib/friendly-error'
import { getOrCreateNutritionIntent } from '../../../lib/nutrition/mutations'
import {
  findNutritionDraftError,
  findUnsafeFieldLocation,
  type NutritionDraftError,
} from '../../../lib/nutrition/order/draft-validation'
import { containsUnsafeNutritionText } from '../../../lib/nutrition/safety/unsafe-text'
import { getDailyTargetFormKey } from '../../../lib/nutrition/targets/daily-target-form'
import { nutritionWeekDates, nutritionWeekKey } from '../../../lib/nutrition/week/week'
import { getNutritionWeekDayDraft, isNutritionWeekDayUndecided } from '../../../lib/nutrition/week/week-days'
import { createNutritionWeekInput } from '../../../lib/nutrition/week/week-input'
import { isNutritionTemplate, readNutritionWeek } from '../../../lib/nutrition/week/week-responses'
import { createNutritionTemplateDays } from '../../../lib/nutrition/week/week-templates'
import { applySavedNutritionWeek } from '../../../lib/nutrition/week/week-workspace'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { NutritionWeekWorkspace } from '../../../types/nutrition-week'
import type { MobileApp } from '../../app/mobile-app'
import { isOnline } from '../../common/online'
import { scrollToCenterAndFocus } from '../../common/scroll-to'
import { beginOperation, type UserOperation } from '../../common/user-operation'
import { describeNutritionDraftError, scrollToInvalidField } from '../order/invalid-field'

/**
 * The longest accepted name after trimming: 100 characters pass, 101 are refused. The name field
 * in the tools view has the same limit.
 */
const MAX_TEMPLATE_NAME_LENGTH = 100
/**
 * Replaces the general storage error in `applySavedWeek`, because at that point the server already
 * has the week and only the local copy is behind.
 */
const WEEK_NOT_CLEARED_MESSAGE =
  'Неделя сохранена на сервере, но локальный черновик очистить не удалось. Обновите данные перед повторной правкой.'

/**
 * Saves the open week, or a template made from it, to the server. Unsaved changes stay in local storage until
 * the server has confirmed them.
 */
export class WeekSaveActions {
  constructor(private readonly app: MobileApp) {}

  async saveNutritionWeek(): Promise<void> {
    const { app } = this
    const workspace = this.captureWeek()
    // Stops without a message when `captureWeek` returns null or the week's server response isn't
    // there.
    if (!workspace || !app.nutrition.nutritionUi.week.response) return
    const drafts = Object.values(workspace.drafts)
    if (drafts.length === 0) {
      return app.refuse(`Нет изменённых дней для сохранения.${this.describeUnsavedTargets(workspace)}`)
    }
    // The keys of `drafts` are dates. One undecided day holds back the whole week, and the first
    // one found is shown to the coach.
    const undecided = Object.keys(workspace.drafts).find(date =>
      isNutritionWeekDayUndecided(app.nutrition.nutritionUi.week, date),
    )
    if (undecided) {
      app.nutrition.week.days.setSelectedDay(undecided)
      const error = `${formatShortDate(undecided)}: день изменился на сервере. Решите, что станет с вашими правками, и сохраните неделю ещё раз.`
      app.refuse(error)
      scrollToCenterAndFocus(app.root.querySelector<HTMLElement>('[data-nutrition-week-undecided] summary'))
      return
    }
    // Checks the changed days only, and stops at the first invalid one, so the coach corrects one
    // day at a time. Nothing has been stored or sent for this attempt yet.
    for (const draft of drafts) {
      const error = findNutritionDraftError(draft)
      if (!error) continue
      this.showDayError(draft, error)
      return
    }

    const input = createNutritionWeekInput(workspace)
    // The stored intent is passed in so that it can be reused. Its idempotency key lets the server
    // recognise a repeated request.
    const mutationIntent = getOrCreateNutritionIntent(workspace.mutationIntent, input, 'week')
    // Must come before `begin`: if the key can't be stored, the method leaves while `saving` is
    // still false, and no request is made.
    if (!this.saveIntent({ mutationIntent })) return
    const operation = this.begin()
    try {
      // Awaited before the request, so a rejection here goes to `catch` and the week isn't sent.
      // Days that the check changes come back through the callback and are kept as drafts.
      await app.nutrition.restrictions.checkBeforeSave(drafts, changed => this.saveChangedDays(changed))
      const body = await operation.owner.api.saveNutritionWeek(input, mutationIntent.idempotencyKey)
      if (!operation.owner.isCurrent()) return
      // Throws if the answer doesn't belong to the sent week. The `catch` below then reports it
      // like a failed request, and the drafts stay.
      this.applySavedWeek(operation, workspace, body?.nutritionWeek)
      app.nutrition.restrictions.markOutdated()
      app.nutrition.day.refreshNutritionData(true)
    } catch (error) {
      // Status 409 means a conflict with the server's version. It gets its own message, because
      // repeating the save doesn't help until the week is refreshed.
      const isChanged = error instanceof MobileApiError && error.statusCode === 409
      this.fail(
        operation,
        isChanged
          ? 'Неделя изменилась на сервере. Ничего не перезаписано; локальные правки сохранены. Обновите неделю и сравните версии.'
          : toFriendlyError(error),
      )
      // Scrolls to the refresh button, which is in a section that may be collapsed. The week can't be saved
      // without a refresh.
      const refresh = isChanged && app.root.querySelector<HTMLElement>('[data-nutrition-week-refresh]')
      if (refresh && operation.owner.isCurrent()) scrollToCenterAndFocus(refresh)
    }
  }

  /**
   * The tuple type requires at least one draft, so `first` exists and its day can be opened.
   * Drafts outside the open week are ignored by `rememberNutritionWeekDraft`.
   */
  private saveChangedDays([first, ...others]: [NutritionCoachDraft, ...NutritionCoachDraft[]]): void {
    const { week } = this.app.nutrition
    for (const draft of [first, ...others]) week.rememberNutritionWeekDraft(draft)
    week.days.setSelectedDay(first.serviceDate)
  }

  /**
   * Selects the day before scrolling, because the field is looked up in the page by the draft's
   * key and the error's place.
   */
  private showDayError({ key, serviceDate }: NutritionCoachDraft, error: NutritionDraftError): void {
    const { app } = this
    app.nutrition.week.days.setSelectedDay(serviceDate)
    app.refuse(`${formatShortDate(serviceDate)}: ${describeNutritionDraftError(error)}`)
    scrollToInvalidField(app.root, key, error.place)
  }

  async saveNutritionWeekTemplate(): Promise<void> {
    const { app } = this
    const workspace = this.captureWeek()
    if (!workspace) return
    const name = app.root.querySelector<HTMLInputElement>('[data-nutrition-template-name]')?.value.trim()
    // A missing input gives `undefined` and is refused in the same way as a blank name.
    if (!name || name.length > MAX_TEMPLATE_NAME_LENGTH)
      return app.refuse('Введите название шаблона, до 100 символов.')
    const { canteenId, startDate } = workspace
    const { week } = app.nutrition.nutritionUi
    const dates = nutritionWeekDates(startDate)
    const days = createNutritionTemplateDays(week, dates)
    const text = 'Заполните безопасное меню перед сохранением шаблона.'
    const unsafe = days.find(({ menu }) => containsUnsafeNutritionText(menu))
    // `dayOffset` is an index into `dates`: offset 2 is the third day of the week. Without a draft
    // for that date there is no field to show, and the general check further down refuses the
    // template instead.
    const draft = unsafe && getNutritionWeekDayDraft(week, dates[unsafe.dayOffset] ?? '')
    if (draft) {
      // Ignores the notes, because a template doesn't contain them.
      this.showDayError(draft, { text, place: findUnsafeFieldLocation({ ...draft, restrictionNotes: '' }) })
      return
    }
    // Also covers what the search by day can't: a week with nothing to copy and unsafe text in the
    // name itself.
    if (days.length === 0 || containsUnsafeNutritionText([name, days])) return app.refuse(text)

    const input = { name, canteenId, days }
    const intent = getOrCreateNutritionIntent(workspace.templateMutationIntent, input, 'template')
    // Compares object identity: getting the stored intent back means that this is another attempt
    // at the same template. The question about duplicate names is then skipped, since the earlier
    // attempt may have created that very template.
    const isRepeat = intent === workspace.templateMutationIntent
    const isKnown = week.templates.some(template => template.name.toLowerCase() === name.toLowerCase())
    const question = `Шаблон «${name}» уже есть. Сохранить ещё один с тем же названием?`
    // Asked before the intent is stored, so declining leaves the workspace without a new key.
    if (isKnown && !isRepeat && !confirm(question)) return
    if (!this.saveIntent({ templateMutationIntent: intent })) return
    const operation = this.begin()
    try {
      const body = await operation.owner.api.createNutritionWeeklyTemplate(input, intent.idempotencyKey)
      if (operation.owner.isCurrent()) this.applySavedTemplate(operation, body?.template)
    } catch (error) {
      this.fail(operation, toFriendlyError(error))
    }
  }

  /**
   * Reads the open day from the form and returns the week. Returns null if nothing can be sent now. Doesn't
   * store the week: `saveIntent` does that.
   */
  private captureWeek(): NutritionWeekWorkspace | null {
    const { nutrition, state } = this.app
    if (state.isBusy || !isOnline(state) || nutrition.nutritionUi.week.saving) return null
    nutrition.week.captureOpenDay()
    // Read only after `captureOpenDay`, which can replace the workspace. A reference taken earlier
    // would lack the latest typing.
    return nutrition.nutritionUi.week.workspace
  }

  /**
   * Stores the idempotency key with the week, because a repetition after a restart must use the same key.
   * Returns false if the storage is full.
   */
  private saveIntent(
    intent: Partial<Pick<NutritionWeekWorkspace, 'mutationIntent' | 'templateMutationIntent'>>,
  ): boolean {
    const { nutrition } = this.app
    const { workspace } = nutrition.nutritionUi.week
    if (!workspace) return false
    // Merges into the current workspace, so the intent of the other kind of save is kept. The copy
    // is a new object, which matters because `persistNutritionWeek` skips a workspace identical to
    // the stored one.
    nutrition.week.changeWeek({ workspace: { ...workspace, ...intent } })
    return nutrition.week.persistNutritionWeek()
  }

  /**
   * Weeks and templates share the `saving` flag, so neither can start while the other is running.
   * Every call must be followed by an apply method or `fail`, which reset the flag.
   */
  private begin(): UserOperation {
    this.app.nutrition.week.changeWeek({ saving: true })
    return beginOperation(this.app, 'saveNutritionWeek')
  }

  private applySavedWeek(operation: UserOperation, sent: NutritionWeekWorkspace, body: unknown): void {
    const { nutrition } = this.app
    const response = readNutritionWeek(body, sent)
    if (!response) throw new Error('Сервер вернул другую неделю. Повторите сохранение с тем же ключом.')
    // Reads the workspace again, because the coach may have opened another week during the
    // request. In that case the other week's drafts and response are left alone. Otherwise the
    // current workspace is merged with the drafts as they were sent.
    const { workspace } = nutrition.nutritionUi.week
    if (workspace && nutritionWeekKey(workspace) === nutritionWeekKey(sent)) {
      nutrition.week.changeWeek({
        response,
        workspace: applySavedNutritionWeek(workspace, sent.drafts, response),
      })
    }
    nutrition.week.changeWeek({ saving: false })
    // `persistNutritionWeek` has just set its own error here, so this assignment must come after
    // it.
    if (!nutrition.week.persistNutritionWeek()) nutrition.week.storageError = WEEK_NOT_CLEARED_MESSAGE
    operation.end({
      error: nutrition.week.storageError,
      message: `Неделя сохранена как черновики. Для отправки столовой откройте каждый день; спортсмену меню ещё не опубликовано.${this.describeUnsavedTargets(sent)}`,
    })
  }

  /**
   * Returns a hint if daily targets of this week have unsaved changes. They are saved separately for each
   * day, which is easy to overlook.
   */
  private describeUnsavedTargets({ athleteId, startDate }: NutritionWeekWorkspace): string {
    // The hint starts with a space because callers append it to a finished sentence. With no
    // unsaved targets it is empty and the message stays as it is.
    const formNames = this.app.nutrition.unsavedForms.listNames()
    const dates = nutritionWeekDates(startDate).filter(date =>
      formNames.includes(getDailyTargetFormKey(athleteId, date)),
    )
    return dates.length > 0
      ? ` Суточные цели не сохранены: ${dates.map(formatShortDate).join(', ')}. Сохраните их в карточке цели.`
      : ''
  }

  private applySavedTemplate(operation: UserOperation, body: unknown): void {
    const { nutrition } = this.app
    const { templates, workspace } = nutrition.nutritionUi.week
    // False for a malformed body and for a template of a canteen other than the open week's. The
    // list of templates is then left unchanged.
    const isOfCanteen = isNutritionTemplate(body) && body.canteenId === workspace?.canteenId
    // Removing the same id first keeps a repeated save from listing the template twice. Clearing
    // the intent means that the next template save isn't taken for a repetition of this one.
    nutrition.week.changeWeek({
      saving: false,
      templates: isOfCanteen ? [...templates.filter(({ id }) => id !== body.id), body] : templates,
      workspace: workspace && { ...workspace, templateMutationIntent: null },
    })
    nutrition.week.persistNutritionWeek()
    const message = 'Личный шаблон сохранён на сервере без спортсмена, целей, заметок и подтверждений.'
    operation.end({ message })
  }

  private fail(operation: UserOperation, error: string): void {
    // For a user who is no longer current, neither the week state nor the message is touched.
    // Otherwise drafts and intents remain in the workspace, so the next attempt can use the same
    // key.
    if (!operation.owner.isCurrent()) return
    this.app.nutrition.week.changeWeek({ saving: false })
    operation.end({ error, message: null })
  }
}
