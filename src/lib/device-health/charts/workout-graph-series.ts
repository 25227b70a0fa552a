/**
 * Builds the series for the charts of a workout from its own samples, or else from the samples of the day
 * around it.
 */
import type { DeviceHealthSample, DeviceWorkout, DeviceWorkoutSample } from '../../../types/device-health'
import { isDefined, isFiniteNumber } from '../../guards'
import { memoize, memoizeVariants } from '../../memoize'
import { isPositiveNumber } from '../../text'
import { formatPaceSeconds } from '../clock-texts'
import {
  isPlausibleWorkoutHeartRateBpm,
  normalizeWorkoutHeartRateBpm,
  WORKOUT_HEART_RATE_MAX_BPM,
  WORKOUT_HEART_RATE_MIN_BPM,
} from '../workouts/heart-rate'
import type { WatchWorkoutDetailContext } from '../workouts/workout-metrics'
import { isDeviceWorkoutMetricRelevant } from '../workouts/workout-profiles'
import { getDeviceWorkoutGraphTime } from '../workouts/workout-time'
import {
  getValueRange,
  reduceTimeSeries,
  type TimeSeries,
  toTimeSeries,
  type WatchTimedPoint,
  type WorkoutValueStats,
} from './graph-samples'

export interface DeviceWorkoutGraphSeries {
  key: 'heartRate' | 'pace' | 'speed' | 'spo2' | 'stress'
  label: string
  /** Tells the user whether the samples are from the workout or from the rest of the day. */
  detail?: string
  source?: 'workout' | 'day-window'
  /** The samples that the chart draws, sorted by time. */
  samples: readonly WatchTimedPoint[]
  /** All samples. Averages and heart rate zones are calculated from these. */
  everyPoint: TimeSeries
  valueLabel: (value: number) => string
}

type Context = WatchWorkoutDetailContext | null | undefined

export const DEVICE_WORKOUT_SERIES_RENDER_LIMIT = 1600

const MINUTE_MS = 60_000
/**
 * Limits for a plausible pace. A slower one comes from standing still, a faster one from a wrong GPS
 * position.
 */
const MIN_PACE_SECONDS = 60
const MAX_PACE_SECONDS = 1800

const VALUE_LABELS: Record<DeviceWorkoutGraphSeries['key'], (value: number) => string> = {
  heartRate: value => `${Math.round(value)} уд/мин`,
  pace: formatPaceSeconds,
  speed: value => `${value.toFixed(1)} км/ч`,
  spo2: value => `${Math.round(value)}%`,
  stress: value => String(Math.round(value)),
}

const FROM_WORKOUT = { detail: 'точки тренировки', source: 'workout' } as const
const FROM_DAY = { detail: 'дневные точки вокруг старта тренировки', source: 'day-window' } as const

const deviceWorkoutGraphSeriesCache = memoizeVariants<DeviceWorkout, DeviceWorkoutGraphSeries[]>(6)

/** Returns the cached series if neither the workout nor the samples of the day have changed. */
export function buildDeviceWorkoutGraphSeries(
  workout: DeviceWorkout,
  context?: Context,
): DeviceWorkoutGraphSeries[] {
  const key = getDeviceWorkoutGraphSeriesCacheKey(workout, context)
  return deviceWorkoutGraphSeriesCache(workout, key, () =>
    buildDeviceWorkoutGraphSeriesUncached(workout, context),
  )
}

function buildDeviceWorkoutGraphSeriesUncached(
  workout: DeviceWorkout,
  context: Context,
): DeviceWorkoutGraphSeries[] {
  const recorded = collectWorkoutPoints(workout)
  const hasMetric = (metric: 'pace' | 'speed') => isDeviceWorkoutMetricRelevant(workout.workoutType, metric)
  const findDaySamples = (samples: readonly DeviceHealthSample[] = []) =>
    getWatchWorkoutWindowSamples(workout, samples)
  return [
    createSeries('heartRate', 'Пульс', recorded.heartRate, FROM_WORKOUT) ??
      createSeries(
        'heartRate',
        'Пульс вокруг тренировки',
        toTimeSeries(filterWorkoutHeartRateGraphSamples(workout, findDaySamples(context?.heartRateSamples))),
        FROM_DAY,
      ),
    (hasMetric('pace') ? createSeries('pace', 'Темп', recorded.pace) : null) ??
      (hasMetric('speed') ? createSeries('speed', 'Скорость', collectWorkoutSpeeds(workout)) : null),
    createSeries('spo2', 'SpO2', recorded.spo2, FROM_WORKOUT) ??
      createSeries(
        'spo2',
        'SpO2 вокруг тренировки',
        toTimeSeries(findDaySamples(context?.oxygenSamples)),
        FROM_DAY,
      ),
    createSeries(
      'stress',
      'Стресс вокруг тренировки',
      toTimeSeries(findDaySamples(context?.stressSamples)),
      FROM_DAY,
    ),
  ].filter(isDefined)
}

/**
 * Collects all metrics in one loop. If the samples turn out not to be sorted by time, sorts them and starts
 * again.
 */
function collectWorkoutPoints(
  workout: DeviceWorkout,
  samples: readonly DeviceWorkoutSample[] = workout.samples,
): Record<'heartRate' | 'pace' | 'spo2', TimeSeries> {
  const { lower, upper } = getWorkoutHeartRateGraphBounds(workout)
  const heartRate = new TimeSeriesWriter(samples.length)
  const pace = new TimeSeriesWriter(samples.length)
  const spo2 = new TimeSeriesWriter(samples.length)
  let latest = Number.NEGATIVE_INFINITY
  for (let index = 0; index < samples.length; index += 1) {
    const sample = samples[index] as DeviceWorkoutSample
    const time = getDeviceWorkoutGraphTime(sample.sampleTime)
    if (time === null) continue
    if (time < latest) {
      return collectWorkoutPoints(
        workout,
        sortByTime(samples).map(timed => timed.sample),
      )
    }
    latest = time
    const { heartRateBpm, oxygenSaturationPercent, paceSecondsPerKm, speedMetersPerSecond } = sample
    if (isFiniteNumber(heartRateBpm) && heartRateBpm >= lower && heartRateBpm <= upper) {
      heartRate.add(time, heartRateBpm)
    }
    if (isFiniteNumber(oxygenSaturationPercent)) spo2.add(time, oxygenSaturationPercent)
    // Skips samples without pace and speed early, because most samples contain only a heart rate.
    if (paceSecondsPerKm === null && speedMetersPerSecond === null) continue
    const plausiblePace = getPlausiblePace(sample)
    if (plausiblePace !== null) pace.add(time, plausiblePace)
  }
  return { heartRate: heartRate.rows, pace: pace.rows, spo2: spo2.rows }
}

/**
 * Collects a time series. Uses `private` instead of `#` fields, which the build for older web views turns
 * into slow lookups.
 */
class TimeSeriesWriter {
  private count = 0
  private readonly times: Float64Array
  private readonly values: Float64Array

  constructor(maxCount: number) {
    this.times = new Float64Array(maxCount)
    this.values = new Float64Array(maxCount)
  }

  add(time: number, value: number): void {
    this.times[this.count] = time
    this.values[this.count] = value
    this.count += 1
  }

  get rows(): TimeSeries {
    return { times: this.times.subarray(0, this.count), values: this.values.subarray(0, this.count) }
  }
}

/** Returns speeds in km/h, which are shown if there is no plausible pace. */
function collectWorkoutSpeeds({ samples }: DeviceWorkout): TimeSeries {
  return toTimeSeries(
    sortByTime(samples).flatMap(({ sample: { speedMetersPerSecond: speed }, sampledAt }) =>
      isFiniteNumber(speed) ? { sampledAt, value: speed * 3.6 } : [],
    ),
  )
}

function sortByTime(samples: readonly DeviceWorkoutSample[]) {
  const timed = samples.flatMap(sample => {
    const sampledAt = getDeviceWorkoutGraphTime(sample.sampleTime)
    return sampledAt === null ? [] : { sample, sampledAt }
  })
  return timed.sort((left, right) => left.sampledAt - right.sampledAt)
}

/** Returns null for fewer than two points, because they draw no line. */
function createSeries(
  key: DeviceWorkoutGraphSeries['key'],
  label: string,
  everyPoint: TimeSeries,
  origin: Pick<DeviceWorkoutGraphSeries, 'detail' | 'source'> = {},
): DeviceWorkoutGraphSeries | null {
  if (everyPoint.values.length < 2) return null
  const samples = reduceTimeSeries(everyPoint, DEVICE_WORKOUT_SERIES_RENDER_LIMIT)
  return { key, label, ...origin, samples, everyPoint, valueLabel: VALUE_LABELS[key] }
}

/** Returns seconds per kilometer, calculated from the speed if the sample has no pace. */
export function getDeviceWorkoutPaceSeconds({
  paceSecondsPerKm,
  speedMetersPerSecond,
}: DeviceWorkoutSample): number | null {
  if (isDefined(paceSecondsPerKm)) return paceSecondsPerKm
  return isDefined(speedMetersPerSecond) && speedMetersPerSecond > 0 ? 1000 / speedMetersPerSecond : null
}

function getPlausiblePace(sample: DeviceWorkoutSample): number | null {
  const pace = getDeviceWorkoutPaceSeconds(sample)
  return pace !== null && pace >= MIN_PACE_SECONDS && pace <= MAX_PACE_SECONDS ? pace : null
}

/**
 * Returns the range of plausible heart rates: a little wider than the minimum and maximum that the watch
 * reported for the workout.
 */
export function getWorkoutHeartRateGraphBounds(workout: DeviceWorkout): { lower: number; upper: number } {
  const min = normalizeWorkoutHeartRateBpm(workout.minHeartRateBpm)
  const max = normalizeWorkoutHeartRateBpm(workout.maxHeartRateBpm)
  return {
    lower: min === null ? 40 : Math.max(WORKOUT_HEART_RATE_MIN_BPM, min - 8),
    upper: max === null ? WORKOUT_HEART_RATE_MAX_BPM : Math.min(WORKOUT_HEART_RATE_MAX_BPM, max + 8),
  }
}

/** Removes heart rates that are implausible for this workout. */
export function filterWorkoutHeartRateGraphSamples(
  workout: DeviceWorkout,
  samples: readonly WatchTimedPoint[],
): WatchTimedPoint[] {
  const { lower, upper } = getWorkoutHeartRateGraphBounds(workout)
  return samples.filter(
    ({ value }) => isPlausibleWorkoutHeartRateBpm(value) && value >= lower && value <= upper,
  )
}

/**
 * Returns the day's samples from 15 minutes before the workout until shortly after it, sorted by time. Leaves
 * out zeros, which watches send for values that they have not measured.
 */
export function getWatchWorkoutWindowSamples(
  workout: DeviceWorkout,
  samples: readonly DeviceHealthSample[],
): WatchTimedPoint[] {
  const start = getDeviceWorkoutGraphTime(workout.startTime)
  if (start === null) return []
  const end = isDefined(workout.durationMinutes) ? getDeviceWorkoutGraphTime(workout.endTime) : null
  const first = start - 15 * MINUTE_MS
  const last = end !== null && end > start ? end + 5 * MINUTE_MS : start + 90 * MINUTE_MS
  const points: WatchTimedPoint[] = []
  for (const { sampledAt: text, value } of samples) {
    const sampledAt = getDeviceWorkoutGraphTime(text)
    if (sampledAt === null || sampledAt < first || sampledAt > last) continue
    if (isPositiveNumber(value)) points.push({ sampledAt, value })
  }
  return points.sort((left, right) => left.sampledAt - right.sampledAt)
}

/** Returns the lowest, highest and mean value of all samples. */
export const getSeriesRange = memoize(
  ({ everyPoint }: DeviceWorkoutGraphSeries) =>
    getValueRange(everyPoint.values) ?? { lowest: 0, highest: 0, mean: 0 },
)

export function summarizeWorkoutSeries(series: DeviceWorkoutGraphSeries): WorkoutValueStats {
  const { lowest, highest, mean } = getSeriesRange(series)
  return { avg: Math.round(mean), min: lowest, max: highest }
}

function getDeviceWorkoutGraphSeriesCacheKey(workout: DeviceWorkout, context: Context): string {
  return [
    workout.samples.length,
    workout.sampleCount,
    workout.startTime,
    workout.endTime,
    workout.averageHeartRateBpm,
    workout.maxHeartRateBpm,
    workout.minHeartRateBpm,
    context ? (context.summary?.updatedAt ?? 'summary-none') : 'context-none',
    getDeviceHealthSampleListCacheKey(context?.heartRateSamples),
    getDeviceHealthSampleListCacheKey(context?.oxygenSamples),
    getDeviceHealthSampleListCacheKey(context?.stressSamples),
  ].join('|')
}

function getDeviceHealthSampleListCacheKey(samples: readonly DeviceHealthSample[] | undefined): string {
  const [first, last] = [samples?.[0], samples?.at(-1)]
  if (!samples || !first || !last) return '0'
  return [samples.length, first.sampledAt, first.value, last.sampledAt, last.value].join(':')
}
