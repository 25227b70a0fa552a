/** Groups the workouts of a day, a week or a month by date, and adds up their values. */
import type { DeviceWorkout } from '../../../types/device-health'
import type { HasSnapshot } from '../../../types/snapshot'
import { formatDate } from '../../dates'
import { isDefined } from '../../guards'
import { groupBy } from '../../lists'
import { memoizeVariants } from '../../memoize'
import { formatCount, formatNumber, isPositiveNumber } from '../../text'
import { formatLoadValue } from '../../training/day/execution-texts'
import { getWatchDetailPeriodDates, type WatchPeriod } from '../day/watch-periods'
import { formatDeviceWorkoutDuration, formatDistanceMeters } from '../device-health-values'
import { getDisplayDeviceWorkoutsForDateItems } from './device-workout-display'
import { formatDeviceWorkoutTimeLabel, formatDeviceWorkoutTypeLabel } from './device-workout-texts'
import {
  getShownWatchWorkoutDistanceMeters,
  getTrustedWatchWorkoutActiveCalories,
  getTrustedWatchWorkoutSteps,
} from './watch-workout-values'
import { isDeviceWorkoutMetricRelevant } from './workout-profiles'
import { countWorkoutMinutes } from './workout-records'

/**
 * Totals that are never null: a value that is unknown for all workouts counts as 0, so 0 can't be
 * told apart from "not measured".
 */
export interface WatchWorkoutTotals {
  activeCalories: number
  distanceMeters: number
  durationMinutes: number
}

/**
 * Carries its own totals, calculated once when the group is built, so lists and summaries needn't
 * go through the workouts again.
 */
export interface WatchWorkoutHistoryGroup extends WatchWorkoutTotals {
  date: string
  /** Sorted by start. */
  workouts: DeviceWorkout[]
}

/** Enough for three periods on two dates: today, and yesterday if the app stays open past midnight. */
const MAX_CACHED_HISTORIES = 6
/**
 * Repeated calls with the same workout list and key return the same array. Callers share it and
 * must not sort or change it.
 */
const watchWorkoutHistoryGroupsCache = memoizeVariants<readonly DeviceWorkout[], WatchWorkoutHistoryGroup[]>(
  MAX_CACHED_HISTORIES,
)

/** Returns one group for each day with workouts, newest first. */
export function getWatchWorkoutHistoryGroups(
  { data }: HasSnapshot,
  athleteId: string | null,
  date: string,
  period: WatchPeriod,
): WatchWorkoutHistoryGroup[] {
  // Links are stored apart from the workouts, but they influence which records are displayed. They
  // must be part of the key, or a new link would leave the old groups in the cache.
  const linkedIds = new Set(data.deviceWorkoutLinks.map(({ deviceWorkoutId }) => deviceWorkoutId))
  const key = [athleteId, date, period, ...linkedIds].join('|')
  return watchWorkoutHistoryGroupsCache(data.deviceWorkouts, key, () => {
    // Without an athlete, the workouts of all athletes are kept.
    const athleteWorkouts = data.deviceWorkouts.filter(
      workout => !athleteId || workout.athleteId === athleteId,
    )
    const byDate = groupBy(athleteWorkouts, workout => workout.entryDate)
    return getWatchDetailPeriodDates(date, period)
      .reverse()
      .flatMap(day => {
        // Days without workouts return an empty list, which `flatMap` removes, so the result has
        // no empty groups for them.
        const workouts = byDate.get(day)
        return workouts
          ? buildWatchWorkoutHistoryGroup(day, getDisplayDeviceWorkoutsForDateItems(workouts, linkedIds))
          : []
      })
  })
}

function buildWatchWorkoutHistoryGroup(date: string, workouts: DeviceWorkout[]): WatchWorkoutHistoryGroup {
  return { date, workouts, ...summarizeWatchWorkouts(workouts) }
}

/**
 * Adds up the corrected values and not the stored fields. A walk with values in the wrong fields
 * thus contributes its real distance and no calories, and a sport without a distance contributes
 * no metres.
 */
export function summarizeWatchWorkouts(workouts: readonly DeviceWorkout[]): WatchWorkoutTotals {
  return {
    activeCalories: sumUp(workouts.map(getTrustedWatchWorkoutActiveCalories)),
    distanceMeters: sumUp(workouts.map(getShownWatchWorkoutDistanceMeters)),
    durationMinutes: countWorkoutMinutes(workouts) ?? 0,
  }
}

/**
 * Adds up the totals that the groups already carry. Only the number of workouts is taken from
 * their lists.
 */
export function summarizeWatchWorkoutHistoryGroups(
  groups: readonly WatchWorkoutHistoryGroup[],
): WatchWorkoutTotals & { workoutCount: number } {
  return {
    activeCalories: sumUp(groups.map(({ activeCalories }) => activeCalories)),
    distanceMeters: sumUp(groups.map(({ distanceMeters }) => distanceMeters)),
    durationMinutes: sumUp(groups.map(({ durationMinutes }) => durationMinutes)),
    workoutCount: sumUp(groups.map(({ workouts }) => workouts.length)),
  }
}

/** Returns "2 тренировки" for 2. */
export function formatWorkoutCount(count: number): string {
  return formatCount(count, 'тренировка', 'тренировки', 'тренировок')
}

/** Returns "2 тренировки · 1.5 ч · 640 ккал · 5.2 км". */
export function formatWatchWorkoutGroupSummary(group: WatchWorkoutHistoryGroup): string {
  const { activeCalories, distanceMeters, durationMinutes, workouts } = group
  // A total of 0 becomes false and is removed before joining, so an hour of exercise without other
  // values reads "1 тренировка · 1 ч". The number of workouts always stays.
  const parts = [
    formatWorkoutCount(workouts.length),
    durationMinutes > 0 && formatDeviceWorkoutDuration(durationMinutes),
    activeCalories > 0 && formatCalories(activeCalories),
    distanceMeters > 0 && formatDistanceMeters(distanceMeters),
  ]
  return parts.filter(Boolean).join(' · ')
}

export function formatCalories(calories: number): string {
  return `${formatNumber(Math.round(calories))} ккал`
}

/** Returns the time of the workout. Puts the date in front of it if the workout is not from `currentDate`. */
export function formatWatchWorkoutListTimeLabel(workout: DeviceWorkout, currentDate: string): string {
  const time = formatDeviceWorkoutTimeLabel(workout)
  // `entryDate` decides about the date, not the start time, so the label agrees with the day under
  // which the workout is grouped.
  return workout.entryDate === currentDate ? time : `${formatDate(workout.entryDate)} · ${time}`
}

/** Returns the explanation below the summary of today's workouts. */
export function formatWatchWorkoutSummaryHint(
  todayWorkouts: readonly DeviceWorkout[],
  latestWorkout: DeviceWorkout | undefined,
  date: string,
): string {
  if (todayWorkouts.length > 0) return 'Сводка за сегодня. Полная история открывается отдельным экраном.'
  // The latest workout gets its date in front of the time unless it was entered on `date`.
  return latestWorkout
    ? `Сегодня новых нет. Последняя: ${formatDeviceWorkoutTypeLabel(latestWorkout)}, ${formatWatchWorkoutListTimeLabel(latestWorkout, date)}.`
    : 'После синхронизации тренировки будут собраны по датам.'
}

/**
 * Returns the first three known values of the workout. Leaves out the distance and the steps for sports
 * without them.
 */
export function getWatchWorkoutChips(workout: DeviceWorkout): string[] {
  const { averageHeartRateBpm, durationMinutes, workoutType } = workout
  const distance = getShownWatchWorkoutDistanceMeters(workout)
  // The distance above is already null for sports without one, but the trusted steps don't
  // consider the sport, so it is checked here.
  const steps = isDeviceWorkoutMetricRelevant(workoutType, 'steps')
    ? getTrustedWatchWorkoutSteps(workout)
    : null
  const calories = getTrustedWatchWorkoutActiveCalories(workout)
  // The order is the priority. For a run with all values, the duration, the distance and the steps
  // use up the three places, and heart rate and calories are dropped.
  const chips = [
    isDefined(durationMinutes) && formatDeviceWorkoutDuration(durationMinutes),
    isDefined(distance) && formatDistanceMeters(distance),
    isDefined(steps) && formatCount(Math.round(steps), 'шаг', 'шага', 'шагов'),
    isDefined(averageHeartRateBpm) && `Пульс ${formatLoadValue(averageHeartRateBpm)}`,
    isDefined(calories) && formatCalories(calories),
  ]
  // Unknown values are removed before the list is cut, so that later chips move up. A strength
  // workout can therefore show its calories.
  return chips.filter(chip => chip !== false).slice(0, 3)
}

/**
 * Skips missing values and values that aren't positive, so one bad record can't lower a total. An
 * empty list gives 0.
 */
function sumUp(values: readonly (number | null | undefined)[]): number {
  return values.filter(isPositiveNumber).reduce((total, value) => total + value, 0)
}
