import { getPlanSessionsWithHistory } from '../../src/lib/training/plans/session-cancellation'
import type { PlansSection } from '../../src/screens/training/plans-ui-state'
import { buildSeason } from './season'
import { createAppRenderer } from './shell'

/**
 * Returns a function that renders the plans of an athlete with a season of training for a coach. A training
 * session of the first day is open.
 */
export function createPlansRenderer(section: PlansSection): (root: HTMLElement) => void {
  return createAppRenderer('plans', app => {
    const { data } = buildSeason(1)
    const plans = section === 'current' ? data.assignedPlans : data.assignedPlanHistory
    const plan = plans[0]
    if (!plan) return
    const { athleteId, day } = plan
    const athletes = [{ athleteId, fullName: 'Тимур Алиханов' }]
    app.setQuietly({
      data: { ...data, athletes },
      selectedAthleteId: athleteId,
      selectedDayDate: day.dayDate,
    })

    const plansUi = app.getPlansUi()
    plansUi.section = section
    plansUi.openedHistoryIds.add(plan.id)
    plansUi.openedSessionByPlan.set(plan.id, getPlanSessionsWithHistory(plan)[0]?.id ?? '')
  })
}
