/*
 * Renders the form in which a coach chooses the charts and their period. It only reflects the
 * selection that it receives. The data attributes and checkbox values are what the hooks in
 * `athlete.hooks.ts` read when the coach changes something.
 */
import { html, type Markup } from '../../../lib/markup'
import {
  COACH_READINESS_CHART_LIMIT,
  COACH_READINESS_CHART_OPTION_ORDER,
  COACH_READINESS_CHART_PERIODS,
  type CoachReadinessChartMetric,
  type CoachReadinessChartPeriod,
} from '../../../storage/chart-preferences'
import { COACH_READINESS_CHART_DEFINITIONS } from './chart-definitions'

/**
 * Renders the settings of the charts: which ones are shown, and how many entries they contain. There is one
 * entry a day.
 */
export function renderCoachReadinessChartSettings(
  selectedMetrics: readonly CoachReadinessChartMetric[],
  period: CoachReadinessChartPeriod,
): Markup {
  const count = selectedMetrics.length
  // `String` writes `aria-pressed` as "true" or "false", since a button that is not pressed must
  // state "false" too.
  return html`<details data-keep="readiness charts">
    <summary>
      <span>Настроить графики <small>${count}/${COACH_READINESS_CHART_LIMIT} · ${period} дней</small></span>
    </summary>
    <div class="stack">
    <div class="segmented" role="group" aria-label="Период графиков">${COACH_READINESS_CHART_PERIODS.map(
      option => html`<button
        class="${option === period && 'is-active'}"
        type="button"
        aria-pressed="${String(option === period)}"
        data-coach-readiness-chart-period="${option}"
      >${option} дней</button>`,
    )}</div>
    <div class="checks">${COACH_READINESS_CHART_OPTION_ORDER.map(metric =>
      renderOption(metric, selectedMetrics.includes(metric), count >= COACH_READINESS_CHART_LIMIT),
    )}</div>
    </div>
  </details>`
}

/**
 * The `value` must remain a metric key, because the hook ignores a value that is not among the
 * known options.
 */
function renderOption(
  metric: CoachReadinessChartMetric,
  isSelected: boolean,
  isLimitReached: boolean,
): Markup {
  const { detail, label } = COACH_READINESS_CHART_DEFINITIONS[metric]
  // At the limit only the options that are not selected are disabled. With 4 of 4 selected, the
  // coach can still deselect one to make room for another.
  const isDisabled = isLimitReached && !isSelected
  return html`<label class="check ${isDisabled && 'is-disabled'}">
    <input
      type="checkbox"
      value="${metric}"
      data-coach-readiness-chart-metric
      ${isSelected && 'checked'}
      ${isDisabled && 'disabled'}
    >
    <span>${label} <small>${detail}</small></span>
  </label>`
}
