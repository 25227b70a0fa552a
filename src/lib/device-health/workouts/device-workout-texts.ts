/** Formats the type, time and values of a device workout. */
import type { DeviceWorkout } from '../../../types/device-health'
import { formatTime, formatTimeRange } from '../../dates'
import { isDefined } from '../../guards'
import { formatLoadValue } from '../../training/day/execution-texts'
import { formatDeviceWorkoutDuration, formatDistanceMeters } from '../device-health-values'
import {
  getShownWatchWorkoutDistanceMeters,
  getTrustedWatchWorkoutActiveCalories,
} from './watch-workout-values'
import { normalizeDeviceWorkoutType } from './workout-profiles'

/** Labels for all types that have a profile in `workout-profiles.ts`. */
const TYPE_LABELS = new Map([
  ['athletics', 'Лёгкая атлетика'],
  ['boxing', 'Бокс'],
  ['chess', 'Шахматы'],
  ['combat', 'Единоборства'],
  ['conditioning', 'ОФП'],
  ['cycling', 'Велотренировка'],
  ['dance', 'Танцы'],
  ['elliptical', 'Эллипс'],
  ['esports', 'Киберспорт'],
  ['field-sport', 'Игровая тренировка'],
  ['freestyle', 'Свободная тренировка'],
  ['functional-strength-training', 'Функциональная силовая'],
  ['high-intensity-interval-training', 'HIIT'],
  ['hiking', 'Поход'],
  ['hiit', 'HIIT'],
  ['indoor-cycling', 'Велотренажёр'],
  ['jump-rope', 'Скакалка'],
  ['leisure', 'Активный отдых'],
  ['martial-arts', 'Боевые искусства'],
  ['open-water', 'Открытая вода'],
  ['open-water-swim', 'Открытая вода'],
  ['outdoor-cycling', 'Велотренировка'],
  ['outdoor-run', 'Бег'],
  ['outdoor-sport', 'Тренировка на улице'],
  ['outdoor-walk', 'Ходьба'],
  ['pilates', 'Пилатес'],
  ['pool-swim', 'Плавание'],
  ['pool-swimming', 'Плавание'],
  ['rowing', 'Гребля'],
  ['rowing-machine', 'Гребной тренажёр'],
  ['running', 'Бег'],
  ['static', 'Статичная активность'],
  ['strength', 'Силовая'],
  ['swimming', 'Плавание'],
  ['traditional-strength-training', 'Силовая'],
  ['treadmill', 'Дорожка'],
  ['triathlon', 'Триатлон'],
  ['walking', 'Ходьба'],
  ['water-polo', 'Водное поло'],
  ['water-sport', 'Водная тренировка'],
  ['winter-sport', 'Зимняя тренировка'],
  ['workout', 'Тренировка с устройства'],
  ['wrestling', 'Борьба'],
  ['yoga', 'Йога'],
])

/** Returns the Russian name of the type, or the provider's own text if the type has no label. */
export function formatDeviceWorkoutTypeLabel({ workoutType }: Pick<DeviceWorkout, 'workoutType'>): string {
  const type = normalizeDeviceWorkoutType(workoutType) || 'workout'
  // Providers use numbers for sports that they have no name for.
  if (/^(exercise|workout)-\d+$/.test(type)) return 'Тренировка'
  return TYPE_LABELS.get(type) ?? workoutType
}

/** Returns "42 мин · 5.1 км · ср. пульс 141 · макс 172 · 390 ккал", or an empty text if no value is known. */
export function formatDeviceWorkoutSummary(workout: DeviceWorkout): string {
  const { averageHeartRateBpm, durationMinutes, maxHeartRateBpm } = workout
  const distance = getShownWatchWorkoutDistanceMeters(workout)
  const calories = getTrustedWatchWorkoutActiveCalories(workout)
  const parts = [
    durationMinutes != null && formatDeviceWorkoutDuration(durationMinutes),
    distance != null && formatDistanceMeters(distance),
    averageHeartRateBpm != null && `ср. пульс ${formatLoadValue(averageHeartRateBpm)}`,
    maxHeartRateBpm != null && `макс ${formatLoadValue(maxHeartRateBpm)}`,
    calories != null && `${Math.round(calories)} ккал`,
  ]
  return parts.filter(Boolean).join(' · ')
}

/** Returns "10:00-10:42", or only the start if the watch doesn't know the duration yet. */
export function formatDeviceWorkoutTimeLabel(workout: DeviceWorkout): string {
  const { durationMinutes, endTime, provider, startTime } = workout
  return provider === 'direct-watch' && !isDefined(durationMinutes)
    ? `${formatTime(startTime)} · старт`
    : formatTimeRange(startTime, endTime)
}

export function formatDeviceWorkoutTitle(workout: DeviceWorkout): string {
  return `${formatDeviceWorkoutTypeLabel(workout)} · ${formatDeviceWorkoutTimeLabel(workout)}`
}

/** Returns the label of the workout in a select field, which lists the workouts of one day. */
export function formatDeviceWorkoutOptionLabel(workout: DeviceWorkout): string {
  const description = formatDeviceWorkoutSummary(workout) || formatDeviceWorkoutTypeLabel(workout)
  return `${formatDeviceWorkoutTimeLabel(workout)} · ${description}`
}
