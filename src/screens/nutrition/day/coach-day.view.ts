/*
 * Builds the coach's nutrition page for one day as markup, for the athlete the coach currently has
 * in context. The loaded day is first narrowed to its canteens and to that athlete's orders.
 * Drafts without an order are then collected, or a blank one is made when the athlete has nothing
 * yet, and drafts that qualify take over known restrictions before they reach the editor. The
 * result is assembled from these pieces, with shorter pages for a missing athlete and for a day
 * that was loaded for others. A blank or enriched draft is handed to the editor for this render
 * and isn't written to the state here.
 */
import { html, type Markup } from '../../../lib/markup'
import { getNewNutritionDraftKey } from '../../../lib/nutrition/day/day-rules'
import { listNutritionCanteens } from '../../../lib/nutrition/day/personal-plan'
import { createDefaultNutritionCoachDraft } from '../../../lib/nutrition/order/order-draft'
import {
  canInheritRestrictions,
  findRestrictionsWeek,
  inheritNewRestrictions,
  listOtherUnsavedMenus,
  matchKnownRestrictions,
} from '../../../lib/nutrition/safety/known-restrictions'
import { getNutritionCoachDailyTarget } from '../../../lib/nutrition/targets/daily-targets'
import { getNutritionWeekStart } from '../../../lib/nutrition/week/week'
import { getCoachContextAthlete } from '../../../lib/selection'
import { isTeamLoaded } from '../../../lib/training/day-coverage'
import type { NutritionCoachDay } from '../../../types/nutrition'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import { renderEmpty } from '../../common/empty.view'
import { renderEmptyOrNotLoaded } from '../../common/not-loaded.view'
import type { AppState } from '../../common/state'
import { renderNutritionCanteenMemberSetup, renderNutritionCanteenSetup } from '../canteens/canteens.view'
import type { NutritionUiState } from '../nutrition-ui'
import { renderNutritionCoachEditor } from '../order/order-editor.view'
import { renderRestrictionGaps } from '../restriction-gaps.view'
import { renderCoachNutritionDailyTarget } from '../targets/targets.view'
import { renderCoachNutritionOrder } from './coach-order.view'
import { renderNoNutritionDay } from './empty-day.view'
import { renderUnreadableNutritionOrder } from './unreadable-order.view'

/**
 * Renders an athlete's day for the coach: the daily target, the orders at canteens, and the menus that the
 * coach is writing.
 */
export function renderCoachNutritionDay(
  state: AppState,
  day: NutritionCoachDay,
  nutritionUi: NutritionUiState,
): Markup {
  // The copy below replaces `facilities` with this list, so the target, the orders, the editors
  // and the blank draft all work from the same canteens.
  const canteens = listNutritionCanteens(day.facilities)
  const nutrition = { ...day, facilities: canteens }
  // The setup is prepared before the athlete is known because both the page without an athlete and
  // the full page can show it.
  const canteenSetup =
    canteens.length > 0
      ? renderNutritionCanteenMemberSetup(state, nutrition)
      : renderNutritionCanteenSetup(state)
  const athleteId = getCoachContextAthlete(state, null)?.athleteId
  // Setting up a canteen doesn't depend on an athlete, so it stays available here. Past this point
  // `athleteId` is a non-empty string.
  if (!athleteId) return html`${renderNoAthlete(state)}${canteenSetup}`

  const orders = day.orders.filter(({ order }) => order.athleteId === athleteId)
  // Shows unreadable orders to the coach for every athlete. They have no ID, so they may belong to any of
  // them.
  const unreadable = day.orders.filter(({ order }) => order.id === '')
  // An order outweighs the targets: if the athlete has one, the day is shown even when
  // `dailyTargets` lists other athletes only.
  const isUnknown = orders.length === 0 && isDayOfOtherAthletes(nutrition, athleteId)
  const existingDrafts = listDraftsWithoutOrder(state, nutrition, athleteId)
  // A blank menu must not appear next to a draft or an order, nor on a day that wasn't loaded for
  // this athlete, where an order might exist unseen. For example, one unsaved draft and no orders
  // gives just that draft.
  const needsNewDraft = existingDrafts.length === 0 && orders.length === 0 && !isUnknown
  const menus = needsNewDraft ? createNewDraft(state, nutrition, athleteId) : existingDrafts
  const drafts = menus.map(draft =>
    canInheritRestrictions(draft) ? withInheritedRestrictions(state, nutritionUi, draft) : draft,
  )
  // Editors are built before the unknown-day return, so menus already being written stay on that
  // page too. No blank draft can be among them there, because `isUnknown` rules it out.
  const editors = drafts.map(draft => renderNutritionCoachEditor(state, draft, nutrition, nutritionUi))
  // Gaps are looked up for the whole week that contains the selected day, not for the day alone.
  const week = { athleteId, startDate: getNutritionWeekStart(state.selectedDayDate) }
  const gaps = renderRestrictionGaps(nutritionUi.week, week)
  if (isUnknown) return html`${renderNoNutritionDay(state, nutritionUi)}${gaps}${editors}`
  // The canteen setup is left out in one case: no canteen is listed, but the athlete has orders.
  return html`${gaps}
    ${renderTarget(state, nutrition, athleteId)}
    ${unreadable.map(renderUnreadableNutritionOrder)}
    ${orders.map(order => renderCoachNutritionOrder(state, nutrition, order, nutritionUi))}
    ${orders.length === 0 && renderNoOrder(canteens.length > 0)}
    ${editors}
    ${(canteens.length > 0 || orders.length === 0) && canteenSetup}`
}

function renderTarget(state: AppState, nutrition: NutritionCoachDay, athleteId: string): Markup {
  const projection = getNutritionCoachDailyTarget(nutrition, athleteId)
  return projection
    ? renderCoachNutritionDailyTarget(state, projection)
    : renderEmpty('Суточная цель недоступна', 'Обновите данные, чтобы создать или изменить цель спортсмена.')
}

function renderNoAthlete(state: AppState): Markup {
  return renderEmptyOrNotLoaded(
    state,
    isTeamLoaded(state),
    'Нет связанного спортсмена',
    'Добавьте спортсмена в команду, чтобы подготовить ему рацион. Настроить столовую и приглашение сотрудника можно уже сейчас.',
  )
}

/**
 * With a canteen and no orders, the caller has at least one editor on the page, an existing draft
 * or a blank one. Without a canteen no blank draft is made, so this text has to be visible.
 */
function renderNoOrder(hasKitchen: boolean): Markup {
  // Only for screen readers, because the new menu below shows the same.
  return hasKitchen
    ? html`<div class="visually-hidden">${renderEmpty('Рацион ещё не создан', 'Заполните блюда, граммы и данные проверенной рецептуры.')}</div>`
    : renderEmpty(
        'Меню ещё не назначено',
        'Личный план можно назначить на сайте KALDRIN без подключения столовой. Для просмотра другой даты откройте «Неделя».',
      )
}

/** True if the stored day was loaded for other athletes only. */
function isDayOfOtherAthletes({ dailyTargets }: NutritionCoachDay, athleteId: string): boolean {
  // Days that older app versions have stored may lack `dailyTargets`.
  return dailyTargets?.length > 0 && !dailyTargets.some(target => target.athleteId === athleteId)
}

/**
 * Returns the coach's drafts for this day that don't belong to an existing order. A new draft therefore stays
 * on the screen if an order arrives while the coach is typing.
 */
function listDraftsWithoutOrder(
  { nutritionDrafts, selectedDayDate }: AppState,
  { orders }: NutritionCoachDay,
  athleteId: string,
): NutritionCoachDraft[] {
  // A draft whose key equals an order's ID is dropped here because `renderCoachNutritionOrder`
  // shows it under that order; keeping it would show two editors for one draft. With order A and
  // drafts A and N, only N remains.
  return Object.values(nutritionDrafts).filter(
    draft =>
      draft.athleteId === athleteId &&
      draft.serviceDate === selectedDayDate &&
      !orders.some(({ order }) => order.id === draft.key),
  )
}

function withInheritedRestrictions(
  { nutritionDrafts }: AppState,
  { week }: NutritionUiState,
  draft: NutritionCoachDraft,
): NutritionCoachDraft {
  const restrictionsWeek = findRestrictionsWeek(draft, null)
  // Unsaved menus live in two places, the day's drafts and the week's workspace. Both are needed,
  // or a restriction entered in one would be missed in the other. The workspace may be absent,
  // which counts as no drafts.
  const unsavedMenus = [...Object.values(nutritionDrafts), ...Object.values(week.workspace?.drafts ?? {})]
  const otherMenus = listOtherUnsavedMenus(draft, unsavedMenus, restrictionsWeek)
  return inheritNewRestrictions(
    draft,
    matchKnownRestrictions(week.restrictions, restrictionsWeek),
    otherMenus,
  )
}

function createNewDraft(
  { selectedDayDate }: AppState,
  { facilities: [canteen] }: NutritionCoachDay,
  athleteId: string,
): NutritionCoachDraft[] {
  // The caller passes facilities already narrowed to canteens, so the first one becomes the
  // default. With none there is nowhere to order from, and the empty list leaves the page without
  // an editor.
  if (!canteen) return []
  const key = getNewNutritionDraftKey(athleteId, selectedDayDate)
  return [createDefaultNutritionCoachDraft(key, athleteId, canteen.id, selectedDayDate)]
}
