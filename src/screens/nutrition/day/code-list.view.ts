/*
 * Renders a collapsible list of buttons, one per order, labelled with the athlete's service code.
 * Orders with status `sent` come first as waiting, the rest follow, and both groups are sorted by
 * code.
 */
import { html, type Markup } from '../../../lib/markup'
import type { NutritionCanteenOrderView } from '../../../types/nutrition'

/** "К-9" before "К-10" */
const codeOrder = new Intl.Collator('ru', { numeric: true })

/** The way from a person at the hatch to the card, whatever he comes for. */
export function renderCodeList(orders: readonly NutritionCanteenOrderView[], canteenId: string): Markup {
  // The two filters are exact opposites, so no order is lost or listed twice. Headings appear only
  // when something is waiting.
  const waiting = orders.filter(({ status }) => status === 'sent')
  const others = orders.filter(({ status }) => status !== 'sent')
  return html`<details class="card" data-keep="codes ${canteenId}" data-nutrition-code-list open>
    <summary>Найти по коду</summary>
    <div class="stack">
      ${waiting.length > 0 && html`<h4>Ждут принятия</h4>${renderCodes(waiting)}`}
      ${waiting.length > 0 && others.length > 0 && html`<h4>Остальные</h4>`}
      ${renderCodes(others)}
    </div>
  </details>`
}

function renderCodes(orders: readonly NutritionCanteenOrderView[]): Markup | null {
  if (orders.length === 0) return null
  // `sort` works in place, so a copy keeps the caller's array in its order.
  const inOrder = [...orders].sort((left, right) =>
    codeOrder.compare(left.athleteServiceCode, right.athleteServiceCode),
  )
  return html`<div class="codes">${inOrder.map(
    ({ athleteServiceCode, orderId, versionId }) =>
      html`<button type="button" data-nutrition-show-order="${orderId}:${versionId}">${athleteServiceCode}</button>`,
  )}</div>`
}
