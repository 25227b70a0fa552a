/*
 * Renders the week of personal plans: a date field, a strip of days with the state of each menu, a
 * refresh button and a text about how current the list is. For a coach it adds the athlete list
 * and a hint. It draws from the app state and the stored week, and first checks that both belong
 * to the same athlete. Its data attributes are what the hooks listen to.
 */
import { html, type Markup } from '../../../lib/markup'
import {
  formatPersonalNutritionMealCount,
  type NutritionPlanWeek,
  publishedPersonalNutrition,
} from '../../../lib/nutrition/day/personal-plan'
import { nutritionWeekDates } from '../../../lib/nutrition/week/week'
import { getCoachContextAthlete, isCoachRole } from '../../../lib/selection'
import { disableWhileBusy } from '../../common/busy-controls'
import { renderEmpty } from '../../common/empty.view'
import type { AppState } from '../../common/state'
import { renderDayStrip } from '../day-strip.view'
import type { PersonalNutritionWeekUi } from '../nutrition-ui'
import { renderNutritionAthletePicker } from '../title-picker.view'

export function renderPersonalNutritionWeek(state: AppState, week: PersonalNutritionWeekUi): Markup {
  const { user } = state.session
  const isCoach = isCoachRole(user?.role)
  const athleteId = isCoach ? getCoachContextAthlete(state, null)?.athleteId : user?.athleteId
  // The coach may have switched athletes since the week was loaded. Its plans would then belong to
  // someone else, so a prompt to open the week is shown instead.
  if (!athleteId || athleteId !== week.athleteId) {
    return renderEmpty(
      'Откройте неделю выбранного спортсмена',
      'Нажмите «Неделя», чтобы загрузить его опубликованные назначения.',
    )
  }

  // Until a week has a start date, the strip begins at the selected day.
  const startDate = week.startDate ?? state.selectedDayDate
  return html`<div class="stack" data-nutrition-personal-week>
    <section class="${isCoach && 'chip-line'}" aria-label="Выбор недели">
      ${isCoach && renderNutritionAthletePicker(state, athleteId, html`${disableWhileBusy(state.isBusy)} data-nutrition-personal-week-athlete`)}
      <label class="${isCoach ? 'date-button' : 'is-inline'}"><span class="${isCoach && 'visually-hidden'}">Начало недели</span> <input type="date" value="${startDate}" ${disableWhileBusy(state.isBusy)} data-nutrition-personal-week-start></label>
    </section>
    ${renderDayStrip(
      'Назначенное питание по дням',
      state.selectedDayDate,
      nutritionWeekDates(startDate).map(date => ({
        date,
        attributes: html`${disableWhileBusy(state.isBusy)} data-nutrition-personal-day="${date}"`,
        status: renderDayStatus(week.response, date),
      })),
      'card rows day-list',
    )}
    <button class="text-action" type="button" ${disableWhileBusy(state.isBusy, week.loading, state.isOnline)} data-nutrition-personal-week-refresh>${week.loading ? 'Загружаю неделю…' : 'Обновить неделю'}</button>
    ${week.error && html`<p class="note is-error" role="alert">${week.error} Дневной экран по-прежнему доступен.</p>`}
    <p class="muted">${describeWeek(week, state.isOnline)}</p>
    ${isCoach && html`<p class="muted">Черновики и снятые назначения не показаны как действующее меню. Изменение, назначение и история личного плана доступны на сайте KALDRIN в разделе «Питание».</p>`}
  </div>`
}

/**
 * Checks the response first, so a list that is already loaded stays described as shown even during
 * a refresh or after a failed one. With a response and an error, or offline, the text adds that
 * the server's changes are unverified.
 */
function describeWeek({ error, loading, response }: PersonalNutritionWeekUi, isOnline: boolean): string {
  if (response) {
    const isUnverified = error !== null || !isOnline
    return `Показаны опубликованные назначения тренера. Откройте день, чтобы увидеть блюда, порции, пояснения и отдельные заказы столовой.${
      isUnverified ? ' Список сохранён только в текущем сеансе; изменения на сервере пока не проверены.' : ''
    }`
  }
  // Without a response, this also covers a first load that failed; the error itself is in the note
  // above the text.
  return loading
    ? 'Проверяю назначения на семь дней.'
    : 'Неделя ещё не загружена. Подключитесь к интернету и обновите список. Сохранённое меню доступно на дневном экране.'
}

/** Describes the menu of a day. A day without a menu is gray, so that the others stand out. */
function renderDayStatus(response: NutritionPlanWeek | null, date: string): Markup | string {
  // Three outcomes are kept apart. A day with a published menu of 3 meals shows the formatted
  // count of 3, a day without a published plan shows «Не назначено», and a date that the response
  // lacks, or a week not yet loaded, shows «Нет данных».
  const day = response?.days.find(candidate => candidate.date === date)
  const published = day && publishedPersonalNutrition(day.plan)
  if (published) return formatPersonalNutritionMealCount(published.menu.meals.length)
  return html`<span class="muted">${day ? 'Не назначено' : 'Нет данных'}</span>`
}
