/** Builds the cards that show the values of a workout. Its type decides which cards are shown. */
import type { DeviceWorkout } from '../../../types/device-health'
import { formatTime } from '../../dates'
import { isDefined, isFiniteNumber } from '../../guards'
import { memoize } from '../../memoize'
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
  MAX_SCANNED_SAMPLES,
  type WatchWorkoutDetailContext,
  type WatchWorkoutMetrics,
} from './workout-metrics'
import { type DeviceWorkoutMetric, getDeviceWorkoutMetricExpectation } from './workout-profiles'
import { getDeviceWorkoutSummaryHeartRateStats } from './workout-summary-heart-rate'

/**
 * One value with its label, already formatted as text. The builders create cards freely, and
 * `isShown` then uses `metric` and `value` to decide which of them stay.
 */
export interface WorkoutValueCard {
  label: string
  /** Null if nothing was measured. */
  value: string | null
  /**
   * Extra text for the value, such as its origin, its range from lowest to highest, or the parts
   * of the training effect.
   */
  detail?: string | null
  /** True if `detail` only says that the value comes from the watch. */
  isFromWatch?: boolean
  /**
   * Shows the card only for workout types with this metric. Without a metric, the card is shown whenever it
   * has a value.
   */
  metric?: DeviceWorkoutMetric
  /** Shown instead of a missing value. */
  missing?: 'нет данных' | '-'
  /** Where the workout screen also shows the value: in its title, or in a chart, which can be missing. */
  alsoShownIn?: 'title' | DeviceWorkoutGraphSeries['key']
}

/** Returns all cards for the detail screen of a workout. Some missing values are estimated. */
export function buildWatchWorkoutCards(
  workout: DeviceWorkout,
  context: WatchWorkoutDetailContext,
  series: readonly DeviceWorkoutGraphSeries[],
): WorkoutValueCard[] {
  // These values already include the estimates, together with their origin and a prefix such as
  // "≈" for the formatted text.
  const metrics = deriveWatchWorkoutMetrics(workout, context)
  const { activeCalories, distanceMeters, durationMinutes, steps } = metrics
  const missing = 'нет данных'
  const cards: WorkoutValueCard[] = [
    { label: 'Старт', value: formatTime(workout.startTime), alsoShownIn: 'title' },
    {
      label: 'Длительность',
      value: format(durationMinutes, formatDeviceWorkoutDuration),
      ...describeOrigin(metrics.durationDetail),
      metric: 'duration',
      missing,
    },
    {
      label: 'Шаги',
      value: format(steps, formatNumber),
      ...describeOrigin(metrics.stepsDetail),
      metric: 'steps',
      missing,
    },
    {
      label: 'Калории',
      value: format(activeCalories, calories => metrics.activeCaloriesPrefix + formatRounded(calories)),
      ...describeOrigin(metrics.activeCaloriesDetail),
      metric: 'calories',
      missing,
    },
    {
      label: 'Дистанция',
      value: format(distanceMeters, meters => metrics.distancePrefix + formatDistanceMeters(meters)),
      ...describeOrigin(metrics.distanceDetail),
      metric: 'distance',
      missing,
    },
    ...buildVitalsCards(workout, series),
    ...buildWatchWorkoutExtendedMetricCards(workout),
  ]
  // Runs after all cards are built, so it also applies the sport to the extended cards. Those have
  // already lost their empty cards, so a missing pace stays hidden even where the sport expects
  // one, while a missing duration stays and can show its `missing` text.
  return cards.filter(card => isShown(workout, card))
}

/**
 * Keeps the origin text and also marks the one origin that says nothing more than "from the
 * watch". Any other text, such as a note about an estimate, leaves `isFromWatch` false, and so
 * does a missing detail.
 */
function describeOrigin(
  detail: WatchWorkoutMetrics['durationDetail' | 'stepsDetail' | 'activeCaloriesDetail' | 'distanceDetail'],
): Pick<WorkoutValueCard, 'detail' | 'isFromWatch'> {
  return { detail, isFromWatch: detail === 'с часов' }
}

/** Returns a shorter list of cards, without estimated values. */
export function buildDeviceWorkoutCompactCards(workout: DeviceWorkout): WorkoutValueCard[] {
  // Fallback for workouts whose own field is empty but whose stored watch summary contains the
  // value.
  const readSummary = (key: string) => readWatchWorkoutSummaryRawNumber(workout, key)
  const { averageHeartRateBpm, durationMinutes, maxHeartRateBpm } = workout
  // For a walk with values in the wrong fields, the corrected distance is never null, because that
  // check requires `activeCalories`. The fallback to the summary, whose distance can be the
  // duration in seconds, is therefore not reached. Steps and calories have no fallback, so they
  // stay null for such a walk.
  const cards: WorkoutValueCard[] = [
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
    { label: 'Шаги', value: format(getTrustedWatchWorkoutSteps(workout), formatRounded), metric: 'steps' },
    {
      label: 'Калории',
      value: format(getTrustedWatchWorkoutActiveCalories(workout), formatRounded),
      metric: 'calories',
    },
    { label: 'Средний пульс', value: format(averageHeartRateBpm, formatLoadValue), metric: 'heartRate' },
    { label: 'Макс. пульс', value: format(maxHeartRateBpm, formatLoadValue), metric: 'heartRate' },
  ]
  return cards.filter(card => isShown(workout, card))
}

/**
 * True if workouts of this type should have the value, even if it is missing, or if they may have it and it
 * is known.
 */
function isShown({ workoutType }: DeviceWorkout, { metric, value }: WorkoutValueCard): boolean {
  // A card without a metric counts as optional, so SpO2 and the training load depend only on
  // whether they have a value.
  const expectation = metric ? getDeviceWorkoutMetricExpectation(workoutType, metric) : 'optional'
  // Any other expectation hides the card even if the value is known. A strength workout with a
  // stored distance of 5000 m therefore shows no distance.
  return expectation === 'expected' || (expectation === 'optional' && value !== null)
}

/**
 * Builds the cards for heart rate, oxygen saturation and stress. Each prefers the chart series
 * with the same key, so that the card summarizes the data that the chart draws.
 */
function buildVitalsCards(
  workout: DeviceWorkout,
  series: readonly DeviceWorkoutGraphSeries[],
): WorkoutValueCard[] {
  // The figures from the workout summary are used only if there is no heart rate series. The two
  // sources are not mixed, so average and range come from the same one.
  const measured = series.find(({ key }) => key === 'heartRate')
  const heartRate = measured
    ? summarizeWorkoutSeries(measured)
    : getDeviceWorkoutSummaryHeartRateStats(workout)
  const { oxygen, stress } = summarizeOxygenAndStress(workout, series)
  return [
    {
      label: 'Пульс',
      value: format(heartRate.avg, average => `${formatLoadValue(average)} ср.`),
      detail: formatRange(heartRate),
      metric: 'heartRate',
      alsoShownIn: 'heartRate',
    },
    {
      label: 'SpO2',
      value: format(oxygen.avg, average => `${formatLoadValue(average)}%`),
      detail: format(formatRange(oxygen), range => `${range}%`),
      alsoShownIn: 'spo2',
    },
    // Hides stress if all values are 0, because watches that don't measure stress send zeros.
    ...(isPositiveNumber(stress.max)
      ? [
          {
            label: 'Стресс',
            value: format(stress.avg, formatLoadValue),
            detail: formatRange(stress),
            alsoShownIn: 'stress' as const,
          },
        ]
      : []),
  ]
}

/**
 * Looks for each value in the chart series first, then in the samples of the workout. Oxygen can
 * finally fall back to the stored average, while stress ends as an empty summary. The two are
 * resolved separately, so oxygen may come from a series while stress comes from the samples.
 */
function summarizeOxygenAndStress(
  workout: DeviceWorkout,
  series: readonly DeviceWorkoutGraphSeries[],
): Record<'oxygen' | 'stress', WorkoutValueStats> {
  // Without any series, a workout with more than `MAX_SCANNED_SAMPLES` samples is not read here,
  // which avoids a pass over a long list. Its oxygen value then comes from the stored average.
  const isScanned = series.length > 0 || workout.samples.length <= MAX_SCANNED_SAMPLES
  const sampleStats = isScanned ? summarizeSamples(workout) : null
  // Gives undefined if there is no such series, which lets `??` go on to the next source.
  const find = (key: DeviceWorkoutGraphSeries['key']) => {
    const found = series.find(item => item.key === key)
    return found && summarizeWorkoutSeries(found)
  }
  const average = readDeviceHealthRawNumber(workout.rawPayload, 'spo2Average')
  return {
    oxygen: find('spo2') ?? sampleStats?.oxygen ?? summarizeWorkoutValues([average]),
    stress: find('stress') ?? sampleStats?.stress ?? summarizeWorkoutValues([]),
  }
}

/** Summarizes the oxygen saturation and the stress of the samples. Each is null if no sample contains it. */
const summarizeSamples = memoize(({ samples }: DeviceWorkout) => {
  const oxygen: number[] = []
  const stress: number[] = []
  for (let index = 0; index < samples.length; index += 1) {
    // A missing sample or field becomes null here, so the checks below need to handle only one
    // kind of missing value.
    const { oxygenSaturationPercent = null, rawPayload = null } = samples[index] ?? {}
    if (isFiniteNumber(oxygenSaturationPercent)) oxygen.push(oxygenSaturationPercent)
    // Zeros are kept as readings, because only null is skipped. `buildVitalsCards` decides later
    // whether a series of zeros is worth showing.
    const level = rawPayload && readDeviceHealthRawNumber(rawPayload, 'stress')
    if (level !== null) stress.push(level)
  }
  // An empty list must give null and not an empty summary. An empty summary would stop the `??`
  // chain in `summarizeOxygenAndStress` before it reaches the stored oxygen average.
  return {
    oxygen: oxygen.length > 0 ? summarizeWorkoutValues(oxygen) : null,
    stress: stress.length > 0 ? summarizeWorkoutValues(stress) : null,
  }
})

/**
 * Returns the cards for values that only some sports have, mostly taken from the watch's own summary. Leaves
 * out cards without a value.
 */
export function buildWatchWorkoutExtendedMetricCards(workout: DeviceWorkout): WorkoutValueCard[] {
  const read = (key: string) => readWatchWorkoutSummaryRawNumber(workout, key)
  // Treats 0 as not measured, for values where a zero tells the user nothing. A `workoutLoad` of 0
  // therefore produces no card.
  const readPositive = (key: string) => format(read(key), value => (value > 0 ? value : null))
  // For a walk with values in the wrong fields, the distance in the summary can be the duration in
  // seconds, so the corrected distance must win. For other workouts the summary comes first. Pace
  // and speed below depend on this choice.
  const distance = isLegacyDirectWatchWorkoutParserShift(workout)
    ? getTrustedWatchWorkoutDistanceMeters(workout)
    : (read('distanceMeters') ?? workout.distanceMeters)
  const minutes = read('durationMinutes') ?? workout.durationMinutes
  // Pace and speed are calculated only if the watch has not reported them. For 2400 m in 30
  // minutes the pace is 750 seconds per kilometre and the speed is 4.8 km/h.
  const pace = read('paceAvgSecondsPerKm') ?? deriveWatchWorkoutPaceSecondsPerKm(distance, minutes)
  const speed = read('speedAvgKmh') ?? deriveWatchWorkoutSpeedKmh(distance, minutes)
  const aerobic = format(readPositive('trainingEffectAerobic'), formatOneDecimal)
  const anaerobic = format(readPositive('trainingEffectAnaerobic'), formatOneDecimal)
  // A missing effect leaves null in this list, which is removed before joining. With only an
  // anaerobic effect of 1.5, the card shows "1.5" and the detail "анаэр 1.5". If both are missing,
  // the detail is an empty text, but the card is dropped for its null value.
  const effects = [aerobic && `аэр ${aerobic}`, anaerobic && `анаэр ${anaerobic}`]
  const cards: WorkoutValueCard[] = [
    { label: 'Темп', value: format(pace, formatPaceSeconds), metric: 'pace' },
    { label: 'Скорость', value: format(speed, value => `${formatOneDecimal(value)} км/ч`), metric: 'speed' },
    {
      label: 'Каденс',
      value: format(read('cadenceAvg') ?? read('stepRateAvg'), value => `${Math.round(value)} spm`),
      metric: 'cadence',
    },
    { label: 'Гребки', value: format(read('strokes'), formatRounded), metric: 'strokes' },
    {
      label: 'Частота гребков',
      value: format(read('strokeRateAvg'), formatPerMinute),
      metric: 'strokeRate',
    },
    { label: 'Прыжки', value: format(read('jumps'), formatRounded), metric: 'jumps' },
    { label: 'Частота прыжков', value: format(read('jumpRateAvg'), formatPerMinute), metric: 'cadence' },
    { label: 'Дорожки', value: format(read('laps'), formatRounded), metric: 'laps' },
    { label: 'SWOLF', value: format(read('swolfAvg'), formatRounded), metric: 'swolf' },
    {
      label: 'Набор',
      value: format(read('elevationGainMeters'), value => `${Math.round(value)} м`),
      metric: 'elevation',
    },
    { label: 'Нагрузка', value: format(readPositive('workoutLoad'), formatRounded) },
    { label: 'Эффект', value: aerobic ?? anaerobic, detail: effects.filter(Boolean).join(' · ') },
    { label: 'VO2 max', value: format(readPositive('vo2Max'), formatRounded) },
  ]
  // Checks only the values and not the sport. A caller that needs the cards to fit the workout
  // type must also apply `isShown`, as `buildWatchWorkoutCards` does.
  return cards.filter(({ value }) => value !== null)
}

/** Returns "86-159", or null if a limit is missing. */
function formatRange({ min, max }: WorkoutValueStats): string | null {
  return isDefined(min) && isDefined(max) ? `${formatLoadValue(min)}-${formatLoadValue(max)}` : null
}

/**
 * Lets the writers assume that they get a value. Null and undefined both become null, while 0 is
 * passed on and formatted. `write` may itself return null to reject a value, which `readPositive`
 * uses.
 */
function format<Value, Result>(value: Value, write: (value: NonNullable<Value>) => Result): Result | null {
  return isDefined(value) ? write(value) : null
}

/**
 * Rounds to a whole number first, so a SWOLF of 35.4 is shown as "35".
 */
function formatRounded(value: number): string {
  return formatNumber(Math.round(value))
}

/**
 * Always writes one decimal place, so 2 becomes "2.0" and the texts keep the same precision.
 */
function formatOneDecimal(value: number): string {
  return value.toFixed(1)
}

function formatPerMinute(value: number): string {
  return `${Math.round(value)}/мин`
}
