/*
 * Stores the athlete's answer in the `meal-progress` record of a meal. That record appears when
 * the canteen issues the meal, so an answer is possible only after that, and it must name the
 * version that the canteen has accepted.
 */
import { Hono } from 'hono'
import { type AuthenticatedEnv, requireAthleteId } from '../../access'
import { Refusal } from '../../http-error'
import { readInput } from '../../input'
import { findMealProgress, findVersion } from '../../nutrition/order'
import { requireCurrentVersion } from '../../records'
import type { Server } from '../../server'

const INTAKES = ['full', 'partial', 'none'] as const

/** Lets athletes enter how much of a meal they have eaten. They can correct this later. */
export function nutritionIntakeRoutes({ records, respondIdempotently }: Server): Hono<AuthenticatedEnv> {
  const routes = new Hono<AuthenticatedEnv>()

  routes.post('/nutrition/orders/:orderId/meals/:mealId/intake', async c => {
    const athleteId = requireAthleteId(c, 'Only athlete accounts can say what they have eaten')
    const input = await readInput(c)
    const saveIntake = () => {
      const order = records.find('nutrition-order', c.req.param('orderId'))
      // An unknown order gives `undefined` here, so it gets the same 404 as the order of another
      // athlete.
      if (order?.athleteId !== athleteId) throw new Refusal(404, 'Nutrition order was not found')
      const intakeStatus = input.oneOf('status', INTAKES)
      // Before the first acceptance the current version counts as 0, which the smallest allowed
      // `expectedVersion`, 1, can't match.
      requireCurrentVersion(order.publishedVersion ?? 0, input.integer('expectedVersion', 1, 1_000_000))

      const meals = findVersion(order, order.publishedVersion)?.menu.meals ?? []
      const meal = meals.find(({ id }) => id === c.req.param('mealId'))
      if (!meal) throw new Refusal(404, 'Meal was not found in this order')
      const progress = findMealProgress(records, order, meal.id)
      if (progress?.issueStatus !== 'issued') {
        throw new Refusal(409, 'Отметка станет доступна, когда столовая отдаст этот приём пищи.')
      }
      // Spreading the record keeps its issue status, and a later answer replaces the earlier one.
      records.save('meal-progress', { ...progress, intakeStatus })
      return { intakeStatus }
    }
    return respondIdempotently(c, saveIntake, input.optionalText('clientRequestId') || undefined)
  })

  return routes
}
