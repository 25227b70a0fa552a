/** The figures of one workout, each with the rule whether its kind of workout shows it. */
import type { DeviceWorkout } from '../../../types/device-health'
import { formatTime } from '../../dates'
import { isFiniteNumber, isGiven } from '../../guards'
import { remember } from '../../remember'
import { formatNumber, isPositiveNumber } from '../../text'
import { formatLoadValue } from '../../training/day/execution-texts'
import { summarizeWorkoutValues, type WorkoutValueStats } from '../charts/graph-samples'
import { type DeviceWorkoutGraphSeries, summarizeWorkoutSeries } from '../charts/workout-graph-series'
import { formatPaceSeconds } from '../clock-texts'
import {
  formatDeviceWorkoutDuration,
  formatDistanceMeters,
  readDeviceHealthRawNumber,
} from '../device-health-values'
import {
  getTrustedWatchWorkoutActiveCalories,
  getTrustedWatchWorkoutDistanceMeters,
  getTrustedWatchWorkoutSteps,
  isLegacyDirectWatchWorkoutParserShift,
  readWatchWorkoutSummaryRawNumber,
} from './watch-workout-values'
import {
  deriveWatchWorkoutMetrics,
  deriveWatchWorkoutPaceSecondsPerKm,
  deriveWatchWorkoutSpeedKmh,
  SCANNED_SAMPLES_LIMIT,
  type WatchWorkoutDetailContext,
} from './workout-metrics'
import { type DeviceWorkoutMetric, getDeviceWorkoutMetricExpectation } from './workout-profiles'
import { getDeviceWorkoutSummaryHeartRateStats } from './workout-summary-heart-rate'

export interface WorkoutFigureCard {
  label: string
  /** Null where nothing was measured. */
  value: string | null
  detail?: string | null
  /** Without one, the figure belongs to every kind of workout that has it. */
  metric?: DeviceWorkoutMetric
  /** In place of a value. */
  missing?: 'нет данных' | '-'
}

/** Everything that is known of a workout, as its own screen shows it. */
export function buildWatchWorkoutCards(
  workout: DeviceWorkout,
  context: WatchWorkoutDetailContext,
  series: readonly DeviceWorkoutGraphSeries[],
): WorkoutFigureCard[] {
  const figures = deriveWatchWorkoutMetrics(workout, context)
  const { activeCalories, distanceMeters, durationMinutes, steps } = figures
  const missing = 'нет данных'
  const cards: WorkoutFigureCard[] = [
    { label: 'Старт', value: formatTime(workout.startTime) },
    {
      label: 'Длительность',
      value: format(durationMinutes, formatDeviceWorkoutDuration),
      detail: figures.durationDetail,
      metric: 'duration',
      missing,
    },
    {
      label: 'Шаги',
      value: format(steps, formatNumber),
      detail: figures.stepsDetail,
      metric: 'steps',
      missing,
    },
    {
      label: 'Калории',
      value: format(activeCalories, calories => figures.activeCaloriesPrefix + roundAndGroup(calories)),
      detail: figures.activeCaloriesDetail,
      metric: 'calories',
      missing,
    },
    {
      label: 'Дистанция',
      value: format(distanceMeters, meters => figures.distancePrefix + formatDistanceMeters(meters)),
      detail: figures.distanceDetail,
      metric: 'distance',
      missing,
    },
    ...buildBodyCards(workout, series),
    ...buildWatchWorkoutExtendedMetricCards(workout),
  ]
  return cards.filter(card => isShown(workout, card))
}

/** What is certain of a workout, in a few words: nothing is worked out of anything. */
export function buildDeviceWorkoutCompactCards(workout: DeviceWorkout): WorkoutFigureCard[] {
  const readSummary = (key: string) => readWatchWorkoutSummaryRawNumber(workout, key)
  const { averageHeartRateBpm, durationMinutes, maxHeartRateBpm } = workout
  const cards: WorkoutFigureCard[] = [
    {
      label: 'Длительность',
      value: format(durationMinutes ?? readSummary('durationMinutes'), formatDeviceWorkoutDuration),
      metric: 'duration',
    },
    {
      label: 'Дистанция',
      value: format(
        getTrustedWatchWorkoutDistanceMeters(workout) ?? readSummary('distanceMeters'),
        formatDistanceMeters,
      ),
      metric: 'distance',
    },
    { label: 'Шаги', value: format(getTrustedWatchWorkoutSteps(workout), roundAndGroup), metric: 'steps' },
    {
      label: 'Калории',
      value: format(getTrustedWatchWorkoutActiveCalories(workout), roundAndGroup),
      metric: 'calories',
    },
    { label: 'Средний пульс', value: format(averageHeartRateBpm, formatLoadValue), metric: 'heartRate' },
    { label: 'Макс. пульс', value: format(maxHeartRateBpm, formatLoadValue), metric: 'heartRate' },
  ]
  return cards.filter(card => isShown(workout, card))
}

/** What a workout of its kind should have is shown even when it is missing. */
function isShown({ workoutType }: DeviceWorkout, { metric, value }: WorkoutFigureCard): boolean {
  const expectation = metric ? getDeviceWorkoutMetricExpectation(workoutType, metric) : 'optional'
  return expectation === 'expected' || (expectation === 'optional' && value !== null)
}

function buildBodyCards(
  workout: DeviceWorkout,
  series: readonly DeviceWorkoutGraphSeries[],
): WorkoutFigureCard[] {
  const measured = series.find(({ key }) => key === 'heartRate')
  const heartRate = measured
    ? summarizeWorkoutSeries(measured)
    : getDeviceWorkoutSummaryHeartRateStats(workout)
  const { oxygen, stress } = measureBody(workout, series)
  return [
    {
      label: 'Пульс',
      value: format(heartRate.avg, average => `${formatLoadValue(average)} ср.`),
      detail: formatRange(heartRate),
      metric: 'heartRate',
    },
    {
      label: 'SpO2',
      value: format(oxygen.avg, average => `${formatLoadValue(average)}%`),
      detail: format(formatRange(oxygen), range => `${range}%`),
    },
    // A watch that does not measure stress sends zeros.
    ...(isPositiveNumber(stress.max)
      ? [{ label: 'Стресс', value: format(stress.avg, formatLoadValue), detail: formatRange(stress) }]
      : []),
  ]
}

function measureBody(
  workout: DeviceWorkout,
  series: readonly DeviceWorkoutGraphSeries[],
): Record<'oxygen' | 'stress', WorkoutValueStats> {
  const isScanned = series.length > 0 || workout.samples.length <= SCANNED_SAMPLES_LIMIT
  const ofSamples = isScanned ? measureWorkoutSamples(workout) : null
  const find = (key: DeviceWorkoutGraphSeries['key']) => {
    const found = series.find(one => one.key === key)
    return found && summarizeWorkoutSeries(found)
  }
  const average = readDeviceHealthRawNumber(workout.rawPayload, 'spo2Average')
  return {
    oxygen: find('spo2') ?? ofSamples?.oxygen ?? summarizeWorkoutValues([average]),
    stress: find('stress') ?? ofSamples?.stress ?? summarizeWorkoutValues([]),
  }
}

/** What the points of a workout tell of its oxygen and stress; null where they hold none. */
const measureWorkoutSamples = remember(({ samples }: DeviceWorkout) => {
  const oxygen: number[] = []
  const stress: number[] = []
  for (let place = 0; place < samples.length; place += 1) {
    const { oxygenSaturationPercent = null, rawPayload = null } = samples[place] ?? {}
    if (isFiniteNumber(oxygenSaturationPercent)) oxygen.push(oxygenSaturationPercent)
    const level = rawPayload && readDeviceHealthRawNumber(rawPayload, 'stress')
    if (level !== null) stress.push(level)
  }
  return {
    oxygen: oxygen.length > 0 ? summarizeWorkoutValues(oxygen) : null,
    stress: stress.length > 0 ? summarizeWorkoutValues(stress) : null,
  }
})

/** What only some kinds of sport have, from the watch's own summary. */
export function buildWatchWorkoutExtendedMetricCards(workout: DeviceWorkout): WorkoutFigureCard[] {
  const read = (key: string) => readWatchWorkoutSummaryRawNumber(workout, key)
  const readPositive = (key: string) => format(read(key), value => (value > 0 ? value : null))
  const distance = isLegacyDirectWatchWorkoutParserShift(workout)
    ? getTrustedWatchWorkoutDistanceMeters(workout)
    : (read('distanceMeters') ?? workout.distanceMeters)
  const minutes = read('durationMinutes') ?? workout.durationMinutes
  const pace = read('paceAvgSecondsPerKm') ?? deriveWatchWorkoutPaceSecondsPerKm(distance, minutes)
  const speed = read('speedAvgKmh') ?? deriveWatchWorkoutSpeedKmh(distance, minutes)
  const aerobic = format(readPositive('trainingEffectAerobic'), withOneDecimal)
  const anaerobic = format(readPositive('trainingEffectAnaerobic'), withOneDecimal)
  const effects = [aerobic && `аэр ${aerobic}`, anaerobic && `анаэр ${anaerobic}`]
  const cards: WorkoutFigureCard[] = [
    { label: 'Темп', value: format(pace, formatPaceSeconds), metric: 'pace' },
    { label: 'Скорость', value: format(speed, value => `${withOneDecimal(value)} км/ч`), metric: 'speed' },
    {
      label: 'Каденс',
      value: format(read('cadenceAvg') ?? read('stepRateAvg'), value => `${Math.round(value)} spm`),
      metric: 'cadence',
    },
    { label: 'Гребки', value: format(read('strokes'), roundAndGroup), metric: 'strokes' },
    {
      label: 'Частота гребков',
      value: format(read('strokeRateAvg'), perMinute),
      metric: 'strokeRate',
    },
    { label: 'Прыжки', value: format(read('jumps'), roundAndGroup), metric: 'jumps' },
    { label: 'Частота прыжков', value: format(read('jumpRateAvg'), perMinute), metric: 'cadence' },
    { label: 'Дорожки', value: format(read('laps'), roundAndGroup), metric: 'laps' },
    { label: 'SWOLF', value: format(read('swolfAvg'), roundAndGroup), metric: 'swolf' },
    {
      label: 'Набор',
      value: format(read('elevationGainMeters'), value => `${Math.round(value)} м`),
      metric: 'elevation',
    },
    { label: 'Нагрузка', value: format(readPositive('workoutLoad'), roundAndGroup) },
    { label: 'Эффект', value: aerobic ?? anaerobic, detail: effects.filter(Boolean).join(' · ') },
    { label: 'VO2 max', value: format(readPositive('vo2Max'), roundAndGroup) },
  ]
  return cards.filter(({ value }) => value !== null)
}

/** "86-159" */
function formatRange({ min, max }: WorkoutValueStats): string | null {
  return isGiven(min) && isGiven(max) ? `${formatLoadValue(min)}-${formatLoadValue(max)}` : null
}

function format<Value, Result>(value: Value, write: (value: NonNullable<Value>) => Result): Result | null {
  return isGiven(value) ? write(value) : null
}

function roundAndGroup(value: number): string {
  return formatNumber(Math.round(value))
}

function withOneDecimal(value: number): string {
  return value.toFixed(1)
}

function perMinute(value: number): string {
  return `${Math.round(value)}/мин`
}
