import { formatDate, todayValue } from '../../../lib/dates'
import {
  describeRestrictionsAddedByUpdate,
  listRestrictionsAddedByUpdate,
} from '../../../lib/nutrition/day/added-restrictions'
import { getNutritionOrderCanteenId, getNutritionSavedAt } from '../../../lib/nutrition/day/day-rules'
import { isIssued } from '../../../lib/nutrition/day/due-meal'
import { getNutritionMealTitle } from '../../../lib/nutrition/formats'
import { createNutritionMutationId } from '../../../lib/nutrition/mutations'
import { withNewAllergensInOrder } from '../../../lib/nutrition/recipes/new-allergens'
import { listNutritionMealWarnings } from '../../../lib/nutrition/safety/restriction-warnings'
import type { NutritionCanteenOrderView } from '../../../types/nutrition'
import type { MobileApp } from '../../app/mobile-app'
import { FULL_DATA_REFRESH_INTERVAL_MS, isWithinLast } from '../../reads/refresh-intervals'
import { IssueTaps } from './accidental-taps'

type MealToIssue = [orderId: string, mealId: string, expectedVersion: number]

const RESTRICTIONS_UNCHECKED_MESSAGE =
  'Не удалось проверить, не добавил ли тренер ограничение. Выдача не отмечена: повторите.'

/**
 * Actions of the canteen's staff: accepting an order and marking a meal as issued. Both do nothing if the
 * order or meal already has this status, because a double tap can reach a button that has not been rendered
 * again yet.
 */
export class KitchenActions {
  readonly taps = new IssueTaps()
  /**
   * The meal that the cook last tried to mark as issued, if the server has not confirmed it. When the cook
   * tries again, the next athlete's button may have moved to the same place.
   */
  private unconfirmedIssue: MealToIssue | null = null

  constructor(private readonly app: MobileApp) {}

  async acceptNutritionOrder(orderId: string, expectedVersion: number): Promise<void> {
    if (!this.checkCanteenRole('Принять заказ может только сотрудник столовой.')) return
    const { nutrition, state } = this.app
    const isAccepted = (): boolean => this.findOrder(orderId, expectedVersion)?.status === 'accepted'
    if (isAccepted()) return
    const seenWarnings = this.listShownWarnings(orderId, expectedVersion)
    await nutrition.writes.runNutritionMutation(
      'Заказ принят столовой.',
      async api => {
        await this.checkNewAllergens(orderId, expectedVersion, seenWarnings)
        return api.acceptNutritionOrder(orderId, expectedVersion, createNutritionMutationId('accept'))
      },
      null,
      {
        recipeConflictCanteenId: getNutritionOrderCanteenId(state.data.nutrition, orderId),
        getAlreadyDoneMessage: () => (isAccepted() ? 'Заказ уже принят столовой.' : null),
      },
    )
  }

  /**
   * Loads the latest recipes. Throws if a dish has an allergen that the order forbids and the cook has not
   * seen yet.
   */
  private async checkNewAllergens(orderId: string, version: number, seen: readonly string[]): Promise<void> {
    const { menuRecipes } = this.app.nutrition
    await menuRecipes.loadForMenu(this.findOrder(orderId, version)?.canteenId ?? '')
    const added = this.listWarnings(orderId, version).filter(warning => !seen.includes(warning))
    if (added.length > 0)
      throw new Error(`${added.join('. ')}. Заказ не принят: проверьте блюда и примите ещё раз.`)
  }

  /**
   * Returns the warnings that are visible on the screen. Data that arrived while the cook was tapping may not
   * be rendered yet.
   */
  private listShownWarnings(orderId: string, version: number): string[] {
    const buttons = [...this.app.root.querySelectorAll<HTMLElement>('[data-nutrition-accept]')]
    const card = buttons.find(({ dataset }) => dataset['nutritionAccept'] === orderId)?.closest('article')
    return this.listWarnings(orderId, version).filter(warning => card?.textContent?.includes(warning))
  }

  private listWarnings(orderId: string, version: number): string[] {
    const order = this.findOrder(orderId, version)
    if (!order) return []
    const catalog = this.app.nutrition.nutritionUi.catalogs.get(order.canteenId)?.catalog
    const { meals } = catalog ? withNewAllergensInOrder(catalog)(order) : order
    return meals.flatMap(meal => listNutritionMealWarnings(meal, order.kitchenRestrictionCodes))
  }

  async issueNutritionMeal(orderId: string, mealId: string, expectedVersion: number): Promise<void> {
    if (!this.checkCanteenRole('Отметить выдачу может только сотрудник столовой.')) return
    const isMealIssued = () => this.findMeal(orderId, mealId, expectedVersion)?.isIssued === true
    if (isMealIssued() || this.showFormerIssue() || !this.confirmOtherDate(orderId, mealId, expectedVersion))
      return
    // Treats all restrictions as not seen if a render was deferred, because the latest ones are then not
    // visible yet.
    const seenRestrictions = this.app.deferredTrainingRender
      ? []
      : this.listAddedRestrictions(orderId, expectedVersion)
    const response = await this.app.nutrition.writes.runNutritionMutation(
      'Выдача отмечена. Спортсмен отдельно подтвердит, что было съедено.',
      async api => {
        await this.checkNewRestrictions(orderId, expectedVersion, seenRestrictions)
        const clientRequestId = createNutritionMutationId('issue')
        return api.issueNutritionMeal(orderId, mealId, { clientRequestId, expectedVersion })
      },
      null,
      {
        isAboutMeal: true,
        getAlreadyDoneMessage: () => (isMealIssued() ? 'Выдача этого приёма пищи уже отмечена.' : null),
      },
    )
    this.unconfirmedIssue = response === null && !isMealIssued() ? [orderId, mealId, expectedVersion] : null
  }

  /** Marks a meal as issued, unless the tap seems to be accidental. */
  async issueByTap(tap: MouseEvent, ...meal: MealToIssue): Promise<void> {
    if (!this.taps.acceptsTap(tap)) {
      this.showIgnoredTap(...meal)
      return
    }
    await this.issueNutritionMeal(...meal)
    this.taps.ignoreRepeatedTaps(tap)
  }

  /**
   * Shows that the tap was ignored. Otherwise the cook would relate the last success message to this athlete.
   * Doesn't render the screen, because the button must not move under the thumb.
   */
  private showIgnoredTap(...tapped: MealToIssue): void {
    const { app } = this
    const { isIssued, meal, order } = this.findMeal(...tapped) ?? {}
    if (!order || !meal || isIssued) return
    const message = `Нажатие не засчитано: ${order.athleteServiceCode} ещё ждёт (${getNutritionMealTitle(meal)}).`
    app.setQuietly({ message })
    app.statusLines.updateStatusLines()
  }

  /**
   * If a refresh has shown that the last unconfirmed meal was issued after all, tells the cook and returns
   * true. The current tap was probably meant to repeat that attempt.
   */
  private showFormerIssue(): boolean {
    const former = this.unconfirmedIssue && this.findMeal(...this.unconfirmedIssue)
    this.unconfirmedIssue = null
    if (!former?.isIssued) return false
    const what = `${former.order.athleteServiceCode}, ${getNutritionMealTitle(former.meal)}`
    const message = `Предыдущая выдача уже отмечена: ${what}. Для следующей нажмите ещё раз.`
    this.app.update({ error: null, message })
    return true
  }

  /**
   * Refreshes the day. Throws if the coach has added a restriction that the cook has not seen, or if this
   * can't be checked.
   */
  private async checkNewRestrictions(
    orderId: string,
    version: number,
    seen: readonly string[],
  ): Promise<void> {
    const { nutrition, state } = this.app
    const { selectedDayDate } = state
    const refresh = () => nutrition.day.refreshNutritionData(true)
    // Tries again if another refresh has replaced the first one.
    const isFresh = (await refresh()) ?? (await refresh())
    // Also refuses if the user has switched to another day, because the loaded restrictions then belong to
    // that day.
    const isSameDay = state.selectedDayDate === selectedDayDate
    if (!isSameDay || !(isFresh || this.isDayRecentlyLoaded()))
      throw new Error(RESTRICTIONS_UNCHECKED_MESSAGE)
    const added = this.listAddedRestrictions(orderId, version).filter(code => !seen.includes(code))
    if (added.length === 0) return
    throw new Error(
      `${describeRestrictionsAddedByUpdate(added)} Выдача не отмечена: сначала сверьтесь с тренером.`,
    )
  }

  /** True if the day was loaded within the normal refresh interval. */
  private isDayRecentlyLoaded(): boolean {
    const savedAt = getNutritionSavedAt(this.app.state.data)
    return isWithinLast(FULL_DATA_REFRESH_INTERVAL_MS, Date.parse(savedAt ?? ''))
  }

  private listAddedRestrictions(orderId: string, version: number): string[] {
    const { nutrition } = this.app.state.data
    const order = this.findOrder(orderId, version)
    return order && nutrition?.role === 'canteen'
      ? listRestrictionsAddedByUpdate(nutrition.orders, order)
      : []
  }

  /**
   * Asks the cook for confirmation if the order is not for today. Issuing a meal can't be undone, and
   * afterwards the coach can't change this menu any more, even because of an allergy.
   */
  private confirmOtherDate(orderId: string, mealId: string, version: number): boolean {
    const { meal, order } = this.findMeal(orderId, mealId, version) ?? {}
    if (!order || !meal || order.serviceDate === todayValue()) return true
    return confirm(
      `Это не сегодняшний заказ. Отметить выдачу: ${getNutritionMealTitle(meal)}, ${formatDate(order.serviceDate)}? Снять отметку нельзя.`,
    )
  }

  private findMeal(...[orderId, mealId, version]: MealToIssue) {
    const order = this.findOrder(orderId, version)
    const meal = order?.meals.find(({ id }) => id === mealId)
    return order && meal ? { order, meal, isIssued: isIssued(meal) } : null
  }

  private findOrder(orderId: string, version: number): NutritionCanteenOrderView | undefined {
    const { nutrition } = this.app.state.data
    if (nutrition?.role !== 'canteen') return undefined
    return nutrition.orders.find(order => order.orderId === orderId && order.version === version)
  }

  private checkCanteenRole(refusal: string): boolean {
    if (this.app.state.session.user?.role === 'canteen') return true
    this.app.refuse(refusal)
    return false
  }
}
