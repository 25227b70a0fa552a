import { html, type Markup } from '../../../lib/markup'
import { formatReadinessStatus } from '../../../lib/readiness/readiness-day'
import {
  formatCompletion,
  formatExecutionDisplayBreakdown,
  formatExecutionLoadDelta,
  formatLoadValue,
} from '../../../lib/training/execution-texts'
import type { ExecutionDaySummary } from '../../../types/training-day'
import { renderCoachWords } from './coach-answers.view'

/** One plan day in six figures, with what the coach last said of it. */
export function renderExecutionDayAnalyticsCard(
  summary: ExecutionDaySummary,
  isReadinessRead: boolean,
): Markup {
  const { completion, latestDiaryEntry, readinessEntry } = summary
  return html`<section class="card">
    <header class="card-head has-status">
      <h4>Аналитика дня</h4>
      <span class="chip is-${summary.status}">${summary.statusLabel}</span>
    </header>
    <div class="tiles has-words day-analytics">
      <p class="tile">Выполнение <strong>${formatCompletion(completion)}</strong> <small>${formatExecutionDisplayBreakdown(completion)}</small></p>
      <p class="tile">Плановая нагрузка <strong>${formatLoadValue(summary.plannedLoad)}</strong> <small>по назначенному дню</small></p>
      <p class="tile">Внутренняя нагрузка <strong>${summary.actualLoadIsEstimated && '≈ '}${formatLoadValue(summary.actualLoad)}</strong> <small>${formatExecutionLoadDelta(summary)}</small></p>
      <p class="tile is-text">Источник и полнота <strong>${summary.loadSourceLabel}</strong> <small>${summary.completenessPercent}% · ${summary.loadDataQualityLabel}</small></p>
      <p class="tile is-text">Внешний объём <strong>${summary.externalLoadLabel}</strong> <small>не суммируется с внутренней нагрузкой</small></p>
      ${(readinessEntry || isReadinessRead) && html`<p class="tile readiness-${readinessEntry?.status ?? 'none'}">Готовность <strong>${readinessEntry?.score ?? '-'}</strong> <small>${readinessEntry ? formatReadinessStatus(readinessEntry.status) : 'нет записи'}</small></p>`}
    </div>
    <div class="stack">
      <h4>Комментарий тренера</h4>
      ${latestDiaryEntry ? renderCoachWords(latestDiaryEntry) : html`<p class="muted">Комментария за этот день пока нет.</p>`}
    </div>
  </section>`
}
