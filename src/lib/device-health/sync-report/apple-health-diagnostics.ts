/**
 * Whether each kind of data of an Apple Health day has really arrived, and why not. The facts were written by this
 * application's own plugin, so they are read strictly: a figure or a flag given as text is none.
 */
import type { DeviceHealthDailySummary, RawHealthPayload } from '../../../types/device-health'
import { todayValue } from '../../dates'
import { isFiniteNumber, isGiven } from '../../guards'
import { isDeviceHealthRawRecord, readDeviceHealthRawText } from '../device-health-values'

/** In the order in which they are shown. */
const metricOrder = [
  'sleep',
  'steps',
  'heart_rate',
  'resting_heart_rate',
  'oxygen_saturation',
  'workouts',
  'workout_heart_rate',
] as const

type Metric = (typeof metricOrder)[number]

export interface AppleHealthMetricDiagnostic {
  canonicalized: boolean
  dataDate: string | null
  ignoredDuplicateCount: number
  lastSuccessfulSyncAt: string | null
  metric: Metric
  queryFailed: boolean
  /** The records behind the figure. */
  sampleCount: number
  sourceRef: string | null
  status: 'permission_required' | 'partial_failure' | 'pending_source' | 'stale' | 'no_data' | 'ready'
}

interface MetricKeys {
  source: string
  canonicalization: string
  ignored: string
  /** Absent where the count follows from the day itself. */
  count?: string
}

const METRIC_KEYS: Record<Metric, MetricKeys> = {
  sleep: {
    count: 'sleepSelectedRecordCount',
    source: 'sleepSelectedSource',
    canonicalization: 'sleepCanonicalizationVersion',
    ignored: 'sleepIgnoredAlternateRecordCount',
  },
  steps: {
    count: 'stepsSelectedRecordCount',
    source: 'stepsSource',
    canonicalization: 'stepsCanonicalizationVersion',
    ignored: 'stepsIgnoredAlternateRecordCount',
  },
  heart_rate: {
    count: 'heartRateSelectedRecordCount',
    source: 'heartRateSelectedSource',
    canonicalization: 'heartRateCanonicalizationVersion',
    ignored: 'heartRateIgnoredAlternateRecordCount',
  },
  resting_heart_rate: {
    source: 'heartRateSelectedSource',
    canonicalization: 'heartRateCanonicalizationVersion',
    ignored: 'heartRateIgnoredAlternateRecordCount',
  },
  oxygen_saturation: {
    count: 'oxygenSaturationSelectedRecordCount',
    source: 'oxygenSaturationSelectedSource',
    canonicalization: 'oxygenSaturationCanonicalizationVersion',
    ignored: 'oxygenSaturationIgnoredAlternateRecordCount',
  },
  workouts: {
    source: 'workoutSelectedSource',
    canonicalization: 'workoutCanonicalizationVersion',
    ignored: 'appleHealthDuplicateWorkoutCount',
  },
  workout_heart_rate: {
    count: 'appleHealthWorkoutHeartRateSampleCount',
    source: 'workoutHeartRateSelectedSource',
    canonicalization: 'workoutHeartRateCanonicalizationVersion',
    ignored: 'appleHealthDuplicateWorkoutCount',
  },
}

const DAY_MS = 86_400_000

export interface DiagnosticsOptions {
  now?: Date
  staleAfterMs?: number
}

export function buildAppleHealthSyncDiagnostics(
  summary: DeviceHealthDailySummary | null | undefined,
  { now = new Date(), staleAfterMs = DAY_MS }: DiagnosticsOptions = {},
): { metrics: AppleHealthMetricDiagnostic[] } {
  const raw = isDeviceHealthRawRecord(summary?.rawPayload) ? summary.rawPayload : {}
  const isAccessMissing =
    readDeviceHealthRawText(raw, 'appleHealthAuthorizationRequestStatus') === 'should_request'
  const isStale =
    summary?.entryDate === todayValue(now) && now.getTime() - Date.parse(summary.syncedAt) > staleAfterMs
  const failed = getQueryFailureMetrics(raw)
  const isAnyFailed = raw['appleHealthQueryErrorsPresent'] === true && failed.size === 0

  const metrics = metricOrder.map((metric): AppleHealthMetricDiagnostic => {
    const keys = METRIC_KEYS[metric]
    const sampleCount = getMetricSampleCount(metric, summary, raw)
    const queryFailed = failed.has(metric) || (isAnyFailed && sampleCount === 0)
    const readStatus = (): AppleHealthMetricDiagnostic['status'] => {
      if (isAccessMissing) return 'permission_required'
      if (queryFailed) return 'partial_failure'
      if (sampleCount > 0) return isStale ? 'stale' : 'ready'
      return isBridgePending(raw) ? 'pending_source' : 'no_data'
    }
    return {
      canonicalized: (readNumber(raw, keys.canonicalization) ?? 0) >= 1,
      dataDate: sampleCount > 0 ? (summary?.entryDate ?? null) : null,
      ignoredDuplicateCount: readCount(raw, keys.ignored) ?? 0,
      lastSuccessfulSyncAt: sampleCount > 0 ? (summary?.syncedAt ?? null) : null,
      metric,
      queryFailed,
      sampleCount,
      sourceRef: readDeviceHealthRawText(raw, keys.source),
      status: readStatus(),
    }
  })
  return { metrics }
}

/** A watch application has been delivering lately, but nothing of this day. */
function isBridgePending(raw: RawHealthPayload): boolean {
  return (
    raw['appleHealthRecentHasWatchBridgeOrigin'] === true &&
    raw['appleHealthSelectedDateHasWatchBridgeOrigin'] !== true &&
    raw['hasWatchBridgeOrigin'] !== true
  )
}

/** The plugin's own count wins, even a 0 beside a figure. */
function getMetricSampleCount(
  metric: Metric,
  summary: DeviceHealthDailySummary | null | undefined,
  raw: RawHealthPayload,
): number {
  const { count } = METRIC_KEYS[metric]
  const counted = count ? readCount(raw, count) : null
  if (counted !== null) return counted
  const { sleep, heartRate, oxygenSaturation, workout } = summary ?? {}
  switch (metric) {
    case 'sleep':
      return Number(isGiven(sleep?.durationMinutes))
    case 'steps':
      return Number(readNumber(raw, 'steps') !== null || readNumber(raw, 'stepCount') !== null)
    case 'heart_rate':
      return Number([heartRate?.averageBpm, heartRate?.minBpm, heartRate?.maxBpm].some(Number.isFinite))
    case 'resting_heart_rate':
      return Number(isGiven(heartRate?.restingBpm))
    case 'oxygen_saturation':
      return readCount({ ...oxygenSaturation }, 'sampleCount') ?? 0
    case 'workouts':
      return readCount({ ...workout }, 'count') ?? 0
    case 'workout_heart_rate':
      return 0
  }
}

/** The plugin names what it could not read in words of either language. */
function getQueryFailureMetrics(raw: RawHealthPayload): Set<Metric> {
  const errors = Array.isArray(raw['queryErrors']) ? raw['queryErrors'] : []
  const texts = errors.filter(error => typeof error === 'string').map(error => error.toLowerCase())
  const failed = new Set(texts.flatMap(getNamedMetrics))
  if (raw['appleHealthWorkoutHeartRateQueryFailed'] === true) failed.add('workout_heart_rate')
  return failed
}

function getNamedMetrics(text: string): Metric[] {
  const isWorkoutHeartRate = /workout.*heart|heart.*workout|пульс.*трениров|трениров.*пульс/s.test(text)
  const named: [Metric, boolean][] = [
    ['sleep', /sleep|сон/.test(text)],
    ['steps', /step|шаг/.test(text)],
    ['resting_heart_rate', /resting.?heart|пульс покоя/s.test(text)],
    ['workout_heart_rate', isWorkoutHeartRate],
    ['heart_rate', !isWorkoutHeartRate && /heart|пульс/.test(text)],
    ['oxygen_saturation', /oxygen|spo2|сатурац/.test(text)],
    ['workouts', !isWorkoutHeartRate && /workout|трениров/.test(text)],
  ]
  return named.filter(([, isNamed]) => isNamed).map(([metric]) => metric)
}

function readNumber(raw: RawHealthPayload, key: string): number | null {
  const value = raw[key]
  return isFiniteNumber(value) ? value : null
}

function readCount(raw: RawHealthPayload, key: string): number | null {
  const value = readNumber(raw, key)
  return value === null ? null : Math.max(0, Math.trunc(value))
}
