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
import { getCoachContextAthlete } from '../../../lib/selection'
import { isDayRead } from '../../../lib/training/day-coverage'
import type { ReadinessEntry } from '../../../types/readiness'
import type { AppState } from '../../common/state'
import { describeUnread, type ReadsState } from '../../common/unread.view'
import { renderCoachReadinessChartSettings } from './chart-settings.view'
import { readFigure, renderCoachReadinessMetricChart } from './metric-chart.view'

type OverviewState = Pick<
  AppState,
  | 'coachReadinessChartMetrics'
  | 'coachReadinessChartPeriod'
  | 'data'
  | 'selectedAthleteId'
  | 'selectedDayDate'
> &
  ReadsState

/** How ready an athlete is and has been, as saved: the last check-in, the charts that the coach has chosen. */
export function renderCoachAthleteReadinessOverview(state: OverviewState, athleteId: string): Markup {
  const [latest] = getReadinessHistory(state, athleteId)
  if (!latest) {
    const isRead = isDayRead(state, athleteId, state.selectedDayDate, 'readiness')
    return html`<section class="card readiness-card is-missing-readiness">
      <header class="card-head">
        <div>
          <p class="kicker">Готовность</p>
          <h3>${isRead ? 'Пока нет записей' : describeUnread(state)}</h3>
          ${isRead && html`<p>Когда спортсмен сохранит готовность, тренер увидит динамику и ключевые показатели здесь.</p>`}
        </div>
        <strong class="card-figure">—</strong>
      </header>
    </section>`
  }
  const { coachReadinessChartMetrics: metrics, coachReadinessChartPeriod: period } = state
  const entries = getRecentReadinessEntriesForAthlete(state, athleteId, period)
  const athlete = getCoachContextAthlete(state, athleteId)
  const isStale = isReadinessEntryStale(latest)
  // This morning's answers may tell of a fever: nobody has read them yet.
  const isUnread = isStale && !isDayRead(state, athleteId, todayValue(), 'readiness')
  return html`<section
    class="card readiness-card readiness-${latest.status} ${isStale && 'is-stale'}"
    aria-label="Готовность спортсмена"
  >
    <header class="card-head">
      <div>
        <p class="kicker">Готовность</p>
        <h3>${readinessCopy[readinessLocale()].indicators}</h3>
        <p>${formatDate(latest.entryDate)} · ${isUnread ? describeUnread(state) : formatReadinessContext(latest)}</p>
      </div>
      <strong class="card-figure">${readFigure(latest.score) ?? '-'}</strong>
    </header>
    <span class="meter has-ticks" style="--value: ${latest.score}"></span>
    <p class="readiness-advice">${formatAthleteTodayRecommendation(latest)}</p>
    ${
      isStale &&
      html`<p class="note is-warning">Это архивная запись. Она не показывает текущую готовность спортсмена.</p>`
    }
    ${renderCoachReadinessChartSettings(metrics, period)}
    ${metrics.map(metric => renderCoachReadinessMetricChart(entries, metric, athlete))}
    <div class="tiles is-four">${renderFacts(latest)}</div>
  </section>`
}

/** An older entry may lack an answer: "-" stands for it, without its unit. */
function renderFacts(entry: ReadinessEntry): Markup[] {
  const restingHr = readFigure(entry.restingHr)
  const painLevel = readFigure(entry.painLevel)
  return [
    renderCoachAthleteReadinessFact('Пульс покоя', restingHr ?? '-', restingHr === null ? '' : 'уд/мин'),
    renderCoachAthleteReadinessFact('Вес', formatMeasure(entry.bodyWeight, 'кг'), 'последний'),
    renderCoachAthleteReadinessFact('Сон', formatMeasure(entry.sleepHours, 'ч'), 'за ночь'),
    renderCoachAthleteReadinessFact(
      'Боль',
      painLevel === null ? '-' : painLevel > 0 ? `${painLevel}/10` : 'нет',
      'самооценка',
    ),
  ]
}

function renderCoachAthleteReadinessFact(label: string, value: MarkupValue, detail: string): Markup {
  return html`<article class="tile"><span>${label}</span> <strong>${value}</strong> <small>${detail}</small></article>`
}

function formatMeasure(value: unknown, unit: string): MarkupValue {
  const figure = readFigure(value)
  return figure === null ? '-' : html`${formatReadinessNumber(figure)} <span class="unit">${unit}</span>`
}
