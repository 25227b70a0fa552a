import { compareNames } from '../../../lib/compare-text'
import { formatDateTime } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { listRestrictionsAddedByUpdate } from '../../../lib/nutrition/day/added-restrictions'
import { getNutritionSavedAt } from '../../../lib/nutrition/day/day-rules'
import { getDueNutritionMeal, hasOrderIssuedMeal, isIssued } from '../../../lib/nutrition/day/due-meal'
import { isUnreadableNutritionOrder } from '../../../lib/nutrition/day/order-views'
import { listNutritionCanteens } from '../../../lib/nutrition/day/personal-plan'
import { getNutritionPreparation } from '../../../lib/nutrition/day/preparation'
import type { NutritionCanteenDay, NutritionCanteenOrderView } from '../../../types/nutrition'
import { renderEmpty } from '../../common/empty.view'
import type { AppState } from '../../common/state'
import { renderDishesToCook } from '../dish.view'
import { renderCanteenNutritionOrder } from './canteen-order.view'
import { renderUnreadableNutritionOrder } from './unreadable-order.view'

type KitchenState = Pick<AppState, 'data' | 'isBusy' | 'isOnline'>

/**
 * Renders a summary of the dishes to cook and the orders of each canteen. The canteen sees codes instead of
 * the athletes' names.
 */
export function renderCanteenNutritionDay(state: KitchenState, nutrition: NutritionCanteenDay): Markup {
  const { facilities, orderCount = 0, orders } = nutrition
  if (orders.length === 0) {
    return renderEmpty('Заказов на этот день нет', 'Новые версии появятся здесь после отправки тренером.')
  }
  const isCut = orderCount > orders.length
  const readable = orders.filter(order => !isUnreadableNutritionOrder(order))
  const unreadable = orders.length - readable.length
  const canteens = [...new Set(readable.map(({ canteenId }) => canteenId))].map(id => {
    const { name, timeZone } = facilities.find(facility => facility.id === id) ?? {}
    return { id, name: name || 'Столовая', timeZone }
  })
  // The toolbar names all canteens of the user, also those without orders.
  const isOnlyCanteen = canteens.length === 1 && listNutritionCanteens(facilities).length <= 1
  return html`
    ${
      isCut &&
      html`<p class="note is-error" role="alert">Сохранены ${orders.length} из ${orderCount} заказов. Подключитесь к серверу: список неполный.</p>`
    }
    ${Array.from({ length: unreadable }, renderUnreadableNutritionOrder)}
    <div class="stack" data-nutrition-canteen-queue>${canteens
      .sort((left, right) => compareNames(left.name, right.name))
      .map(({ id, name, timeZone }) => {
        const canteenOrders = readable.filter(({ canteenId }) => canteenId === id)
        return html`<section class="stack" data-nutrition-canteen-facility="${id}">
          ${renderFacilityHead(state, name, timeZone, isOnlyCanteen)}
          ${!isCut && unreadable === 0 && renderCanteenPreparationSummary(canteenOrders, id)}
          ${canteenOrders.map(order =>
            renderCanteenNutritionOrder(
              state,
              order,
              listRestrictionsAddedByUpdate(canteenOrders, order),
              hasOrderIssuedMeal(canteenOrders, order),
            ),
          )}
        </section>`
      })}</div>`
}

/**
 * Renders the name and time zone of a canteen. If it is the only one, only screen readers get its name here,
 * because the toolbar shows it.
 */
function renderFacilityHead(
  { data, isOnline }: KitchenState,
  name: string,
  timeZone: string | undefined,
  isOnly: boolean,
): Markup {
  return html`<header class="card-head ${isOnly && isOnline && 'is-last'}">
    <p class="${isOnly ? 'visually-hidden' : 'kicker'}">Точка приготовления</p>
    <h3 class="${isOnly && 'visually-hidden'}">${name}</h3>
    ${timeZone && html`<p>Часовой пояс: ${timeZone}</p>`}
    ${!isOnline && html`<p><strong>Заказы сохранены ${formatDateTime(getNutritionSavedAt(data))}</strong></p>`}
  </header>`
}

export function renderCanteenPreparationSummary(
  orders: readonly NutritionCanteenOrderView[],
  canteenId: string,
): Markup | null {
  const lines = getNutritionPreparation(orders)
  if (lines.length === 0) return null
  // Opens the list until the first meal is due. Afterwards the staff need the orders below it. The
  // `data-keep` name changes when the first meal is issued, which collapses a list that is still open.
  const hasIssuedMeal = orders.some(({ meals }) => meals.some(isIssued))
  const isOpen = !hasIssuedMeal && !orders.some(order => getDueNutritionMeal(order))
  return html`<details class="card" data-nutrition-preparation-summary="${canteenId}" data-keep="to cook ${canteenId} ${orders[0]?.serviceDate} ${String(hasIssuedMeal)}" ${isOpen && 'open'}>
    <summary><strong>К приготовлению</strong></summary>
    <div class="stack">
      <p class="muted is-last">Итог без имени и профиля спортсмена. Сумма только по действующим версиям, отдельными партиями по рецептуре и ограничениям.</p>
      ${renderDishesToCook(lines)}
    </div>
  </details>`
}
