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
import { renderEmptyOrUnread } from '../../common/not-loaded.view'
import type { AppState } from '../../common/state'
import { renderNutritionCanteenMemberSetup, renderNutritionCanteenSetup } from '../canteens/canteens.view'
import type { NutritionUiState } from '../nutrition-ui'
import { renderNutritionCoachEditor } from '../order/order-editor.view'
import { renderRestrictionGaps } from '../restriction-gaps.view'
import { renderCoachNutritionDailyTarget } from '../targets/targets.view'
import { renderCoachNutritionOrder } from './coach-order.view'
import { renderNoNutritionDay } from './empty-day.view'
import { renderUnreadableNutritionOrder } from './unreadable-order.view'

/** What one athlete eats on the chosen day: the target, the kitchens' orders, and the menus that the coach writes. */
export function renderCoachNutritionDay(
  state: AppState,
  day: NutritionCoachDay,
  nutritionUi: NutritionUiState,
): Markup {
  const canteens = listNutritionCanteens(day.facilities)
  const nutrition = { ...day, facilities: canteens }
  const canteenSetup =
    canteens.length > 0
      ? renderNutritionCanteenMemberSetup(state, nutrition)
      : renderNutritionCanteenSetup(state)
  const athleteId = getCoachContextAthlete(state, null)?.athleteId
  if (!athleteId) return html`${renderNoAthlete(state)}${canteenSetup}`

  const orders = day.orders.filter(({ order }) => order.athleteId === athleteId)
  // It may be anybody's.
  const unreadable = day.orders.filter(({ order }) => order.id === '')
  const isUnknown = orders.length === 0 && isReadForOthers(nutrition, athleteId)
  const typed = findLooseDrafts(state, nutrition, athleteId)
  const isToBegin = typed.length === 0 && orders.length === 0 && !isUnknown
  const menus = isToBegin ? beginMenu(state, nutrition, athleteId) : typed
  const drafts = menus.map(draft =>
    canInheritRestrictions(draft) ? takeOverRestrictions(state, nutritionUi, draft) : draft,
  )
  const editors = drafts.map(draft => renderNutritionCoachEditor(state, draft, nutrition, nutritionUi))
  const week = { athleteId, startDate: getNutritionWeekStart(state.selectedDayDate) }
  const gaps = renderRestrictionGaps(nutritionUi.week, week)
  if (isUnknown) return html`${renderNoNutritionDay(state, nutritionUi)}${gaps}${editors}`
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
  return renderEmptyOrUnread(
    state,
    isTeamLoaded(state),
    'Нет связанного спортсмена',
    'Добавьте спортсмена в команду, чтобы подготовить ему рацион. Настроить столовую и приглашение сотрудника можно уже сейчас.',
  )
}

function renderNoOrder(hasKitchen: boolean): Markup {
  // Only for screen readers, because the new menu below shows the same.
  return hasKitchen
    ? html`<div class="for-readers">${renderEmpty('Рацион ещё не создан', 'Заполните блюда, граммы и данные проверенной рецептуры.')}</div>`
    : renderEmpty(
        'Меню ещё не назначено',
        'Личный план можно назначить на сайте KALDRIN без подключения столовой. Для просмотра другой даты откройте «Неделя».',
      )
}

/** The stored day of another athlete says nothing about this one. */
function isReadForOthers({ dailyTargets }: NutritionCoachDay, athleteId: string): boolean {
  // An older copy on the phone may have none.
  return dailyTargets?.length > 0 && !dailyTargets.some(target => target.athleteId === athleteId)
}

/**
 * Whatever the coach has typed for this day and stands under no order: a new menu stays in sight when an order has
 * come meanwhile.
 */
function findLooseDrafts(
  { nutritionDrafts, selectedDayDate }: AppState,
  { orders }: NutritionCoachDay,
  athleteId: string,
): NutritionCoachDraft[] {
  return Object.values(nutritionDrafts).filter(
    draft =>
      draft.athleteId === athleteId &&
      draft.serviceDate === selectedDayDate &&
      !orders.some(({ order }) => order.id === draft.key),
  )
}

function takeOverRestrictions(
  { nutritionDrafts }: AppState,
  { week }: NutritionUiState,
  draft: NutritionCoachDraft,
): NutritionCoachDraft {
  const asked = findRestrictionsWeek(draft, null)
  const typed = [...Object.values(nutritionDrafts), ...Object.values(week.workspace?.drafts ?? {})]
  const others = listOtherUnsavedMenus(draft, typed, asked)
  return inheritNewRestrictions(draft, matchKnownRestrictions(week.restrictions, asked), others)
}

function beginMenu(
  { selectedDayDate }: AppState,
  { facilities: [canteen] }: NutritionCoachDay,
  athleteId: string,
): NutritionCoachDraft[] {
  if (!canteen) return []
  const key = getNewNutritionDraftKey(athleteId, selectedDayDate)
  return [createDefaultNutritionCoachDraft(key, athleteId, canteen.id, selectedDayDate)]
}
