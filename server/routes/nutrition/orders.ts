/*
 * Takes a menu from the coach's first draft to the canteen. Creating and changing both end in
 * `saveNextOrderVersion`, while sending changes the status of the newest version and adds none.
 * Changing and sending first pass `requireUnchangedOrder`, so two coaches who loaded the same
 * version can't overwrite each other unnoticed. The canteen's acceptance is a separate step, and
 * until then a sent version isn't the published one.
 */
import { type Context, Hono } from 'hono'
import { isNutritionVersionReadyToSend } from '../../../src/lib/nutrition/order/version-ready'
import type { MobileUser } from '../../../src/types/session'
import { type AuthenticatedEnv, requireCoach, requireTeamAthleteId } from '../../access'
import { Refusal } from '../../http-error'
import { type Input, readInput } from '../../input'
import {
  createEmptyOrder,
  findOrderByKey,
  findVersion,
  saveNextOrderVersion,
  withVersionStatus,
} from '../../nutrition/order'
import { requireVerifiedRecipes } from '../../nutrition/recipe'
import { type Records, requireCurrentVersion, type ServerOrder } from '../../records'
import type { Server } from '../../server'

/** Lets coaches write and change the menu of an athlete and send it to the canteen. */
export function nutritionOrderRoutes(server: Server): Hono<AuthenticatedEnv> {
  const { records, respondIdempotently } = server
  const routes = new Hono<AuthenticatedEnv>()

  routes.post('/nutrition/orders', async c => {
    const coach = requireCoach(c)
    const input = await readInput(c)
    return respondIdempotently(c, () => ({ order: createOrder(server, coach, input) }))
  })

  routes.post('/nutrition/orders/:orderId/versions', async c => {
    const coach = requireCoach(c)
    const input = await readInput(c)
    return respondIdempotently(c, () => {
      // Checked inside the callback, right before the save, so the version is compared with the
      // order that is about to change.
      const order = requireUnchangedOrder(c, records, input)
      return { order: saveNextOrderVersion(server, coach, order, input) }
    })
  })

  routes.post('/nutrition/orders/:orderId/send', async c => {
    requireCoach(c)
    const input = await readInput(c)
    return respondIdempotently(c, () => ({
      order: sendOrder(records, requireUnchangedOrder(c, records, input)),
    }))
  })

  return routes
}

/**
 * Starts a new order for an athlete, a canteen and a day, which together identify it. A second one
 * for the same three is refused, and the coach has to add a version to the existing order.
 */
function createOrder(server: Server, coach: MobileUser, input: Input): ServerOrder {
  const { records } = server
  const athleteId = requireTeamAthleteId(input.text('athleteId'), records)
  const key = { athleteId, canteenId: input.text('canteenId'), serviceDate: input.day('serviceDate') }
  if (!records.find('canteen', key.canteenId)) throw new Refusal(404, 'Canteen was not found')
  if (findOrderByKey(records, key)) {
    throw new Refusal(409, 'На этот день в этой столовой уже есть рацион. Обновите данные и дополните его.')
  }
  return saveNextOrderVersion(server, coach, createEmptyOrder(key), input)
}

/** Returns the order from the URL path. Throws a 409 if it has changed since the coach loaded it. */
function requireUnchangedOrder(c: Context, records: Records, input: Input): ServerOrder {
  const order = records.find('nutrition-order', c.req.param('orderId') ?? '')
  if (!order) throw new Refusal(404, 'Nutrition order was not found')
  // Compares with the newest version, including drafts. The canteen's routes compare with the sent
  // or published one.
  requireCurrentVersion(order.currentVersion, input.integer('expectedVersion', 1, 1_000_000))
  return order
}

/**
 * Hands the newest version to the canteen. The checks run from state to content: it must be a
 * draft, carry the coach's confirmations and use recipes that pass `requireVerifiedRecipes`.
 */
function sendOrder(records: Records, order: ServerOrder): ServerOrder {
  const version = findVersion(order, order.currentVersion)
  // Also refuses if no version was found, because `undefined` isn't `'draft'`.
  if (version?.status !== 'draft') throw new Refusal(409, 'Эта версия рациона уже отправлена в столовую.')
  if (!isNutritionVersionReadyToSend(version)) {
    throw new Refusal(400, 'Перед отправкой подтвердите ограничения, рецептуры и аллергены.')
  }
  requireVerifiedRecipes(records, version.menu)
  return records.save('nutrition-order', withVersionStatus(order, version.version, 'sent'))
}
