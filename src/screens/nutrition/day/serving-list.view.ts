/*
 * Groups the orders of a day by the meal that each athlete gets next, and renders the groups as a
 * list of codes and as a short bar for the next serving. Both views build their groups anew from
 * the orders they are given, so they agree as long as they get the same orders.
 */
import { compareText } from '../../../lib/compare-text'
import { html, type Markup } from '../../../lib/markup'
import { getNutritionMealTitle } from '../../../lib/nutrition/formats'
import { getNextNutritionMeal } from '../../../lib/nutrition/next-meal'
import type { NutritionCanteenOrderView } from '../../../types/nutrition'

interface Serving {
  time: string
  title: string
  orders: { order: NutritionCanteenOrderView; mealId: string }[]
}

/** The way from a person at the hatch to the card: every code stands below what its owner comes for next. */
export function renderServingList(orders: readonly NutritionCanteenOrderView[]): Markup | null {
  const servings = groupByServing(orders)
  if (servings.length === 0) return null
  // If only menus without a time are left, next is undefined and no group is highlighted. Groups
  // with different titles but the same time as next are all highlighted.
  const next = findNext(servings)
  return html`<article class="card" data-nutrition-serving-list>
    <header class="card-head"><p class="kicker">Найти по коду</p><h3>К выдаче</h3></header>
    ${servings.map(
      ({ orders: waiting, time, title }) => html`<section class="stack">
        <h4>${time} ${title} <span class="muted">· ${waiting.length}</span></h4>
        <div class="codes ${time === next?.time && 'is-next'}">${waiting.map(
          ({ mealId, order }) =>
            html`<button type="button" data-nutrition-show-order="${order.orderId}:${order.versionId}" data-nutrition-meal="${mealId}">${order.athleteServiceCode}</button>`,
        )}</div>
      </section>`,
    )}
  </article>`
}

/** Always within reach: whoever has handed out a meal looks for the next code. */
export function renderServingBar(orders: readonly NutritionCanteenOrderView[]): Markup | null {
  const next = findNext(groupByServing(orders))
  if (!next) return null
  return html`<footer class="save-bar">
    <span>${next.title}: <strong>${next.orders.length}</strong></span>
    <button class="secondary-action" type="button" data-nutrition-show-servings>Все коды</button>
  </footer>`
}

/** Menus that wait to be accepted have no hour. */
function findNext(servings: readonly Serving[]): Serving | undefined {
  // Relies on the sorting in groupByServing: the first group with a time is the earliest one.
  return servings.find(({ time }) => time !== '')
}

/** "К-9" before "К-10" */
const codeOrder = new Intl.Collator('ru', { numeric: true })

function groupByServing(orders: readonly NutritionCanteenOrderView[]): Serving[] {
  const servings = new Map<string, Serving>()
  // Time and title together form the key, so two different meals at 12:30 stay separate, while
  // orders with the same meal at 12:30 share a group.
  const add = (time: string, title: string, order: NutritionCanteenOrderView, mealId = ''): void => {
    const serving = servings.get(time + title) ?? { time, title, orders: [] }
    serving.orders.push({ order, mealId })
    servings.set(time + title, serving)
  }
  for (const order of orders) {
    // An order appears in one group at most. It is left out if it is accepted but has no next
    // meal, or if its status is neither "sent" nor "accepted".
    const next = order.status === 'accepted' ? getNextNutritionMeal(order) : null
    if (order.status === 'sent') add('', 'Ждут принятия', order)
    else if (next) add(next.meal.serviceTime, getNutritionMealTitle(next.meal), order, next.meal.id)
  }
  for (const serving of servings.values()) {
    // Sorts in place, which is harmless to the caller because these arrays were created in this
    // function.
    serving.orders.sort((left, right) =>
      codeOrder.compare(left.order.athleteServiceCode, right.order.athleteServiceCode),
    )
  }
  // The sort is stable, so groups with the same time keep the order in which they were first met.
  return [...servings.values()].sort((left, right) => compareText(left.time, right.time))
}
