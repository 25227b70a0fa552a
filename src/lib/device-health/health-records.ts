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
import { LONGEST_WORKOUT_MINUTES } from './workouts/one-training'

/** Who is asked: the name that its records bear, and the one that a user reads when no device is named. */
export interface HealthStore {
  provider: 'apple-health' | 'health-connect'
  label: string
}

/** What nobody reaches was not measured: one such figure would have the whole day refused, each time anew. */
const [MOST_BPM, MOST_HRV_MS, MOST_PERCENT] = [300, 1000, 100]
const [MOST_WORKOUTS, MOST_OF_A_DAY] = [1000, 1_000_000]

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
export function normalizeCount(value: unknown, most = MOST_OF_A_DAY): number {
  return Math.trunc(normalizeFigure(value, most) ?? 0)
}

/** A figure of the heart or of the oxygen. Plugins write 0 where nothing was measured, which would spoil averages. */
function normalizeReading(value: unknown, most: number): number | null {
  const reading = normalizeFigure(value, most)
  return isPositiveNumber(reading) ? reading : null
}

/** Minutes, metres or calories. */
function normalizeFigure(value: unknown, most = MOST_OF_A_DAY): number | null {
  const figure = normalizeNumber(value)
  return figure !== null && figure >= 0 && figure <= most ? figure : null
}

/** Some clocks are thousands of years off. */
function normalizeMoment(value: unknown): string | null {
  const moment = normalizeIsoString(value)
  return moment && /^\d{4}-/.test(moment) ? moment : null
}

function normalizeSleepSummary(value: unknown): SleepSummary | null {
  if (!isRecord(value)) return null
  return {
    awakeMinutes: normalizeFigure(value['awakeMinutes']),
    deepMinutes: normalizeFigure(value['deepMinutes']),
    durationMinutes: normalizeFigure(value['durationMinutes']),
    endTime: normalizeMoment(value['endTime']),
    lightMinutes: normalizeFigure(value['lightMinutes']),
    remMinutes: normalizeFigure(value['remMinutes']),
    score: normalizeFigure(value['score']),
    startTime: normalizeMoment(value['startTime']),
  }
}

function normalizeHeartRateSummary(value: unknown): HeartRateSummary | null {
  if (!isRecord(value)) return null
  return {
    averageBpm: normalizeReading(value['averageBpm'], MOST_BPM),
    hrvRmssdMs: normalizeReading(value['hrvRmssdMs'], MOST_HRV_MS),
    maxBpm: normalizeReading(value['maxBpm'], MOST_BPM),
    minBpm: normalizeReading(value['minBpm'], MOST_BPM),
    restingBpm: normalizeReading(value['restingBpm'], MOST_BPM),
  }
}

function normalizeOxygenSaturationSummary(value: unknown): OxygenSaturationSummary | null {
  if (!isRecord(value)) return null
  return {
    averagePercent: normalizeReading(value['averagePercent'], MOST_PERCENT),
    latestPercent: normalizeReading(value['latestPercent'], MOST_PERCENT),
    maxPercent: normalizeReading(value['maxPercent'], MOST_PERCENT),
    minPercent: normalizeReading(value['minPercent'], MOST_PERCENT),
    sampleCount: normalizeCount(value['sampleCount']),
  }
}

function normalizeWorkoutSummary(value: unknown): WorkoutSummary | null {
  if (!isRecord(value)) return null
  return {
    activeCalories: normalizeFigure(value['activeCalories']),
    averageHeartRateBpm: normalizeReading(value['averageHeartRateBpm'], MOST_BPM),
    count: normalizeCount(value['count'], MOST_WORKOUTS),
    maxHeartRateBpm: normalizeReading(value['maxHeartRateBpm'], MOST_BPM),
    totalDistanceMeters: normalizeFigure(value['totalDistanceMeters']),
    totalDurationMinutes: normalizeFigure(value['totalDurationMinutes']),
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
  const startTime = normalizeMoment(value['startTime'])
  const endTime = normalizeMoment(value['endTime'])
  if (!startTime || !endTime) return null

  const workoutType = normalizeNullableString(value['workoutType']) ?? 'workout'
  const samples = Array.isArray(value['samples']) ? value['samples'] : []
  return {
    activeCalories: normalizeFigure(value['activeCalories']),
    averageHeartRateBpm: normalizeReading(value['averageHeartRateBpm'], MOST_BPM),
    distanceMeters: normalizeFigure(value['distanceMeters']),
    durationMinutes: normalizeFigure(value['durationMinutes'], LONGEST_WORKOUT_MINUTES),
    endTime,
    entryDate,
    maxHeartRateBpm: normalizeReading(value['maxHeartRateBpm'], MOST_BPM),
    minHeartRateBpm: normalizeReading(value['minHeartRateBpm'], MOST_BPM),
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
  const sampleTime = isRecord(value) ? normalizeMoment(value['sampleTime']) : null
  if (!isRecord(value) || !sampleTime) return null
  return {
    distanceMeters: normalizeFigure(value['distanceMeters']),
    heartRateBpm: normalizeReading(value['heartRateBpm'], MOST_BPM),
    oxygenSaturationPercent: normalizeReading(value['oxygenSaturationPercent'], MOST_PERCENT),
    paceSecondsPerKm: normalizeFigure(value['paceSecondsPerKm']),
    rawPayload: isRecord(value['rawPayload']) ? value['rawPayload'] : null,
    sampleTime,
    speedMetersPerSecond: normalizeFigure(value['speedMetersPerSecond']),
  }
}
