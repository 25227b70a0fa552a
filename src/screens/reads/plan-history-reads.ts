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

/** Reads the past plans of the active athlete, page by page. */
export class PlanHistoryReads {
  private readonly historyReads = new Map<string, Promise<void>>()

  constructor(private readonly app: MobileApp) {}

  /** Never fails: an error shows under the list, and the next call asks for the failed page again. */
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
    const running = this.historyReads.get(key)
    if (running) return running
    const read = this.read(user, athleteId, offset, renderResult).finally(() => {
      this.historyReads.delete(key)
    })
    this.historyReads.set(key, read)
    return read
  }

  private async read(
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
      const pages = await this.loadPages(owner, user, athleteId, offset)
      // The coach may look at another athlete by now; the plans are there when they return.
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
   * A first page, or one of a history that has changed on the server, begins the list anew: the next ones follow
   * until it is as long as before, and whoever has paged down finds the place again.
   */
  private async loadPages(
    { api }: SignedInUser,
    { role }: MobileUser,
    athleteId: string,
    offset: number,
  ): Promise<AssignedPlanHistoryPage[]> {
    const { data } = this.app.state
    const known = getHistoryCoverage(data, athleteId)
    // A server whose pages go on shifting must not keep the phone reading.
    const mostPages = 1 + 2 * (known?.pages.length ?? 0)
    const pages: AssignedPlanHistoryPage[] = []
    let next = offset
    let read: HistoryCoverage | undefined
    do {
      const scope = { athleteId, offset: next, limit: MOBILE_PLAN_HISTORY_PAGE_SIZE }
      pages.push(await withTimeout(api.loadAssignedPlanHistoryPage(role, scope)))
      read = getHistoryCoverage(pages.reduce(mergeAssignedPlanHistoryPage, data), athleteId)
      next = read?.nextOffset ?? 0
    } while (read?.hasMore && countConfirmed(read) < countConfirmed(known) && pages.length < mostPages)
    return pages
  }

  /** All at once, or a render in between would show the list cut short. */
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
    // Paging and "try again" must work while a field elsewhere on the page keeps the render waiting.
    if (hasActiveEditableControl() && !app.trainingPointerActive) this.showFooters(plansUi)
  }

  private showFooters(plansUi: PlansUiState): void {
    const { app } = this
    const { root, state } = app
    const plans = getVisibleAssignedPlanHistory(state, plansUi)
    showFooter(
      root.querySelector('[data-mobile-plan-history-footer]'),
      renderAssignedPlanHistoryFooter(state, plans, plansUi),
      footer => bindPlanHistoryEvents(app, footer),
    )
    showFooter(
      root.querySelector('[data-athlete-history-footer]'),
      renderAthleteHistoryFooter(state, plansUi),
      footer => bindAthleteHistoryEvents(app, footer),
    )
  }
}

function countConfirmed(coverage: HistoryCoverage | undefined): number {
  return coverage ? getLoadedPlanIds(coverage).size : 0
}

function showFooter(
  footer: HTMLElement | null,
  content: Markup | null,
  bind: (footer: HTMLElement) => void,
): void {
  if (!footer) return
  setMarkup(footer, html`${content}`)
  bind(footer)
}
