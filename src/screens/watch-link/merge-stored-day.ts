import { keepNewerDailyAverages } from '../../lib/device-health/day/daily-averages'
import { getDirectWatchSummaryForDate } from '../../lib/device-health/day/device-health-day'
import { keepNightInsteadOfNap } from '../../lib/device-health/day/device-health-sleep'
import { excludeWorkoutsOfOtherDates } from '../../lib/device-health/workouts/stored-workout-date'
import { getWorkoutTotals, mergeWorkouts } from '../../lib/device-health/workouts/workout-records'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import type { AppState } from '../common/state'
import { createWorkoutDateFinder } from '../device-health/pending-health-writes'

/**
 * Adds the stored data of the day to the new payload, because the server must receive the complete day. The
 * watch deletes delivered files, so a later device read contains only a part of the day.
 */
export function mergeWithStoredDay(
  state: Pick<AppState, 'data' | 'session'>,
  { summary, workouts }: DirectWatchDailySyncPayload,
): Pick<DirectWatchDailySyncPayload, 'summary' | 'workouts'> {
  const athleteId = state.session.user?.athleteId
  const storedSummary = getDirectWatchSummaryForDate(state, athleteId, summary.entryDate)
  const mergedSummary = storedSummary ? keepNewerDailyAverages(summary, storedSummary) : summary
  const sleep = keepNightInsteadOfNap(summary.sleep, storedSummary?.sleep)

  const storedWorkouts = new Map(
    state.data.deviceWorkouts
      .filter(workout => workout.athleteId === athleteId && workout.provider === summary.provider)
      .map(workout => [workout.sourceWorkoutId, workout]),
  )
  const mergedWorkouts = workouts.workouts.map(workout => {
    const storedWorkout = storedWorkouts.get(workout.sourceWorkoutId)
    storedWorkouts.delete(workout.sourceWorkoutId)
    return storedWorkout ? mergeWorkouts(storedWorkout, workout) : workout
  })
  const otherWorkoutsOfDay = [...storedWorkouts.values()].filter(
    ({ entryDate }) => entryDate === summary.entryDate,
  )
  const workoutsOfDay = [...otherWorkoutsOfDay, ...mergedWorkouts]
  return {
    summary: excludeWorkoutsOfOtherDates(
      { ...mergedSummary, sleep, workout: getWorkoutTotals(workoutsOfDay) },
      workoutsOfDay,
      createWorkoutDateFinder(state),
    ),
    workouts: { ...workouts, workouts: mergedWorkouts },
  }
}
