/*
 * Checks the coach's side of an order: versions, confirmations, duplicates and invalid fields. The
 * tests compare the response codes and then read the coach's day, to see that a refused request
 * has left the stored versions as they were.
 */
import { beforeEach, expect, it } from 'vitest'
import { DISH, LUNCH, MENU, ORDER, TeamAtTable } from '../../../tests/team-at-table'

let team: TeamAtTable
beforeEach(() => {
  team = new TeamAtTable()
})

it('refuses to change or send an outdated version, and to send a menu without all confirmations', async () => {
  const orderId = await team.createOrder()
  const revise = async (expectedVersion: number, menu: object = MENU) =>
    (await team.ask('trener', `orders/${orderId}/versions`, { ...menu, expectedVersion })).status
  const send = async (expectedVersion: number) =>
    (await team.ask('trener', `orders/${orderId}/send`, { expectedVersion })).status

  // The order starts at version 1. The first change creates version 2, so the second one is
  // outdated.
  expect([await revise(1), await revise(1)]).toEqual([200, 409])
  // Sending keeps the version number. The last request fails because version 2 is no longer a
  // draft.
  expect([await send(1), await send(2), await send(2)]).toEqual([409, 200, 409])
  expect(await fetchStatuses()).toEqual(['sent', 'superseded'])

  const unconfirmed = { ...MENU.confirmations, allergensConfirmed: false }
  // Changing the sent version 2 supersedes it, and the new version 3 stays a draft because it
  // can't be sent.
  expect([await revise(2, { ...MENU, confirmations: unconfirmed }), await send(3)]).toEqual([200, 400])
  expect(await fetchStatuses()).toEqual(['draft', 'superseded', 'superseded'])
})

it('creates one order for each idempotency key, and only one for an athlete, canteen and day', async () => {
  const first = await team.ask('trener', 'orders', ORDER, 'key-1')
  expect(await team.ask('trener', 'orders', ORDER, 'key-1')).toEqual(first)
  // The key of one user doesn't return the stored response to another, who gets a refusal instead.
  expect((await team.ask('admin', 'orders', ORDER, 'key-1')).status).toBe(409)
  expect(await fetchStatuses()).toEqual(['draft'])
})

// Each case replaces one field of a valid order, so the refusal can come only from that field.
it.each([
  [
    'fish for an athlete who may not eat it',
    { menu: { meals: [{ ...LUNCH, items: [{ ...DISH, name: 'Рыба' }] }] } },
  ],
  ['an unknown restriction', { kitchenRestrictionCodes: ['moon_free'] }],
  ['a meal without a dish', { menu: { meals: [{ ...LUNCH, items: [] }] } }],
  ['a target of another day', { dailyTargetVersionId: 'target-artyom-2026-03-11-v1' }],
])('refuses an order with %s', async (_case, invalidFields) => {
  expect((await team.ask('trener', 'orders', { ...ORDER, ...invalidFields })).status).toBe(400)
  expect(await fetchStatuses()).toEqual([])
})

async function fetchStatuses(): Promise<string[]> {
  const { orders } = await team.readDay('trener', 'coach')
  return orders.flatMap(({ order }) => order.versions.map(({ status }) => status))
}
