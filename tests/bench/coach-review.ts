import { buildOfflineCoachDayAiReview } from '../../src/lib/coach-review/offline-review'
import { getCoachDayAiReviewKey } from '../../src/lib/coach-review/reviews'
import { todayValue } from '../../src/lib/dates'
import { getCoachDayCleanSummary } from '../../src/lib/training/day/coach-day-data'
import type { ScreenId } from '../../src/screens/common/state'
import { buildSeason } from './season'
import { drawShell } from './shell'

const ATHLETES = 30

/** Today of a whole team with a season behind it. */
export function drawTeam(screen: ScreenId): (root: HTMLElement) => void {
  return drawShell(screen, app => {
    const { data } = buildSeason(ATHLETES)
    const ids = new Set(data.assignedPlans.map(plan => plan.athleteId))
    const athletes = [...ids].map(athleteId => ({ athleteId, fullName: `Тимур Алиханов ${athleteId}` }))
    const [first] = athletes
    if (!first) return
    const today = todayValue()
    const review = buildOfflineCoachDayAiReview(
      getCoachDayCleanSummary({ data }, first.athleteId, today, 'ru'),
    )
    app.setQuietly({
      data: { ...data, athletes },
      selectedAthleteId: first.athleteId,
      aiReviewByDay: { [getCoachDayAiReviewKey(first.athleteId, today)]: review },
    })
  })
}
