/**
 * How an answer of the phone's health store becomes the records of a day. A plugin may leave out any value, or
 * give it as another kind; what cannot be read is null, and a workout without its times is no workout.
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
import { isGiven, isRecord } from '../guards'
import { isPositiveNumber } from '../text'
import { normalizeIsoString } from '../timestamp-utils'
import { normalizeNumber } from './device-health-values'

/** Who is asked: the name that its records bear, and the one that a user reads when no device is named. */
export interface HealthStore {
  provider: 'apple-health' | 'health-connect'
  label: string
}

/** Trimmed, and null when nothing but white space is there. */
export function normalizeNullableString(value: unknown): string | null {
  return typeof value === 'string' ? value.trim() || null : null
}

/** The answer about a day as its record. Whether it holds anything is for the caller to judge. */
export function normalizeDailySummary(
  answer: Record<string, unknown>,
  entryDate: string,
  { provider, label }: HealthStore,
): DeviceHealthDailySummary {
  return {
    entryDate,
    provider,
    sourceDevice: normalizeNullableString(answer['sourceDevice']) ?? label,
    sleep: normalizeSleepSummary(answer['sleep']),
    heartRate: normalizeHeartRateSummary(answer['heartRate']),
    oxygenSaturation: normalizeOxygenSaturationSummary(answer['oxygenSaturation']),
    workout: normalizeWorkoutSummary(answer['workout']),
    rawPayload: isRecord(answer['rawPayload']) ? answer['rawPayload'] : null,
    syncedAt: new Date().toISOString(),
  }
}

/** A whole number of at least 0. */
export function normalizeCount(value: unknown): number {
  return Math.max(0, Math.trunc(normalizeNumber(value) ?? 0))
}

/** A figure of the heart or of the oxygen. Plugins write 0 where nothing was measured, which would spoil averages. */
function normalizeReading(value: unknown): number | null {
  const reading = normalizeNumber(value)
  return isPositiveNumber(reading) ? reading : null
}

function normalizeSleepSummary(value: unknown): SleepSummary | null {
  if (!isRecord(value)) return null
  return {
    awakeMinutes: normalizeNumber(value['awakeMinutes']),
    deepMinutes: normalizeNumber(value['deepMinutes']),
    durationMinutes: normalizeNumber(value['durationMinutes']),
    endTime: normalizeIsoString(value['endTime']),
    lightMinutes: normalizeNumber(value['lightMinutes']),
    remMinutes: normalizeNumber(value['remMinutes']),
    score: normalizeNumber(value['score']),
    startTime: normalizeIsoString(value['startTime']),
  }
}

function normalizeHeartRateSummary(value: unknown): HeartRateSummary | null {
  if (!isRecord(value)) return null
  return {
    averageBpm: normalizeReading(value['averageBpm']),
    hrvRmssdMs: normalizeReading(value['hrvRmssdMs']),
    maxBpm: normalizeReading(value['maxBpm']),
    minBpm: normalizeReading(value['minBpm']),
    restingBpm: normalizeReading(value['restingBpm']),
  }
}

function normalizeOxygenSaturationSummary(value: unknown): OxygenSaturationSummary | null {
  if (!isRecord(value)) return null
  return {
    averagePercent: normalizeReading(value['averagePercent']),
    latestPercent: normalizeReading(value['latestPercent']),
    maxPercent: normalizeReading(value['maxPercent']),
    minPercent: normalizeReading(value['minPercent']),
    sampleCount: normalizeCount(value['sampleCount']),
  }
}

function normalizeWorkoutSummary(value: unknown): WorkoutSummary | null {
  if (!isRecord(value)) return null
  return {
    activeCalories: normalizeNumber(value['activeCalories']),
    averageHeartRateBpm: normalizeReading(value['averageHeartRateBpm']),
    count: normalizeCount(value['count']),
    maxHeartRateBpm: normalizeReading(value['maxHeartRateBpm']),
    totalDistanceMeters: normalizeNumber(value['totalDistanceMeters']),
    totalDurationMinutes: normalizeNumber(value['totalDurationMinutes']),
  }
}

/** The workouts of an answer, in its order. */
export function normalizeDeviceWorkouts(
  value: unknown,
  entryDate: string,
  store: HealthStore,
): DeviceWorkout[] {
  if (!Array.isArray(value)) return []
  return value.map(workout => normalizeDeviceWorkout(workout, entryDate, store)).filter(isGiven)
}

function normalizeDeviceWorkout(
  value: unknown,
  entryDate: string,
  { provider, label }: HealthStore,
): DeviceWorkout | null {
  if (!isRecord(value)) return null
  const startTime = normalizeIsoString(value['startTime'])
  const endTime = normalizeIsoString(value['endTime'])
  if (!startTime || !endTime) return null

  const workoutType = normalizeNullableString(value['workoutType']) ?? 'workout'
  const samples = Array.isArray(value['samples']) ? value['samples'] : []
  return {
    activeCalories: normalizeNumber(value['activeCalories']),
    averageHeartRateBpm: normalizeReading(value['averageHeartRateBpm']),
    distanceMeters: normalizeNumber(value['distanceMeters']),
    durationMinutes: normalizeNumber(value['durationMinutes']),
    endTime,
    entryDate,
    maxHeartRateBpm: normalizeReading(value['maxHeartRateBpm']),
    minHeartRateBpm: normalizeReading(value['minHeartRateBpm']),
    provider,
    rawPayload: isRecord(value['rawPayload']) ? value['rawPayload'] : null,
    samples: samples.map(normalizeDeviceWorkoutSample).filter(isGiven),
    sourceDevice: normalizeNullableString(value['sourceDevice']) ?? label,
    // Two reads of the same workout must give the same id, or it is stored twice.
    sourceWorkoutId:
      normalizeNullableString(value['sourceWorkoutId']) ??
      [provider, workoutType, startTime, endTime].join(':'),
    startTime,
    syncedAt: new Date().toISOString(),
    workoutType,
  }
}

function normalizeDeviceWorkoutSample(value: unknown): DeviceWorkoutSample | null {
  const sampleTime = isRecord(value) ? normalizeIsoString(value['sampleTime']) : null
  if (!isRecord(value) || !sampleTime) return null
  return {
    distanceMeters: normalizeNumber(value['distanceMeters']),
    heartRateBpm: normalizeReading(value['heartRateBpm']),
    oxygenSaturationPercent: normalizeReading(value['oxygenSaturationPercent']),
    paceSecondsPerKm: normalizeNumber(value['paceSecondsPerKm']),
    rawPayload: isRecord(value['rawPayload']) ? value['rawPayload'] : null,
    sampleTime,
    speedMetersPerSecond: normalizeNumber(value['speedMetersPerSecond']),
  }
}
