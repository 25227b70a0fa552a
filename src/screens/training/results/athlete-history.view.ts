/*
 * Renders the status line of the plan history and, below it, the button for the next step. Both
 * depend on the same coverage record, but the button also depends on the connection and on the
 * last error. Loading itself happens elsewhere; the button is only marked by its data attribute.
 */
import { html, type Markup } from '../../../lib/markup'
import { formatCount } from '../../../lib/text'
import { getAssignedPlanHistoryForAthlete } from '../../../lib/training/plans/plan-selectors'
import { getLoadedPlanIds } from '../../../storage/plan-history'
import type { HistoryCoverage } from '../../../types/snapshot'
import type { AppState } from '../../common/state'
import { getActiveHistoryCoverage } from '../history-coverage'
import { MOBILE_PLAN_HISTORY_PAGE_SIZE, type PlansUiState } from '../plans-ui-state'

/** Renders how much of the plan history is loaded, and the button to load more. */
export function renderAthleteHistoryFooter(
  state: Pick<AppState, 'data' | 'isOnline' | 'selectedAthleteId' | 'session'>,
  { historyError, historyLoading }: PlansUiState,
): Markup {
  const coverage = getActiveHistoryCoverage(state)
  // Without coverage nothing has been requested yet, so more is assumed. Otherwise the button for
  // the first page would never appear.
  const hasMore = coverage?.hasMore ?? true
  return html`
    <p class="muted" role="status" data-athlete-history-count>${describeHistory(state, coverage)}</p>
    ${historyError && html`<p class="status-error" role="alert">${historyError} Сохранённые дни доступны; повторите загрузку.</p>`}
    ${
      state.isOnline &&
      (hasMore || historyError) &&
      html`<button class="text-action" type="button" data-athlete-history-more ${historyLoading && 'disabled'}>${
        historyLoading ? 'Загрузка…' : getNextStep(historyError, coverage)
      }</button>`
    }`
}

function describeHistory(
  { data, isOnline, session }: Pick<AppState, 'data' | 'isOnline' | 'session'>,
  coverage: HistoryCoverage | undefined,
): string {
  // Offline, only what is on the phone matters, so this counts the saved plans and ignores the
  // coverage.
  if (!isOnline) {
    const savedCount = getAssignedPlanHistoryForAthlete({ data }, session.user?.athleteId).length
    return `На телефоне: ${formatCount(savedCount, 'архивный день', 'архивных дня', 'архивных дней')}. Для загрузки остальных нужен интернет.`
  }
  if (!coverage) {
    return `История загружается по ${MOBILE_PLAN_HISTORY_PAGE_SIZE} дней. Можно сразу выбрать нужную дату.`
  }
  const loadedCount = getLoadedPlanIds(coverage).size
  return `История: загружено ${loadedCount} из ${coverage.totalCount} дней.`
}

function getNextStep(historyError: string | null, coverage: HistoryCoverage | undefined): string {
  // The error comes first: after a failed page the coverage still exists, and "load more" would
  // hide that this is a retry.
  if (historyError) return 'Повторить загрузку истории'
  return coverage ? `Загрузить ещё ${MOBILE_PLAN_HISTORY_PAGE_SIZE} дней` : 'Загрузить историю'
}
