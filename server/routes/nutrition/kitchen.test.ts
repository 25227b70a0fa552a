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
const mark = async (status: string, login = 'artyom', expectedVersion = 2) =>
  (await team.ask(login, `orders/${orderId}/meals/${LUNCH.id}/intake`, { expectedVersion, status })).status

it('keeps the menu in force until the kitchen accepts the update beside it', async () => {
  expect([await accept(1), await readCards()]).toEqual([409, []])
  await team.sendMenu(orderId, 1)
  expect([await accept(1), await issue(2, 'early'), await accept(2)]).toEqual([409, 409, 200])

  await team.sendMenu(orderId, 2)
  expect(await readCards()).toMatchObject([
    { version: 2, status: 'accepted', isPublished: true, pendingUpdateVersion: 3 },
    { version: 3, status: 'sent', isPublished: false, pendingUpdateVersion: null },
  ])
  expect(await accept(3)).toBe(200)
  expect(await readCards()).toMatchObject([{ version: 3, isPublished: true, pendingUpdateVersion: null }])
  expect(await issue(2, 'late')).toBe(409)
})

it('issues a meal once, and takes no update after that', async () => {
  await team.sendMenu(orderId, 1)
  await accept(2)
  expect([await issue(2, 'a', 'another'), await issue(2, 'b')]).toEqual([404, 200])
  // The first answer was lost, then somebody else presses too.
  expect([await issue(2, 'b'), await issue(2, 'c')]).toEqual([200, 409])

  await team.sendMenu(orderId, 2)
  const refused = await team.ask('stolovaya', `orders/${orderId}/accept`, { expectedVersion: 3 })
  expect(refused).toMatchObject({ status: 409, body: { message: expect.stringMatching(/действующ.*выда/) } })
  const issued = (await readCards()).map(({ meals }) => meals.map(({ progress }) => progress.issueStatus))
  expect(issued).toEqual([['issued'], ['pending']])
})

it('lets the athlete say what was eaten of a meal that was issued, and correct it', async () => {
  const readIntake = async () => {
    const { orders } = await team.readDay('artyom', 'athlete')
    return orders.flatMap(({ status, meals }) => [status, ...meals.map(meal => meal.progress.intakeStatus)])
  }
  expect(await readIntake()).toEqual([])
  await team.sendMenu(orderId, 1)
  expect(await readIntake()).toEqual(['sent', null])
  await accept(2)
  expect(await mark('full')).toBe(409)
  await issue(2, 'a')
  expect([await mark('all'), await mark('full', 'ilya'), await mark('full', 'artyom', 1)]).toEqual([
    400, 404, 409,
  ])
  expect([await mark('full'), await mark('partial'), await readIntake()]).toEqual([
    200,
    200,
    ['accepted', 'partial'],
  ])
})

it('keeps from the kitchen what a coach writes to the athlete or for himself', async () => {
  await team.sendMenu(orderId, 1)
  const cards = JSON.stringify(await readCards())
  expect(cards).toContain('Рис')
  for (const secret of ['гастрит', 'взвешивания', 'Только для тренера', 'artyom'])
    expect(cards).not.toContain(secret)
})

async function readCards() {
  return (await team.readDay('stolovaya', 'canteen')).orders
}
