/*
 * Prepares a coach's screen with a large team for a measurement. The athletes are derived from the
 * plans of the generated season, and the first one is selected and gets a review of today.
 */
import { buildOfflineCoachDayAiReview } from '../../src/lib/coach-review/offline-review'
import { getCoachDayAiReviewKey } from '../../src/lib/coach-review/reviews'
import { todayValue } from '../../src/lib/dates'
import { getCoachDayCleanSummary } from '../../src/lib/training/day/coach-day-data'
import type { ScreenId } from '../../src/screens/common/state'
import { buildSeason } from './season'
import { createAppRenderer } from './shell'

const ATHLETE_COUNT = 30

/**
 * Returns a function that renders a coach's screen for a team of 30 athletes, each with a season of plans and
 * reports.
 */
export function createTeamRenderer(screen: ScreenId): (root: HTMLElement) => void {
  return createAppRenderer(screen, app => {
    const { data } = buildSeason(ATHLETE_COUNT)
    // An athlete has many plans in a season, so the set reduces them to one entry per athlete.
    const ids = new Set(data.assignedPlans.map(plan => plan.athleteId))
    const athletes = [...ids].map(athleteId => ({ athleteId, fullName: `Тимур Алиханов ${athleteId}` }))
    const [first] = athletes
    if (!first) return
    const today = todayValue()
    // The review is built for the same athlete and date as its key below; otherwise the screen
    // would not find it.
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
