import { Hono } from 'hono'
import { requireAthlete, type SignedIn } from '../../access'
import { readInput } from '../../input'
import { findMealProgress, findVersion } from '../../nutrition/order'
import { expectVersion } from '../../records'
import { Refusal } from '../../refusal'
import type { Server } from '../../server'

const INTAKES = ['full', 'partial', 'none'] as const

/** How much of a meal the athlete has eaten; a later mark corrects the earlier one. */
export function nutritionIntakeRoutes({ records, once }: Server): Hono<SignedIn> {
  const routes = new Hono<SignedIn>()

  routes.post('/nutrition/orders/:orderId/meals/:mealId/intake', async c => {
    const athleteId = requireAthlete(c, 'Only athlete accounts can say what they have eaten')
    const input = await readInput(c)
    const mark = () => {
      const order = records.find('nutrition-order', c.req.param('orderId'))
      if (order?.athleteId !== athleteId) throw new Refusal(404, 'Nutrition order was not found')
      const intakeStatus = input.oneOf('status', INTAKES)
      expectVersion(order.publishedVersion ?? 0, input.whole('expectedVersion', 1, 1_000_000))

      const meals = findVersion(order, order.publishedVersion)?.menu.meals ?? []
      const meal = meals.find(({ id }) => id === c.req.param('mealId'))
      if (!meal) throw new Refusal(404, 'Meal was not found in this order')
      const progress = findMealProgress(records, order, meal.id)
      if (progress?.issueStatus !== 'issued') {
        throw new Refusal(409, 'Отметка станет доступна, когда столовая отдаст этот приём пищи.')
      }
      records.save('meal-progress', { ...progress, intakeStatus })
      return { intakeStatus }
    }
    return once(c, mark, input.note('clientRequestId') || undefined)
  })

  return routes
}
