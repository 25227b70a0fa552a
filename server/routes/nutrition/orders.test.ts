import { beforeEach, expect, it } from 'vitest'
import { DISH, LUNCH, MENU, ORDER, TeamAtTable } from '../../../tests/team-at-table'

let team: TeamAtTable
beforeEach(() => {
  team = new TeamAtTable()
})

it('numbers the versions of an order, and refuses a change made from an older one', async () => {
  const orderId = await team.createOrder()
  const revise = async (expectedVersion: number, menu: object = MENU) =>
    (await team.ask('trener', `orders/${orderId}/versions`, { ...menu, expectedVersion })).status
  const send = async (expectedVersion: number) =>
    (await team.ask('trener', `orders/${orderId}/send`, { expectedVersion })).status

  expect([await revise(1), await revise(1)]).toEqual([200, 409])
  expect([await send(1), await send(2), await send(2)]).toEqual([409, 200, 409])
  expect(await readStatuses()).toEqual(['sent', 'superseded'])

  const unconfirmed = { ...MENU.confirmations, allergensConfirmed: false }
  expect([await revise(2, { ...MENU, confirmations: unconfirmed }), await send(3)]).toEqual([200, 400])
  expect(await readStatuses()).toEqual(['draft', 'superseded', 'superseded'])
})

it('makes an order once for its key, and once for an athlete, canteen and day', async () => {
  const first = await team.ask('trener', 'orders', ORDER, 'key-1')
  expect(await team.ask('trener', 'orders', ORDER, 'key-1')).toEqual(first)
  expect((await team.ask('admin', 'orders', ORDER, 'key-1')).status).toBe(409)
  expect(await readStatuses()).toEqual(['draft'])
})

it.each([
  ['fish for who may have none', { menu: { meals: [{ ...LUNCH, items: [{ ...DISH, name: 'Рыба' }] }] } }],
  ['an unknown restriction', { kitchenRestrictionCodes: ['moon_free'] }],
  ['a meal without a dish', { menu: { meals: [{ ...LUNCH, items: [] }] } }],
  ['a target of another day', { dailyTargetVersionId: 'target-artyom-2026-03-11-v1' }],
])('takes no order with %s', async (_case, fault) => {
  expect((await team.ask('trener', 'orders', { ...ORDER, ...fault })).status).toBe(400)
  expect(await readStatuses()).toEqual([])
})

async function readStatuses(): Promise<string[]> {
  const { orders } = await team.readDay('trener', 'coach')
  return orders.flatMap(({ order }) => order.versions.map(({ status }) => status))
}
