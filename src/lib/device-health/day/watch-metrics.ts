/** Builds the trend and the statistics of one watch metric over a day, a week or a month. */
import type { DeviceHealthDailySummary, DeviceHealthSampleMetric } from '../../../types/device-health'
import type { HasSnapshot } from '../../../types/snapshot'
import { compareText } from '../../compare-text'
import { formatShortDate } from '../../dates'
import { isDefined } from '../../guards'
import { formatNumber } from '../../text'
import { formatLoadValue } from '../../training/day/execution-texts'
import {
  formatDurationHours,
  getWatchStepCount,
  hasDeviceSleepData,
  hasDisplayableDeviceHealthSummary,
  readDeviceHealthRawNumber,
} from '../device-health-values'
import { compareDeviceHealthSummaries } from './device-health-day'
import { hasMeaningfulWatchSleep, normalizeDeviceHealthDailySummaryForStorage } from './device-health-sleep'
import { formatWatchSleepGridValue, getDeviceRestingHeartRateValue } from './device-health-texts'
import { formatWatchSleepWindow } from './watch-day-texts'
import type { WatchPeriod } from './watch-periods'

export type WatchDetailMetric = 'pulse' | 'sleep' | 'oxygen' | 'steps' | 'stress' | 'load'

interface MetricRules {
  title: string
  /** The metric of the samples in the chart of a single day. */
  sampleMetric?: DeviceHealthSampleMetric
  read: (summary: DeviceHealthDailySummary) => number | null | undefined
  /** Returns the highest value of the day. Needed if `read` returns an average. */
  readHighest?: (summary: DeviceHealthDailySummary) => number | null | undefined
  format: (value: number) => string
}

export interface WatchMetricStat {
  label: string
  value: string
  detail?: string
}

/** The labels of the stats that `getMainStat`, `isMeasuredStat` and `isInformativeStat` treat differently. */
const AVERAGE_LABEL = 'Сред'
const DAY_COUNT_LABEL = 'Дней'

/** One day of the trend. */
export interface WatchMetricTrendPoint {
  date: string
  value: number | null
  /** The highest value that was measured on this day. */
  highest: number | null
  displayValue: string
  label: string
}

const METRICS: Record<WatchDetailMetric, MetricRules> = {
  pulse: {
    title: 'Пульс',
    sampleMetric: 'heart_rate',
    read: summary => summary.heartRate?.averageBpm ?? getDeviceRestingHeartRateValue(summary),
    readHighest: ({ heartRate }) => heartRate?.maxBpm,
    format: formatLoadValue,
  },
  sleep: {
    title: 'Сон',
    read: ({ sleep }) => (isDefined(sleep?.durationMinutes) ? sleep.durationMinutes / 60 : null),
    format: hours => formatDurationHours(Math.round(hours * 60)),
  },
  oxygen: {
    title: 'Кислород',
    sampleMetric: 'oxygen_saturation',
    read: ({ oxygenSaturation }) => oxygenSaturation?.averagePercent ?? oxygenSaturation?.latestPercent,
    readHighest: ({ oxygenSaturation }) => oxygenSaturation?.maxPercent,
    format: value => `${formatLoadValue(value)}%`,
  },
  steps: {
    title: 'Шаги',
    read: getWatchStepCount,
    format: value => formatNumber(Math.round(value)),
  },
  stress: {
    title: 'Стресс',
    sampleMetric: 'stress',
    read: ({ rawPayload }) => readDeviceHealthRawNumber(rawPayload, 'stressAvg'),
    readHighest: ({ rawPayload }) => readDeviceHealthRawNumber(rawPayload, 'stressMax'),
    format: formatLoadValue,
  },
  load: {
    title: 'Нагрузка',
    read: ({ rawPayload }) =>
      readDeviceHealthRawNumber(rawPayload, 'trainingLoadDay') ??
      readDeviceHealthRawNumber(rawPayload, 'vitality'),
    format: formatLoadValue,
  },
}

/** Returns "pulse" if the value is not a known metric. */
export function toWatchDetailMetric(value: string | null): WatchDetailMetric {
  return value !== null && Object.hasOwn(METRICS, value) ? (value as WatchDetailMetric) : 'pulse'
}

export function getWatchDetailTitle(metric: WatchDetailMetric): string {
  return METRICS[metric].title
}

export function getWatchDetailSampleMetric(metric: WatchDetailMetric): DeviceHealthSampleMetric | null {
  return METRICS[metric].sampleMetric ?? null
}

export function getWatchMetricNumericValue(
  summary: DeviceHealthDailySummary | null,
  metric: WatchDetailMetric,
): number | null {
  return (summary && METRICS[metric].read(summary)) ?? null
}

export function formatWatchMetricNumberValue(
  metric: WatchDetailMetric,
  value: number | null | undefined,
): string {
  return isDefined(value) && Number.isFinite(value) ? METRICS[metric].format(value) : '-'
}

/**
 * Returns the summaries of all providers, sorted by date. Within a day, the summary with the most kinds of
 * data comes first.
 */
export function getDeviceHealthSummariesForDates(
  { data }: HasSnapshot,
  athleteId: string | null,
  dates: readonly string[],
): DeviceHealthDailySummary[] {
  const wanted = new Set(dates)
  return data.deviceHealthSummaries
    .filter(summary => wanted.has(summary.entryDate) && (!athleteId || summary.athleteId === athleteId))
    .map(normalizeDeviceHealthDailySummaryForStorage)
    .sort(
      (left, right) =>
        compareText(left.entryDate, right.entryDate) ||
        Number(hasDisplayableDeviceHealthSummary(right)) - Number(hasDisplayableDeviceHealthSummary(left)) ||
        compareDeviceHealthSummaries(left, right),
    )
}

/**
 * Returns the first summary of the day that has a value for the metric, or else one without a value. For
 * steps, returns the summary with the highest count. For sleep, prefers a night to a nap. Expects the order of
 * `getDeviceHealthSummariesForDates`: the most complete summary of a day comes first.
 */
export function findWatchMetricSummary(
  summaries: readonly DeviceHealthDailySummary[],
  metric: WatchDetailMetric,
  date: string,
): DeviceHealthDailySummary | null {
  const summariesOfDay = summaries.filter(summary => summary.entryDate === date)
  const summariesWithValue = summariesOfDay.filter(
    summary => getWatchMetricNumericValue(summary, metric) !== null,
  )
  const [best] = metric === 'steps' ? summariesWithValue.sort(compareStepCounts) : summariesWithValue
  const night = summariesWithValue.find(({ sleep }) => metric === 'sleep' && hasMeaningfulWatchSleep(sleep))
  return (
    night ??
    best ??
    // Accepts a night without a duration if it has a score or sleep stages.
    summariesOfDay.find(summary => metric === 'sleep' && hasDeviceSleepData(summary)) ??
    summariesOfDay[0] ??
    null
  )
}

function compareStepCounts(left: DeviceHealthDailySummary, right: DeviceHealthDailySummary): number {
  return (getWatchStepCount(right) ?? 0) - (getWatchStepCount(left) ?? 0)
}

export function buildWatchMetricTrend(
  metric: WatchDetailMetric,
  periodDates: readonly string[],
  summaries: readonly DeviceHealthDailySummary[],
): WatchMetricTrendPoint[] {
  return periodDates.map(date => {
    const summary = findWatchMetricSummary(summaries, metric, date)
    const value = getWatchMetricNumericValue(summary, metric)
    const displayValue = value === null ? 'нет' : formatWatchMetricNumberValue(metric, value)
    const highest = (summary && METRICS[metric].readHighest?.(summary)) ?? value
    return { date, value, highest, displayValue, label: formatShortDate(date) }
  })
}

/** Returns the three values above the chart. */
export function buildWatchMetricStats(
  metric: WatchDetailMetric,
  period: WatchPeriod,
  summary: DeviceHealthDailySummary | null,
  trend: readonly WatchMetricTrendPoint[],
): WatchMetricStat[] {
  const format = (value: number | null | undefined) => formatWatchMetricNumberValue(metric, value)
  if (period === 'day' && metric === 'sleep') return buildSleepStats(summary)
  if (period === 'day' && metric === 'pulse') {
    const { averageBpm, maxBpm, minBpm } = summary?.heartRate ?? {}
    return [
      { label: 'Мин', value: format(minBpm) },
      { label: AVERAGE_LABEL, value: format(averageBpm ?? getDeviceRestingHeartRateValue(summary)) },
      { label: 'Макс', value: format(maxBpm) },
    ]
  }
  if (period === 'day' && metric === 'oxygen') {
    const { averagePercent, latestPercent, maxPercent, minPercent } = summary?.oxygenSaturation ?? {}
    return [
      { label: 'Мин', value: format(minPercent) },
      { label: AVERAGE_LABEL, value: format(averagePercent ?? latestPercent) },
      { label: 'Макс', value: format(maxPercent) },
    ]
  }
  if (period === 'day' && metric === 'stress' && summary) {
    const read = (key: string) => readDeviceHealthRawNumber(summary.rawPayload, key)
    return [
      { label: 'Значение', value: format(read('stressAvg')) },
      { label: 'Мин', value: format(read('stressMin')) },
      { label: 'Макс', value: format(read('stressMax')) },
    ]
  }
  return buildPeriodStats(period, trend, format)
}

/** Returns the stat to emphasize: the average, or else the first one. */
export function getMainStat(stats: readonly WatchMetricStat[]): WatchMetricStat | undefined {
  return stats.find(({ label }) => label === AVERAGE_LABEL) ?? stats[0]
}

/** True if the stat has a value and isn't the number of days with data. */
export function isMeasuredStat({ label, value }: WatchMetricStat): boolean {
  return value !== '-' && label !== DAY_COUNT_LABEL
}

/** Like `isMeasuredStat`, but also true for the number of days with data if some days have none. */
export function isInformativeStat(stat: WatchMetricStat, trend: readonly WatchMetricTrendPoint[]): boolean {
  return isMeasuredStat(stat) || (stat.label === DAY_COUNT_LABEL && trend.some(({ value }) => value === null))
}

function buildSleepStats(summary: DeviceHealthDailySummary | null): WatchMetricStat[] {
  const { deepMinutes, remMinutes } = summary?.sleep ?? {}
  return [
    { label: 'Всего', value: formatWatchSleepGridValue(summary), detail: formatWatchSleepWindow(summary) },
    { label: 'Глубокий', value: deepMinutes ? formatDurationHours(deepMinutes) : '-' },
    { label: 'REM', value: remMinutes ? formatDurationHours(remMinutes) : '-' },
  ]
}

function buildPeriodStats(
  period: WatchPeriod,
  trend: readonly WatchMetricTrendPoint[],
  format: (value: number | null) => string,
): WatchMetricStat[] {
  const values = trend.map(({ value }) => value).filter(isDefined)
  const highestValues = trend.map(({ highest }) => highest).filter(isDefined)
  const highest = highestValues.length > 0 ? Math.max(...highestValues) : null
  if (period !== 'day') {
    const mean = values.reduce((sum, value) => sum + value, 0) / values.length
    return [
      { label: AVERAGE_LABEL, value: format(mean) },
      { label: 'Макс', value: format(highest) },
      { label: DAY_COUNT_LABEL, value: `${values.length}/${trend.length}`, detail: 'с данными' },
    ]
  }
  return highest === null
    ? [
        { label: 'Сегодня', value: '-' },
        { label: 'Макс', value: '-' },
        { label: DAY_COUNT_LABEL, value: '0' },
      ]
    : ['Значение', 'Мин', 'Макс'].map(label => ({ label, value: format(highest) }))
}
