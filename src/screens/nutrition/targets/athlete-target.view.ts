import { formatDate } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { getNutritionDailyTargetContextLabel } from '../../../lib/nutrition/formats'
import type { NutritionAthleteDailyTarget } from '../../../types/nutrition'
import { renderNutritionDailyComparison, renderNutritionDailyTargetValues } from './comparison.view'

export function renderAthleteNutritionDailyTarget(target: NutritionAthleteDailyTarget): Markup {
  const { comparison, dayContext, targetDate, values, version, versionId } = target
  return html`<article class="card daily-target" data-nutrition-athlete-daily-target="${versionId}">
    <header>
      <p class="kicker">Цель тренера <span class="visually-hidden">на ${formatDate(targetDate)}</span></p>
      <h3>${getNutritionDailyTargetContextLabel(dayContext)}</h3>
      <p class="visually-hidden">Опубликованная версия ${version}. Значения показаны без частных заметок и референсного веса. <span class="chip is-good">Опубликовано</span></p>
    </header>
    ${renderNutritionDailyTargetValues(values)}
    ${
      comparison
        ? renderNutritionDailyComparison(comparison)
        : html`<p class="muted">Сравнение пока недоступно: тренер должен сохранить новую версию меню, явно связанную с этой целью.</p>`
    }
  </article>`
}
