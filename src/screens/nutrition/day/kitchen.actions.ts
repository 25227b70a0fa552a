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
import { IssueTaps } from './issue-taps'

type MealToIssue = [orderId: string, mealId: string, expectedVersion: number]

const UNCHECKED = 'Не удалось проверить, не добавил ли тренер ограничение. Выдача не отмечена: повторите.'

/**
 * What the staff of a canteen confirm: that they cook a menu, and that a meal was handed out. The page waits while a
 * finger is down, so the second tap of a double one can meet a button whose work is done: it does nothing.
 */
export class KitchenActions {
  readonly taps = new IssueTaps()
  /** Pressed last, and not confirmed: a cook who repeats it may meet the next athlete's button in its place. */
  private unconfirmed: MealToIssue | null = null

  constructor(private readonly app: MobileApp) {}

  async acceptNutritionOrder(orderId: string, expectedVersion: number): Promise<void> {
    if (!this.isCanteen('Принять заказ может только сотрудник столовой.')) return
    const { nutrition, state } = this.app
    const isAccepted = (): boolean => this.findOrder(orderId, expectedVersion)?.status === 'accepted'
    if (isAccepted()) return
    const seen = this.listShownWarnings(orderId, expectedVersion)
    await nutrition.writes.runNutritionMutation(
      'Заказ принят столовой.',
      async api => {
        await this.checkRecipes(orderId, expectedVersion, seen)
        return api.acceptNutritionOrder(orderId, expectedVersion, createNutritionMutationId('accept'))
      },
      null,
      {
        recipeConflictCanteenId: getNutritionOrderCanteenId(state.data.nutrition, orderId),
        describeDone: () => (isAccepted() ? 'Заказ уже принят столовой.' : null),
      },
    )
  }

  /** What the cook has read may have got another allergen since: nobody begins to cook it unseen. */
  private async checkRecipes(orderId: string, version: number, seen: readonly string[]): Promise<void> {
    const { menuRecipes } = this.app.nutrition
    await menuRecipes.readForMenu(this.findOrder(orderId, version)?.canteenId ?? '')
    const added = this.listWarnings(orderId, version).filter(warning => !seen.includes(warning))
    if (added.length > 0)
      throw new Error(`${added.join('. ')}. Заказ не принят: проверьте блюда и примите ещё раз.`)
  }

  /** Not those that came while the finger was down. */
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
    if (!this.isCanteen('Отметить выдачу может только сотрудник столовой.')) return
    const isHandedOut = () => this.findMeal(orderId, mealId, expectedVersion)?.isIssued === true
    if (isHandedOut() || this.tellOfFormer() || !this.isDayMeant(orderId, mealId, expectedVersion)) return
    // What came while the finger was down has not been drawn yet.
    const seen = this.app.deferredTrainingRender ? [] : this.listAddedRestrictions(orderId, expectedVersion)
    const answer = await this.app.nutrition.writes.runNutritionMutation(
      'Выдача отмечена. Спортсмен отдельно подтвердит, что было съедено.',
      async api => {
        await this.checkRestrictions(orderId, expectedVersion, seen)
        const clientRequestId = createNutritionMutationId('issue')
        return api.issueNutritionMeal(orderId, mealId, { clientRequestId, expectedVersion })
      },
      null,
      {
        isAboutMeal: true,
        describeDone: () => (isHandedOut() ? 'Выдача этого приёма пищи уже отмечена.' : null),
      },
    )
    this.unconfirmed = answer === null && !isHandedOut() ? [orderId, mealId, expectedVersion] : null
  }

  /** By a finger or a mouse, which may meet another button than the one it was on its way to. */
  async issueByTap(tap: MouseEvent, ...meal: MealToIssue): Promise<void> {
    if (!this.taps.isButtonMeant(tap)) {
      this.tellOfWaiting(...meal)
      return
    }
    await this.issueNutritionMeal(...meal)
    this.taps.note(tap)
  }

  /** Or the page would go on speaking of the athlete before. It is not drawn anew: the button stays under the thumb. */
  private tellOfWaiting(...tapped: MealToIssue): void {
    const { app } = this
    const { isIssued, meal, order } = this.findMeal(...tapped) ?? {}
    if (!order || !meal || isIssued) return
    const message = `Нажатие не засчитано: ${order.athleteServiceCode} ещё ждёт (${getNutritionMealTitle(meal)}).`
    app.setQuietly({ message })
    app.statusLines.show()
  }

  /** The answer was lost, and a refresh has brought since that the meal is out: that has to be said before the next one. */
  private tellOfFormer(): boolean {
    const former = this.unconfirmed && this.findMeal(...this.unconfirmed)
    this.unconfirmed = null
    if (!former?.isIssued) return false
    const what = `${former.order.athleteServiceCode}, ${getNutritionMealTitle(former.meal)}`
    const message = `Предыдущая выдача уже отмечена: ${what}. Для следующей нажмите ещё раз.`
    this.app.update({ error: null, message })
    return true
  }

  /** The coach may have forbidden something since the day was read: nothing is handed out before the cook has seen it. */
  private async checkRestrictions(orderId: string, version: number, seen: readonly string[]): Promise<void> {
    const { nutrition, state } = this.app
    const { selectedDayDate } = state
    const read = () => nutrition.day.refreshNutritionData(true)
    // A refresh in the background may have taken the place of the first read.
    const isFresh = (await read()) ?? (await read())
    // What another day forbids says nothing about this one.
    const isSameDay = state.selectedDayDate === selectedDayDate
    if (!isSameDay || !(isFresh || this.isKnownOfLate())) throw new Error(UNCHECKED)
    const added = this.listAddedRestrictions(orderId, version).filter(code => !seen.includes(code))
    if (added.length === 0) return
    throw new Error(
      `${describeRestrictionsAddedByUpdate(added)} Выдача не отмечена: сначала сверьтесь с тренером.`,
    )
  }

  /** What was read within the last refresh is as fresh as the page ever is. */
  private isKnownOfLate(): boolean {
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

  /** Nobody can take it back, and the coach cannot change that menu any more, not even for an allergy. */
  private isDayMeant(orderId: string, mealId: string, version: number): boolean {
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

  private isCanteen(refusal: string): boolean {
    if (this.app.state.session.user?.role === 'canteen') return true
    this.app.refuse(refusal)
    return false
  }
}
