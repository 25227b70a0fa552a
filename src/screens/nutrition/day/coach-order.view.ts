/*
 * Renders one order of a coach's day: a card with the stored versions, warnings and buttons, and
 * below it the editor when there is a draft to change. Two versions matter throughout: the current
 * one and the one whose number equals `publishedVersion`; they may be the same, or nothing may be
 * published. The card shows stored data, while unsaved changes appear in the editor, block the
 * card's buttons and move the warning about issued meals next to the editor. Version and meal
 * rendering is exported separately and needs no app state.
 */
import { formatDate } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { getCurrentNutritionOrderVersion } from '../../../lib/nutrition/day/day-rules'
import { isPersonalNutritionId } from '../../../lib/nutrition/day/personal-plan'
import { getNutritionKitchenRestrictionLabel, getNutritionMealTitle } from '../../../lib/nutrition/formats'
import { findNutritionDraft } from '../../../lib/nutrition/order/draft-conflicts'
import { createNutritionCoachDraftFromOrder } from '../../../lib/nutrition/order/order-draft'
import { readNutritionOrderVersion } from '../../../lib/nutrition/order/order-version'
import {
  countUnconfirmedDishes,
  isNutritionVersionReadyToSend,
} from '../../../lib/nutrition/order/version-ready'
import { withNewAllergens } from '../../../lib/nutrition/recipes/new-allergens'
import { listMissingRestrictions } from '../../../lib/nutrition/safety/known-restrictions'
import { listNutritionMealWarnings } from '../../../lib/nutrition/safety/restriction-warnings'
import type {
  NutritionCoachDay,
  NutritionCoachOrderProjection,
  NutritionMeal,
  NutritionMealProgress,
  NutritionOrder,
  NutritionOrderVersion,
} from '../../../types/nutrition'
import type { NutritionRecipeCatalog } from '../../../types/nutrition-recipe'
import { disableWhileBusy } from '../../common/busy-controls'
import { renderEmpty } from '../../common/empty.view'
import type { AppState } from '../../common/state'
import { renderNutritionProgressStatus, renderNutritionStatus } from '../chips.view'
import { renderNutritionMenuItem } from '../dish.view'
import type { NutritionUiState } from '../nutrition-ui'
import { renderNutritionCoachEditor } from '../order/order-editor.view'
import { renderPersonalNutritionOrder } from '../plan-week/personal-order.view'
import { renderRetiredRecipeWarning } from '../retired-recipe-warning.view'

/** Renders an athlete's order at a canteen, followed by the editor if the coach is changing it. */
export function renderCoachNutritionOrder(
  state: AppState,
  nutrition: NutritionCoachDay,
  projection: NutritionCoachOrderProjection,
  nutritionUi: NutritionUiState,
): Markup {
  const { order } = projection
  const current = getCurrentNutritionOrderVersion(order)
  // Everything below reads the current version, so an order without one ends in a message, with no
  // buttons or editor.
  if (!current) {
    return renderEmpty('Версия рациона недоступна', 'Обновите данные и повторите попытку.')
  }
  // The fallback name covers both an athlete who isn't in the loaded list and one whose name is
  // empty.
  const athlete = state.data.athletes.find(({ athleteId }) => athleteId === order.athleteId)
  const athleteName = athlete?.fullName || 'Спортсмен'
  // A personal order leaves here, before any canteen lookup, so it gets none of the sending
  // buttons, canteen warnings or the editor below.
  if (isPersonalNutritionId(order.id)) {
    const { menu } = readNutritionOrderVersion(current)
    return renderPersonalNutritionOrder(order.id, order.serviceDate, current.version, menu.meals, athleteName)
  }
  const canteen = nutrition.facilities.find(({ id }) => id === order.canteenId)
  const unsavedDraft = findNutritionDraft(state.nutritionDrafts, order.id)
  // Unsaved changes win over the stored version, otherwise a render would replace what the coach
  // typed. A stored draft opens in the editor by itself; a version in another status has no editor
  // until a draft for the order exists.
  const draft =
    unsavedDraft ?? (current.status === 'draft' ? createNutritionCoachDraftFromOrder(order) : null)
  // With published version 2 and current version 3 the check below is true, and the card's own
  // status is hidden visually. With nothing published, `current` is compared with itself and the
  // result is false. The comparison is by object, not by number, so `current` has to be the very
  // element of `versions`; a copy would count as a second version.
  const status = renderNutritionStatus(current.status)
  // Each of two versions shows its own status.
  const hasTwoVersions = (findPublishedVersion(order) ?? current) !== current
  // The warning about issued meals appears in one place at a time: inside the card when nothing is
  // unsaved and the current version isn't the published one, or in the editor when there are
  // unsaved changes.
  return html`<article class="card" data-nutrition-order-card="${order.id}:${current.id}">
      <header class="card-head">
        <p class="tile is-text"><strong>${canteen?.name || 'Столовая'}</strong> <span class="visually-hidden">· ${formatDate(order.serviceDate)}</span></p>
        <h3 class="visually-hidden">${athleteName}</h3>
        ${hasTwoVersions ? html`<span class="visually-hidden">${status}</span>` : status}
      </header>
      ${renderVersions(projection, current, nutritionUi.catalogs.get(order.canteenId)?.catalog)}
      ${!unsavedDraft && current.version !== order.publishedVersion && renderIssuedMealsWarning(projection)}
      ${renderRetiredRecipeWarning(nutritionUi, order)}
      ${renderActions(state, order, current, unsavedDraft !== null)}
    </article>
    ${draft && renderNutritionCoachEditor(state, draft, nutrition, nutritionUi, unsavedDraft && renderIssuedMealsWarning(projection))}`
}

function findPublishedVersion({
  publishedVersion,
  versions,
}: NutritionOrder): NutritionOrderVersion | undefined {
  // Gives undefined when no version has the published number, which callers treat as nothing being
  // active.
  return versions.find(({ version }) => version === publishedVersion)
}

/** Renders the active version and, if there is one, the newer version that may replace it. */
function renderVersions(
  { order, progress, publishedProgress }: NutritionCoachOrderProjection,
  current: NutritionOrderVersion,
  catalog: NutritionRecipeCatalog | undefined,
): Markup {
  const published = findPublishedVersion(order)
  // Each version is paired with its own progress: `publishedProgress` for the active one and
  // `progress` for the current one. Swapping them would show meal statuses of the wrong version.
  if (published && published !== current) {
    return html`${renderCoachNutritionVersion('Действующая версия', published, publishedProgress, 'published', catalog)}
      ${renderCoachNutritionVersion('Подготовленное обновление', current, progress, 'current', catalog)}`
  }
  // Either the current version is the published one, or nothing is published. Published 2 and
  // current 2 gives one section of kind `published`; no published version gives one of kind
  // `current`. `progress` belongs to the current version, so it fits both cases.
  const label = published ? 'Действующая версия' : 'Текущая версия'
  const kind = published ? 'published' : 'current'
  return renderCoachNutritionVersion(label, current, progress, kind, catalog, { isOnlyVersion: true })
}

export function renderCoachNutritionVersion(
  label: string,
  version: NutritionOrderVersion,
  progress: readonly NutritionMealProgress[],
  kind: 'published' | 'current',
  catalog?: NutritionRecipeCatalog,
  { isOnlyVersion = false } = {},
): Markup {
  // Codes, menu and status are taken from the same read of the version, so the restrictions in the
  // header are also the ones each meal is checked against.
  const { kitchenRestrictionCodes: codes, menu, status } = readNutritionOrderVersion(version)
  // No codes give an empty string, which drops the kitchen line from the header.
  const restrictions = codes.map(getNutritionKitchenRestrictionLabel).join('; ')
  // The status says the same: an accepted version is the active one, unless another version stands beside it.
  const isKnown = isOnlyVersion && kind === 'published' && status === 'accepted'
  // For an only version the status is hidden visually because the card's header already shows it.
  // The hidden text stays in the markup for screen readers. Progress is matched by meal ID rather
  // than by position, and a meal without an entry passes undefined on.
  return html`<section class="stack" data-nutrition-${kind}-version="${version.version}">
    <header class="chip-line">
      <p class="kicker ${isKnown && 'visually-hidden'}">${label}</p>
      <h4><small>Версия ${version.version}</small></h4>
      <span class="${isOnlyVersion && 'visually-hidden'}">${renderNutritionStatus(status)}</span>
      ${restrictions && html`<p><strong>Для кухни:</strong> ${restrictions}</p>`}
    </header>
    ${withNewAllergens(catalog, menu.meals).map(meal =>
      renderCoachNutritionMeal(
        meal,
        progress.find(({ mealId }) => mealId === meal.id),
        codes,
      ),
    )}
  </section>`
}

export function renderCoachNutritionMeal(
  meal: NutritionMeal,
  progress: NutritionMealProgress | undefined,
  kitchenRestrictionCodes: readonly string[] = [],
): Markup {
  // Warnings depend on the restriction codes as well as the dishes. A caller that omits the codes
  // gets the check with an empty list.
  const warnings = listNutritionMealWarnings(meal, kitchenRestrictionCodes)
  return html`<section class="meal stack">
    <header class="card-head has-label"><p class="kicker">${meal.serviceTime}</p><h4>${getNutritionMealTitle(meal)}</h4>${renderNutritionProgressStatus(progress)}</header>
    <ul class="rows">${meal.items.map(item => renderNutritionMenuItem(item))}</ul>
    ${warnings.length > 0 && html`<div class="note is-warning">${warnings.map(warning => html`<span>${warning}</span>`)}</div>`}
    ${meal.note && html`<p class="muted">${meal.note}</p>`}
  </section>`
}

/**
 * Renders a warning if the canteen has already issued a meal of this order: it can't accept a newer version
 * then.
 */
function renderIssuedMealsWarning({
  progress,
  publishedProgress,
}: NutritionCoachOrderProjection): Markup | false {
  // Both lists are searched because the issued meal may be recorded under the active version or
  // under the current one. One issued meal in either is enough.
  const hasIssuedMeal = [...progress, ...publishedProgress].some(
    ({ issueStatus }) => issueStatus === 'issued',
  )
  return (
    hasIssuedMeal &&
    html`<p class="note is-warning">Питание по действующей версии уже выдают: новую столовая на этот день не примет. О срочной замене скажите столовой сами.</p>`
  )
}

/**
 * Renders the button that sends a saved draft to the canteen. If the version was already sent, renders the
 * button that starts the next one. Both are disabled while there are unsaved changes.
 */
function renderActions(
  { isBusy, isOnline }: Pick<AppState, 'isBusy' | 'isOnline'>,
  order: NutritionOrder,
  current: NutritionOrderVersion,
  hasUnsavedChanges: boolean,
): Markup {
  const { id } = order
  // Any status other than draft leads to the edit button, so the readiness checks below run for
  // drafts alone.
  if (current.status !== 'draft') {
    // Unsaved changes mean that the editor is already open for this order, so there is nothing to
    // start. Unlike sending, this button isn't given `isOnline`.
    return html`<button class="secondary-action" type="button" data-nutrition-edit="${id}" ${disableWhileBusy(isBusy, hasUnsavedChanges)}>Изменить рацион</button>`
  }
  const isReady = isNutritionVersionReadyToSend(current)
  // Counted apart from readiness: a version can be unready with a count of 0, and then just the
  // general line about confirmations appears, without the number of dishes.
  const unconfirmed = countUnconfirmedDishes(current)
  const checks = isReady ? 'Проверки выполнены' : 'Перед отправкой нужны все подтверждения'
  // The button names the stored version by its number. Unsaved edits aren't part of that version,
  // so sending it while they exist would leave them out.
  return html`<div class="stack">
    <button class="primary-action" type="button" data-nutrition-send="${id}" data-nutrition-version="${current.version}" ${disableWhileBusy(isBusy, !isReady || hasUnsavedChanges, isOnline)}>Отправить в столовую</button>
    ${renderUnsentWarning(order, current)}
    <p class="muted">${checks}</p>
    ${unconfirmed > 0 && html`<p class="muted" data-nutrition-unconfirmed>Без отметок о проверке рецептуры и аллергенов — блюд: ${unconfirmed}. Отметьте каждое в задании ниже и сохраните.</p>`}
  </div>`
}

/**
 * Renders a warning if the canteen doesn't know the order or some of its restrictions yet. Saving a new
 * version withdraws the one that was sent but not accepted, together with its restrictions.
 */
function renderUnsentWarning(
  { publishedVersion, versions }: NutritionOrder,
  current: NutritionOrderVersion,
): Markup | false {
  const activeVersion = versions.find(({ version }) => version === publishedVersion)
  // Without an active version there is nothing to compare with: the whole order is unknown to the
  // canteen, so this broader warning replaces the list of restrictions.
  if (!activeVersion) {
    return html`<p class="note is-warning">Столовая сейчас не видит этот рацион.</p>`
  }
  const { kitchenRestrictionCodes: codes } = readNutritionOrderVersion(current)
  // Compares the draft's codes with the active version, so only what the canteen still lacks is
  // named. If nothing is missing, the joined string is empty and the result is false.
  const labels = listMissingRestrictions(activeVersion, codes)
    .map(getNutritionKitchenRestrictionLabel)
    .join('; ')
  return (
    labels !== '' &&
    html`<p class="note is-error" role="alert"><strong>Столовая сейчас не видит: ${labels}.</strong> Отправьте эту версию, чтобы её предупредить.</p>`
  )
}
