/**
 * Converts a response of the phone's health store (Apple Health or Health Connect) into the records of one
 * day. Values that are missing, unreadable or impossible become null. Workouts without a valid start and end
 * are left out.
 */
import type {
  DeviceHealthDailySummary,
  DeviceWorkout,
  DeviceWorkoutSample,
  HeartRateSummary,
  OxygenSaturationSummary,
  SleepSummary,
  WorkoutSummary,
} from '../../types/device-health'
import { isDefined, isRecord } from '../guards'
import { isPositiveNumber } from '../text'
import { normalizeIsoString } from '../timestamp-utils'
import { normalizeNumber } from './device-health-values'
import { MAX_WORKOUT_MINUTES } from './workouts/workout-records'

export interface HealthStore {
  provider: 'apple-health' | 'health-connect'
  /** The device name for records that don't name their device. */
  label: string
}

/**
 * Upper limits of plausible values. Higher values become null: the server would reject the whole day because
 * of them, at every attempt.
 */
const MAX_BPM = 300
const MAX_HRV_MS = 1000
const MAX_PERCENT = 100
const MAX_WORKOUTS = 1000
const MAX_DAILY_AMOUNT = 1_000_000

/** Returns the trimmed text, or null if it is empty or not a string. */
export function normalizeNullableString(value: unknown): string | null {
  return typeof value === 'string' ? value.trim() || null : null
}

/**
 * Converts a response into a daily summary. The summary may be empty: the caller checks whether it contains
 * data.
 */
export function normalizeDailySummary(
  response: Record<string, unknown>,
  entryDate: string,
  { provider, label }: HealthStore,
): DeviceHealthDailySummary {
  return {
    entryDate,
    provider,
    sourceDevice: normalizeNullableString(response['sourceDevice']) ?? label,
    sleep: normalizeSleepSummary(response['sleep']),
    heartRate: normalizeHeartRateSummary(response['heartRate']),
    oxygenSaturation: normalizeOxygenSaturationSummary(response['oxygenSaturation']),
    workout: normalizeWorkoutSummary(response['workout']),
    rawPayload: isRecord(response['rawPayload']) ? response['rawPayload'] : null,
    syncedAt: new Date().toISOString(),
  }
}

/** Returns a whole number from 0 to `max`. Invalid values become 0. */
export function normalizeCount(value: unknown, max = MAX_DAILY_AMOUNT): number {
  return Math.trunc(normalizeAmount(value, max) ?? 0)
}

/**
 * Returns a measured value up to `max`, or null. A 0 becomes null too, because plugins write it if nothing
 * was measured.
 */
function normalizeMeasurement(value: unknown, max: number): number | null {
  const amount = normalizeAmount(value, max)
  return isPositiveNumber(amount) ? amount : null
}

/** Returns a number from 0 to `max`, or null. */
function normalizeAmount(value: unknown, max = MAX_DAILY_AMOUNT): number | null {
  const number = normalizeNumber(value)
  return number !== null && number >= 0 && number <= max ? number : null
}

/**
 * Returns the timestamp in ISO format, or null if it is invalid. Years with more than four digits are
 * invalid: some device clocks are thousands of years off.
 */
function normalizeTimestamp(value: unknown): string | null {
  const timestamp = normalizeIsoString(value)
  return timestamp && /^\d{4}-/.test(timestamp) ? timestamp : null
}

function normalizeSleepSummary(value: unknown): SleepSummary | null {
  if (!isRecord(value)) return null
  return {
    awakeMinutes: normalizeAmount(value['awakeMinutes']),
    deepMinutes: normalizeAmount(value['deepMinutes']),
    durationMinutes: normalizeAmount(value['durationMinutes']),
    endTime: normalizeTimestamp(value['endTime']),
    lightMinutes: normalizeAmount(value['lightMinutes']),
    remMinutes: normalizeAmount(value['remMinutes']),
    score: normalizeAmount(value['score']),
    startTime: normalizeTimestamp(value['startTime']),
  }
}

function normalizeHeartRateSummary(value: unknown): HeartRateSummary | null {
  if (!isRecord(value)) return null
  return {
    averageBpm: normalizeMeasurement(value['averageBpm'], MAX_BPM),
    hrvRmssdMs: normalizeMeasurement(value['hrvRmssdMs'], MAX_HRV_MS),
    maxBpm: normalizeMeasurement(value['maxBpm'], MAX_BPM),
    minBpm: normalizeMeasurement(value['minBpm'], MAX_BPM),
    restingBpm: normalizeMeasurement(value['restingBpm'], MAX_BPM),
  }
}

function normalizeOxygenSaturationSummary(value: unknown): OxygenSaturationSummary | null {
  if (!isRecord(value)) return null
  return {
    averagePercent: normalizeMeasurement(value['averagePercent'], MAX_PERCENT),
    latestPercent: normalizeMeasurement(value['latestPercent'], MAX_PERCENT),
    maxPercent: normalizeMeasurement(value['maxPercent'], MAX_PERCENT),
    minPercent: normalizeMeasurement(value['minPercent'], MAX_PERCENT),
    sampleCount: normalizeCount(value['sampleCount']),
  }
}

function normalizeWorkoutSummary(value: unknown): WorkoutSummary | null {
  if (!isRecord(value)) return null
  return {
    activeCalories: normalizeAmount(value['activeCalories']),
    averageHeartRateBpm: normalizeMeasurement(value['averageHeartRateBpm'], MAX_BPM),
    count: normalizeCount(value['count'], MAX_WORKOUTS),
    maxHeartRateBpm: normalizeMeasurement(value['maxHeartRateBpm'], MAX_BPM),
    totalDistanceMeters: normalizeAmount(value['totalDistanceMeters']),
    totalDurationMinutes: normalizeAmount(value['totalDurationMinutes']),
  }
}

/** Returns the valid workouts in the order of the response. */
export function normalizeDeviceWorkouts(
  value: unknown,
  entryDate: string,
  store: HealthStore,
): DeviceWorkout[] {
  if (!Array.isArray(value)) return []
  return value.map(workout => normalizeDeviceWorkout(workout, entryDate, store)).filter(isDefined)
}

function normalizeDeviceWorkout(
  value: unknown,
  entryDate: string,
  { provider, label }: HealthStore,
): DeviceWorkout | null {
  if (!isRecord(value)) return null
  const startTime = normalizeTimestamp(value['startTime'])
  const endTime = normalizeTimestamp(value['endTime'])
  if (!startTime || !endTime) return null

  const workoutType = normalizeNullableString(value['workoutType']) ?? 'workout'
  const samples = Array.isArray(value['samples']) ? value['samples'] : []
  return {
    activeCalories: normalizeAmount(value['activeCalories']),
    averageHeartRateBpm: normalizeMeasurement(value['averageHeartRateBpm'], MAX_BPM),
    distanceMeters: normalizeAmount(value['distanceMeters']),
    durationMinutes: normalizeAmount(value['durationMinutes'], MAX_WORKOUT_MINUTES),
    endTime,
    entryDate,
    maxHeartRateBpm: normalizeMeasurement(value['maxHeartRateBpm'], MAX_BPM),
    minHeartRateBpm: normalizeMeasurement(value['minHeartRateBpm'], MAX_BPM),
    provider,
    rawPayload: isRecord(value['rawPayload']) ? value['rawPayload'] : null,
    samples: samples.map(normalizeDeviceWorkoutSample).filter(isDefined),
    sourceDevice: normalizeNullableString(value['sourceDevice']) ?? label,
    // Builds a missing id from values that are the same at every read. Otherwise each read would store the
    // workout again.
    sourceWorkoutId:
      normalizeNullableString(value['sourceWorkoutId']) ??
      [provider, workoutType, startTime, endTime].join(':'),
    startTime,
    syncedAt: new Date().toISOString(),
    workoutType,
  }
}

function normalizeDeviceWorkoutSample(value: unknown): DeviceWorkoutSample | null {
  const sampleTime = isRecord(value) ? normalizeTimestamp(value['sampleTime']) : null
  if (!isRecord(value) || !sampleTime) return null
  return {
    distanceMeters: normalizeAmount(value['distanceMeters']),
    heartRateBpm: normalizeMeasurement(value['heartRateBpm'], MAX_BPM),
    oxygenSaturationPercent: normalizeMeasurement(value['oxygenSaturationPercent'], MAX_PERCENT),
    paceSecondsPerKm: normalizeAmount(value['paceSecondsPerKm']),
    rawPayload: isRecord(value['rawPayload']) ? value['rawPayload'] : null,
    sampleTime,
    speedMetersPerSecond: normalizeAmount(value['speedMetersPerSecond']),
  }
}
