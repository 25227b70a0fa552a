import { withTimeout } from '../../api/request'
import { hasActiveEditableControl } from '../../lib/forms'
import { toFriendlyError } from '../../lib/friendly-error'
import { html, type Markup, setMarkup } from '../../lib/markup'
import { getActiveAthleteId } from '../../lib/selection'
import {
  getHistoryCoverage,
  getLoadedPlanIds,
  mergeAssignedPlanHistoryPage,
} from '../../storage/plan-history'
import { normalizeMobileDataSnapshot } from '../../storage/snapshot'
import type { MobileUser } from '../../types/session'
import type { AssignedPlanHistoryPage, HistoryCoverage } from '../../types/snapshot'
import type { MobileApp } from '../app/mobile-app'
import type { SignedInUser } from '../common/sign-in'
import { bindPlanHistoryEvents } from '../training/plans/plan-history.hooks'
import {
  getVisibleAssignedPlanHistory,
  renderAssignedPlanHistoryFooter,
} from '../training/plans/plan-history.view'
import { MOBILE_PLAN_HISTORY_PAGE_SIZE, type PlansUiState } from '../training/plans-ui-state'
import { renderAthleteHistoryFooter } from '../training/results/athlete-history.view'
import { bindAthleteHistoryEvents } from '../training/results/results.hooks'
import { getPartitionsAppliedSince, reapplyPartitions } from './applied-training'
import { FULL_DATA_REFRESH_INTERVAL_MS, isWithinLast } from './refresh-intervals'

/** Fetches the plan history, which contains the past plans of an athlete, page by page. */
export class PlanHistoryActions {
  private readonly historyReads = new Map<string, Promise<void>>()

  constructor(private readonly app: MobileApp) {}

  /**
   * Fetches the first page of the active athlete's history, or the next page with `more`. Without `force`,
   * skips a first page that is less than a minute old. Never rejects: an error is shown below the list, and
   * the next call repeats the failed request.
   */
  async loadPlanHistory(more: boolean, renderResult: boolean, force: boolean): Promise<void> {
    const { state } = this.app
    const { user } = state.session
    const athleteId = getActiveAthleteId(state)
    if (!user || !athleteId || !navigator.onLine) return

    const coverage = getHistoryCoverage(state.data, athleteId)
    const { historyRetryOffset } = this.app.getPlansUi()
    if (historyRetryOffset === null && coverage) {
      const isFresh = isWithinLast(FULL_DATA_REFRESH_INTERVAL_MS, Date.parse(coverage.loadedAt))
      if (more ? !coverage.hasMore : isFresh && !force) return
    }
    const offset = historyRetryOffset ?? (more ? (coverage?.nextOffset ?? 0) : 0)

    const key = JSON.stringify([user.id, this.app.sessionGeneration, athleteId])
    const runningRequest = this.historyReads.get(key)
    if (runningRequest) return runningRequest
    const request = this.fetchHistory(user, athleteId, offset, renderResult).finally(() => {
      this.historyReads.delete(key)
    })
    this.historyReads.set(key, request)
    return request
  }

  private async fetchHistory(
    user: MobileUser,
    athleteId: string,
    offset: number,
    renderResult: boolean,
  ): Promise<void> {
    const { app } = this
    const owner = app.captureSignedInUser()
    const plansUi = app.getPlansUi()
    const mutation = app.assignedSessionMutationGeneration
    const appliedBefore = app.trainingApplyGeneration
    plansUi.historyLoading = true
    plansUi.historyError = null
    try {
      const pages = await this.fetchPages(owner, user, athleteId, offset)
      // Applies the pages even if the coach has selected another athlete since, because they are needed when
      // the coach returns.
      if (owner.isCurrent() && app.assignedSessionMutationGeneration === mutation) {
        this.applyPages(athleteId, pages, appliedBefore)
        plansUi.historyRetryOffset = null
      }
    } catch (error) {
      plansUi.historyError = toFriendlyError(error)
      plansUi.historyRetryOffset = offset
    }
    plansUi.historyLoading = false
    if (renderResult && owner.isCurrent() && app.getPlansUi() === plansUi) this.showHistory(plansUi)
  }

  /**
   * Fetches the page at `offset`. The first page, or a change of the history on the server, makes the list
   * begin again. In this case, also fetches the next pages until the list is as long as before, so that the
   * user finds the same place.
   */
  private async fetchPages(
    { api }: SignedInUser,
    { role }: MobileUser,
    athleteId: string,
    offset: number,
  ): Promise<AssignedPlanHistoryPage[]> {
    const { data } = this.app.state
    const previousCoverage = getHistoryCoverage(data, athleteId)
    // Limits the number of requests, in case the history keeps changing on the server.
    const maxPages = 1 + 2 * (previousCoverage?.pages.length ?? 0)
    const pages: AssignedPlanHistoryPage[] = []
    let nextOffset = offset
    let newCoverage: HistoryCoverage | undefined
    do {
      const scope = { athleteId, offset: nextOffset, limit: MOBILE_PLAN_HISTORY_PAGE_SIZE }
      pages.push(await withTimeout(api.loadAssignedPlanHistoryPage(role, scope)))
      newCoverage = getHistoryCoverage(pages.reduce(mergeAssignedPlanHistoryPage, data), athleteId)
      nextOffset = newCoverage?.nextOffset ?? 0
    } while (
      newCoverage?.hasMore &&
      countConfirmed(newCoverage) < countConfirmed(previousCoverage) &&
      pages.length < maxPages
    )
    return pages
  }

  /** Applies all pages in one step. Otherwise a render between them would show a shortened list. */
  private applyPages(
    athleteId: string,
    pages: readonly AssignedPlanHistoryPage[],
    appliedBefore: number,
  ): void {
    const { app } = this
    const current = app.state.data
    const newerPlans = getPartitionsAppliedSince(app, appliedBefore).filter(
      ({ domain, scope }) => domain === 'plans' && scope.athleteId === athleteId,
    )
    const merged = pages.reduce(mergeAssignedPlanHistoryPage, current)
    const loadedAt = current.savedAt ?? merged.savedAt ?? new Date().toISOString()
    const data = reapplyPartitions(merged, current, newerPlans, loadedAt)
    app.trainingApplyGeneration += 1
    app.appliedHistoryPages.set(athleteId, app.trainingApplyGeneration)
    app.changeData(() => normalizeMobileDataSnapshot(data))
  }

  private showHistory(plansUi: PlansUiState): void {
    const { app } = this
    const { selectedScreen } = app.state
    const isOnPlans = selectedScreen === 'plans' && plansUi.section === 'history'
    if (!isOnPlans && selectedScreen !== 'results') return
    app.renderInBackground()
    // Updates the buttons below the list, so that they work while a field in use delays the render.
    if (hasActiveEditableControl() && !app.trainingPointerActive) this.updateFooters(plansUi)
  }

  private updateFooters(plansUi: PlansUiState): void {
    const { app } = this
    const { root, state } = app
    const plans = getVisibleAssignedPlanHistory(state, plansUi)
    updateFooter(
      root.querySelector('[data-mobile-plan-history-footer]'),
      renderAssignedPlanHistoryFooter(state, plans, plansUi),
      footer => bindPlanHistoryEvents(app, footer),
    )
    updateFooter(
      root.querySelector('[data-athlete-history-footer]'),
      renderAthleteHistoryFooter(state, plansUi),
      footer => bindAthleteHistoryEvents(app, footer),
    )
  }
}

function countConfirmed(coverage: HistoryCoverage | undefined): number {
  return coverage ? getLoadedPlanIds(coverage).size : 0
}

function updateFooter(
  footer: HTMLElement | null,
  content: Markup | null,
  bind: (footer: HTMLElement) => void,
): void {
  if (!footer) return
  setMarkup(footer, html`${content}`)
  bind(footer)
}
