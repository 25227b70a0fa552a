/*
 * Moves an order through the canteen: accepting makes the sent version the published one, and
 * issuing then works on meals of that version. Both routes take the canteen from the account of
 * the user and look the order up through `requireCanteenOrder` before they change it. Each change
 * also names the version the canteen has seen, so a menu that was replaced meanwhile is refused.
 */
import { type Context, Hono } from 'hono'
import { NUTRITION_ISSUED_MEALS_REFUSAL } from '../../../src/lib/nutrition/messages'
import { type AuthenticatedEnv, requireOwnCanteenId } from '../../access'
import { Refusal } from '../../http-error'
import { readInput } from '../../input'
import { findMealProgress, findVersion, withVersionStatus } from '../../nutrition/order'
import { requireVerifiedRecipes } from '../../nutrition/recipe'
import { type Records, requireCurrentVersion, type ServerOrder } from '../../records'
import type { Server } from '../../server'

/**
 * Lets a canteen accept menus and issue meals. The responses don't contain the order, because the order
 * identifies the athlete.
 */
export function nutritionKitchenRoutes({ records, respondIdempotently }: Server): Hono<AuthenticatedEnv> {
  const routes = new Hono<AuthenticatedEnv>()

  routes.post('/nutrition/orders/:orderId/accept', async c => {
    const canteenId = requireOwnCanteenId(c, records)
    const input = await readInput(c)
    return respondIdempotently(c, () => {
      const order = requireCanteenOrder(c, records, canteenId)
      acceptOrder(records, order, input.integer('expectedVersion', 1, 1_000_000))
      return { status: 'accepted' }
    })
  })

  routes.post('/nutrition/orders/:orderId/meals/:mealId/issue', async c => {
    const canteenId = requireOwnCanteenId(c, records)
    const input = await readInput(c)
    const issue = () => {
      const order = requireCanteenOrder(c, records, canteenId)
      issueMeal(records, order, c.req.param('mealId'), input.integer('expectedVersion', 1, 1_000_000))
      return { issueStatus: 'issued' }
    }
    return respondIdempotently(c, issue, input.optionalText('clientRequestId') || undefined)
  })

  return routes
}

/**
 * Answers 404 for an order of another canteen too, so its existence isn't revealed.
 */
function requireCanteenOrder(c: Context, records: Records, canteenId: string): ServerOrder {
  const order = records.find('nutrition-order', c.req.param('orderId') ?? '')
  if (order?.canteenId !== canteenId) throw new Refusal(404, 'Nutrition order was not found')
  return order
}

/**
 * Makes the accepted version the active one. Throws a 409 if the canteen has already issued a meal of the
 * version that is active now.
 */
function acceptOrder(records: Records, order: ServerOrder, version: number): void {
  // If nothing is waiting, 0 is compared below. The request can't match it, because
  // `expectedVersion` starts at 1.
  const sent = order.versions.find(({ status }) => status === 'sent')
  requireCurrentVersion(sent?.version ?? 0, version)
  // Sending has checked the recipes already, but a coach may have retired one since then.
  if (sent) requireVerifiedRecipes(records, sent.menu)
  const activeVersion = findVersion(order, order.publishedVersion)
  if (
    activeVersion?.menu.meals.some(({ id }) => findMealProgress(records, order, id)?.issueStatus === 'issued')
  ) {
    throw new Refusal(409, NUTRITION_ISSUED_MEALS_REFUSAL)
  }
  // Both status changes go into one save. If version 2 is active and version 3 was sent, 2 becomes
  // `superseded`, 3 becomes `accepted` and `publishedVersion` becomes 3.
  const replaced = activeVersion ? withVersionStatus(order, activeVersion.version, 'superseded') : order
  records.save('nutrition-order', {
    ...withVersionStatus(replaced, version, 'accepted'),
    publishedVersion: version,
  })
}

/**
 * Records that the canteen has handed out a meal of the active version. A second issue is refused,
 * because saving again would reset the athlete's answer to null.
 */
function issueMeal(records: Records, order: ServerOrder, mealId: string, version: number): void {
  requireCurrentVersion(order.publishedVersion ?? 0, version)
  const meals = findVersion(order, version)?.menu.meals ?? []
  if (!meals.some(({ id }) => id === mealId)) throw new Refusal(404, 'Meal was not found in this order')
  if (findMealProgress(records, order, mealId)?.issueStatus === 'issued') {
    throw new Refusal(409, 'Этот приём пищи отмечен раньше. Обновите данные.')
  }
  // The ID has no version in it, so there is one progress record for a meal of an order.
  // `acceptOrder` refuses to replace a version with issued meals, which keeps this record tied to
  // the menu it was issued from.
  const id = `${order.id}:${mealId}`
  records.save('meal-progress', { id, mealId, issueStatus: 'issued', intakeStatus: null })
}
