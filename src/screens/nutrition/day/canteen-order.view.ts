import { formatDate } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { memoize } from '../../../lib/memoize'
import { describeRestrictionsAddedByUpdate } from '../../../lib/nutrition/day/added-restrictions'
import {
  getDueNutritionMeal,
  getLastIssuedMeal,
  isIssued,
  listMealsToIssue,
} from '../../../lib/nutrition/day/due-meal'
import {
  getNutritionKitchenRestrictionLabel,
  getNutritionMealTitle,
  hasUnsupportedNutritionKitchenRestriction,
} from '../../../lib/nutrition/formats'
import { listNutritionMealWarnings } from '../../../lib/nutrition/safety/restriction-warnings'
import type { NutritionCanteenOrderView } from '../../../types/nutrition'
import { lockWhileBusy } from '../../common/busy-controls'
import type { AppState } from '../../common/state'
import { renderNutritionProjectionProgressStatus, renderNutritionStatus } from '../chips.view'
import { renderDishesToCook } from '../dish.view'

type KitchenState = Pick<AppState, 'isBusy' | 'isOnline'>

/**
 * One version of an athlete's menu. A menu to be accepted is read as a whole, unless it comes too late for that; of one
 * in force only the meal that is due stands open, so that a second tap cannot hand out the next. What is to be checked is
 * seen on a folded one too. Between two meals the whole order takes a line: the next athlete waits.
 */
export function renderCanteenNutritionOrder(
  state: KitchenState,
  order: NutritionCanteenOrderView,
  added: readonly string[] = [],
  isServed = false,
): Markup {
  const { isPublished, kitchenRestrictionCodes, meals, orderId, pendingUpdateVersion, status, version } =
    order
  const isUnsupported = hasUnsupportedNutritionKitchenRestriction(kitchenRestrictionCodes)
  const restrictions = kitchenRestrictionCodes.map(getNutritionKitchenRestrictionLabel).join('; ')
  const due = status === 'accepted' ? getDueNutritionMeal(order) : null
  const lastIssued = status === 'accepted' ? getLastIssuedMeal(order) : null
  const isToBeRead = status !== 'accepted' && !isServed
  const content = html`
    ${
      isPublished &&
      pendingUpdateVersion !== null &&
      html`<p class="note is-info">Подготовлена версия ${pendingUpdateVersion}. Текущая версия действует до принятия обновления.</p>`
    }
    ${
      isUnsupported &&
      html`<p class="note is-error" data-nutrition-unsupported-restriction><strong>Неподдерживаемое ограничение для кухни — обновите приложение до последней версии.</strong> До обновления принимать и выдавать этот заказ нельзя.</p>`
    }
    ${added.length > 0 && renderAddedRestrictions(added)}
    ${restrictions && html`<p class="note is-warning"><span>Для кухни: <strong>${restrictions}</strong></span></p>`}
    ${
      status === 'sent' &&
      html`<button class="primary-action" type="button" data-nutrition-accept="${orderId}" data-nutrition-version="${version}" ${lockWhileBusy(state.isBusy, isUnsupported, state.isOnline)}>Принять версию ${version}</button>`
    }
    ${meals.map(meal => renderMeal(state, order, meal, isToBeRead || meal === due, added))}`
  const isToBeAsked = added.length > 0 && listMealsToIssue(order).length > 0
  if (lastIssued && !due && !isToBeAsked && !isUnsupported) {
    const toCome = meals.filter(meal => !isIssued(meal)).flatMap(meal => getWarnings(order).get(meal) ?? [])
    const forKitchen = restrictions ? [`Для кухни: ${restrictions}`] : []
    return renderRestingOrder(order, lastIssued, [...forKitchen, ...toCome], content)
  }
  return html`<article class="card" data-nutrition-canteen-order="${orderId}:${order.versionId}">${renderHead(order)}${content}</article>`
}

function renderRestingOrder(
  order: NutritionCanteenOrderView,
  lastIssued: NutritionCanteenOrderView['meals'][number],
  toCheck: readonly string[],
  content: Markup,
): Markup {
  const { athleteServiceCode, orderId, versionId } = order
  return html`<details class="card" data-nutrition-canteen-order="${orderId}:${versionId}" data-keep="order ${versionId}">
    <summary><span class="section-name">
      <strong><span class="for-readers">Код спортсмена</span> ${athleteServiceCode}</strong>
      <span>${getNutritionMealTitle(lastIssued)} ${renderNutritionProjectionProgressStatus('issued')}</span>
      ${renderThingsToCheck(toCheck)}
    </span></summary>
    <div class="stack">${renderHead(order)}${content}</div>
  </details>`
}

/** Shows the version and its status only for an order that the canteen can't serve from yet. */
function renderHead(order: NutritionCanteenOrderView): Markup {
  const { athleteServiceCode, isPublished, serviceDate, status, version } = order
  const isInForce = isPublished && status === 'accepted'
  const facts = html`
    <p><span class="for-readers">${formatDate(serviceDate)} ·</span> версия ${version}</p>
    <p>${isPublished ? 'Действующая версия' : 'Обновление ожидает принятия'}</p>
    ${renderNutritionStatus(status)}`
  return html`<header class="card-head">
    <p class="kicker for-readers">Код спортсмена</p>
    <h3 class="figure-large">${athleteServiceCode}</h3>
    ${isInForce ? html`<div class="for-readers">${facts}</div>` : facts}
  </header>`
}

/** Once a meal is out, the update can no longer be accepted, and the kitchen serves from the card that knows nothing of it. */
function renderAddedRestrictions(added: readonly string[]): Markup {
  return html`<p class="note is-error" role="alert"><strong>${describeRestrictionsAddedByUpdate(added)}</strong> Не выдавайте без сверки с тренером.</p>`
}

function renderMeal(
  state: KitchenState,
  order: NutritionCanteenOrderView,
  meal: NutritionCanteenOrderView['meals'][number],
  isOpen: boolean,
  added: readonly string[],
): Markup {
  const { kitchenRestrictionCodes: codes, orderId, status, version, versionId } = order
  const isDone = isIssued(meal)
  const isLocked =
    !state.isOnline || isDone || status !== 'accepted' || hasUnsupportedNutritionKitchenRestriction(codes)
  const warnings = isDone
    ? []
    : [...(getWarnings(order).get(meal) ?? []), ...listNutritionMealWarnings(meal, added)]
  const isButtonNeeded = status === 'accepted' && !isDone
  return html`<details class="meal ${isDone && 'is-last'}" data-keep="meal ${versionId} ${meal.id} ${isOpen ? 'due' : meal.progress.issueStatus}" data-nutrition-kitchen-meal="${meal.id}" ${isOpen && 'open'}>
    <summary>
      <span class="section-name">
        <span><span class="kicker">${meal.serviceTime}</span> <strong>${getNutritionMealTitle(meal)}</strong></span>
        ${renderNutritionProjectionProgressStatus(meal.progress.issueStatus)}
        ${renderThingsToCheck(warnings)}
      </span>
    </summary>
    <div class="stack">
      <ul class="rows">${renderDishesToCook(meal.items)}</ul>
      <button
        class="${isDone ? 'secondary-action' : 'primary-action'} ${!isButtonNeeded && 'for-readers'}"
        type="button"
        data-nutrition-issue="${meal.id}"
        data-nutrition-order="${orderId}"
        data-nutrition-version="${version}"
        ${lockWhileBusy(state.isBusy, isLocked)}
      >${isDone ? 'Выдано' : 'Отметить выдачу'}</button>
    </div>
  </details>`
}

/** In the head of what folds, so that it is seen on a folded one too. */
function renderThingsToCheck(lines: readonly string[]): Markup | false {
  return (
    lines.length > 0 &&
    html`<span class="note is-warning">${lines.map(text => html`<span>${text}</span>`)}</span>`
  )
}

/** Looking through every dish of a whole team takes longer than drawing it. */
const getWarnings = memoize(
  ({ kitchenRestrictionCodes: codes, meals }: NutritionCanteenOrderView) =>
    new Map(meals.map(meal => [meal, listNutritionMealWarnings(meal, codes)])),
)
