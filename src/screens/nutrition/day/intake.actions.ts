/*
 * Sends an athlete's own answer about a meal to the server through the shared runner for nutrition
 * mutations. Users with another role get a refusal before any request is started.
 */
import { getNutritionIntakeStatusLabel } from '../../../lib/nutrition/formats'
import { createNutritionMutationId } from '../../../lib/nutrition/mutations'
import type { NutritionIntakeStatus } from '../../../types/nutrition'
import type { MobileApp } from '../../app/mobile-app'

export class IntakeActions {
  constructor(private readonly app: MobileApp) {}

  /** Records how much of a meal the athlete has eaten. A later call replaces the earlier answer. */
  async recordNutritionMealIntake(
    orderId: string,
    mealId: string,
    expectedVersion: number,
    status: NutritionIntakeStatus,
  ): Promise<void> {
    const { app } = this
    if (app.state.session.user?.role !== 'athlete') {
      return app.refuse('Отметку о приёме пищи делает спортсмен.')
    }
    await app.nutrition.writes.runNutritionMutation(
      `${getNutritionIntakeStatusLabel(status)}. Отметка сохранена.`,
      api => {
        // expectedVersion was read from the pressed button, so the request names the version that
        // was on the screen, even if newer data has arrived since.
        const clientRequestId = createNutritionMutationId('intake')
        return api.recordNutritionMealIntake(orderId, mealId, { clientRequestId, expectedVersion, status })
      },
      null,
      { isAboutMeal: true },
    )
  }
}
