/*
 * Renders the card with which the kitchen accepts an order version and then issues its meals one
 * by one. The status, the due meal and the restrictions decide which meals start open and whether
 * the card itself is collapsed. The content is built once and placed in either form of the card.
 * Warnings about dishes are cached for each order and shown both on the meals and on a collapsed
 * card. A restriction that this app doesn't support blocks accepting as well as issuing.
 */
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
import { NUTRITION_ISSUED_MEALS_REFUSAL } from '../../../lib/nutrition/messages'
import { listNutritionMealWarnings } from '../../../lib/nutrition/safety/restriction-warnings'
import type { NutritionCanteenOrderView } from '../../../types/nutrition'
import { disableWhileBusy } from '../../common/busy-controls'
import type { AppState } from '../../common/state'
import { renderNutritionProjectionProgressStatus, renderNutritionStatus } from '../chips.view'
import { renderDishesToCook } from '../dish.view'

type KitchenState = Pick<AppState, 'isBusy' | 'isOnline'>
type CanteenMeal = NutritionCanteenOrderView['meals'][number]

/**
 * Renders one version of an order. Before the canteen accepts it, all meals are open for reading. Afterwards
 * only the meal that is due is open, and between two meals the whole order is collapsed.
 */
export function renderCanteenNutritionOrder(
  state: KitchenState,
  order: NutritionCanteenOrderView,
  addedRestrictions: readonly string[] = [],
  hasIssuedMeal = false,
): Markup {
  const { isPublished, kitchenRestrictionCodes, meals, orderId, pendingUpdateVersion, status, version } =
    order
  const isUnsupported = hasUnsupportedNutritionKitchenRestriction(kitchenRestrictionCodes)
  const restrictions = kitchenRestrictionCodes.map(getNutritionKitchenRestrictionLabel).join('; ')
  // Both stay `null` until the version is accepted. Such a card therefore never collapses, and
  // none of its meals counts as due.
  const due = status === 'accepted' ? getDueNutritionMeal(order) : null
  const lastIssued = status === 'accepted' ? getLastIssuedMeal(order) : null
  // After a meal was issued, a version that isn't accepted no longer opens all its meals, and its
  // accept button loses the primary style.
  const isToBeAccepted = status !== 'accepted' && !hasIssuedMeal
  // `meal === due` compares objects, so `getDueNutritionMeal` has to return an element of `meals`
  // and not a copy. Otherwise the due meal would stay closed and wouldn't move to the top.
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
    ${addedRestrictions.length > 0 && renderAddedRestrictions(addedRestrictions)}
    ${restrictions && html`<p class="note is-warning"><span>Для кухни: <strong>${restrictions}</strong></span></p>`}
    ${
      status === 'sent' &&
      html`${hasIssuedMeal && html`<p class="note is-warning">${NUTRITION_ISSUED_MEALS_REFUSAL}</p>`}
        <button class="${hasIssuedMeal ? 'secondary-action' : 'primary-action'}" type="button" data-nutrition-accept="${orderId}" data-nutrition-version="${version}" ${disableWhileBusy(state.isBusy, isUnsupported, state.isOnline)}>Принять версию ${version}</button>`
    }
    <div class="folds">${sortDueFirst(meals, due).map(meal => renderMeal(state, order, meal, isToBeAccepted || meal === due, addedRestrictions))}</div>`
  // Added restrictions matter only while there are meals to issue. Until then the card must not
  // collapse, because the alert about them is in its content.
  const needsConsultation = addedRestrictions.length > 0 && listMealsToIssue(order).length > 0
  // Example: breakfast is issued and lunch isn't due yet, so the card collapses. It opens again
  // when lunch is due. Before the first meal is issued, `lastIssued` is `null` and the card stays
  // a plain article.
  if (lastIssued && !due && !needsConsultation && !isUnsupported) {
    // The content is hidden while the card is collapsed, so the summary repeats the kitchen's
    // restrictions and the warnings of the meals still to be issued.
    const toCome = meals.filter(meal => !isIssued(meal)).flatMap(meal => getWarnings(order).get(meal) ?? [])
    const forKitchen = restrictions ? [`Для кухни: ${restrictions}`] : []
    return renderCollapsedOrder(order, lastIssued, [...forKitchen, ...toCome], content)
  }
  return html`<article class="card" data-nutrition-canteen-order="${orderId}:${order.versionId}">${renderHead(order)}${content}</article>`
}

/** Returns the meal that is due, then the other meals to issue, and at the end the issued ones. */
function sortDueFirst(meals: readonly CanteenMeal[], due: CanteenMeal | null): CanteenMeal[] {
  // The due meal gets 0, other meals to issue get 1, issued ones get 2. With breakfast issued,
  // lunch due and dinner to come, the result is lunch, dinner, breakfast. Sorting is stable, so
  // meals of equal rank keep the order of the menu. The copy is needed because `sort` would
  // reorder the meals of the order itself.
  const rank = (meal: CanteenMeal) => Number(meal !== due) + Number(isIssued(meal))
  return [...meals].sort((left, right) => rank(left) - rank(right))
}

/**
 * The summary names the last issued meal, and the version number only from version 2 on. The full
 * head is repeated inside for those who open the card. The `data-keep` name contains the version
 * ID, so a card opened for one version doesn't open the next.
 */
function renderCollapsedOrder(
  order: NutritionCanteenOrderView,
  lastIssued: CanteenMeal,
  toCheck: readonly string[],
  content: Markup,
): Markup {
  const { athleteServiceCode, orderId, version, versionId } = order
  return html`<details class="card" data-nutrition-canteen-order="${orderId}:${versionId}" data-keep="order ${versionId}">
    <summary><span class="section-name">
      <span><strong><span class="visually-hidden">Код спортсмена</span> ${athleteServiceCode}</strong>${version > 1 && html` <small>версия ${version}</small>`}</span>
      <span>${getNutritionMealTitle(lastIssued)} ${renderNutritionProjectionProgressStatus('issued')}</span>
      ${renderWarnings(toCheck)}
    </span></summary>
    <div class="stack">${renderHead(order)}${content}</div>
  </details>`
}

/**
 * Renders the athlete's code. Also shows the status of a version from which the canteen can't serve yet, and
 * the number of each version except the first one.
 */
function renderHead(order: NutritionCanteenOrderView): Markup {
  const { athleteServiceCode, isPublished, serviceDate, status, version } = order
  // An active version is the normal case, so its state is left to screen readers. The version line
  // is hidden only for an active version 1: an active version 2 shows its number, and so does a
  // version 1 that isn't accepted yet.
  const isActiveVersion = isPublished && status === 'accepted'
  const state = html`
    <p>${isPublished ? 'Действующая версия' : 'Обновление ожидает принятия'}</p>
    ${renderNutritionStatus(status)}`
  return html`<header class="card-head has-label">
    <p class="kicker">Код спортсмена</p>
    <h3 class="figure">${athleteServiceCode}</h3>
    <p class="${isActiveVersion && version === 1 && 'visually-hidden'}"><span class="visually-hidden">${formatDate(serviceDate)} ·</span> версия ${version}</p>
    ${isActiveVersion ? html`<div class="visually-hidden">${state}</div>` : state}
  </header>`
}

/**
 * Renders a warning on the card of the active version about restrictions that only a newer version contains.
 * The canteen can't accept the newer version after it has issued a meal, and continues to serve from this
 * card.
 */
function renderAddedRestrictions(added: readonly string[]): Markup {
  return html`<p class="note is-error" role="alert"><strong>${describeRestrictionsAddedByUpdate(added)}</strong> Не выдавайте без сверки с тренером.</p>`
}

function renderMeal(
  state: KitchenState,
  order: NutritionCanteenOrderView,
  meal: CanteenMeal,
  isOpen: boolean,
  added: readonly string[],
): Markup {
  const { kitchenRestrictionCodes: codes, orderId, status, version, versionId } = order
  const isDone = isIssued(meal)
  // Being offline is already one of the reasons here, which is why the button below passes no
  // third argument to `disableWhileBusy`.
  const isLocked =
    !state.isOnline || isDone || status !== 'accepted' || hasUnsupportedNutritionKitchenRestriction(codes)
  // The warnings for the order's own restrictions come from the cache, those for the added ones
  // are computed on each render. An issued meal needs neither.
  const warnings = isDone
    ? []
    : [...(getWarnings(order).get(meal) ?? []), ...listNutritionMealWarnings(meal, added)]
  // Both cases that hide the button, an issued meal and a version that isn't accepted, are also in
  // `isLocked`. So the hidden button is disabled too, and the keyboard can't reach it.
  const isButtonNeeded = status === 'accepted' && !isDone
  // The `data-keep` name ends with `due` while the meal is open by default, otherwise with its
  // issue status. When a meal goes from pending to due to issued, the name changes each time, so
  // `isOpen` decides again instead of what the user left open or closed.
  return html`<details class="meal ${warnings.length === 0 && 'is-tile'}" data-keep="meal ${versionId} ${meal.id} ${isOpen ? 'due' : meal.progress.issueStatus}" data-nutrition-kitchen-meal="${meal.id}" ${isOpen && 'open'}>
    <summary>
      <span class="section-name">
        <span><span class="kicker">${meal.serviceTime}</span> <strong>${getNutritionMealTitle(meal)}</strong></span>
        ${renderNutritionProjectionProgressStatus(meal.progress.issueStatus)}
        ${renderWarnings(warnings)}
      </span>
    </summary>
    <div class="stack">
      ${renderDishesToCook(meal.items)}
      <button
        class="${isDone ? 'secondary-action' : 'primary-action'} ${!isButtonNeeded && 'visually-hidden'}"
        type="button"
        data-nutrition-issue="${meal.id}"
        data-nutrition-order="${orderId}"
        data-nutrition-version="${version}"
        ${disableWhileBusy(state.isBusy, isLocked)}
      >${isDone ? 'Выдано' : 'Отметить выдачу'}</button>
    </div>
  </details>`
}

/** Renders warnings for a `summary`, so that they are visible even if the section is collapsed. */
function renderWarnings(lines: readonly string[]): Markup | false {
  return (
    lines.length > 0 &&
    html`<span class="note is-warning">${lines.map(text => html`<span>${text}</span>`)}</span>`
  )
}

/**
 * Returns the warnings for each meal. Cached, because checking the dishes of a whole team takes longer than
 * rendering them.
 */
const getWarnings = memoize(
  ({ kitchenRestrictionCodes: codes, meals }: NutritionCanteenOrderView) =>
    new Map(meals.map(meal => [meal, listNutritionMealWarnings(meal, codes)])),
)
