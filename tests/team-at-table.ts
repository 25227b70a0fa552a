import { createServerApp } from '../server/app'
import type { NutritionDay } from '../src/types/nutrition'

/** A server with the demo team, and a menu for a date on which the canteen has no orders yet. */

export const DAY = '2026-04-01'

export const DISH = {
  id: 'item-rice',
  name: 'Рис',
  portionGrams: 150.5,
  allergens: [],
  allergensConfirmed: true,
  recipeConfirmed: true,
  recipeReference: 'Сборник',
  recipeVersion: '1',
  note: 'При гастрите без соли',
}

export const LUNCH = {
  id: 'meal-lunch',
  kind: 'lunch',
  label: 'Обед',
  serviceTime: '13:00',
  note: 'После взвешивания',
  items: [DISH],
}

export const MENU = {
  confirmations: { allergensConfirmed: true, recipesConfirmed: true, restrictionsConfirmed: true },
  menu: { meals: [LUNCH] },
  kitchenRestrictionCodes: ['fish_free'],
  restrictionNotes: ['Только для тренера'],
}

export const ORDER = {
  ...MENU,
  athleteId: 'athlete-artyom',
  canteenId: 'canteen-olimp',
  serviceDate: DAY,
}

export class TeamAtTable {
  now = new Date('2026-03-11T12:00:00')
  readonly #server = createServerApp({ now: () => this.now })

  /** Sends a request as the demo user `user-LOGIN`: a POST if there is a body, otherwise a GET. */
  ask(login: string, path: string, body?: object, key?: string) {
    const signIn = this.#server.signIns.find(({ user }) => user.id === `user-${login}`)
    if (!signIn) throw new Error(`The demo team has no ${login}`)
    return this.askWith(this.#server.openSession(signIn.user), path, body, key)
  }

  async askWith(sessionToken: string | null, path: string, body?: object, key?: string) {
    const response = await this.#server.fetch(
      new Request(`http://localhost/api/v1/nutrition/${path}`, {
        method: body ? 'POST' : 'GET',
        headers: {
          'X-Kaldrin-Mobile': '1',
          ...(sessionToken && { Authorization: `Bearer ${sessionToken}` }),
          ...(key && { 'Idempotency-Key': key }),
        },
        ...(body && { body: JSON.stringify(body) }),
      }),
    )
    return { status: response.status, body: await response.json() }
  }

  async readDay<Role extends NutritionDay['role']>(
    login: string,
    role: Role,
  ): Promise<Extract<NutritionDay, { role: Role | 'admin' }>> {
    const { nutrition } = (await this.ask(login, `day?date=${DAY}`)).body
    if (nutrition?.role !== role) throw new Error(`${login} has no day of a ${role}`)
    return nutrition
  }

  async createOrder(order: object = ORDER): Promise<string> {
    return (await this.ask('trener', 'orders', order)).body.order.id
  }

  /** Saves a menu as the next version of the order and sends it to the canteen. */
  async sendMenu(orderId: string, expectedVersion: number, menu: object = MENU): Promise<void> {
    await this.ask('trener', `orders/${orderId}/versions`, { ...menu, expectedVersion })
    await this.ask('trener', `orders/${orderId}/send`, { expectedVersion: expectedVersion + 1 })
  }
}
