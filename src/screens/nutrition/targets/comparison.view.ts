import { html, type Markup } from '../../../lib/markup'
import { formatNutritionNumber } from '../../../lib/nutrition/formats'
import {
  formatNutritionAggregateValue,
  getNutritionSum,
  NUTRITION_DAILY_TARGET_NUTRIENTS,
} from '../../../lib/nutrition/targets/daily-targets'
import type {
  NutritionAggregate,
  NutritionDailyComparison,
  NutritionDailyTargetValues,
  NutritionNutrientKey,
} from '../../../types/nutrition'

/**
 * Renders the energy as the leading value, and the other nutrients in a line below it. In a collapsed section,
 * `nutrientsClass` hides that line. Contains only inline elements, because it can be part of a `summary`.
 */
export function renderNutritionDailyTargetValues(
  values: NutritionDailyTargetValues,
  nutrientsClass = '',
): Markup {
  const [energy, ...nutrients] = getSetNutrients(values).map(
    ({ key, label, unit }) =>
      html`<span class="tile"><span class="${key === 'energyKcal' && 'visually-hidden'}">${label}</span> <strong>${formatNutritionNumber(values[key])} <span class="unit">${unit}</span></strong></span>`,
  )
  return html`<span data-nutrition-daily-target-values>${energy} <span class="figure-line nutrients ${nutrientsClass}">${nutrients}</span></span>`
}

/**
 * Renders a comparison of the nutrients in the daily target, in the menu and in what was eaten. If `targetHead`
 * is set, it opens the comparison, and the title is only for screen readers.
 */
export function renderNutritionDailyComparison(
  { actual, planned, target }: NutritionDailyComparison,
  targetHead?: Markup,
): Markup {
  return html`<details data-keep="comparison" data-nutrition-daily-comparison>
    <summary class="${targetHead && 'daily-target'}">${targetHead}<span class="${targetHead && 'visually-hidden'}">Сопоставление <span class="visually-hidden">Цель · меню · факт</span></span></summary>
    <p class="muted">Неполные данные отмечены явно: известная часть не считается полным итогом.</p>
    <div class="rows">${getSetNutrients(target).map(
      ({
        key,
        label,
        unit,
      }) => html`<div class="tiles is-four" data-nutrition-daily-comparison-nutrient="${key}">
        <strong>${label}</strong>
        <span class="tile">Цель: ${formatNutritionNumber(target[key])} ${unit}</span>
        <span class="tile">План меню: ${formatNutritionAggregateValue(planned, key, unit)}
          <span class="meter is-planned" style="--value: ${getShare(planned, key, target[key])}"></span></span>
        <span class="tile">Факт: ${formatNutritionAggregateValue(actual, key, unit)}
          <span class="meter" style="--value: ${getShare(actual, key, target[key])}"></span></span>
      </div>`,
    )}</div>
  </details>`
}

function getSetNutrients(values: NutritionDailyTargetValues) {
  return NUTRITION_DAILY_TARGET_NUTRIENTS.filter(({ key }) => typeof values[key] === 'number')
}

/** Returns the known amount in percent of the target, at most 100. */
function getShare(aggregate: NutritionAggregate, key: NutritionNutrientKey, target: number | null): number {
  const sum = getNutritionSum(aggregate, key)
  const known = sum?.exactValue ?? sum?.knownSubtotal
  return target && known ? Math.min(100, Math.round((known / target) * 100)) : 0
}
