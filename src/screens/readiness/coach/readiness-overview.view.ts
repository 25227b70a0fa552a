import { readinessLocale } from '../../../lib/copy-language'
import { formatDate, todayValue } from '../../../lib/dates'
import { html, type Markup, type MarkupValue } from '../../../lib/markup'
import { readinessCopy } from '../../../lib/readiness/readiness.copy'
import {
  formatAthleteTodayRecommendation,
  formatReadinessContext,
  formatReadinessNumber,
  getReadinessHistory,
  getRecentReadinessEntriesForAthlete,
  isReadinessEntryStale,
} from '../../../lib/readiness/readiness-day'
import { getReadinessRecommendationParts } from '../../../lib/readiness/readiness-policy-texts'
import { getCoachContextAthlete } from '../../../lib/selection'
import { getCoachDayCleanSummary, hasReportedPain } from '../../../lib/training/day/coach-day-data'
import { isDayLoaded } from '../../../lib/training/day-coverage'
import type { CoachReadinessChartMetric } from '../../../storage/chart-preferences'
import type { ReadinessEntry } from '../../../types/readiness'
import { renderScoreRing } from '../../common/badges.view'
import { describeNotLoaded, type LoadingState } from '../../common/not-loaded.view'
import type { AppState } from '../../common/state'
import { renderCoachReadinessChartSettings } from './chart-settings.view'
import { renderCoachReadinessMetricChart, toNumberOrNull } from './metric-chart.view'

type OverviewState = Pick<
  AppState,
  | 'coachReadinessChartMetrics'
  | 'coachReadinessChartPeriod'
  | 'data'
  | 'selectedAthleteId'
  | 'selectedDayDate'
> &
  LoadingState

/**
 * Renders the latest readiness entry of an athlete and the charts that the coach has selected. A green score is
 * shown in gray if the athlete has reported pain on the same day.
 */
export function renderCoachAthleteReadinessOverview(state: OverviewState, athleteId: string): Markup {
  const [latest] = getReadinessHistory(state, athleteId)
  if (!latest) {
    const isLoaded = isDayLoaded(state, athleteId, state.selectedDayDate, 'readiness')
    return html`<section class="card readiness-card is-missing-readiness">
      <header class="card-head">
        <div>
          <p class="kicker">Готовность</p>
          <h3>${isLoaded ? 'Пока нет записей' : describeNotLoaded(state)}</h3>
          ${isLoaded && html`<p>Когда спортсмен сохранит готовность, тренер увидит динамику и ключевые показатели здесь.</p>`}
        </div>
        <strong class="card-figure">—</strong>
      </header>
    </section>`
  }
  const { coachReadinessChartMetrics: metrics, coachReadinessChartPeriod: period } = state
  const entries = getRecentReadinessEntriesForAthlete(state, athleteId, period)
  const athlete = getCoachContextAthlete(state, athleteId)
  const isStale = isReadinessEntryStale(latest)
  const isOverruled =
    latest.status === 'green' && hasReportedPain(getCoachDayCleanSummary(state, athleteId, latest.entryDate))
  // Today's entry may exist and report a fever, so the card doesn't call it missing before the day is loaded.
  const isTodayNotLoaded = isStale && !isDayLoaded(state, athleteId, todayValue(), 'readiness')
  // True if `context` only says that the score has no reasons. It is then only for screen readers.
  const hasNothingToAdd = !isStale && latest.explanation.length === 0
  const context = isTodayNotLoaded ? describeNotLoaded(state) : formatReadinessContext(latest)
  return html`<section
    class="card readiness-card readiness-${latest.status} ${isStale && 'is-stale'}"
    aria-label="Готовность спортсмена"
  >
    <header class="card-head readiness-summary ${isOverruled && 'is-overruled'}">
      <div>
        <p class="kicker">Готовность</p>
        <h3 class="visually-hidden">${readinessCopy[readinessLocale()].indicators}</h3>
        ${renderRecommendation(latest, isStale)}
        <p class="muted">${formatDate(latest.entryDate)} <span class="${hasNothingToAdd && 'visually-hidden'}">· ${context}</span></p>
      </div>
      ${renderScoreRing(toNumberOrNull(latest.score))}
    </header>
    <div class="latest-values">${renderLatestValues(latest, metrics)}</div>
    ${metrics.map(metric =>
      renderCoachReadinessMetricChart(
        entries,
        metric,
        athlete,
        metric === 'readiness' && toNumberOrNull(latest.score) !== null,
      ),
    )}
    ${renderCoachReadinessChartSettings(metrics, period)}
  </section>`
}

/**
 * Renders the recommendation. The reasons in it are only for screen readers, because the card already shows
 * them below its title. For an older entry, the card shows a warning instead.
 */
function renderRecommendation(entry: ReadinessEntry, isStale: boolean): Markup {
  if (isStale) {
    return html`<p class="visually-hidden">${formatAthleteTodayRecommendation(entry)}</p>
      <p class="readiness-conclusion">Это архивная запись. Она не показывает текущую готовность спортсмена.</p>`
  }
  const { note, text } = getReadinessRecommendationParts(entry, readinessLocale())
  return html`<p class="readiness-conclusion">${text} <span class="visually-hidden">${note}</span></p>`
}

/** Renders the latest values as rows. Shows "-" without a unit for an answer that is missing. */
function renderLatestValues(entry: ReadinessEntry, metrics: readonly CoachReadinessChartMetric[]): Markup[] {
  // True if a chart already shows this value in its header. The tile is then only for screen readers.
  const isCharted = (metric: 'restingHr' | 'bodyWeight' | 'sleepHours' | 'painLevel') =>
    metrics.includes(metric) && toNumberOrNull(entry[metric]) !== null
  const restingHr = toNumberOrNull(entry.restingHr)
  const painLevel = toNumberOrNull(entry.painLevel)
  return [
    renderCoachAthleteReadinessFact(
      'Пульс покоя',
      restingHr ?? '-',
      restingHr === null ? '' : 'уд/мин',
      isCharted('restingHr'),
    ),
    renderCoachAthleteReadinessFact(
      'Вес',
      formatMeasure(entry.bodyWeight, 'кг'),
      'последний',
      isCharted('bodyWeight'),
    ),
    renderCoachAthleteReadinessFact(
      'Сон',
      formatMeasure(entry.sleepHours, 'ч'),
      'за ночь',
      isCharted('sleepHours'),
    ),
    renderCoachAthleteReadinessFact(
      'Боль',
      painLevel === null ? '-' : painLevel > 0 ? `${painLevel}/10` : 'нет',
      'самооценка',
      isCharted('painLevel'),
    ),
  ]
}

function renderCoachAthleteReadinessFact(
  label: string,
  value: MarkupValue,
  detail: string,
  isCharted: boolean,
): Markup {
  return html`<article class="tile is-row ${isCharted && 'visually-hidden'}"><span>${label}</span> <strong>${value}</strong> <small>${detail}</small></article>`
}

function formatMeasure(value: unknown, unit: string): MarkupValue {
  const number = toNumberOrNull(value)
  return number === null ? '-' : html`${formatReadinessNumber(number)} <span class="unit">${unit}</span>`
}
