/** The words in which every screen speaks about one device workout. */
import type { DeviceWorkout } from '../../types/device-health'
import { formatTime, formatTimeRange } from '../dates'
import { isGiven } from '../guards'
import { formatLoadValue } from '../training/execution-texts'
import { formatDeviceWorkoutDuration, formatDistanceMeters } from './device-health-values'
import {
  getTrustedWatchWorkoutActiveCalories,
  getTrustedWatchWorkoutDistanceMeters,
} from './watch-workout-values'
import { isDeviceWorkoutMetricRelevant } from './workout-profiles'

/**
 * Shown for a type that is empty or only numbered, and for the type 'workout', which
 * normalizeDeviceWorkout fills in when a record names none.
 */
const UNNAMED_WORKOUT = 'Тренировка с устройства'

/**
 * Keys have to be trimmed and in lower case, because the lookup normalizes the type first; a key
 * such as 'Boxing' would never be found. Several types share one label, so a label can't be turned
 * back into its type.
 */
const TYPE_LABELS = new Map([
  ['boxing', 'Бокс'],
  ['combat', 'Единоборства'],
  ['cycling', 'Велотренировка'],
  ['dance', 'Танцы'],
  ['elliptical', 'Эллипс'],
  ['field-sport', 'Игровая тренировка'],
  ['freestyle', 'Свободная тренировка'],
  ['hiking', 'Поход'],
  ['hiit', 'HIIT'],
  ['indoor-cycling', 'Велотренажёр'],
  ['jump-rope', 'Скакалка'],
  ['outdoor-cycling', 'Велотренировка'],
  ['outdoor-run', 'Бег'],
  ['outdoor-walk', 'Ходьба'],
  ['pool-swim', 'Плавание'],
  ['rowing', 'Гребля'],
  ['running', 'Бег'],
  ['strength', 'Силовая'],
  ['static', 'Статичная активность'],
  ['treadmill', 'Дорожка'],
  ['triathlon', 'Триатлон'],
  ['water-sport', 'Водная тренировка'],
  ['winter-sport', 'Зимняя тренировка'],
  ['walking', 'Ходьба'],
  ['wrestling', 'Борьба'],
  ['workout', UNNAMED_WORKOUT],
])

/** A word without a label is shown as its provider wrote it. */
export function formatDeviceWorkoutTypeLabel({ workoutType }: Pick<DeviceWorkout, 'workoutType'>): string {
  // The normalized form serves only the comparison; an unknown type is returned exactly as it
  // came, with its capitals. 'Exercise-12' counts as unnamed, while 'exercise-bike' fails the
  // pattern and is shown as it is.
  const type = workoutType.trim().toLowerCase()
  if (type === '' || /^exercise-\d+$/.test(type)) return UNNAMED_WORKOUT
  return TYPE_LABELS.get(type) ?? workoutType
}

/** "42 мин · 5.1 км · ср. пульс 141 · макс 172 · 390 ккал"; empty when no figure is known. */
export function formatDeviceWorkoutSummary(workout: DeviceWorkout): string {
  const { averageHeartRateBpm, durationMinutes, maxHeartRateBpm } = workout
  // A recorded distance is left out when it means nothing for this type of workout.
  const isDistanceRelevant = isDeviceWorkoutMetricRelevant(workout.workoutType, 'distance')
  const distance = isDistanceRelevant ? getTrustedWatchWorkoutDistanceMeters(workout) : null
  const calories = getTrustedWatchWorkoutActiveCalories(workout)
  // Comparing with null and not by truthiness keeps a measured 0, which still becomes text. A
  // missing figure leaves false in its place.
  const parts = [
    durationMinutes != null && formatDeviceWorkoutDuration(durationMinutes),
    distance != null && formatDistanceMeters(distance),
    averageHeartRateBpm != null && `ср. пульс ${formatLoadValue(averageHeartRateBpm)}`,
    maxHeartRateBpm != null && `макс ${formatLoadValue(maxHeartRateBpm)}`,
    calories != null && `${Math.round(calories)} ккал`,
  ]
  // Drops the false entries, so no separator stands next to a gap.
  return parts.filter(Boolean).join(' · ')
}

/** "10:00-10:42"; the watch may not know yet when a workout ended. */
export function formatDeviceWorkoutTimeLabel(workout: DeviceWorkout): string {
  const { durationMinutes, endTime, provider, startTime } = workout
  // Only direct-watch records without a duration show the start alone. Other providers get the
  // range even when the duration is null.
  return provider === 'direct-watch' && !isGiven(durationMinutes)
    ? `${formatTime(startTime)} · старт`
    : formatTimeRange(startTime, endTime)
}

export function formatDeviceWorkoutTitle(workout: DeviceWorkout): string {
  return `${formatDeviceWorkoutTypeLabel(workout)} · ${formatDeviceWorkoutTimeLabel(workout)}`
}

/** A workout as one choice among those of its day. */
export function formatDeviceWorkoutOptionLabel(workout: DeviceWorkout): string {
  // Needs || and not ??, since a summary without figures is an empty string and not null. The type
  // label then keeps the option from ending in a bare separator.
  const figures = formatDeviceWorkoutSummary(workout) || formatDeviceWorkoutTypeLabel(workout)
  return `${formatDeviceWorkoutTimeLabel(workout)} · ${figures}`
}
