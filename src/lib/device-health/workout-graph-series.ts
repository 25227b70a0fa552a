/** What the graphs of a workout draw: its own points, else those of its summary or of the day around it. */
import type { DeviceHealthSample, DeviceWorkout, DeviceWorkoutSample } from '../../types/device-health'
import { isGiven } from '../guards'
import { remember, rememberVariants } from '../remember'
import { isPositiveNumber } from '../text'
import { formatPaceSeconds } from './clock-texts'
import {
  limitDeviceWorkoutSamples,
  measureSamples,
  type WatchTimedPoint,
  type WorkoutValueStats,
} from './graph-samples'
import {
  isPlausibleWorkoutHeartRateBpm,
  normalizeWorkoutHeartRateBpm,
  WORKOUT_HEART_RATE_MAX_BPM,
  WORKOUT_HEART_RATE_MIN_BPM,
} from './heart-rate'
import type { WatchWorkoutDetailContext } from './workout-metrics'
import {
  buildDeviceWorkoutSummaryHeartRateSamples,
  getDeviceWorkoutSummaryHeartRateStats,
} from './workout-summary-heart-rate'
import { getDeviceWorkoutGraphTime } from './workout-time'

export interface DeviceWorkoutGraphSeries {
  key: 'heartRate' | 'pace' | 'speed' | 'spo2' | 'stress'
  label: string
  /** Where the points come from. */
  detail?: string
  source?: 'workout' | 'summary' | 'day-window'
  /** By time, and few enough to draw. */
  samples: readonly WatchTimedPoint[]
  /** Every point: an average and the time in a zone are worked out of these. */
  allSamples: readonly WatchTimedPoint[]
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
const FROM_SUMMARY = {
  detail: 'сводка часов min/avg/max без секундных точек',
  source: 'summary',
} as const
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
  const own = collectOwnPoints(workout.samples)
  const summary = buildDeviceWorkoutSummaryHeartRateSamples(workout)
  const believe = (points: WatchTimedPoint[]) => filterWorkoutHeartRateGraphSamples(workout, points)
  const findAround = (samples: readonly DeviceHealthSample[] = []) =>
    getWatchWorkoutWindowSamples(workout, samples)
  return [
    createSeries('heartRate', 'Пульс', believe(own.heartRate), OWN) ??
      createSeries('heartRate', 'Пульс по сводке', summary, FROM_SUMMARY) ??
      createSeries(
        'heartRate',
        'Пульс вокруг тренировки',
        believe(findAround(context?.heartRateSamples)),
        FROM_DAY,
      ),
    createSeries('pace', 'Темп', own.pace) ?? createSeries('speed', 'Скорость', own.speed),
    createSeries('spo2', 'SpO2', own.spo2, OWN) ??
      createSeries('spo2', 'SpO2 вокруг тренировки', findAround(context?.oxygenSamples), FROM_DAY),
    createSeries('stress', 'Стресс вокруг тренировки', findAround(context?.stressSamples), FROM_DAY),
  ].filter(isGiven)
}

/** One walk through what may be a value a second for hours. */
function collectOwnPoints(
  samples: readonly DeviceWorkoutSample[],
): Record<'heartRate' | 'pace' | 'speed' | 'spo2', WatchTimedPoint[]> {
  const points = { heartRate: [], pace: [], speed: [], spo2: [] } as ReturnType<typeof collectOwnPoints>
  const add = (list: WatchTimedPoint[], sampledAt: number, value: unknown) => {
    if (typeof value === 'number' && Number.isFinite(value)) list.push({ sampledAt, value })
  }
  let latest = 0
  let isInOrder = true
  for (const sample of samples) {
    const sampledAt = getDeviceWorkoutGraphTime(sample.sampleTime)
    if (sampledAt === null) continue
    if (sampledAt < latest) isInOrder = false
    latest = sampledAt
    const { heartRateBpm, oxygenSaturationPercent, paceSecondsPerKm, speedMetersPerSecond } = sample
    // Most samples of most sports hold a pulse and nothing else.
    if (heartRateBpm !== null) add(points.heartRate, sampledAt, heartRateBpm)
    if (oxygenSaturationPercent !== null) add(points.spo2, sampledAt, oxygenSaturationPercent)
    if (paceSecondsPerKm === null && speedMetersPerSecond === null) continue
    add(points.pace, sampledAt, readBelievablePace(sample))
    add(points.speed, sampledAt, readSpeedKmh(sample))
  }
  if (!isInOrder) {
    for (const list of Object.values(points)) list.sort((left, right) => left.sampledAt - right.sampledAt)
  }
  return points
}

/** One point draws no line. */
function createSeries(
  key: DeviceWorkoutGraphSeries['key'],
  label: string,
  allSamples: readonly WatchTimedPoint[],
  origin: Pick<DeviceWorkoutGraphSeries, 'detail' | 'source'> = {},
): DeviceWorkoutGraphSeries | null {
  if (allSamples.length < 2) return null
  const samples = limitDeviceWorkoutSamples(allSamples, DEVICE_WORKOUT_SERIES_RENDER_LIMIT)
  return { key, label, ...origin, samples, allSamples, valueLabel: VALUE_LABELS[key] }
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

function readSpeedKmh({ speedMetersPerSecond }: DeviceWorkoutSample): number | null {
  return isGiven(speedMetersPerSecond) ? speedMetersPerSecond * 3.6 : null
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
  ({ allSamples }: DeviceWorkoutGraphSeries) =>
    measureSamples(allSamples) ?? { lowest: 0, highest: 0, mean: 0 },
)

export function summarizeWorkoutSeries(series: DeviceWorkoutGraphSeries): WorkoutValueStats {
  const { lowest, highest, mean } = measureWorkoutSeries(series)
  return { avg: Math.round(mean), min: lowest, max: highest }
}

/** The three points of a summary were made from these figures and would only come close to them. */
export function summarizeDeviceWorkoutHeartRateSeries(
  workout: DeviceWorkout,
  series: DeviceWorkoutGraphSeries,
): WorkoutValueStats {
  return series.source === 'summary'
    ? getDeviceWorkoutSummaryHeartRateStats(workout)
    : summarizeWorkoutSeries(series)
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
