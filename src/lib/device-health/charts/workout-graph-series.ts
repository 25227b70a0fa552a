/** What the graphs of a workout draw: its own points, else those of the day around it. */
import type { DeviceHealthSample, DeviceWorkout, DeviceWorkoutSample } from '../../../types/device-health'
import { isFiniteNumber, isGiven } from '../../guards'
import { remember, rememberVariants } from '../../remember'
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
  measureValues,
  type PointRows,
  pickPointsToDraw,
  toPointRows,
  type WatchTimedPoint,
  type WorkoutValueStats,
} from './graph-samples'

export interface DeviceWorkoutGraphSeries {
  key: 'heartRate' | 'pace' | 'speed' | 'spo2' | 'stress'
  label: string
  /** Where the points come from. */
  detail?: string
  source?: 'workout' | 'day-window'
  /** By time, and few enough to draw. */
  samples: readonly WatchTimedPoint[]
  /** An average and the time in a zone are worked out of these. */
  everyPoint: PointRows
  valueLabel: (value: number) => string
}

type Context = WatchWorkoutDetailContext | null | undefined

export const DEVICE_WORKOUT_SERIES_RENDER_LIMIT = 1600

const MINUTE_MS = 60_000
/** Standing at a traffic light is no pace, and a lost satellite is none either. */
const [FASTEST_PACE, SLOWEST_PACE] = [60, 1800]

const VALUE_LABELS: Record<DeviceWorkoutGraphSeries['key'], (value: number) => string> = {
  heartRate: value => `${Math.round(value)} уд/мин`,
  pace: formatPaceSeconds,
  speed: value => `${value.toFixed(1)} км/ч`,
  spo2: value => `${Math.round(value)}%`,
  stress: value => String(Math.round(value)),
}

const OWN = { detail: 'точки тренировки', source: 'workout' } as const
const FROM_DAY = { detail: 'дневные точки вокруг старта тренировки', source: 'day-window' } as const

const deviceWorkoutGraphSeriesCache = rememberVariants<DeviceWorkout, DeviceWorkoutGraphSeries[]>(6)

/** The same list again for as long as the workout and the day around it stay as they are. */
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
  const own = collectOwnPoints(workout)
  const hasMetric = (metric: 'pace' | 'speed') => isDeviceWorkoutMetricRelevant(workout.workoutType, metric)
  const findAround = (samples: readonly DeviceHealthSample[] = []) =>
    getWatchWorkoutWindowSamples(workout, samples)
  return [
    createSeries('heartRate', 'Пульс', own.heartRate, OWN) ??
      createSeries(
        'heartRate',
        'Пульс вокруг тренировки',
        toPointRows(filterWorkoutHeartRateGraphSamples(workout, findAround(context?.heartRateSamples))),
        FROM_DAY,
      ),
    (hasMetric('pace') ? createSeries('pace', 'Темп', own.pace) : null) ??
      (hasMetric('speed') ? createSeries('speed', 'Скорость', collectOwnSpeeds(workout)) : null),
    createSeries('spo2', 'SpO2', own.spo2, OWN) ??
      createSeries(
        'spo2',
        'SpO2 вокруг тренировки',
        toPointRows(findAround(context?.oxygenSamples)),
        FROM_DAY,
      ),
    createSeries(
      'stress',
      'Стресс вокруг тренировки',
      toPointRows(findAround(context?.stressSamples)),
      FROM_DAY,
    ),
  ].filter(isGiven)
}

/** One walk through all that the watch has measured in the workout. */
function collectOwnPoints(
  workout: DeviceWorkout,
  samples: readonly DeviceWorkoutSample[] = workout.samples,
): Record<'heartRate' | 'pace' | 'spo2', PointRows> {
  const { lower, upper } = getWorkoutHeartRateGraphBounds(workout)
  const heartRate = new RowWriter(samples.length)
  const pace = new RowWriter(samples.length)
  const spo2 = new RowWriter(samples.length)
  let latest = Number.NEGATIVE_INFINITY
  for (let place = 0; place < samples.length; place += 1) {
    const sample = samples[place] as DeviceWorkoutSample
    const time = getDeviceWorkoutGraphTime(sample.sampleTime)
    if (time === null) continue
    if (time < latest) {
      return collectOwnPoints(
        workout,
        sortByTime(samples).map(timed => timed.sample),
      )
    }
    latest = time
    const { heartRateBpm, oxygenSaturationPercent, paceSecondsPerKm, speedMetersPerSecond } = sample
    // Most samples of most sports hold a pulse and nothing else.
    if (isFiniteNumber(heartRateBpm) && heartRateBpm >= lower && heartRateBpm <= upper) {
      heartRate.add(time, heartRateBpm)
    }
    if (isFiniteNumber(oxygenSaturationPercent)) spo2.add(time, oxygenSaturationPercent)
    if (paceSecondsPerKm === null && speedMetersPerSecond === null) continue
    const ownPace = readBelievablePace(sample)
    if (ownPace !== null) pace.add(time, ownPace)
  }
  return { heartRate: heartRate.rows, pace: pace.rows, spo2: spo2.rows }
}

/** Without `#` fields: in the script for older web views each of them is a look-up, which takes longer than the rest. */
class RowWriter {
  private count = 0
  private readonly times: Float64Array
  private readonly values: Float64Array

  constructor(most: number) {
    this.times = new Float64Array(most)
    this.values = new Float64Array(most)
  }

  add(time: number, value: number): void {
    this.times[this.count] = time
    this.values[this.count] = value
    this.count += 1
  }

  get rows(): PointRows {
    return { times: this.times.subarray(0, this.count), values: this.values.subarray(0, this.count) }
  }
}

/** In km/h; asked for only where no pace can be believed. */
function collectOwnSpeeds({ samples }: DeviceWorkout): PointRows {
  return toPointRows(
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

/** One point draws no line. */
function createSeries(
  key: DeviceWorkoutGraphSeries['key'],
  label: string,
  everyPoint: PointRows,
  origin: Pick<DeviceWorkoutGraphSeries, 'detail' | 'source'> = {},
): DeviceWorkoutGraphSeries | null {
  if (everyPoint.values.length < 2) return null
  const samples = pickPointsToDraw(everyPoint, DEVICE_WORKOUT_SERIES_RENDER_LIMIT)
  return { key, label, ...origin, samples, everyPoint, valueLabel: VALUE_LABELS[key] }
}

/** In seconds per kilometre. */
export function getDeviceWorkoutPaceSeconds({
  paceSecondsPerKm,
  speedMetersPerSecond,
}: DeviceWorkoutSample): number | null {
  if (isGiven(paceSecondsPerKm)) return paceSecondsPerKm
  return isGiven(speedMetersPerSecond) && speedMetersPerSecond > 0 ? 1000 / speedMetersPerSecond : null
}

function readBelievablePace(sample: DeviceWorkoutSample): number | null {
  const pace = getDeviceWorkoutPaceSeconds(sample)
  return pace !== null && pace >= FASTEST_PACE && pace <= SLOWEST_PACE ? pace : null
}

/** A little beyond the lowest and the highest rate that the watch names for the workout. */
export function getWorkoutHeartRateGraphBounds(workout: DeviceWorkout): { lower: number; upper: number } {
  const min = normalizeWorkoutHeartRateBpm(workout.minHeartRateBpm)
  const max = normalizeWorkoutHeartRateBpm(workout.maxHeartRateBpm)
  return {
    lower: min === null ? 40 : Math.max(WORKOUT_HEART_RATE_MIN_BPM, min - 8),
    upper: max === null ? WORKOUT_HEART_RATE_MAX_BPM : Math.min(WORKOUT_HEART_RATE_MAX_BPM, max + 8),
  }
}

/** Without what the sensor cannot have measured in this workout. */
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
 * The day's samples from a quarter of an hour before the workout until shortly after it, by time. Watches send 0 for
 * what they have not measured.
 */
export function getWatchWorkoutWindowSamples(
  workout: DeviceWorkout,
  samples: readonly DeviceHealthSample[],
): WatchTimedPoint[] {
  const start = getDeviceWorkoutGraphTime(workout.startTime)
  if (start === null) return []
  const end = isGiven(workout.durationMinutes) ? getDeviceWorkoutGraphTime(workout.endTime) : null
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

/** Lowest, highest and mean of all points. */
export const measureWorkoutSeries = remember(
  ({ everyPoint }: DeviceWorkoutGraphSeries) =>
    measureValues(everyPoint.values) ?? { lowest: 0, highest: 0, mean: 0 },
)

export function summarizeWorkoutSeries(series: DeviceWorkoutGraphSeries): WorkoutValueStats {
  const { lowest, highest, mean } = measureWorkoutSeries(series)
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
