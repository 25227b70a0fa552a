import type { DeviceHealthDailySummary } from '../../../types/device-health'
import {
  hasDeviceHeartRateData,
  hasDeviceOxygenSaturationData,
  hasDeviceRestingHeartRateData,
  hasDeviceSleepData,
  hasDeviceWorkoutData,
} from '../device-health-values'

/**
 * The kinds of data that a day contains and lacks. The texts are also sent to the server for the coach
 * review.
 */
export interface DeviceHealthStatus {
  missing: string[]
  present: string[]
  statusLabel: string
}

export function getDeviceHealthStatus(
  summary: DeviceHealthDailySummary | null | undefined,
): DeviceHealthStatus {
  if (!summary) return { missing: ['сон', 'пульс', 'SpO2'], present: [], statusLabel: 'Нет синхронизации' }
  const signals: [name: string, isPresent: boolean][] = [
    ['сон', hasDeviceSleepData(summary)],
    hasDeviceRestingHeartRateData(summary)
      ? ['пульс покоя', true]
      : ['пульс', hasDeviceHeartRateData(summary)],
    ['SpO2', hasDeviceOxygenSaturationData(summary)],
  ]
  // Workouts are never reported as missing, because a day without training is complete.
  if (hasDeviceWorkoutData(summary)) signals.push(['тренировки с устройства', true])
  else if (summary.workout) signals.push(['тренировки: 0', true])

  const missing = signals.filter(([, isPresent]) => !isPresent).map(([name]) => name)
  const present = signals.filter(([, isPresent]) => isPresent).map(([name]) => name)
  if (missing.length === 0) return { missing, present, statusLabel: 'Данные полные' }
  return { missing, present, statusLabel: present.length > 0 ? 'Данные частичные' : 'Данных мало' }
}
