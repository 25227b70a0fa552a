import { beforeEach, expect, it } from 'vitest'
import { DAY, DISH, LUNCH, MENU, ORDER, TeamAtTable } from '../../../tests/team-at-table'

const NEXT_DAY = '2026-04-02'
const WEEK = { athleteId: ORDER.athleteId, canteenId: ORDER.canteenId, startDate: '2026-03-30' }
const NEW_DAY = { ...MENU, serviceDate: NEXT_DAY, expectedOrderId: null, expectedVersion: null }

let team: TeamAtTable
beforeEach(() => {
  team = new TeamAtTable()
})

it('saves the days of a week together, or none when one of them has changed', async () => {
  const orderId = await team.createOrder()
  const known = { ...MENU, serviceDate: DAY, expectedOrderId: orderId, expectedVersion: 1 }
  const save = async (...days: object[]) =>
    (await team.ask('trener', 'week/drafts', { ...WEEK, days })).status

  expect(await save(NEW_DAY, { ...known, expectedVersion: 2 })).toBe(409)
  expect(await save(NEW_DAY, { ...known, expectedOrderId: null, expectedVersion: null })).toBe(409)
  expect(await save(NEW_DAY, { ...NEW_DAY, serviceDate: '2026-04-06' })).toBe(400)
  expect(await readVersions()).toEqual({ [DAY]: 1 })
  expect(await save(NEW_DAY, known)).toBe(200)
  expect(await readVersions()).toEqual({ [DAY]: 2, [NEXT_DAY]: 1 })

  // A menu that waits for the kitchen is not taken back from here.
  await team.ask('trener', `orders/${orderId}/send`, { expectedVersion: 2 })
  expect(await save({ ...known, expectedVersion: 2 })).toBe(409)
})

it('keeps a template for its author, with nothing in it that was personal or confirmed', async () => {
  const unfinished = {
    ...DISH,
    id: 'item-2',
    name: '',
    portionGrams: 0,
    recipeReference: '',
    recipeVersion: '',
  }
  const menu = { meals: [{ ...LUNCH, items: [DISH, unfinished] }] }
  const input = { name: ' Базовая ', canteenId: ORDER.canteenId, days: [{ dayOffset: 3, menu }] }
  const { template } = (await team.ask('trener', 'weekly-templates', input)).body
  const confirmed = { allergensConfirmed: false, recipeConfirmed: false, note: null }
  expect(template).toMatchObject({
    name: 'Базовая',
    days: [
      { dayOffset: 3, menu: { meals: [{ note: null, items: [{ name: 'Рис', ...confirmed }, confirmed] }] } },
    ],
  })

  const list = async (login: string, canteenId: string) =>
    (await team.ask(login, `weekly-templates?canteenId=${canteenId}`)).body.templates
  expect(await list('trener', ORDER.canteenId)).toContainEqual(template)
  expect(await list('trener', 'another')).toEqual([])
  expect(await list('admin', ORDER.canteenId)).toEqual([])
})

async function readVersions(): Promise<Record<string, number>> {
  const { nutritionWeek } = (await team.ask('trener', `week?${new URLSearchParams(WEEK)}`)).body
  expect(nutritionWeek).toMatchObject(WEEK)
  expect(nutritionWeek.days).toHaveLength(7)
  const ordered = nutritionWeek.days.filter((day: { order: object | null }) => day.order)
  return Object.fromEntries(
    ordered.map((day: { date: string; order: { order: { currentVersion: number } } }) => [
      day.date,
      day.order.order.currentVersion,
    ]),
  )
}
