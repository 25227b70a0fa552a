/*
 * Builds the card of one published personal plan: a head with the athlete, the date and the
 * version, followed by the meals. It reads no app state, so the caller decides which plan and
 * version appear.
 */
import { formatDate } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { personalNutritionNote } from '../../../lib/nutrition/day/personal-plan'
import type { NutritionMeal } from '../../../types/nutrition'
import { renderNutritionMeal } from '../dish.view'

/**
 * Renders a personal plan: a menu that the coach has published for the athlete, and that no canteen cooks.
 */
export function renderPersonalNutritionOrder(
  id: string,
  serviceDate: string,
  version: number,
  meals: readonly NutritionMeal[],
  athleteName?: string | null,
): Markup {
  // A null, missing or empty `athleteName` falls back to the generic heading. Each meal's note
  // goes through `personalNutritionNote` before the dish view renders it.
  return html`<article class="card" data-nutrition-personal-plan="${id}">
    <header class="card-head">
      <p class="kicker">${athleteName || 'План тренера'} <span class="visually-hidden">· ${formatDate(serviceDate)}</span></p>
      <h3>Личное меню</h3>
      <details class="explanation" data-keep="about menu ${id}">
        <summary><span>Опубликованная версия ${version}.</span></summary>
        <div>Блюда и пояснения тренера; действующие заказы столовой показаны отдельно.</div>
      </details>
      <span class="chip is-good">Назначено спортсмену</span>
    </header>
    ${meals.map(meal => renderNutritionMeal(meal, personalNutritionNote(meal.note)))}
  </article>`
}
