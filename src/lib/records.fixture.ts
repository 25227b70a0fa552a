/** Whole records for tests, which then name only the fields that matter to them. */
import type { DeviceHealthDailySummary, DeviceWorkout, DeviceWorkoutSample } from '../types/device-health'
import type { AssignedPlan } from '../types/training'

/**
 * `fields` is spread last and not merged in depth. Passing `day` replaces the whole day, including
 * the one built from `dayDate`.
 */
export function makePlan(id: string, dayDate: string, fields: Partial<AssignedPlan> = {}): AssignedPlan {
  return {
    id,
    athleteId: 'anna',
    templateName: '',
    status: 'active',
    createdAt: '2025-03-01T08:00:00Z',
    day: { dayDate, label: '', notes: '', sessions: [] },
    ...fields,
  }
}

export function makeSummary(fields: Partial<DeviceHealthDailySummary> = {}): DeviceHealthDailySummary {
  // Reads these two before building the record, so that the values derived from them follow an
  // override. With an `entryDate` of 2025-03-12, the id becomes `health-connect 2025-03-12` and
  // `syncedAt` moves to that evening.
  const { entryDate = '2025-03-10', provider = 'health-connect' } = fields
  return {
    id: `${provider} ${entryDate}`,
    athleteId: 'anna',
    entryDate,
    provider,
    sourceDevice: 'Watch',
    sleep: null,
    heartRate: null,
    oxygenSaturation: null,
    workout: null,
    rawPayload: null,
    syncedAt: `${entryDate}T20:00:00Z`,
    ...fields,
  }
}

/** An hour's run at ten in the morning. */
export function makeWorkout(fields: Partial<DeviceWorkout> = {}): DeviceWorkout {
  // `sourceWorkoutId` follows `id`, and the start, end and sync times follow `entryDate`.
  // `durationMinutes` stays 60 if a test overrides only the start or end.
  const { entryDate = '2025-03-10', id = 'run' } = fields
  return {
    id,
    athleteId: 'anna',
    entryDate,
    provider: 'health-connect',
    sourceDevice: 'Watch',
    sourceWorkoutId: id,
    workoutType: 'running',
    startTime: `${entryDate}T10:00:00Z`,
    endTime: `${entryDate}T11:00:00Z`,
    durationMinutes: 60,
    distanceMeters: null,
    activeCalories: null,
    averageHeartRateBpm: null,
    maxHeartRateBpm: null,
    minHeartRateBpm: null,
    rawPayload: null,
    samples: [],
    syncedAt: `${entryDate}T20:00:00Z`,
    ...fields,
  }
}

/**
 * Makes one sample per second from 10:00:00Z on 10 March 2025, the default start of `makeWorkout`;
 * month 2 is March in `Date.UTC`. Seconds above 59 carry over, so the last of 90 samples is at
 * 10:01:29. A count of 0 gives an empty list.
 */
export function makeWorkoutSamples(count: number): DeviceWorkoutSample[] {
  return Array.from({ length: count }, (_, second) => ({
    sampleTime: new Date(Date.UTC(2025, 2, 10, 10, 0, second)).toISOString(),
    heartRateBpm: 140,
    distanceMeters: null,
    oxygenSaturationPercent: null,
    paceSecondsPerKm: null,
    rawPayload: null,
    speedMetersPerSecond: null,
  }))
}
