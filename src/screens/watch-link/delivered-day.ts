import { keepNewerDailyAverages } from '../../lib/device-health/day/daily-averages'
import { getDirectWatchSummaryForDate } from '../../lib/device-health/day/device-health-day'
import { excludeWorkoutsOfOtherDates } from '../../lib/device-health/workouts/stored-workout-date'
import { getWorkoutTotals, mergeWorkouts } from '../../lib/device-health/workouts/workout-records'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import type { AppState } from '../common/state'
import { createDayFinder } from '../device-health/waiting-writes'

/**
 * The watch has forgotten whatever of the day was delivered before, so a later reading holds only a part of it: the
 * training of the evening, what is left of one, or the minutes before midnight. What is sent is the whole all the same.
 */
export function joinDeliveredDay(
  state: Pick<AppState, 'data' | 'session'>,
  { summary, workouts }: DirectWatchDailySyncPayload,
): Pick<DirectWatchDailySyncPayload, 'summary' | 'workouts'> {
  const athleteId = state.session.user?.athleteId
  const known = getDirectWatchSummaryForDate(state, athleteId, summary.entryDate)
  const day = known ? keepNewerDailyAverages(summary, known) : summary

  const former = new Map(
    state.data.deviceWorkouts
      .filter(workout => workout.athleteId === athleteId && workout.provider === summary.provider)
      .map(workout => [workout.sourceWorkoutId, workout]),
  )
  const joined = workouts.workouts.map(workout => {
    const held = former.get(workout.sourceWorkoutId)
    former.delete(workout.sourceWorkoutId)
    return held ? mergeWorkouts(held, workout) : workout
  })
  const ofDay = [...former.values()].filter(({ entryDate }) => entryDate === summary.entryDate)
  const whole = [...ofDay, ...joined]
  return {
    summary: excludeWorkoutsOfOtherDates(
      { ...day, workout: getWorkoutTotals(whole) },
      whole,
      createDayFinder(state),
    ),
    workouts: { ...workouts, workouts: joined },
  }
}
