import type { DeviceHealthDailySummary, DeviceHealthPayload } from '../../../types/device-health'

/** As the list names them in which a day tells what could not be read of it. A later reading has a list of its own. */
const WORKOUTS = 'Тренировки'

type Day = Pick<DeviceHealthDailySummary | DeviceHealthPayload, 'rawPayload'>

/** The day as it goes out without its trainings, which are still to be asked for. */
export function noteUnreadWorkouts<Reading extends Day>(day: Reading): Reading {
  return {
    ...day,
    rawPayload: { ...day.rawPayload, readFailedMetrics: [...listFailures(day), WORKOUTS] },
  }
}

export const areWorkoutsUnread = (day: Day): boolean => listFailures(day).includes(WORKOUTS)

function listFailures({ rawPayload }: Day): unknown[] {
  const failures = rawPayload?.['readFailedMetrics']
  return Array.isArray(failures) ? failures : []
}
