/** The workouts of a day, a week or a month, day by day, and what they come to. */
import type { DeviceWorkout } from '../../../types/device-health'
import type { HasSnapshot } from '../../../types/snapshot'
import { formatDate } from '../../dates'
import { isGiven } from '../../guards'
import { groupBy } from '../../lists'
import { rememberVariants } from '../../remember'
import { formatCount, formatNumber, isPositiveNumber } from '../../text'
import { formatLoadValue } from '../../training/day/execution-texts'
import { getWatchDetailPeriodDates, type WatchPeriod } from '../day/watch-periods'
import { formatDeviceWorkoutDuration, formatDistanceMeters } from '../device-health-values'
import { getDisplayDeviceWorkoutsForDateItems } from './device-workout-display'
import { formatDeviceWorkoutTimeLabel, formatDeviceWorkoutTypeLabel } from './device-workout-texts'
import { countTrainedMinutes } from './one-training'
import {
  getShownWatchWorkoutDistanceMeters,
  getTrustedWatchWorkoutActiveCalories,
  getTrustedWatchWorkoutSteps,
} from './watch-workout-values'
import { isDeviceWorkoutMetricRelevant } from './workout-profiles'

export interface WatchWorkoutTotals {
  activeCalories: number
  distanceMeters: number
  durationMinutes: number
}

export interface WatchWorkoutHistoryGroup extends WatchWorkoutTotals {
  date: string
  /** In the order in which they began. */
  workouts: DeviceWorkout[]
}

/** For today and for a midnight that the screen has seen. */
const KEPT_HISTORIES = 6
const watchWorkoutHistoryGroupsCache = rememberVariants<readonly DeviceWorkout[], WatchWorkoutHistoryGroup[]>(
  KEPT_HISTORIES,
)

/** The newest day first, without the days that have no workout. */
export function getWatchWorkoutHistoryGroups(
  { data }: HasSnapshot,
  athleteId: string | null,
  date: string,
  period: WatchPeriod,
): WatchWorkoutHistoryGroup[] {
  const linkedIds = new Set(data.deviceWorkoutLinks.map(({ deviceWorkoutId }) => deviceWorkoutId))
  const key = [athleteId, date, period, ...linkedIds].join('|')
  return watchWorkoutHistoryGroupsCache(data.deviceWorkouts, key, () => {
    const own = data.deviceWorkouts.filter(workout => !athleteId || workout.athleteId === athleteId)
    const byDate = groupBy(own, workout => workout.entryDate)
    return getWatchDetailPeriodDates(date, period)
      .reverse()
      .flatMap(day => {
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

export function summarizeWatchWorkouts(workouts: readonly DeviceWorkout[]): WatchWorkoutTotals {
  return {
    activeCalories: sumUp(workouts.map(getTrustedWatchWorkoutActiveCalories)),
    distanceMeters: sumUp(workouts.map(getShownWatchWorkoutDistanceMeters)),
    durationMinutes: countTrainedMinutes(workouts) ?? 0,
  }
}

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

/** "2 тренировки" */
export function formatWorkoutCount(count: number): string {
  return formatCount(count, 'тренировка', 'тренировки', 'тренировок')
}

/** "2 тренировки · 1.5 ч · 640 ккал · 5.2 км" */
export function formatWatchWorkoutGroupSummary(group: WatchWorkoutHistoryGroup): string {
  const { activeCalories, distanceMeters, durationMinutes, workouts } = group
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

/** With its date before it on every other day than the screen's. */
export function formatWatchWorkoutListTimeLabel(workout: DeviceWorkout, currentDate: string): string {
  const time = formatDeviceWorkoutTimeLabel(workout)
  return workout.entryDate === currentDate ? time : `${formatDate(workout.entryDate)} · ${time}`
}

/** What the summary of today leads on to. */
export function formatWatchWorkoutSummaryHint(
  todayWorkouts: readonly DeviceWorkout[],
  latestWorkout: DeviceWorkout | undefined,
  date: string,
): string {
  if (todayWorkouts.length > 0) return 'Сводка за сегодня. Полная история открывается отдельным экраном.'
  return latestWorkout
    ? `Сегодня новых нет. Последняя: ${formatDeviceWorkoutTypeLabel(latestWorkout)}, ${formatWatchWorkoutListTimeLabel(latestWorkout, date)}.`
    : 'После синхронизации тренировки будут собраны по датам.'
}

/** The three figures that tell most of a workout of its type. */
export function getWatchWorkoutChips(workout: DeviceWorkout): string[] {
  const { averageHeartRateBpm, durationMinutes, workoutType } = workout
  const distance = getShownWatchWorkoutDistanceMeters(workout)
  const steps = isDeviceWorkoutMetricRelevant(workoutType, 'steps')
    ? getTrustedWatchWorkoutSteps(workout)
    : null
  const calories = getTrustedWatchWorkoutActiveCalories(workout)
  const chips = [
    isGiven(durationMinutes) && formatDeviceWorkoutDuration(durationMinutes),
    isGiven(distance) && formatDistanceMeters(distance),
    isGiven(steps) && formatCount(Math.round(steps), 'шаг', 'шага', 'шагов'),
    isGiven(averageHeartRateBpm) && `Пульс ${formatLoadValue(averageHeartRateBpm)}`,
    isGiven(calories) && formatCalories(calories),
  ]
  return chips.filter(chip => chip !== false).slice(0, 3)
}

function sumUp(figures: readonly (number | null | undefined)[]): number {
  return figures.filter(isPositiveNumber).reduce((total, figure) => total + figure, 0)
}
