import { getPlanSessionsWithHistory } from '../../src/lib/training/plans/session-cancellation'
import type { PlansSection } from '../../src/screens/training/plans-ui-state'
import { buildSeason } from './season'
import { drawShell } from './shell'

/** A coach at the plans of an athlete with a season behind him; the first day has a session open. */
export function drawPlans(section: PlansSection): (root: HTMLElement) => void {
  return drawShell('plans', app => {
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
