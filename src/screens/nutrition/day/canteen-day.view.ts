import { compareNames } from '../../../lib/compare-text'
import { html, type Markup } from '../../../lib/markup'
import { getNutritionPreparation } from '../../../lib/nutrition/preparation'
import type { NutritionCanteenDay, NutritionCanteenOrderView } from '../../../types/nutrition'
import { renderEmpty } from '../../common/empty.view'
import type { AppState } from '../../common/state'
import { renderDishToCook } from '../dish.view'
import { renderCanteenNutritionOrder } from './canteen-order.view'

type KitchenState = Pick<AppState, 'isBusy' | 'isOnline'>

/** What is to be cooked, and each order by the athlete's code. */
export function renderCanteenNutritionDay(state: KitchenState, nutrition: NutritionCanteenDay): Markup {
  const { facilities, orderCount = 0, orders } = nutrition
  if (orders.length === 0) {
    return renderEmpty('Заказов на этот день нет', 'Новые версии появятся здесь после отправки тренером.')
  }
  const isCut = orderCount > orders.length
  const canteens = [...new Set(orders.map(({ canteenId }) => canteenId))].map(id => {
    const { name, timeZone } = facilities.find(facility => facility.id === id) ?? {}
    return { id, name: name || 'Столовая', timeZone }
  })
  return html`
    ${
      isCut &&
      html`<p class="note is-error" role="alert">Сохранены ${orders.length} из ${orderCount} заказов. Подключитесь к серверу: список неполный.</p>`
    }
    <div class="stack" data-nutrition-canteen-queue>${canteens
      .sort((left, right) => compareNames(left.name, right.name))
      .map(({ id, name, timeZone }) => {
        const own = orders.filter(({ canteenId }) => canteenId === id)
        return html`<section class="stack" data-nutrition-canteen-facility="${id}">
          <header class="card-head">
            <p class="kicker">Точка приготовления</p>
            <h3>${name}</h3>
            ${timeZone && html`<p>Часовой пояс: ${timeZone}</p>`}
          </header>
          ${!isCut && renderCanteenPreparationSummary(own, id)}
          ${own.map(order => renderCanteenNutritionOrder(state, order, findUpdate(own, order)))}
        </section>`
      })}</div>`
}

/** The version that is to take the place of one in force. */
function findUpdate(
  orders: readonly NutritionCanteenOrderView[],
  { isPublished, orderId }: NutritionCanteenOrderView,
): NutritionCanteenOrderView | undefined {
  return isPublished ? orders.find(order => order.orderId === orderId && !order.isPublished) : undefined
}

export function renderCanteenPreparationSummary(
  orders: readonly NutritionCanteenOrderView[],
  canteenId: string,
): Markup | null {
  const lines = getNutritionPreparation(orders)
  if (lines.length === 0) return null
  return html`<article class="card" data-nutrition-preparation-summary="${canteenId}">
    <header class="card-head">
      <p class="kicker">Итог без имени и профиля спортсмена</p>
      <h3>К приготовлению</h3>
      <p class="is-wide">Сумма только по действующим версиям, отдельными партиями по рецептуре и ограничениям.</p>
    </header>
    <ul class="rows">${lines.map(renderDishToCook)}</ul>
  </article>`
}
