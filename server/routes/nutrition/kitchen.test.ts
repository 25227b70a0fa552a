/*
 * Follows an order from the sent menu through acceptance and issue to the athlete's answer, and
 * checks what each side sees on the way. Each test starts with a new team and one draft order at
 * version 1. `sendMenu` takes the version it builds on and leaves the next one sent, so
 * `sendMenu(orderId, 1)` is followed by `accept(2)`.
 */
import { beforeEach, expect, it } from 'vitest'
import { LUNCH, TeamAtTable } from '../../../tests/team-at-table'

let team: TeamAtTable
let orderId: string
beforeEach(async () => {
  team = new TeamAtTable()
  orderId = await team.createOrder()
})

const accept = async (expectedVersion: number) =>
  (await team.ask('stolovaya', `orders/${orderId}/accept`, { expectedVersion })).status
const issue = async (expectedVersion: number, clientRequestId: string, mealId = LUNCH.id) =>
  (
    await team.ask('stolovaya', `orders/${orderId}/meals/${mealId}/issue`, {
      expectedVersion,
      clientRequestId,
    })
  ).status
const enterIntake = async (status: string, login = 'artyom', expectedVersion = 2) =>
  (await team.ask(login, `orders/${orderId}/meals/${LUNCH.id}/intake`, { expectedVersion, status })).status

it('keeps the accepted menu active until the canteen accepts the newer version', async () => {
  // A draft is neither visible to the canteen nor open for acceptance.
  expect([await accept(1), await fetchOrders()]).toEqual([409, []])
  await team.sendMenu(orderId, 1)
  // Version 1 isn't the sent one, and version 2 can't be issued until it is accepted.
  expect([await accept(1), await issue(2, 'early'), await accept(2)]).toEqual([409, 409, 200])

  await team.sendMenu(orderId, 2)
  // Until version 3 is accepted, the canteen sees both: the menu it works from and the one waiting
  // for its answer.
  expect(await fetchOrders()).toMatchObject([
    { version: 2, status: 'accepted', isPublished: true, pendingUpdateVersion: 3 },
    { version: 3, status: 'sent', isPublished: false, pendingUpdateVersion: null },
  ])
  expect(await accept(3)).toBe(200)
  expect(await fetchOrders()).toMatchObject([{ version: 3, isPublished: true, pendingUpdateVersion: null }])
  expect(await issue(2, 'late')).toBe(409)
})

it('issues a meal once, and refuses a newer menu after that', async () => {
  await team.sendMenu(orderId, 1)
  await accept(2)
  // The unknown meal is refused and leaves nothing behind, so the real one can still be issued.
  expect([await issue(2, 'a', 'another'), await issue(2, 'b')]).toEqual([404, 200])
  // The first request is repeated after a lost response. The second one comes from another user.
  expect([await issue(2, 'b'), await issue(2, 'c')]).toEqual([200, 409])

  await team.sendMenu(orderId, 2)
  const refused = await team.ask('stolovaya', `orders/${orderId}/accept`, { expectedVersion: 3 })
  expect(refused).toMatchObject({ status: 409, body: { message: expect.stringMatching(/действующ.*выда/) } })
  // The issue shows on the accepted version 2, while the refused version 3 stays pending.
  const issued = (await fetchOrders()).map(({ meals }) => meals.map(({ progress }) => progress.issueStatus))
  expect(issued).toEqual([['issued'], ['pending']])
})

it('lets athletes enter and correct how much they have eaten, as soon as the meal was issued', async () => {
  const fetchIntake = async () => {
    const { orders } = await team.readDay('artyom', 'athlete')
    return orders.flatMap(({ status, meals }) => [status, ...meals.map(meal => meal.progress.intakeStatus)])
  }
  expect(await fetchIntake()).toEqual([])
  await team.sendMenu(orderId, 1)
  expect(await fetchIntake()).toEqual(['sent', null])
  await accept(2)
  expect(await enterIntake('full')).toBe(409)
  await issue(2, 'a')
  // In turn: a status that doesn't exist, an athlete who doesn't own the order, and an outdated
  // version.
  expect([
    await enterIntake('all'),
    await enterIntake('full', 'ilya'),
    await enterIntake('full', 'artyom', 1),
  ]).toEqual([400, 404, 409])
  expect([await enterIntake('full'), await enterIntake('partial'), await fetchIntake()]).toEqual([
    200,
    200,
    ['accepted', 'partial'],
  ])
})

it('hides the notes of the coach and the athlete from the canteen', async () => {
  await team.sendMenu(orderId, 1)
  const orders = JSON.stringify(await fetchOrders())
  // Proves that the menu arrived. An empty response would pass the checks below.
  expect(orders).toContain('Рис')
  for (const secret of ['гастрит', 'взвешивания', 'Только для тренера', 'artyom'])
    expect(orders).not.toContain(secret)
})

async function fetchOrders() {
  return (await team.readDay('stolovaya', 'canteen')).orders
}
