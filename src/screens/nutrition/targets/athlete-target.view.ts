/*
 * Builds the card that shows an athlete the published daily target. The context of the day and the
 * target values form a head, which either opens the comparison with the menu and the food eaten,
 * or stands above a note that there is no comparison yet.
 */
import { formatDate } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { getNutritionDailyTargetContextLabel } from '../../../lib/nutrition/formats'
import type { NutritionAthleteDailyTarget } from '../../../types/nutrition'
import { renderNutritionDailyComparison, renderNutritionDailyTargetValues } from './comparison.view'

export function renderAthleteNutritionDailyTarget(target: NutritionAthleteDailyTarget): Markup {
  const { comparison, dayContext, targetDate, values, version, versionId } = target
  // Built before the branch below, because it has two possible places: in the `summary` of the
  // comparison, or in a plain `div`.
  const head = html`<span>
      <span class="kicker">Цель тренера <span class="visually-hidden">на ${formatDate(targetDate)}</span></span>
      <h3>${getNutritionDailyTargetContextLabel(dayContext)}</h3>
    </span>
    ${renderNutritionDailyTargetValues(values)}`
  return html`<article class="card" data-nutrition-athlete-daily-target="${versionId}">
    <p class="visually-hidden">Опубликованная версия ${version}. Значения показаны без частных заметок и референсного веса. <span class="chip is-good">Опубликовано</span></p>
    ${
      comparison
        ? renderNutritionDailyComparison(comparison, head)
        : html`<div class="daily-target">${head}</div>
          <p class="muted">Сравнение пока недоступно: тренер должен сохранить новую версию меню, явно связанную с этой целью.</p>`
    }
  </article>`
}
