import { addDays } from '../../../lib/dates'
import { createNutritionDraftEntityId } from '../../../lib/nutrition/day/day-rules'
import { NUTRITION_DRAFT_FAULT_ERROR } from '../../../lib/nutrition/messages'
import { invalidateAllConfirmations } from '../../../lib/nutrition/order/draft-confirmations'
import {
  findNutritionDraft,
  rebaseNutritionDraft,
  replaceNutritionDraft,
} from '../../../lib/nutrition/order/draft-conflicts'
import { addRestrictions } from '../../../lib/nutrition/safety/known-restrictions'
import { copyNutritionDay } from '../../../lib/nutrition/week/copy-day'
import { nutritionWeekDates, nutritionWeekKey } from '../../../lib/nutrition/week/week'
import {
  countNamedDishes,
  getNutritionWeekDayDraft,
  getNutritionWeekDayToReplace,
  getNutritionWeekOrder,
  type OpenNutritionWeek,
} from '../../../lib/nutrition/week/week-days'
import { nutritionDraftFromTemplate } from '../../../lib/nutrition/week/week-templates'
import { withoutNutritionWeekDay } from '../../../lib/nutrition/week/week-workspace'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { MobileApp } from '../../app/mobile-app'
import type { NutritionWeekUi } from '../nutrition-ui'

const DAYS_OF_WEEK = 7
const createId = (): string => createNutritionDraftEntityId('item')

/** Copies, discards and moves whole days in the week planner. */
export class WeekDayActions {
  constructor(private readonly app: MobileApp) {}

  selectDay(date: string): void {
    const { app } = this
    if (!date || app.state.isBusy || !app.nutrition.week.captureActiveNutritionWeek()) return
    this.setSelectedDay(date)
    app.update({ error: null, message: null })
    app.nutrition.day.refreshNutritionData(true)
  }

  /**
   * Selects a day without rendering. Also selects the athlete of the open week again, because another one may
   * have been selected on a different screen.
   */
  setSelectedDay(date: string): void {
    const { workspace } = this.week
    if (workspace) this.app.setQuietly({ selectedAthleteId: workspace.athleteId, selectedDayDate: date })
  }

  copyDay(targetDate: string): void {
    const { app } = this
    if (!app.nutrition.week.captureActiveNutritionWeek()) return
    const source = getNutritionWeekDayDraft(this.week, app.state.selectedDayDate)
    const destination = getNutritionWeekDayToReplace(this.week, targetDate)
    if (!source || !destination || countNamedDishes(source) === 0) {
      app.refuse('Сначала заполните блюда выбранного дня.')
      return
    }
    app.nutrition.week.applyNutritionWeekDays([copyDayWithRestrictions(source, destination)])
  }

  applyTemplate(templateId: string): void {
    const { app, week } = this
    if (!app.nutrition.week.captureActiveNutritionWeek()) return
    const { workspace } = week
    const template = week.templates.find(({ id }) => id === templateId)
    if (!workspace || template?.canteenId !== workspace.canteenId) {
      app.refuse('Выберите шаблон текущей столовой.')
      return
    }
    const dates = nutritionWeekDates(workspace.startDate)
    const drafts = template.days.flatMap(({ dayOffset, menu }) => {
      const destination = getNutritionWeekDayToReplace(this.week, dates[dayOffset] ?? '')
      return destination ? [nutritionDraftFromTemplate(menu, destination, createId)] : []
    })
    // Ignores days that are empty in the template.
    app.nutrition.week.applyNutritionWeekDays(drafts.filter(isFilled))
  }

  /** Opens the next week and fills it with the menus of the current one. */
  async copyNutritionWeekForward(): Promise<void> {
    const { app } = this
    if (!app.nutrition.week.captureActiveNutritionWeek()) return
    const { response, saving, workspace } = this.week
    const { isBusy, isOnline } = app.state
    if (isBusy || saving || !isOnline || !workspace || !response) return
    const sources = nutritionWeekDates(workspace.startDate).map(date =>
      getNutritionWeekDayDraft(this.week, date),
    )
    if (!sources.some(isFilled)) return app.refuse('Сначала заполните хотя бы один день.')

    const next = { ...workspace, startDate: addDays(workspace.startDate, DAYS_OF_WEEK) }
    const owner = app.captureSignedInUser()
    await app.nutrition.week.opening.openNutritionWeek(next.startDate, next.canteenId, next.athleteId)
    await app.nutrition.restrictions.loadIfUnknown(next)
    const opened = this.week
    const isOpen = opened.workspace && nutritionWeekKey(opened.workspace) === nutritionWeekKey(next)
    if (!owner.isCurrent() || !isOpen || !opened.response) return
    const copies = nutritionWeekDates(next.startDate).flatMap((date, offset) => {
      const source = sources[offset]
      const destination = getNutritionWeekDayToReplace(opened, date)
      return isFilled(source) && destination ? [copyDayWithRestrictions(source, destination)] : []
    })
    app.nutrition.week.applyNutritionWeekDays(copies)
  }

  /** Discards the unsaved changes of the selected day, after asking the coach. */
  discardDay(): void {
    const { app } = this
    const { workspace } = this.week
    const question = 'Отбросить локальные правки только этого дня и начать с загруженной серверной версии?'
    if (!workspace || app.state.isBusy || !confirm(question)) return
    const left = withoutNutritionWeekDay(workspace, app.state.selectedDayDate)
    app.nutrition.week.changeWeek({ workspace: { ...left, mutationIntent: null } })
    app.setQuietly({ error: null, message: 'Открыта серверная версия дня.' })
    app.nutrition.week.persistNutritionWeek()
    app.render()
  }

  /**
   * Keeps the coach's changes although the order has a newer version on the server. They will be saved as the
   * version after it.
   */
  rebaseDay(): void {
    const { app } = this
    if (app.state.isBusy || !app.nutrition.week.captureActiveNutritionWeek()) return
    const { response, workspace } = this.week
    const draft = workspace?.drafts[app.state.selectedDayDate]
    const order = draft && getNutritionWeekOrder(response, draft.serviceDate)
    if (!workspace || !order) return
    const drafts = { ...workspace.drafts, [draft.serviceDate]: rebaseNutritionDraft(draft, order) }
    app.nutrition.week.changeWeek({ workspace: { ...workspace, drafts } })
    app.setQuietly({ error: null, message: 'Ваши правки станут новой версией. Подтвердите рацион заново.' })
    app.nutrition.week.persistNutritionWeek()
    app.render()
  }

  /**
   * Moves the coach's changes of the selected day from the week planner to the screen for a single day. This
   * is for an order that was sent to the canteen while the coach was editing: only that screen can save a new
   * version of it. Asks before it replaces other changes there.
   */
  moveDayToDayScreen(): void {
    const { app } = this
    const { response, workspace } = this.week
    const { isBusy, nutritionDrafts, selectedDayDate: date } = app.state
    const draft = workspace?.drafts[date]
    const order = getNutritionWeekOrder(response, date)
    if (isBusy || !draft || !order) return
    const question = 'На дневном экране уже есть ваши правки этого рациона. Заменить их правками недели?'
    if (findNutritionDraft(nutritionDrafts, order.id) && !confirm(question)) return

    const next = { ...rebaseNutritionDraft(draft, order), key: order.id }
    app.setQuietly({
      nutritionDrafts: replaceNutritionDraft(nutritionDrafts, order.id, invalidateAllConfirmations(next)),
    })
    const { draftStore } = app.nutrition
    const isStored = draftStore.persistNutritionDrafts(true, order.id)
    const error = draftStore.getStorageError()
    // Continues if the draft can't be stored only because of an input error: the coach can correct the error
    // on the screen for a single day.
    if (!isStored && error !== NUTRITION_DRAFT_FAULT_ERROR) {
      app.update({ error, message: null, nutritionDrafts })
      return
    }
    const left = withoutNutritionWeekDay(workspace, date)
    app.nutrition.week.changeWeek({ workspace: { ...left, mutationIntent: null } })
    const isMore = Object.keys(left.drafts).length > 0
    const message = `Ваши правки ждут на дневном экране.${isMore ? ' Остальные дни недели можно сохранить.' : ''}`
    app.setQuietly({ error, message })
    app.nutrition.week.persistNutritionWeek()
    app.render()
  }

  /** Opens the screen for a single day, and scrolls to the button that sends the menu. */
  async openDayForSending(): Promise<void> {
    const { app } = this
    const { workspace } = this.week
    if (app.state.isBusy || !workspace || !app.nutrition.week.captureActiveNutritionWeek()) return
    const { selectedDayDate: serviceDate } = app.state
    this.setSelectedDay(serviceDate)
    app.nutrition.changeUi({ section: 'orders' })
    app.update({
      error: null,
      message:
        'Дневной экран показывает сохранённую серверную версию. Локальные правки недели остаются отдельно; сначала сохраните их в разделе «Неделя столовой».',
    })
    const { day, orders } = app.nutrition
    const isShown = orders.scrollToSendButton({ ...workspace, serviceDate })
    const isRead = await day.refreshNutritionData(true)
    if (isRead && !isShown) orders.scrollToSendButton({ ...workspace, serviceDate })
  }

  private get week(): NutritionWeekUi & OpenNutritionWeek {
    return this.app.nutrition.week.getOpenWeek()
  }
}

/** Copies the dishes, and adds the restrictions of the source day to those of the destination. */
function copyDayWithRestrictions(
  source: NutritionCoachDraft,
  destination: NutritionCoachDraft,
): NutritionCoachDraft {
  return addRestrictions(copyNutritionDay(source, destination, createId), source.kitchenRestrictionCodes)
}

function isFilled(draft: NutritionCoachDraft | null | undefined): draft is NutritionCoachDraft {
  return Boolean(draft && countNamedDishes(draft) > 0)
}
