/*
 * Builds the markup for one day of the open week, with `state.selectedDayDate` as the day that the
 * parts agree on. The day's draft is looked up first, and without one only a hint is rendered. The
 * order in the week response and the lock of the day then decide between an editable form and a
 * read-only menu, and also which of the two conflict warnings can appear. The daily target takes
 * another path: it comes from `state.data.nutrition` and not from the week response.
 */
import { formatShortDate } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import {
  getCurrentNutritionOrderVersion,
  getMatchingNutritionDay,
} from '../../../lib/nutrition/day/day-rules'
import { getNutritionKitchenRestrictionLabel } from '../../../lib/nutrition/formats'
import { nutritionCoachDraftToUpsertInput } from '../../../lib/nutrition/order/order-input'
import { readNutritionOrderVersion } from '../../../lib/nutrition/order/order-version'
import { withNewAllergens } from '../../../lib/nutrition/recipes/new-allergens'
import { nutritionWeekDates, nutritionWeekKey } from '../../../lib/nutrition/week/week'
import {
  getNutritionWeekDayDraft,
  getNutritionWeekOrder,
  isNutritionWeekDayLocked,
  isNutritionWeekDayUndecided,
} from '../../../lib/nutrition/week/week-days'
import type { NutritionCanteen, NutritionOrder, NutritionOrderVersion } from '../../../types/nutrition'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { NutritionRecipeCatalog } from '../../../types/nutrition-recipe'
import type { NutritionWeekWorkspace } from '../../../types/nutrition-week'
import { disableWhileBusy } from '../../common/busy-controls'
import type { AppState } from '../../common/state'
import { renderNutritionMeal } from '../dish.view'
import type { NutritionUiState, NutritionWeekUi } from '../nutrition-ui'
import { renderNutritionCoachEditor } from '../order/order-editor.view'
import { renderRetiredRecipeWarning } from '../retired-recipe-warning.view'
import { renderCoachNutritionDailyTarget } from '../targets/targets.view'

/**
 * Renders the selected day in the week planner: conflicts with the server, actions for the whole day, the
 * daily target and the menu.
 */
export function renderNutritionWeekDay(
  state: AppState,
  nutritionUi: NutritionUiState,
  workspace: NutritionWeekWorkspace,
  canteens: readonly NutritionCanteen[],
): Markup {
  const { week } = nutritionUi
  // The drafts of the single-day screen are kept in the app state and not in the week UI, so they
  // are added here as `dayMenus` for the lookup of the draft.
  const dayMenus = Object.values(state.nutritionDrafts)
  const draft = getNutritionWeekDayDraft({ ...week, dayMenus }, state.selectedDayDate)
  // Asks the coach to select a day of the open week if another date was selected on a different screen.
  if (!draft) return html`<p class="note">Выберите день недели.</p>`
  // Undefined as long as no catalog is held for this canteen. The functions below accept that, so
  // the day is rendered without waiting for the recipes.
  const catalog = nutritionUi.catalogs.get(workspace.canteenId)?.catalog
  return html`
    ${renderVersionConflict(state, week, draft, catalog)}
    ${renderDayActions(state, week, workspace)}
    ${renderTarget(state, workspace)}
    ${renderMenu(state, nutritionUi, draft, canteens)}`
}

/**
 * Renders a warning if the server has a newer version of the day than the one that the coach has edited. The
 * coach decides which version to keep.
 */
function renderVersionConflict(
  state: AppState,
  week: NutritionWeekUi,
  draft: NutritionCoachDraft,
  catalog: NutritionRecipeCatalog | undefined,
): Markup | null {
  const { serviceDate: date } = draft
  const order = getNutritionWeekOrder(week.response, date)
  // A locked day is left out here because `renderMenu` shows `renderChangesOfSentDay` for it. The
  // two warnings therefore can't appear together, and the coach isn't offered to save over an
  // order that the week planner can't change.
  if (!order || !isNutritionWeekDayUndecided(week, date) || isNutritionWeekDayLocked(week, date)) return null
  // With a draft based on version 3 and a server at version 5, the text names both numbers and the
  // button offers to save on top of 5. The version is also part of the `data-keep` name, so the
  // details of version 6 would count as a different element.
  return html`<div class="note is-warning" role="alert" data-nutrition-week-undecided>
    <p>Ваш черновик основан на версии ${draft.baseVersion}; сервер: ${order.currentVersion}. Копия сохранена, автоматического объединения нет.</p>
    <details data-keep="server version ${order.id} ${order.currentVersion}">
      <summary>Меню на сервере</summary>
      ${renderServerMenu(order, catalog)}
    </details>
    <button class="secondary-action" type="button" ${lockDay(state, week)} data-nutrition-week-keep-day>Сохранить мои правки поверх версии ${order.currentVersion}</button>
  </div>`
}

/**
 * Renders the coach's unsaved changes if the day was sent to the canteen in the meantime. They can be moved
 * to the screen for a single day.
 */
function renderChangesOfSentDay(
  state: AppState,
  week: NutritionWeekUi,
  order: NutritionOrder,
): Markup | null {
  // Reads the workspace directly, so that only changes made in the week planner count, and not a
  // draft that was derived from the server's order.
  const draft = week.workspace?.drafts[state.selectedDayDate]
  if (!draft) {
    // `moveDayToDayScreen` removes the day from the workspace and files the draft under the
    // order's id. After that move this branch tells the coach where the changes are now.
    return Object.hasOwn(state.nutritionDrafts, order.id)
      ? html`<p class="note">Ваши правки этого дня ждут на дневном экране: проверьте и сохраните их там.</p>`
      : null
  }
  // The draft is converted to the input format first, because `renderReadOnlyMenu` expects the
  // restriction codes and the menu in that shape. The button for moving needs an order id, under
  // which the other screen keeps the draft.
  return html`<div class="note is-warning" role="alert" data-nutrition-week-undecided>
    <p>Ваши правки этого дня в отправленный рацион не вошли. Перенесите их на дневной экран как следующую версию или отбросьте: до этого сервер не примет неделю.</p>
    <details data-keep="typed menu ${order.id} ${order.currentVersion}">
      <summary>Мои правки</summary>
      ${renderReadOnlyMenu('Мои правки', nutritionCoachDraftToUpsertInput(draft))}
    </details>
    ${order.id !== '' && html`<button class="secondary-action" type="button" ${lockDay(state, week)} data-nutrition-week-move-day>Перенести мои правки на дневной экран</button>`}
  </div>`
}

/** Renders the buttons that copy, open or discard the selected day. */
function renderDayActions(state: AppState, week: NutritionWeekUi, workspace: NutritionWeekWorkspace): Markup {
  const { selectedDayDate: date } = state
  // The selected day can't be its own target: in a week of seven days that contains it, six
  // options remain.
  const others = nutritionWeekDates(workspace.startDate).filter(other => other !== date)
  // Contains the week and the source day, so that a target chosen for one day isn't taken over for
  // another.
  const name = `copy day ${nutritionWeekKey(workspace)} ${date}`
  // Copying additionally waits for the server's week, because the target day may already have a
  // menu there. The button for discarding exists only if the workspace has a draft for this date.
  return html`<section class="card is-last" aria-label="Действия с днём">
    <div class="fields">
      <label>Копировать день в <select data-nutrition-week-copy-target data-keep="${name}">${others.map(
        other => html`<option value="${other}">${formatShortDate(other)}</option>`,
      )}</select></label>
      <button class="secondary-action" type="button" ${lockDay(state, week, !week.response)} data-nutrition-week-copy-day>Копировать день</button>
    </div>
    <button class="text-action" type="button" ${lockDay(state, week)} data-nutrition-week-open-day>Открыть день для отправки</button>
    ${
      workspace.drafts[date] &&
      html`<button class="text-action is-danger" type="button" ${lockDay(state, week)} data-nutrition-week-discard-day>Отбросить правки дня и открыть серверную версию</button>`
    }
  </section>`
}

/**
 * Returns the attributes that disable a button while the app is busy or the week is loading or
 * saving. `isLocked` adds a condition of a single button.
 */
function lockDay({ isBusy }: AppState, { loading, saving }: NutritionWeekUi, isLocked = false): Markup {
  return disableWhileBusy(isBusy, loading || saving || isLocked)
}

function renderTarget(state: AppState, workspace: NutritionWeekWorkspace): Markup {
  const date = state.selectedDayDate
  const day = getMatchingNutritionDay(state.data.nutrition, 'coach', date)
  // The day can hold targets of several athletes, so the one of the open week's athlete is picked.
  // A day that isn't loaded, a day without targets and a missing entry for this athlete all end in
  // the same note below.
  const target = day?.dailyTargets?.find(({ athleteId }) => athleteId === workspace.athleteId)
  if (!target) {
    return html`<p class="muted is-last">Суточная цель загружается отдельно для ${formatShortDate(date)}. Цели других дней не копируются.</p>`
  }
  return html`<details class="card is-last" data-nutrition-week-detail="target" data-keep="target ${nutritionWeekKey(workspace)} ${date}">
    <summary>Суточная цель · ${formatShortDate(date)}</summary>
    ${renderCoachNutritionDailyTarget(state, target, true)}
  </details>`
}

/**
 * Chooses between three results: a read-only menu for a locked day with an order, nothing while an
 * unedited day is loading, and otherwise the editor. The check for the lock has to come first,
 * because the editor would offer fields for a day that can't be saved here.
 */
function renderMenu(
  state: AppState,
  nutritionUi: NutritionUiState,
  draft: NutritionCoachDraft,
  canteens: readonly NutritionCanteen[],
): Markup | null {
  const { week } = nutritionUi
  const { serviceDate } = draft
  const order = getNutritionWeekOrder(week.response, serviceDate)
  if (order && isNutritionWeekDayLocked(week, serviceDate)) {
    return html`${renderChangesOfSentDay(state, week, order)}
      ${renderRetiredRecipeWarning(nutritionUi, { ...order, canteenId: draft.canteenId })}
      <p class="note">Этот день уже отправлен или принят. Недельный редактор не меняет его; используйте дневной экран.</p>
      <article class="card">${renderServerMenu(order, nutritionUi.catalogs.get(draft.canteenId)?.catalog)}</article>`
  }
  // Renders no form while the day is loading, so that the coach doesn't begin an empty menu although there is
  // one.
  if (week.loading && !week.workspace?.drafts[serviceDate]) return null
  // The editor works on a day with canteens and a list of orders, so the single order of the week
  // is wrapped in that shape. A day without an order gets an empty list. The canteens are copied
  // because the parameter is a readonly array.
  const day = { facilities: [...canteens], orders: order ? [{ order }] : [] }
  return html`<div data-nutrition-week-editor>${renderNutritionCoachEditor(state, draft, day, nutritionUi)}</div>`
}

/** Renders the menu on the server without form fields. */
function renderServerMenu(order: NutritionOrder, catalog: NutritionRecipeCatalog | undefined): Markup | null {
  // An order without a current version renders nothing, also inside the details of the conflict
  // warning.
  const version = getCurrentNutritionOrderVersion(order)
  if (!version) return null
  const { kitchenRestrictionCodes, menu } = readNutritionOrderVersion(version)
  // Only the meals are combined with the recipe catalog. The restriction codes are shown as they
  // were read from the version.
  const meals = withNewAllergens(catalog, menu.meals)
  return renderReadOnlyMenu('Меню на сервере', { kitchenRestrictionCodes, menu: { meals } })
}

/**
 * Shared by the server's menu and the coach's own changes, so that both look the same when the
 * coach compares them.
 */
function renderReadOnlyMenu(
  title: string,
  { kitchenRestrictionCodes: codes, menu }: Pick<NutritionOrderVersion, 'kitchenRestrictionCodes' | 'menu'>,
): Markup {
  // Drops meals in which no dish has a name. A meal with one unnamed and one named dish stays, and
  // is passed on with both dishes.
  const meals = menu.meals.filter(({ items }) => items.some(({ name }) => name !== ''))
  return html`<div class="stack">
    <h3 class="visually-hidden">${title}</h3>
    ${codes.length > 0 && html`<p><strong>Для кухни:</strong> ${codes.map(getNutritionKitchenRestrictionLabel).join('; ')}</p>`}
    ${meals.map(meal => renderNutritionMeal(meal))}
  </div>`
}
