import { getNutritionOrderCanteenId } from '../../../lib/nutrition/day-rules'
import { createNutritionMutationId } from '../../../lib/nutrition/mutations'
import type { MobileApp } from '../../app/mobile-app'

/** What the staff of a canteen confirm: that they cook a menu, and that a meal was handed out. */
export class KitchenActions {
  constructor(private readonly app: MobileApp) {}

  async acceptNutritionOrder(orderId: string, expectedVersion: number): Promise<void> {
    if (!this.isCanteen('Принять заказ может только сотрудник столовой.')) return
    const { nutrition, state } = this.app
    await nutrition.writes.runNutritionMutation(
      'Заказ принят столовой.',
      api => api.acceptNutritionOrder(orderId, expectedVersion, createNutritionMutationId('accept')),
      null,
      { recipeConflictCanteenId: getNutritionOrderCanteenId(state.data.nutrition, orderId) },
    )
  }

  async issueNutritionMeal(orderId: string, mealId: string, expectedVersion: number): Promise<void> {
    if (!this.isCanteen('Отметить выдачу может только сотрудник столовой.')) return
    await this.app.nutrition.writes.runNutritionMutation(
      'Выдача отмечена. Спортсмен отдельно подтвердит, что было съедено.',
      api => {
        const clientRequestId = createNutritionMutationId('issue')
        return api.issueNutritionMeal(orderId, mealId, { clientRequestId, expectedVersion })
      },
      null,
      { isAboutMeal: true },
    )
  }

  private isCanteen(refusal: string): boolean {
    if (this.app.state.session.user?.role === 'canteen') return true
    this.app.update({ error: refusal, message: null })
    return false
  }
}
