/*
 * Renders a collapsible card with the figures of one assigned plan: completion, planned and actual
 * load, the source of the load, external volume and readiness, followed by the coach's latest
 * comment. The figures arrive ready in the summary, and this code only turns them into text. The
 * state serves to tell a day without a readiness entry from one whose data is not loaded yet. The
 * wording of readiness is exported, because the coach's review of the day shows the same text.
 */
import { readinessLocale } from '../../../lib/copy-language'
import { isDefined } from '../../../lib/guards'
import { html, type Markup } from '../../../lib/markup'
import { formatReadinessStatus } from '../../../lib/readiness/readiness-day'
import { findReadinessPainLabel } from '../../../lib/readiness/readiness-state'
import { getDayStatusClass } from '../../../lib/training/day/execution-status'
import {
  formatCompletion,
  formatExecutionDisplayBreakdown,
  formatExecutionLoadDelta,
  formatLoadValue,
} from '../../../lib/training/day/execution-texts'
import { isDayLoaded } from '../../../lib/training/day-coverage'
import type { ReadinessEntry } from '../../../types/readiness'
import type { HasSnapshot } from '../../../types/snapshot'
import type { AssignedPlan } from '../../../types/training'
import type { ExecutionDaySummary } from '../../../types/training-day'
import { describeNotLoaded, type LoadingState } from '../../common/not-loaded.view'
import { renderCoachEntryText } from './coach-responses.view'

/**
 * Renders the values of one plan and the coach's latest comment on it. Set `isOpen` if the day has several
 * plans, because the summary above shows only the values of the whole day.
 */
export function renderExecutionDayAnalyticsCard(
  state: HasSnapshot & LoadingState,
  { athleteId, day: { dayDate }, id }: AssignedPlan,
  summary: ExecutionDaySummary,
  isOpen: boolean,
): Markup {
  // Asks about the readiness data alone, so other data that is still loading doesn't affect this
  // text. The fallback is in lower case because it stands as a detail after the value.
  const readiness = describeReadinessOfDay(
    summary.readinessEntry,
    isDayLoaded(state, athleteId, dayDate, 'readiness'),
    describeNotLoaded(state).toLowerCase(),
  )
  const { completion, latestDiaryEntry, readinessEntry } = summary
  // With `isOpen` false, the status chip stays in the markup for screen readers but is hidden from
  // view. The `data-keep` key contains the plan id and `isOpen`, so a plan `p1` has the key
  // `analytics p1 false` or `analytics p1 true`, and the two modes never share one. A readiness
  // score of 0 is shown as 0, since `??` replaces only a missing score with a dash.
  return html`<details class="card day-analytics" ${isOpen && 'open'} data-keep="analytics ${id} ${String(isOpen)}">
    <summary><span><h4>Аналитика дня</h4> <span class="chip ${getDayStatusClass(summary.status, dayDate)} ${!isOpen && 'visually-hidden'}">${summary.statusLabel}</span></span></summary>
    <div>
      <p class="tile is-row">Выполнение <strong>${formatCompletion(completion)}</strong> <small>${formatExecutionDisplayBreakdown(completion)}</small></p>
      <p class="tile is-row">Плановая нагрузка <strong>${formatLoadValue(summary.plannedLoad)}</strong> <small>по назначенному дню</small></p>
      <p class="tile is-row">Внутренняя нагрузка <strong>${summary.actualLoadIsEstimated && '≈ '}${formatLoadValue(summary.actualLoad)}</strong> <small>${formatExecutionLoadDelta(summary)}</small></p>
      <p class="tile is-row">Источник и полнота <strong>${summary.loadSourceLabel}</strong> <small>${summary.completenessPercent}% · ${summary.loadDataQualityLabel}</small></p>
      <p class="tile is-row">Внешний объём <strong>${summary.externalLoadLabel}</strong> <small>не суммируется с внутренней нагрузкой</small></p>
      <p class="tile is-row readiness-${readinessEntry?.status ?? 'none'}">Готовность <strong>${readinessEntry?.score ?? '-'}</strong> <small>${readiness}</small></p>
    </div>
    <div class="stack">
      <h4>Комментарий тренера</h4>
      ${latestDiaryEntry ? renderCoachEntryText(latestDiaryEntry) : html`<p class="muted">Комментария за этот день пока нет.</p>`}
    </div>
  </details>`
}

/** Returns the readiness status of a day as text. Also mentions pain if the athlete has reported it. */
export function describeReadinessOfDay(
  entry: ReadinessEntry | null,
  isLoaded: boolean,
  notLoadedText: string,
): string {
  // An entry that is present wins over `isLoaded`, so a known status is shown even while the day
  // is still loading.
  if (entry) {
    const painLabel = findReadinessPainLabel(entry, readinessLocale())
    // Filtering before the join avoids a dangling separator when there is no pain label: the
    // result is then the status alone.
    return [formatReadinessStatus(entry.status), painLabel].filter(isDefined).join(' · ')
  }
  // Only a loaded day may claim that there is no entry; before that, the entry might still arrive.
  return isLoaded ? 'нет записи' : notLoadedText
}
