/*
 * Checks that a week of menus is saved as a whole and that templates stay with their author. Each
 * test gets a fresh `TeamAtTable`. The week tests send days through `saveWeek` and read the stored
 * result back through `fetchVersions`, so a refused request can be checked for leftovers. A day is
 * sent with the order id and version the coach last saw, or with null for both if there was no
 * order.
 */
import { beforeEach, expect, it } from 'vitest'
import { DAY, DISH, LUNCH, MENU, ORDER, TeamAtTable } from '../../../tests/team-at-table'

const NEXT_DAY = '2026-04-02'
/**
 * The week runs from 2026-03-30 to 2026-04-05, so 2026-04-06 in the test below is the first day
 * outside it.
 */
const WEEK = { athleteId: ORDER.athleteId, canteenId: ORDER.canteenId, startDate: '2026-03-30' }
const NEW_DAY = { ...MENU, serviceDate: NEXT_DAY, expectedOrderId: null, expectedVersion: null }

let team: TeamAtTable
beforeEach(() => {
  team = new TeamAtTable()
})

const saveWeek = async (...days: object[]) =>
  (await team.ask('trener', 'week/drafts', { ...WEEK, days })).status

it('saves all days of a week, or none if the order of one day has changed', async () => {
  const orderId = await team.createOrder()
  const existingDay = { ...MENU, serviceDate: DAY, expectedOrderId: orderId, expectedVersion: 1 }

  // The valid new day comes first on purpose: if days were stored one by one, it would remain
  // after the second day is refused.
  expect(await saveWeek(NEW_DAY, { ...existingDay, expectedVersion: 2 })).toBe(409)
  // Null claims that the day has no order, but one exists, so this is a conflict as well.
  expect(await saveWeek(NEW_DAY, { ...existingDay, expectedOrderId: null, expectedVersion: null })).toBe(409)
  expect(await saveWeek(NEW_DAY, { ...NEW_DAY, serviceDate: '2026-04-06' })).toBe(400)
  // No entry for the next day means that none of the three refused requests left an order behind.
  expect(await fetchVersions()).toEqual({ [DAY]: 1 })
  expect(await saveWeek(NEW_DAY, existingDay)).toBe(200)
  expect(await fetchVersions()).toEqual({ [DAY]: 2, [NEXT_DAY]: 1 })
})

it('refuses to change a day whose menu was already sent to the canteen', async () => {
  const orderId = await team.createOrder()
  await team.ask('trener', `orders/${orderId}/send`, { expectedVersion: 1 })
  const sentDay = { ...MENU, serviceDate: DAY, expectedOrderId: orderId, expectedVersion: 1 }
  expect(await saveWeek(sentDay)).toBe(409)
})

it('saves a template without notes and confirmations, and shows it only to its author', async () => {
  // A template may hold a dish that still lacks a name, a portion and a recipe.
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
  const withoutConfirmation = { allergensConfirmed: false, recipeConfirmed: false, note: null }
  expect(template).toMatchObject({
    name: 'Базовая',
    days: [
      {
        dayOffset: 3,
        menu: {
          meals: [{ note: null, items: [{ name: 'Рис', ...withoutConfirmation }, withoutConfirmation] }],
        },
      },
    ],
  })

  const list = async (login: string, canteenId: string) =>
    (await team.ask(login, `weekly-templates?canteenId=${canteenId}`)).body.templates
  expect(await list('trener', ORDER.canteenId)).toContainEqual(template)
  expect(await list('trener', 'another')).toEqual([])
  // The canteen is the right one here, so the list is empty only because another user wrote the
  // template.
  expect(await list('admin', ORDER.canteenId)).toEqual([])
})

/**
 * Maps each date that has an order to the current version of that order. Days without an order are
 * left out, although the response lists all seven.
 */
async function fetchVersions(): Promise<Record<string, number>> {
  const { nutritionWeek } = (await team.ask('trener', `week?${new URLSearchParams(WEEK)}`)).body
  expect(nutritionWeek).toMatchObject(WEEK)
  expect(nutritionWeek.days).toHaveLength(7)
  const daysWithOrder = nutritionWeek.days.filter((day: { order: object | null }) => day.order)
  return Object.fromEntries(
    daysWithOrder.map((day: { date: string; order: { order: { currentVersion: number } } }) => [
      day.date,
      day.order.order.currentVersion,
    ]),
  )
}
