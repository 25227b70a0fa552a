/**
 * Determines for each metric of an Apple Health day whether data has arrived, and if not, why. Ignores
 * numbers and flags that are stored as text, because the app's own plugin never writes them like this.
 */
import type { DeviceHealthDailySummary, RawHealthPayload } from '../../../types/device-health'
import type { HealthSyncMetric, HealthSyncMetricObservation } from '../../../types/health-sync-report'
import { isDefined } from '../../guards'
import { isDeviceHealthRawRecord, readDeviceHealthRawText } from '../device-health-values'
import {
  buildRecordObservation,
  findMetricsInErrors,
  isStale,
  METRICS,
  readCount,
  readNumber,
} from './metric-records'

export interface AppleHealthMetricDiagnostic
  extends Omit<HealthSyncMetricObservation, 'reasonCode' | 'sourceKind'> {
  sourceRef: string | null
}

const SOURCE_KEYS: Record<HealthSyncMetric, string> = {
  sleep: 'sleepSelectedSource',
  steps: 'stepsSource',
  heart_rate: 'heartRateSelectedSource',
  resting_heart_rate: 'heartRateSelectedSource',
  oxygen_saturation: 'oxygenSaturationSelectedSource',
  workouts: 'workoutSelectedSource',
  workout_heart_rate: 'workoutHeartRateSelectedSource',
}

/**
 * Fields in which the plugin stores the number of records. The other metrics are counted from the summary.
 */
const COUNT_KEYS: Partial<Record<HealthSyncMetric, string>> = {
  sleep: 'sleepSelectedRecordCount',
  steps: 'stepsSelectedRecordCount',
  heart_rate: 'heartRateSelectedRecordCount',
  oxygen_saturation: 'oxygenSaturationSelectedRecordCount',
  workout_heart_rate: 'appleHealthWorkoutHeartRateSampleCount',
}

export interface DiagnosticsOptions {
  now?: Date
  staleAfterMs?: number
}

export function buildAppleHealthSyncDiagnostics(
  summary: DeviceHealthDailySummary | null | undefined,
  { now = new Date(), staleAfterMs }: DiagnosticsOptions = {},
): { metrics: AppleHealthMetricDiagnostic[] } {
  const raw = isDeviceHealthRawRecord(summary?.rawPayload) ? summary.rawPayload : {}
  const isAccessMissing =
    readDeviceHealthRawText(raw, 'appleHealthAuthorizationRequestStatus') === 'should_request'
  const isOutdated = isStale(summary, now, staleAfterMs)
  const failed = getQueryFailureMetrics(raw)
  const hasUnnamedFailure = raw['appleHealthQueryErrorsPresent'] === true && failed.size === 0

  const metrics = METRICS.map((metric): AppleHealthMetricDiagnostic => {
    const sampleCount = getMetricSampleCount(metric, summary, raw)
    const queryFailed = failed.has(metric) || (hasUnnamedFailure && sampleCount === 0)
    const readStatus = (): AppleHealthMetricDiagnostic['status'] => {
      if (isAccessMissing) return 'permission_required'
      if (queryFailed) return 'partial_failure'
      if (sampleCount > 0) return isOutdated ? 'stale' : 'ready'
      return isBridgePending(raw) ? 'pending_source' : 'no_data'
    }
    return {
      ...buildRecordObservation(summary, raw, metric, sampleCount),
      queryFailed,
      sourceRef: readDeviceHealthRawText(raw, SOURCE_KEYS[metric]),
      status: readStatus(),
    }
  })
  return { metrics }
}

/**
 * True if a bridge app, which copies watch data into Apple Health, has written data recently, but none for
 * this day.
 */
function isBridgePending(raw: RawHealthPayload): boolean {
  return (
    raw['appleHealthRecentHasWatchBridgeOrigin'] === true &&
    raw['appleHealthSelectedDateHasWatchBridgeOrigin'] !== true &&
    raw['hasWatchBridgeOrigin'] !== true
  )
}

/**
 * Returns the number of records for a metric. Prefers the plugin's own count, even if it is 0 although the
 * summary has a value.
 */
function getMetricSampleCount(
  metric: HealthSyncMetric,
  summary: DeviceHealthDailySummary | null | undefined,
  raw: RawHealthPayload,
): number {
  const key = COUNT_KEYS[metric]
  const counted = key ? readCount(raw, key) : null
  if (counted !== null) return counted
  const { sleep, heartRate, oxygenSaturation, workout } = summary ?? {}
  switch (metric) {
    case 'sleep':
      return Number(isDefined(sleep?.durationMinutes))
    case 'steps':
      return Number(readNumber(raw, 'steps') !== null || readNumber(raw, 'stepCount') !== null)
    case 'heart_rate':
      return Number([heartRate?.averageBpm, heartRate?.minBpm, heartRate?.maxBpm].some(Number.isFinite))
    case 'resting_heart_rate':
      return Number(isDefined(heartRate?.restingBpm))
    case 'oxygen_saturation':
      return readCount({ ...oxygenSaturation }, 'sampleCount') ?? 0
    case 'workouts':
      return readCount({ ...workout }, 'count') ?? 0
    case 'workout_heart_rate':
      return 0
  }
}

function getQueryFailureMetrics(raw: RawHealthPayload): Set<HealthSyncMetric> {
  const failed = new Set(findMetricsInErrors(raw['queryErrors'], /workout|трениров/))
  if (raw['appleHealthWorkoutHeartRateQueryFailed'] === true) failed.add('workout_heart_rate')
  return failed
}
