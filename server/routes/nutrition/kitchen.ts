import { type Context, Hono } from 'hono'
import { requireKitchen, type SignedIn } from '../../access'
import { readInput } from '../../input'
import { findMealProgress, findVersion, setOrderVersionStatus } from '../../nutrition/order'
import { refuseRetiredRecipes } from '../../nutrition/recipe'
import { expectVersion, type Records, type ServerOrder } from '../../records'
import { Refusal } from '../../refusal'
import type { Server } from '../../server'

/** What a canteen does with its orders. No answer holds an order: it would name the athlete. */
export function nutritionKitchenRoutes({ records, once }: Server): Hono<SignedIn> {
  const routes = new Hono<SignedIn>()

  routes.post('/nutrition/orders/:orderId/accept', async c => {
    const canteenId = requireKitchen(c, records)
    const input = await readInput(c)
    return once(c, () => {
      const order = findKitchenOrder(c, records, canteenId)
      acceptOrder(records, order, input.whole('expectedVersion', 1, 1_000_000))
      return { status: 'accepted' }
    })
  })

  routes.post('/nutrition/orders/:orderId/meals/:mealId/issue', async c => {
    const canteenId = requireKitchen(c, records)
    const input = await readInput(c)
    const issue = () => {
      const order = findKitchenOrder(c, records, canteenId)
      issueMeal(records, order, c.req.param('mealId'), input.whole('expectedVersion', 1, 1_000_000))
      return { issueStatus: 'issued' }
    }
    return once(c, issue, input.note('clientRequestId') || undefined)
  })

  return routes
}

function findKitchenOrder(c: Context, records: Records, canteenId: string): ServerOrder {
  const order = records.find('nutrition-order', c.req.param('orderId') ?? '')
  if (order?.canteenId !== canteenId) throw new Refusal(404, 'Nutrition order was not found')
  return order
}

/** The accepted version takes the place of the one in force, unless someone has had a meal of that one. */
function acceptOrder(records: Records, order: ServerOrder, version: number): void {
  const sent = order.versions.find(({ status }) => status === 'sent')
  expectVersion(sent?.version ?? 0, version)
  if (sent) refuseRetiredRecipes(records, sent.menu)
  const inForce = findVersion(order, order.publishedVersion)
  if (inForce?.menu.meals.some(({ id }) => findMealProgress(records, order, id)?.issueStatus === 'issued')) {
    throw new Refusal(409, 'Питание по действующей версии уже начали выдавать: новую версию принять нельзя.')
  }
  const replaced = inForce ? setOrderVersionStatus(order, inForce.version, 'superseded') : order
  records.save('nutrition-order', {
    ...setOrderVersionStatus(replaced, version, 'accepted'),
    publishedVersion: version,
  })
}

function issueMeal(records: Records, order: ServerOrder, mealId: string, version: number): void {
  expectVersion(order.publishedVersion ?? 0, version)
  const meals = findVersion(order, version)?.menu.meals ?? []
  if (!meals.some(({ id }) => id === mealId)) throw new Refusal(404, 'Meal was not found in this order')
  if (findMealProgress(records, order, mealId)?.issueStatus === 'issued') {
    throw new Refusal(409, 'Этот приём пищи отмечен раньше. Обновите данные.')
  }
  const id = `${order.id}:${mealId}`
  records.save('meal-progress', { id, mealId, issueStatus: 'issued', intakeStatus: null })
}
