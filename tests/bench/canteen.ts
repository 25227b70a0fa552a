/*
 * Prepares the canteen's screen for a measurement with a fixed set of orders. The data of the
 * signed-in user is replaced by the view of a canteen, and the role changes with it. Each order
 * has five meals with four dishes each, so 45 orders make 900 dishes.
 */
import { todayValue } from '../../src/lib/dates'
import type { NutritionCanteenOrderView, NutritionMenuItem } from '../../src/types/nutrition'
import { createAppRenderer } from './shell'

const ORDER_COUNT = 45
const DISHES = ['Суп с индейкой', 'Гречка с говядиной', 'Салат из свежих овощей', 'Компот из сухофруктов']
const HOURS = ['08:30', '11:00', '13:30', '16:15', '19:45']

/**
 * Returns a function that renders the canteen's screen with 45 orders. Every third athlete has food
 * restrictions.
 */
export function createCanteenRenderer(): (root: HTMLElement) => void {
  return createAppRenderer('nutrition', app => {
    const { data, session } = app.state
    const facilities = [{ id: 'kitchen', name: 'Олимп', timeZone: 'Europe/Sofia' }]
    const orders = Array.from({ length: ORDER_COUNT }, (_, index) => createOrder(index))
    // Data and role are set together, so that no state combines the canteen's orders with another
    // role. A missing user stays missing.
    app.setQuietly({
      data: { ...data, nutrition: { role: 'canteen', date: todayValue(), facilities, orders } },
      session: { ...session, user: session.user && { ...session.user, role: 'canteen' } },
    })
  })
}

function createOrder(index: number): NutritionCanteenOrderView {
  // The indexes 0, 3 and so on up to 42 get restrictions, which makes 15 of 45 orders. The times
  // are compared as text, which works because the hours have two digits: 08:30 comes before 10 and
  // is issued, while the meals from 11:00 on are pending.
  return {
    orderId: `order-${index}`,
    versionId: `order-${index}-v1`,
    version: 1,
    status: 'accepted',
    canteenId: 'kitchen',
    serviceDate: todayValue(),
    isPublished: true,
    pendingUpdateVersion: null,
    athleteServiceCode: `К-${index}`,
    kitchenRestrictionCodes: index % 3 === 0 ? ['fish_free', 'lactose_free'] : [],
    meals: HOURS.map(serviceTime => ({
      id: serviceTime,
      kind: 'custom',
      label: 'Приём пищи',
      serviceTime,
      note: null,
      items: DISHES.map(createDish),
      progress: { issueStatus: serviceTime < '10' ? 'issued' : 'pending' },
    })),
  }
}

function createDish(name: string): NutritionMenuItem {
  return {
    id: name,
    name,
    portionGrams: 250,
    allergens: ['сельдерей'],
    allergensConfirmed: true,
    recipeConfirmed: true,
    recipeReference: 'Сборник базы',
    recipeVersion: '3',
    note: null,
  }
}
