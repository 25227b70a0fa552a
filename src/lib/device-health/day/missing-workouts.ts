import type { DeviceHealthDailySummary, DeviceHealthPayload } from '../../../types/device-health'

/**
 * The name of workouts in `readFailedMetrics`, the list of data that could not be read. Each read of a day
 * creates a new list.
 */
const WORKOUTS_METRIC = 'Тренировки'

type Day = Pick<DeviceHealthDailySummary | DeviceHealthPayload, 'rawPayload'>

/** Marks the day as incomplete, so that its workouts are read from the health store again later. */
export function markWorkoutsMissing<Reading extends Day>(day: Reading): Reading {
  return {
    ...day,
    rawPayload: { ...day.rawPayload, readFailedMetrics: [...listFailedMetrics(day), WORKOUTS_METRIC] },
  }
}

export const areWorkoutsMissing = (day: Day): boolean => listFailedMetrics(day).includes(WORKOUTS_METRIC)

function listFailedMetrics({ rawPayload }: Day): unknown[] {
  const failures = rawPayload?.['readFailedMetrics']
  return Array.isArray(failures) ? failures : []
}
