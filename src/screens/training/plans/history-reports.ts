import { isDayRead } from '../../../lib/training/day-coverage'
import { getAssignedPlanById } from '../../../lib/training/training-records'
import type { MobileApp } from '../../app/mobile-app'
import { describeHistoricalPlan, getVisibleAssignedPlanHistory } from './plan-history.view'

const MOST_READS = 4

/**
 * Reads how the listed days went: the pages of the history bring their plans alone. Each day is asked for once; the
 * coach who opens one reads it again.
 */
export async function readListedReports(app: MobileApp): Promise<void> {
  const plansUi = app.getPlansUi()
  const { data, selectedScreen } = app.state
  if (selectedScreen !== 'plans' || plansUi.section !== 'history' || !navigator.onLine) return
  const waiting = getVisibleAssignedPlanHistory(app.state, plansUi)
    .slice(0, plansUi.visibleHistoryCount)
    .filter(({ id }) => !plansUi.askedReportIds.has(id))
    .filter(({ athleteId, day }) => !isDayRead(app.state, athleteId, day.dayDate, 'execution'))
  if (waiting.length === 0) return
  const asked = waiting.map(({ id }) => id)
  for (const id of asked) plansUi.askedReportIds.add(id)

  const owner = app.captureSignedInUser()
  const isWanted = () => owner.isCurrent() && app.getPlansUi() === plansUi
  const readWaiting = async () => {
    while (isWanted()) {
      const plan = waiting.shift()
      if (!plan) return
      await app.reads.refreshTrainingData({
        athleteId: plan.athleteId,
        entryDate: plan.day.dayDate,
        domains: ['execution'],
        isShownLater: true,
        isStoredLater: true,
      })
    }
  }
  await Promise.all(Array.from({ length: MOST_READS }, readWaiting))
  // The answers that were on their way are dropped with the view: whoever comes back asks anew.
  if (!isWanted()) for (const id of asked) plansUi.askedReportIds.delete(id)
  if (!owner.isCurrent() || app.state.data === data) return
  app.changeData(present => present)
  if (app.getPlansUi() === plansUi) showOutcomes(app)
}

/** In their place: the list may have been scrolled, and a day of it opened. */
function showOutcomes({ root, state }: MobileApp): void {
  for (const day of root.querySelectorAll<HTMLElement>('[data-mobile-assigned-plan-history-day]')) {
    const plan = getAssignedPlanById(state, day.dataset['mobileAssignedPlanHistoryDay'] ?? '')
    const status = day.querySelector('.plan-history-status')
    if (plan && status) status.textContent = describeHistoricalPlan(state, plan)
  }
}
