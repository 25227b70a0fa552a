import { hasActiveEditableControl } from '../../lib/forms'
import { toFriendlyError } from '../../lib/friendly-error'
import { html, type Markup, setMarkup } from '../../lib/markup'
import { getActiveAthleteId } from '../../lib/selection'
import { getHistoryCoverage, mergeAssignedPlanHistoryPage } from '../../storage/plan-history'
import { normalizeMobileDataSnapshot } from '../../storage/snapshot'
import type { MobileUser } from '../../types/session'
import type { AssignedPlanHistoryPage } from '../../types/snapshot'
import type { MobileApp } from '../app/mobile-app'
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

/** Reads the past plans of the active athlete, one page at a time. */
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
    const read = this.readPage(user, athleteId, offset, renderResult).finally(() => {
      this.historyReads.delete(key)
    })
    this.historyReads.set(key, read)
    return read
  }

  private async readPage(
    user: MobileUser,
    athleteId: string,
    offset: number,
    renderResult: boolean,
  ): Promise<void> {
    const { app } = this
    const owner = app.captureTrainingOwner()
    const plansUi = app.getPlansUi()
    const mutation = app.assignedSessionMutationGeneration
    const appliedBefore = app.trainingApplyGeneration
    const isCurrent = () => owner.isCurrent() && app.getPlansUi() === plansUi
    plansUi.historyLoading = true
    plansUi.historyError = null
    try {
      const limit = MOBILE_PLAN_HISTORY_PAGE_SIZE
      const page = await owner.api.loadAssignedPlanHistoryPage(user.role, { athleteId, offset, limit })
      if (isCurrent() && app.assignedSessionMutationGeneration === mutation) {
        this.applyPage(page, appliedBefore)
        plansUi.historyRetryOffset = null
      }
    } catch (error) {
      if (isCurrent()) {
        plansUi.historyError = toFriendlyError(error)
        plansUi.historyRetryOffset = offset
      }
    }
    plansUi.historyLoading = false
    if (renderResult && isCurrent()) this.showHistory(plansUi)
  }

  private applyPage(page: AssignedPlanHistoryPage, appliedBefore: number): void {
    const { app } = this
    const current = app.state.data
    const newerPlans = getPartitionsAppliedSince(app, appliedBefore).filter(
      ({ domain, scope }) => domain === 'plans' && scope.athleteId === page.athleteId,
    )
    const merged = mergeAssignedPlanHistoryPage(current, page)
    const data = reapplyPartitions(merged, current, newerPlans, current.savedAt ?? page.loadedAt)
    app.trainingApplyGeneration += 1
    app.appliedHistoryPages.set(page.athleteId, app.trainingApplyGeneration)
    app.changeData(() => normalizeMobileDataSnapshot(data))
  }

  private showHistory(plansUi: PlansUiState): void {
    const { app } = this
    const { selectedScreen, session } = app.state
    const isOnPlans = selectedScreen === 'plans' && plansUi.section === 'history'
    const isOnResults = selectedScreen === 'results' && session.user?.role === 'athlete'
    if (!isOnPlans && !isOnResults) return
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

function showFooter(
  footer: HTMLElement | null,
  content: Markup | null,
  bind: (footer: HTMLElement) => void,
): void {
  if (!footer) return
  setMarkup(footer, html`${content}`)
  bind(footer)
}
