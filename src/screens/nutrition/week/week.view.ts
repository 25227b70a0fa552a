/*
 * Renders the screen on which a coach plans one athlete's week at one canteen. It combines two
 * sources: the workspace, which holds the local drafts by date, and the server's response, which
 * is null until a week was loaded. Drafts take precedence in the status of a day, so local changes
 * stay visible without a connection. Nothing is changed here: the data attributes in the markup
 * are the link to the handlers that are bound separately, so both sides must use the same names.
 */
import { formatShortDate } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { getCurrentNutritionOrderVersion } from '../../../lib/nutrition/day/day-rules'
import { listNutritionCanteens } from '../../../lib/nutrition/day/personal-plan'
import { getNutritionOrderStatusLabel } from '../../../lib/nutrition/formats'
import { matchKnownRestrictions } from '../../../lib/nutrition/safety/known-restrictions'
import { nutritionWeekDates } from '../../../lib/nutrition/week/week'
import {
  countNamedDishes,
  getNutritionWeekDayDraft,
  getNutritionWeekOrder,
  isNutritionWeekDayUndecided,
} from '../../../lib/nutrition/week/week-days'
import { formatCount } from '../../../lib/text'
import type { NutritionCanteen } from '../../../types/nutrition'
import type { NutritionWeekWorkspace } from '../../../types/nutrition-week'
import { disableWhileBusy } from '../../common/busy-controls'
import { renderEmpty } from '../../common/empty.view'
import type { AppState } from '../../common/state'
import { renderDayStrip } from '../day-strip.view'
import type { NutritionUiState, NutritionWeekUi } from '../nutrition-ui'
import { renderRestrictionGaps } from '../restriction-gaps.view'
import { renderNutritionAthletePicker } from '../title-picker.view'
import { renderZelmorNutritionExamples } from '../zelmor-examples.view'
import { describeChangedDays } from './changed-days'
import { renderNutritionWeekDay } from './week-day.view'
import { renderNutritionWeekTools } from './week-tools.view'

export function renderNutritionWeek(state: AppState, nutritionUi: NutritionUiState): Markup {
  const { week } = nutritionUi
  const { workspace } = week
  // The workspace supplies the dates, the canteen and the drafts for everything below, so nothing
  // else can be rendered without it.
  if (!workspace) {
    return renderEmpty(
      'Неделя не открыта',
      'Выберите спортсмена и столовую в разделе рационов, затем откройте неделю.',
    )
  }

  const canteens = listCanteens(state, week)
  // Locks the controls while a week is being loaded or saved, in addition to the busy state of the
  // whole app. Otherwise the athlete or the dates could change under a running request.
  const isHeld = week.loading || week.saving
  // A connection alone is not enough for saving. Without a response there are no server versions
  // to check the drafts against, which is also what the note about missing data tells the coach.
  const canWrite = state.isOnline && week.response !== null
  // The strip marks the selected day with `state.selectedDayDate` and gets its status from
  // `describeDay`. The hint about restriction gaps waits until loading has ended, while the day,
  // the tools and the local drafts remain visible during loading.
  return html`<div class="stack" data-nutrition-week>
    ${renderWeekSelection(state, week, workspace, canteens)}
    ${renderDayStrip(
      'Дни недели',
      state.selectedDayDate,
      nutritionWeekDates(workspace.startDate).map(date => ({
        date,
        attributes: html`${disableWhileBusy(state.isBusy, isHeld)} data-nutrition-week-day="${date}"`,
        status: describeDay(week, date),
      })),
    )}
    ${renderMenusAtOtherCanteens(week, workspace, canteens)}
    ${!week.loading && renderRestrictionGaps(week, workspace)}
    ${renderUndecidedDays(state, week, workspace)}
    ${renderNutritionWeekTools(state, week)}
    ${renderZelmorNutritionExamples({ isLast: true })}
    ${week.loading && html`<p class="note" role="status">Загружаю неделю…</p>`}
    ${
      isWeekMissing(week) &&
      html`<p class="note">Сохранённые правки доступны локально. Для проверки версий и сохранения подключитесь к серверу и обновите неделю.</p>`
    }
    ${renderNutritionWeekDay(state, nutritionUi, workspace, canteens)}
    <p class="muted is-last">Семь дней для одного спортсмена. Сохранение создаёт только черновики: отправка столовой и публикация спортсмену выполняются отдельно.</p>
    <footer class="save-bar is-last ${Object.keys(workspace.drafts).length === 0 && 'is-unchanged'}">
      <span data-nutrition-week-dirty>${describeChangedDays(workspace)}</span>
      <button class="primary-action" type="button" ${disableWhileBusy(state.isBusy, isHeld || !canWrite)} data-nutrition-week-save>Сохранить неделю</button>
    </footer>
  </div>`
}

function listCanteens(state: AppState, { response }: NutritionWeekUi): NutritionCanteen[] {
  // Prefers the canteens that came with the week. Before the week is loaded, those of the stored
  // day are used, so the list can be filled without a connection too.
  return listNutritionCanteens(response?.facilities ?? state.data.nutrition?.facilities)
}

/**
 * True only when loading has ended without a response. While a week is loading, the screen shows
 * the loading note instead.
 */
const isWeekMissing = ({ loading, response }: NutritionWeekUi): boolean => !loading && !response

/** Renders the lists that select the athlete, the week and the canteen. */
function renderWeekSelection(
  state: AppState,
  week: NutritionWeekUi,
  { athleteId, canteenId, startDate }: NutritionWeekWorkspace,
  canteens: readonly NutritionCanteen[],
): Markup {
  const isHeld = week.loading || week.saving
  const lock = disableWhileBusy(state.isBusy, isHeld)
  // Starts with the first day of the week, so index 6 is the last day: a week from 2026-03-09 ends
  // on 2026-03-15.
  const dates = nutritionWeekDates(startDate)
  // Opens the section if the week could not be loaded, because it contains the refresh button.
  const canTryAgain = state.isOnline && isWeekMissing(week)
  // Undefined if the canteen of the week is no longer in the list. The select then gets an extra
  // option with the stored id; without it, the browser would display the first canteen although
  // the workspace still belongs to another one.
  const canteen = canteens.find(({ id }) => id === canteenId)
  // The `data-keep` key contains `canTryAgain`, so the section has a different key when it must
  // open for a retry than in the normal case.
  return html`<section class="stack" aria-label="Выбор недели">
    ${renderNutritionAthletePicker(state, athleteId, html`${lock} data-nutrition-week-athlete`)}
    <details data-keep="choice of the week ${String(canTryAgain)}" ${canTryAgain && 'open'}>
      <summary><span>${formatShortDate(dates[0])} – ${formatShortDate(dates[6])} <small class="muted">${canteen?.name}</small></span></summary>
      <div class="stack">
        <label>Начало недели <input type="date" value="${startDate}" ${lock} data-nutrition-week-start></label>
        <label>Столовая <select ${lock} data-nutrition-week-canteen>
          ${!canteen && html`<option value="${canteenId}" selected>Столовая сейчас недоступна</option>`}
          ${canteens.map(({ id, name }) => html`<option value="${id}" ${id === canteenId && 'selected'}>${name}</option>`)}
        </select></label>
        <div class="actions">
          <button class="secondary-action" type="button" ${disableWhileBusy(state.isBusy, isHeld, state.isOnline)} data-nutrition-week-refresh>Обновить неделю</button>
          <button class="secondary-action" type="button" ${disableWhileBusy(state.isBusy, isHeld || !week.response, state.isOnline)} data-nutrition-week-copy>Копировать на следующую неделю</button>
        </div>
      </div>
    </details>
  </section>`
}

/**
 * Renders a hint if the athlete has menus at other canteens in this week. Otherwise the coach might plan the
 * same days twice.
 */
function renderMenusAtOtherCanteens(
  { restrictions }: NutritionWeekUi,
  workspace: NutritionWeekWorkspace,
  canteens: readonly NutritionCanteen[],
): Markup | null {
  const dates = nutritionWeekDates(workspace.startDate)
  // There may be no match for this athlete and week. An empty list of places then leads to no hint
  // at all.
  const { places = [] } = matchKnownRestrictions(restrictions, workspace) ?? {}
  const lines = canteens.flatMap(({ id, name }) => {
    // Filters the week's dates instead of mapping the places. The days therefore come out in
    // calendar order and without repeats: places on the 12th, the 10th and again the 12th give the
    // 10th and the 12th.
    const days = dates.filter(date => places.some(place => place.canteenId === id && place.date === date))
    // Menus at the canteen of the open week are the ones being planned here, so they are left out.
    return id === workspace.canteenId || days.length === 0
      ? []
      : [`${name} — ${days.map(formatShortDate).join(', ')}`]
  })
  if (lines.length === 0) return null
  return html`<p class="note is-info" role="status" data-nutrition-week-elsewhere>Спортсмен уже питается в другой столовой: ${lines.join('; ')}.</p>`
}

/** Returns for example "9 блюд · Правки" (9 dishes, changed). */
function describeDay(week: NutritionWeekUi, date: string): string {
  // The count comes from the draft that applies to this day. A day without one counts as 0 dishes.
  const draft = getNutritionWeekDayDraft(week, date)
  const count = draft ? countNamedDishes(draft) : 0
  return `${formatCount(count, 'блюдо', 'блюда', 'блюд')} · ${describeState(week, date)}`
}

/**
 * Picks the status in a fixed order: a local draft first, then missing data, then the order on the
 * server. A changed day thus shows "Правки" even if the week was never loaded or an order exists
 * for it.
 */
function describeState({ response, workspace }: NutritionWeekUi, date: string): string {
  if (workspace?.drafts[date]) return 'Правки'
  // Doesn't say that the day is empty if the week was not loaded.
  if (!response) return 'Нет данных'
  const order = getNutritionWeekOrder(response, date)
  // An order whose current version can't be found passes an empty status to the label function;
  // "Пусто" is only for days without an order.
  return order ? getNutritionOrderStatusLabel(getCurrentNutritionOrderVersion(order)?.status ?? '') : 'Пусто'
}

/**
 * Lists the other days that were changed both here and on the server. The week can't be saved until the coach
 * has decided about each of them. The selected day shows its own warning.
 */
function renderUndecidedDays(
  { selectedDayDate }: AppState,
  week: NutritionWeekUi,
  { drafts }: NutritionWeekWorkspace,
): Markup | null {
  // Only days with a draft can be undecided. With drafts for the 10th and the 12th, both changed
  // on the server, and the 12th selected, the note lists just the 10th.
  const dates = Object.keys(drafts).filter(
    date => date !== selectedDayDate && isNutritionWeekDayUndecided(week, date),
  )
  if (dates.length === 0) return null
  return html`<p class="note is-warning" role="status">Изменились на сервере: ${dates.map(formatShortDate).join(', ')}. Откройте эти дни и решите, какая версия остаётся: до этого сервер не примет неделю.</p>`
}
