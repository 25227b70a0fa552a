/*
 * Builds the nutrition screen as markup from the state of the app and the state of the nutrition
 * feature, and changes neither. The requested section is first limited to what the user's role may
 * open, and the day is looked up by role and date. The heading, switch and body receive the
 * corrected section, not the requested one, so they agree with each other. The body then hands
 * over to the view of the section or, for a single day, to the view for the role of that day.
 */
import { formatDate, formatDayRelativeLabel, todayValue } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { getMatchingNutritionDay } from '../../lib/nutrition/day/day-rules'
import { listNutritionCanteens } from '../../lib/nutrition/day/personal-plan'
import { withNewAllergensInOrder } from '../../lib/nutrition/recipes/new-allergens'
import { getCoachContextAthlete, isCoachRole } from '../../lib/selection'
import type { CoachAthlete } from '../../types/coach-review'
import type { NutritionCanteenDay, NutritionDay } from '../../types/nutrition'
import type { UserRole } from '../../types/session'
import { renderAthleteSelectOptions } from '../common/athlete-select.view'
import { disableWhileBusy } from '../common/busy-controls'
import type { AppState } from '../common/state'
import { renderAthleteNutritionDay } from './day/athlete-day.view'
import { renderCanteenNutritionDay } from './day/canteen-day.view'
import { renderCoachNutritionDay } from './day/coach-day.view'
import { renderNoNutritionDay } from './day/empty-day.view'
import type { NutritionSection, NutritionUiState } from './nutrition-ui'
import { renderPersonalNutritionWeek } from './plan-week/personal-week.view'
import { renderNutritionRecipeCatalogScreen } from './recipes/recipes.view'
import { renderNutritionWeek } from './week/week.view'

/**
 * Decides both which section a role may open and which buttons it sees, in this order. An athlete
 * gets "День" and "Неделя", for example, and a canteen gets "День" (shown as "Заказы") and
 * "Рецептуры". Keep "orders" available to all roles, because it is the fallback for a section that
 * is not offered.
 */
const SECTIONS: readonly { id: NutritionSection; label: string; roles: readonly UserRole[] }[] = [
  { id: 'orders', label: 'День', roles: ['coach', 'admin', 'athlete', 'canteen'] },
  { id: 'plan-week', label: 'Неделя', roles: ['coach', 'admin', 'athlete'] },
  { id: 'recipes', label: 'Рецептуры', roles: ['coach', 'admin', 'canteen'] },
  { id: 'week', label: 'Неделя столовой', roles: ['coach', 'admin'] },
]

export function renderNutritionScreen(state: AppState, nutritionUi: NutritionUiState): Markup {
  // Without a signed-in user the screen is drawn as for an athlete, the role with no recipes and
  // no canteen week. The role attribute on the section still says "unknown" in that case.
  const role = state.session.user?.role ?? 'athlete'
  // The stored section may not fit the role. The correction applies to this rendering only and is
  // not written back to the state.
  const section = getOpenSection(role, nutritionUi.section)
  // Null means that the stored day does not fit this role and date. The body then shows the empty
  // state and not a menu of another day.
  const nutrition: NutritionDay | null = getMatchingNutritionDay(
    state.data.nutrition,
    role,
    state.selectedDayDate,
  )
  // The recipe catalog does not belong to a date, so that section leaves out the day, the offline
  // note about menus and the closing text about versions.
  return html`<section class="stack" data-nutrition-screen data-nutrition-role="${state.session.user?.role ?? 'unknown'}">
    ${renderHead(state, section)}
    ${section === 'orders' && renderNutritionToolbar(state, nutrition)}
    ${section !== 'recipes' && renderDay(role, section, state.selectedDayDate)}
    ${renderSectionSwitch(role, section, disableWhileBusy(state.isBusy, nutritionUi.week.saving))}
    ${
      !state.isOnline &&
      section !== 'recipes' &&
      html`<p class="note" role="status">Сейчас офлайн: меню доступно для просмотра, но отправка и отметки работают только через сервер.</p>`
    }
    ${renderBody(state, nutritionUi, section, nutrition)}
    ${section !== 'recipes' && html`<p class="muted">${describeVersions(role, section)}</p>`}
  </section>`
}

/** Renders the title. On a coach's day the athlete's name is the title, and the name of the screen stands small above it. */
function renderHead(state: AppState, section: NutritionSection): Markup {
  const role = state.session.user?.role ?? 'athlete'
  const isRecipes = section === 'recipes'
  // Only the section for a single day has the toolbar with the athlete's name, so the heading
  // steps back only there.
  const isAboveName = section === 'orders' && findShownAthlete(state) !== null
  return html`<header class="screen-head ${isAboveName && 'coach-context-screen-head'} ${section === 'orders' && 'has-calendar'}">
    <p class="kicker visually-hidden">Питание · ${isRecipes ? 'Рецептуры' : formatDayRelativeLabel(state.selectedDayDate)}</p>
    <h2>${describeTitle(role, section)}</h2>
    ${isRecipes && html`<p class="visually-hidden">${describeSection(role, section)}</p>`}
  </header>`
}

/**
 * Keeps the date visible in the summary line, while the explanation of the section stays folded
 * until it is opened.
 */
function renderDay(role: UserRole, section: NutritionSection, date: string): Markup {
  return html`<div class="screen-head">
    <details class="explanation" data-keep="about ${section}">
      <summary><span>${formatDayRelativeLabel(date)} · ${formatDate(date)}</span></summary>
      <div>${describeSection(role, section)}</div>
    </details>
  </div>`
}

/** Returns the athlete whose day a coach sees, or null for other roles and without a team. */
function findShownAthlete(state: AppState): CoachAthlete | null {
  return isCoachRole(state.session.user?.role) ? getCoachContextAthlete(state, null) : null
}

/** Returns the open section. If the user's role has no access to this section, returns the one for a single day. */
function getOpenSection(role: UserRole, section: NutritionSection): NutritionSection {
  // Both conditions must hold for the same entry. For a canteen that requests "week", the entry
  // exists but does not list the role, so the result is "orders".
  const isOffered = SECTIONS.some(({ id, roles }) => id === section && roles.includes(role))
  return isOffered ? section : 'orders'
}

/**
 * The lock is put on each button, so the section can't be switched while the app is busy or the
 * canteen week is being saved.
 */
function renderSectionSwitch(role: UserRole, open: NutritionSection, lock: Markup): Markup {
  const offered = SECTIONS.filter(({ roles }) => roles.includes(role))
  return html`<nav class="segmented" aria-label="Раздел питания" data-nutrition-view-switch>${offered.map(
    ({ id, label }) =>
      html`<button class="${id === open && 'is-active'}" type="button" aria-pressed="${String(id === open)}" data-nutrition-view="${id}" ${lock}>${role === 'canteen' && id === 'orders' ? 'Заказы' : label}</button>`,
  )}</nav>`
}

/**
 * Renders the date field, and for a coach the name of the selected athlete. An invisible select covers the
 * name. Other roles see the names of their canteens at the end of the screen.
 */
export function renderNutritionToolbar(state: AppState, nutrition: NutritionDay | null): Markup {
  const role = state.session.user?.role
  const athlete = findShownAthlete(state)
  // Without a day there are no facilities to read, so the names below become an empty string.
  const canteens = listNutritionCanteens(nutrition?.facilities)
  const names = canteens.map(({ name }) => name).join(', ')
  // The line with canteens is left out for a coach with a selected athlete. A canteen user sees it
  // even without names: "Не назначена" if the day is loaded but lists no canteen, and "—" if there
  // is no day at all. Other roles see it only if there is at least one canteen.
  return html`<section class="nutrition-day" aria-label="Выбор дня питания">
    <label class="date-button"><span class="visually-hidden">Дата</span> <input type="date" value="${state.selectedDayDate}" data-nutrition-date></label>
    ${
      athlete &&
      html`<div class="athlete-switch">
        <h2>${athlete.fullName}</h2>
        <label><span class="visually-hidden">Спортсмен</span> <select data-athlete-select>${renderAthleteSelectOptions(state, athlete.athleteId)}</select></label>
      </div>`
    }
    ${
      !athlete &&
      (role === 'canteen' || canteens.length > 0) &&
      html`<p class="muted is-last"><span class="kicker">${role === 'canteen' ? 'Точка выдачи' : 'Столовая'}</span> <strong>${names || (nutrition ? 'Не назначена' : '—')}</strong></p>`
    }
  </section>`
}

/**
 * Chooses the view for the body. The three other sections come before the check for a missing day,
 * because they can be drawn without one.
 */
function renderBody(
  state: AppState,
  nutritionUi: NutritionUiState,
  section: NutritionSection,
  nutrition: NutritionDay | null,
): Markup {
  if (section === 'plan-week') return renderPersonalNutritionWeek(state, nutritionUi.personalWeek)
  if (section === 'week') return renderNutritionWeek(state, nutritionUi)
  if (section === 'recipes') return renderNutritionRecipeCatalogScreen(state, nutritionUi, nutrition)
  // The button for today is held back while the day is loading, since the selected day may still
  // arrive.
  if (!nutrition)
    return html`${renderNoNutritionDay(state, nutritionUi)}${!nutritionUi.isLoadingDay && renderTodayButton(state)}`
  // The role stored in the day decides here, which also tells TypeScript the exact type of the day
  // for each view. A day for neither a canteen nor an athlete goes to the coach's view.
  if (nutrition.role === 'canteen') {
    return renderCanteenNutritionDay(state, withNewAllergensInDay(nutrition, nutritionUi))
  }
  if (nutrition.role === 'athlete') return renderAthleteNutritionDay(state, nutrition)
  return renderCoachNutritionDay(state, nutrition, nutritionUi)
}

/**
 * Adds allergens from the loaded catalogs to the orders that a canteen sees. The day is copied
 * with a new list of orders, so the day in the state keeps its own list.
 */
function withNewAllergensInDay(
  day: NutritionCanteenDay,
  { catalogs }: Pick<NutritionUiState, 'catalogs'>,
): NutritionCanteenDay {
  const orders = day.orders.map(order => {
    // The catalog is looked up for each order by its canteen. If that catalog is not loaded, the
    // order is shown unchanged.
    const catalog = catalogs.get(order.canteenId)?.catalog
    return catalog ? withNewAllergensInOrder(catalog)(order) : order
  })
  return { ...day, orders }
}

/**
 * Renders a button that returns to today if today's menu is in local storage. Without a network, the selected
 * day may not be available.
 */
function renderTodayButton({ data, selectedDayDate, session }: AppState): Markup | null {
  const today = todayValue()
  // Today's menu can be in either of two places: the day loaded last or the separate copy for
  // today. Both are compared with today's date, not with the selected one, because the button
  // leads to today.
  const isStored = [data.nutrition, data.todaysNutrition].some(day =>
    getMatchingNutritionDay(day, session.user?.role ?? 'athlete', today),
  )
  // On today's date the button would lead to the same day, so it is left out there too.
  if (!isStored || selectedDayDate === today) return null
  return html`<button class="primary-action" type="button" data-nutrition-today>Показать сегодняшний день</button>`
}

/**
 * The sections with a fixed title are checked first, so the role matters only for the section of a
 * single day.
 */
function describeTitle(role: UserRole, section: NutritionSection): string {
  if (section === 'recipes') return 'Каталог рецептур'
  if (section === 'plan-week') return 'Назначенное питание на неделю'
  if (section === 'week') return 'Неделя столовой'
  if (role === 'canteen') return 'Заказы столовой'
  return role === 'athlete' ? 'Моё питание' : 'Рационы команды'
}

/**
 * Recipes come before the role, because a canteen can open them too and would otherwise get the
 * text about accepting orders. The two week sections share the texts of the single day.
 */
function describeSection(role: UserRole, section: NutritionSection): string {
  if (section === 'recipes') {
    return 'Версии блюд, состав, аллергены и подтверждённые исходные данные столовой.'
  }
  if (role === 'canteen') {
    return 'Примите актуальную версию и отдельно отметьте выдачу каждого приёма пищи.'
  }
  return role === 'athlete'
    ? 'Меню, порции и пояснения тренера на выбранный день. Если питание выдаёт столовая, её заказ показан отдельно.'
    : 'Личные меню спортсменов и отдельные заказы столовой. Назначение и изменение личного меню доступны на сайте KALDRIN.'
}

/**
 * The canteen week is about orders even when a coach opens it, so it gets the same text as a
 * canteen user.
 */
function describeVersions(role: UserRole, section: NutritionSection): string {
  return role === 'canteen' || section === 'week'
    ? 'После правки отправленного заказа создаётся новая версия, которую столовая принимает заново.'
    : 'Личный план публикует тренер. Отметки выдачи и приёма пищи доступны только для реальных заказов столовой.'
}
