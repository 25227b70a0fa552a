/**
 * Calculates the values for the detail screen of a workout. Estimates a missing duration, step count,
 * distance or calorie count from the samples of the workout or of the day, and says so in the `…Detail`
 * fields.
 */
import type {
  DeviceHealthDailySummary,
  DeviceHealthSample,
  DeviceWorkout,
  DeviceWorkoutSample,
} from '../../../types/device-health'
import { compareText } from '../../compare-text'
import { isDefined } from '../../guards'
import { isPositiveNumber } from '../../text'
import {
  getWatchStepCount,
  readDeviceHealthRawNumber,
  readDeviceHealthRawText,
  readPositiveDeviceHealthRawNumber,
} from '../device-health-values'
import {
  getShownWatchWorkoutDistanceMeters,
  getTrustedWatchWorkoutActiveCalories,
  getTrustedWatchWorkoutSteps,
} from './watch-workout-values'
import { getDeviceWorkoutMetricExpectation, isDeviceWorkoutMetricRelevant } from './workout-profiles'
import { getDeviceWorkoutGraphTime } from './workout-time'

/**
 * The data of the day on which the workout took place. A list of samples is empty if the workout has its own
 * samples.
 */
export interface WatchWorkoutDetailContext {
  heartRateSamples: readonly DeviceHealthSample[]
  oxygenSamples: readonly DeviceHealthSample[]
  stressSamples: readonly DeviceHealthSample[]
  summary: DeviceHealthDailySummary | null
}

export interface WatchWorkoutMetrics {
  durationMinutes: number | null
  durationDetail: 'с часов' | 'по точкам пульса' | 'только старт'
  steps: number | null
  stepsDetail: 'с часов' | 'по точкам тренировки' | 'по точкам после старта' | 'нет данных' | null
  activeCalories: number | null
  activeCaloriesDetail: ValueOrigin
  activeCaloriesPrefix: '≈' | ''
  distanceMeters: number | null
  distanceDetail: ValueOrigin | null
  distancePrefix: '≈' | ''
}

type ValueOrigin = 'с часов' | 'примерно по шагам' | 'нет данных'

/** Longer lists of samples are not evaluated, because that would slow down every render. */
export const MAX_SCANNED_SAMPLES = 600
const STRIDE_METERS = 0.75
const MINUTE_MS = 60_000
/**
 * The assumed duration of a workout whose end is unknown, used to find its samples among those of the day.
 */
const ASSUMED_DURATION_MS = 90 * MINUTE_MS

export function deriveWatchWorkoutMetrics(
  workout: DeviceWorkout,
  context: WatchWorkoutDetailContext,
): WatchWorkoutMetrics {
  const samples = workout.samples.length <= MAX_SCANNED_SAMPLES ? workout.samples : []
  const areStepsExpected = getDeviceWorkoutMetricExpectation(workout.workoutType, 'steps') === 'expected'
  const watchSteps = getTrustedWatchWorkoutSteps(workout)
  const ownSteps = watchSteps ?? (areStepsExpected ? inferWatchWorkoutSteps(samples) : null)
  const ownMinutes = workout.durationMinutes ?? inferWatchWorkoutDurationFromWorkoutSamples({ samples })

  const isDayNeeded = (areStepsExpected && ownSteps === null) || ownMinutes === null
  const daySamples = isDayNeeded ? getWatchWorkoutSamplesAfterStart(workout, context) : []
  const dayMinutes =
    ownMinutes === null && !hasSamplesAfterWindow(workout, context)
      ? inferWatchWorkoutDurationFromSamples(workout, daySamples)
      : null
  const durationMinutes = ownMinutes ?? dayMinutes

  const daySteps = ownSteps === null && areStepsExpected ? inferWatchWorkoutSteps(daySamples) : null
  const steps = isDeviceWorkoutMetricRelevant(workout.workoutType, 'steps') ? (ownSteps ?? daySteps) : null

  return {
    durationMinutes,
    durationDetail: describeDurationOrigin(workout, durationMinutes),
    steps,
    stepsDetail: describeStepsOrigin(steps, watchSteps, ownSteps, areStepsExpected),
    ...deriveCalories(workout, steps, context.summary),
    ...deriveDistance(workout, steps),
  }
}

function describeDurationOrigin(
  workout: DeviceWorkout,
  durationMinutes: number | null,
): WatchWorkoutMetrics['durationDetail'] {
  if (isDefined(workout.durationMinutes)) return 'с часов'
  return durationMinutes === null ? 'только старт' : 'по точкам пульса'
}

function describeStepsOrigin(
  steps: number | null,
  watchSteps: number | null,
  ownSteps: number | null,
  areExpected: boolean,
): WatchWorkoutMetrics['stepsDetail'] {
  if (steps === null) return areExpected ? 'нет данных' : null
  if (watchSteps !== null) return 'с часов'
  return ownSteps !== null ? 'по точкам тренировки' : 'по точкам после старта'
}

/** If the workout has no calories, estimates them from those of the day, in proportion to the steps. */
function deriveCalories(
  workout: DeviceWorkout,
  steps: number | null,
  summary: DeviceHealthDailySummary | null,
): Pick<WatchWorkoutMetrics, 'activeCalories' | 'activeCaloriesDetail' | 'activeCaloriesPrefix'> {
  const activeCalories = getTrustedWatchWorkoutActiveCalories(workout)
  if (activeCalories !== null) {
    return { activeCalories, activeCaloriesDetail: 'с часов', activeCaloriesPrefix: '' }
  }
  const dayCalories = readPositiveDeviceHealthRawNumber(summary?.rawPayload, 'calories')
  const daySteps = getWatchStepCount(summary)
  if (steps === null || dayCalories === null || !isPositiveNumber(daySteps)) {
    return { activeCalories: null, activeCaloriesDetail: 'нет данных', activeCaloriesPrefix: '' }
  }
  return {
    activeCalories: (dayCalories * steps) / daySteps,
    activeCaloriesDetail: 'примерно по шагам',
    activeCaloriesPrefix: '≈',
  }
}

function deriveDistance(
  workout: DeviceWorkout,
  steps: number | null,
): Pick<WatchWorkoutMetrics, 'distanceMeters' | 'distanceDetail' | 'distancePrefix'> {
  const expectation = getDeviceWorkoutMetricExpectation(workout.workoutType, 'distance')
  const distanceMeters = getShownWatchWorkoutDistanceMeters(workout) ?? null
  if (distanceMeters !== null) return { distanceMeters, distanceDetail: 'с часов', distancePrefix: '' }
  if (expectation !== 'expected') return { distanceMeters: null, distanceDetail: null, distancePrefix: '' }
  return isPositiveNumber(steps)
    ? { distanceMeters: steps * STRIDE_METERS, distanceDetail: 'примерно по шагам', distancePrefix: '≈' }
    : { distanceMeters: null, distanceDetail: 'нет данных', distancePrefix: '' }
}

export function inferWatchWorkoutDurationFromWorkoutSamples({
  samples,
}: Pick<DeviceWorkout, 'samples'>): number | null {
  const times = samples.map(sample => getDeviceWorkoutGraphTime(sample.sampleTime)).filter(isDefined)
  return times.length < 2 ? null : countMinutes(Math.min(...times), Math.max(...times))
}

/** Returns the day's samples between start and end of the workout, sorted by time and without duplicates. */
export function getWatchWorkoutSamplesAfterStart(
  workout: DeviceWorkout,
  context: WatchWorkoutDetailContext,
): DeviceHealthSample[] {
  const start = getDeviceWorkoutGraphTime(workout.startTime)
  if (start === null) return []
  const end = getWindowEnd(workout, start)
  const samples = new Map<string, DeviceHealthSample>()
  for (const sample of listDaySamples(context)) {
    const time = getDeviceWorkoutGraphTime(sample.sampledAt)
    if (time !== null && time >= start && time <= end) {
      samples.set(`${sample.metric} ${sample.sampledAt}`, sample)
    }
  }
  return [...samples.values()].sort((left, right) => compareText(left.sampledAt, right.sampledAt))
}

function getWindowEnd(workout: DeviceWorkout, start: number): number {
  const end = isDefined(workout.durationMinutes) ? getDeviceWorkoutGraphTime(workout.endTime) : null
  return end !== null && end > start ? end : start + ASSUMED_DURATION_MS
}

/**
 * True if the day has samples after the assumed end of the workout. The watch then measures all day, so that
 * its samples don't show when the workout ended.
 */
function hasSamplesAfterWindow(workout: DeviceWorkout, context: WatchWorkoutDetailContext): boolean {
  const start = getDeviceWorkoutGraphTime(workout.startTime)
  if (start === null) return false
  const end = getWindowEnd(workout, start)
  return listDaySamples(context).some(({ sampledAt }) => (getDeviceWorkoutGraphTime(sampledAt) ?? end) > end)
}

function listDaySamples({
  heartRateSamples,
  oxygenSamples,
  stressSamples,
}: WatchWorkoutDetailContext): DeviceHealthSample[] {
  return [...heartRateSamples, ...oxygenSamples, ...stressSamples]
}

/** Returns the minutes between the start of the workout and the last sample. */
export function inferWatchWorkoutDurationFromSamples(
  workout: DeviceWorkout,
  samples: readonly DeviceHealthSample[],
): number | null {
  const start = getDeviceWorkoutGraphTime(workout.startTime)
  if (start === null) return null
  const times = samples.map(sample => getDeviceWorkoutGraphTime(sample.sampledAt)).filter(isDefined)
  return countMinutes(start, Math.max(start, ...times))
}

function countMinutes(start: number, end: number): number | null {
  return end > start ? Math.max(1, Math.round((end - start) / MINUTE_MS)) : null
}

/**
 * Returns the number of steps in the samples. Adds up the samples of a linked watch, because each contains
 * only the steps of its own interval. Without such samples, treats the step counts as a running total.
 */
export function inferWatchWorkoutSteps(
  samples: readonly Pick<DeviceHealthSample | DeviceWorkoutSample, 'rawPayload'>[],
): number | null {
  const counts = samples
    .map(({ rawPayload }) => ({
      steps: readDeviceHealthRawNumber(rawPayload, 'steps') ?? -1,
      isOfInterval: readDeviceHealthRawText(rawPayload, 'source')?.startsWith('direct-watch'),
    }))
    .filter(({ steps }) => steps >= 0)
  const ofIntervals = counts.filter(({ isOfInterval }) => isOfInterval)
  return ofIntervals.length > 0
    ? sumUp(ofIntervals.map(({ steps }) => steps))
    : inferWatchWorkoutStepsFromValues(counts.map(({ steps }) => steps))
}

/**
 * Treats the values as a running total and returns the difference between the highest and the lowest. If all
 * values are equal, returns their sum.
 */
export function inferWatchWorkoutStepsFromValues(values: readonly number[]): number | null {
  const [first, last] = [values[0], values.at(-1)]
  if (first === undefined || last === undefined) return null
  const isRunningTotal = values.every((value, index) => value >= (values[index - 1] ?? value))
  if (isRunningTotal && last > first) return Math.round(last - first)
  const [lowest, highest] = [Math.min(...values), Math.max(...values)]
  return highest > lowest ? Math.round(highest - lowest) : sumUp(values)
}

function sumUp(values: readonly number[]): number | null {
  const sum = values.reduce((total, value) => total + value, 0)
  return sum > 0 ? Math.round(sum) : null
}

/**
 * Returns the average speed, or null above 80 km/h, because the distance or the duration must then be wrong.
 */
export function deriveWatchWorkoutSpeedKmh(
  distanceMeters: number | null | undefined,
  durationMinutes: number | null | undefined,
): number | null {
  if (!isPositiveNumber(distanceMeters) || !isPositiveNumber(durationMinutes)) return null
  const speed = distanceMeters / 1000 / (durationMinutes / 60)
  return speed <= 80 ? speed : null
}

/** Returns the average pace, or null if it is outside 1 to 120 minutes per kilometer. */
export function deriveWatchWorkoutPaceSecondsPerKm(
  distanceMeters: number | null | undefined,
  durationMinutes: number | null | undefined,
): number | null {
  if (!isPositiveNumber(distanceMeters) || !isPositiveNumber(durationMinutes)) return null
  const pace = Math.round((durationMinutes * 60) / (distanceMeters / 1000))
  return pace >= 60 && pace <= 7200 ? pace : null
}
