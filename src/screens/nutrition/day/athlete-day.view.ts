/*
 * Renders one day for the athlete: the daily target first, then a card for each order, or a notice
 * in place of whatever is missing. An order takes one of three paths: a placeholder if it can't be
 * read, the personal plan, or the canteen's menu. In the canteen's menu, issuing a meal unlocks
 * the buttons for reporting it. The buttons carry the order, version, meal and status as data
 * attributes, so that a click can be handled without the rendered objects.
 */
import { formatDate } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { isUnreadableNutritionOrder } from '../../../lib/nutrition/day/order-views'
import { isPersonalNutritionId } from '../../../lib/nutrition/day/personal-plan'
import { getNutritionMealTitle } from '../../../lib/nutrition/formats'
import type {
  NutritionAthleteDay,
  NutritionAthleteOrderView,
  NutritionIntakeStatus,
} from '../../../types/nutrition'
import { disableWhileBusy } from '../../common/busy-controls'
import { renderEmpty } from '../../common/empty.view'
import type { AppState } from '../../common/state'
import { renderNutritionProjectionProgressStatus, renderNutritionStatus } from '../chips.view'
import { renderNutritionMenuItem } from '../dish.view'
import { renderPersonalNutritionOrder } from '../plan-week/personal-order.view'
import { renderAthleteNutritionDailyTarget } from '../targets/athlete-target.view'
import { renderUnreadableNutritionOrder } from './unreadable-order.view'

type IntakeState = Pick<AppState, 'isBusy' | 'isOnline'>

/**
 * The buttons appear in this order. `renderMeal` lays them out with the class `is-three`, so the
 * class and the number of entries belong together.
 */
const INTAKES: readonly { status: NutritionIntakeStatus; label: string }[] = [
  { status: 'full', label: 'Всё' },
  { status: 'partial', label: 'Часть' },
  { status: 'none', label: 'Не ел' },
]

/** Renders the athlete's daily target, and the menus with buttons to report what was eaten. */
export function renderAthleteNutritionDay(state: IntakeState, nutrition: NutritionAthleteDay): Markup {
  const { dailyTarget, orders } = nutrition
  // Target and menu are independent of each other. With no target but two orders, the page has a
  // folded line and two cards; with neither, it has two notices.
  return html`${dailyTarget ? renderAthleteNutritionDailyTarget(dailyTarget) : renderNoTarget(orders.length > 0)}${
    orders.length > 0
      ? orders.map(order => renderAthleteNutritionOrder(state, order))
      : renderEmpty('Меню ещё не назначено', 'Когда тренер отправит рацион, он появится здесь.')
  }`
}

/** Renders only one line if there is a menu, so that its dishes stay at the top of the screen. */
function renderNoTarget(hasMenu: boolean): Markup {
  const title = 'Суточная цель ещё не опубликована'
  const explanation = 'Когда тренер опубликует цель на этот день, она появится здесь.'
  if (!hasMenu) return renderEmpty(title, explanation)
  return html`<details class="card explanation" data-keep="about daily target">
    <summary><span>${title}</span></summary>
    <div>${explanation}</div>
  </details>`
}

export function renderAthleteNutritionOrder(state: IntakeState, order: NutritionAthleteOrderView): Markup {
  const { meals, orderId, serviceDate, status, version, versionId } = order
  // This check has to come first, because the branches below use the ID and the meals of the
  // order.
  if (isUnreadableNutritionOrder(order)) return renderUnreadableNutritionOrder()
  if (isPersonalNutritionId(orderId))
    return renderPersonalNutritionOrder(orderId, serviceDate, version, meals)
  // Only the first meal that isn't issued shows the hint about reporting. With issued, pending,
  // pending, the second meal shows it, and the third has it for screen readers only. If all meals
  // are issued, this is `undefined` and matches no meal.
  const firstPending = meals.find(({ progress }) => progress.issueStatus !== 'issued')
  return html`<article class="card" data-nutrition-athlete-order="${orderId}:${versionId}">
    <header class="card-head">
      <details class="explanation" data-keep="about menu ${orderId}">
        <summary><span class="tile is-text"><strong>Меню</strong> <span class="visually-hidden">на ${formatDate(serviceDate)}</span></span> <h3 class="muted">Версия ${version}</h3></summary>
        <div>Выдача столовой и ваша отметка учитываются отдельно.</div>
      </details>
      ${renderNutritionStatus(status)}
    </header>
    ${meals.map(meal => renderMeal(state, order, meal, meal === firstPending))}
  </article>`
}

function renderMeal(
  state: IntakeState,
  order: NutritionAthleteOrderView,
  meal: NutritionAthleteOrderView['meals'][number],
  isFirstPending: boolean,
): Markup {
  const { intakeStatus, issueStatus } = meal.progress
  const isIssued = issueStatus === 'issued'
  // The group of buttons is in the markup even before the meal is issued, but hidden visually, and
  // `renderNutritionIntakeButton` disables its buttons. Once the meal is issued, the group becomes
  // visible and the hint disappears.
  return html`<section class="meal stack">
    <header class="card-head has-label">
      <p class="kicker">${meal.serviceTime}</p>
      <h4>${getNutritionMealTitle(meal)}</h4>
      ${renderNutritionProjectionProgressStatus(issueStatus, intakeStatus)}
    </header>
    <ul class="rows">${meal.items.map(item => renderNutritionMenuItem(item))}</ul>
    ${meal.note && html`<p class="quote">${meal.note}</p>`}
    <div class="${isIssued ? 'choices is-three' : 'visually-hidden'}" role="group" aria-label="Отметить приём пищи">${INTAKES.map(
      ({ label, status }) => renderNutritionIntakeButton(state, order, meal.id, status, label, intakeStatus),
    )}</div>
    ${!isIssued && html`<p class="${isFirstPending ? 'muted' : 'visually-hidden'}">Отметка станет доступна после выдачи столовой.</p>`}
  </section>`
}

/**
 * Renders one choice as a toggle button. While `currentStatus` is `null`, none of the three is
 * pressed; with `partial`, only the second one is.
 */
export function renderNutritionIntakeButton(
  { isBusy, isOnline }: IntakeState,
  { meals, orderId, version }: NutritionAthleteOrderView,
  mealId: string,
  status: NutritionIntakeStatus,
  label: string,
  currentStatus: NutritionIntakeStatus | null,
): Markup {
  // Looks the meal up in the order instead of relying on the caller. An ID that the order doesn't
  // contain counts as not issued, which leaves the button disabled.
  const isServed = meals.some(({ id, progress }) => id === mealId && progress.issueStatus === 'issued')
  return html`<button
    type="button"
    aria-pressed="${String(status === currentStatus)}"
    data-nutrition-intake="${status}"
    data-nutrition-meal="${mealId}"
    data-nutrition-order="${orderId}"
    data-nutrition-version="${version}"
    ${disableWhileBusy(isBusy, !isServed, isOnline)}
  >${label}</button>`
}
