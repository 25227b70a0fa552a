import { type Context, Hono } from 'hono'
import { isNutritionVersionReadyToSend } from '../../../src/lib/nutrition/order/version-ready'
import type { MobileUser } from '../../../src/types/session'
import { requireCoach, requireTeamAthlete, type SignedIn } from '../../access'
import { type Input, readInput } from '../../input'
import {
  addOrderVersion,
  createEmptyOrder,
  findOrderAt,
  findVersion,
  setOrderVersionStatus,
} from '../../nutrition/order'
import { refuseRetiredRecipes } from '../../nutrition/recipe'
import { expectVersion, type Records, type ServerOrder } from '../../records'
import { Refusal } from '../../refusal'
import type { Server } from '../../server'

/** What a coach does with an athlete's menu: write it, write it anew, send it to the kitchen. */
export function nutritionOrderRoutes(server: Server): Hono<SignedIn> {
  const { records, once } = server
  const routes = new Hono<SignedIn>()

  routes.post('/nutrition/orders', async c => {
    const coach = requireCoach(c)
    const input = await readInput(c)
    return once(c, () => ({ order: createOrder(server, coach, input) }))
  })

  routes.post('/nutrition/orders/:orderId/versions', async c => {
    const coach = requireCoach(c)
    const input = await readInput(c)
    return once(c, () => {
      const order = findExpectedOrder(c, records, input)
      return { order: addOrderVersion(server, coach, order, input) }
    })
  })

  routes.post('/nutrition/orders/:orderId/send', async c => {
    requireCoach(c)
    const input = await readInput(c)
    return once(c, () => ({ order: sendOrder(records, findExpectedOrder(c, records, input)) }))
  })

  return routes
}

function createOrder(server: Server, coach: MobileUser, input: Input): ServerOrder {
  const { records } = server
  const athleteId = requireTeamAthlete(input.text('athleteId'), records)
  const place = { athleteId, canteenId: input.text('canteenId'), serviceDate: input.day('serviceDate') }
  if (!records.find('canteen', place.canteenId)) throw new Refusal(404, 'Canteen was not found')
  if (findOrderAt(records, place)) {
    throw new Refusal(409, 'На этот день в этой столовой уже есть рацион. Обновите данные и дополните его.')
  }
  return addOrderVersion(server, coach, createEmptyOrder(place), input)
}

/** The order of the path, unless somebody has changed it since the coach saw it. */
function findExpectedOrder(c: Context, records: Records, input: Input): ServerOrder {
  const order = records.find('nutrition-order', c.req.param('orderId') ?? '')
  if (!order) throw new Refusal(404, 'Nutrition order was not found')
  expectVersion(order.currentVersion, input.whole('expectedVersion', 1, 1_000_000))
  return order
}

function sendOrder(records: Records, order: ServerOrder): ServerOrder {
  const version = findVersion(order, order.currentVersion)
  if (version?.status !== 'draft') throw new Refusal(409, 'Эта версия рациона уже отправлена в столовую.')
  if (!isNutritionVersionReadyToSend(version)) {
    throw new Refusal(400, 'Перед отправкой подтвердите ограничения, рецептуры и аллергены.')
  }
  refuseRetiredRecipes(records, version.menu)
  return records.save('nutrition-order', setOrderVersionStatus(order, version.version, 'sent'))
}
