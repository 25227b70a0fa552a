/**
 * Whether each kind of data of an Apple Health day has really arrived, and why not. The facts were written by this
 * application's own plugin, so they are read strictly: a figure or a flag given as text is none.
 */
import type { DeviceHealthDailySummary, RawHealthPayload } from '../../../types/device-health'
import type { HealthSyncMetric, HealthSyncMetricObservation } from '../../../types/health-sync-report'
import { isGiven } from '../../guards'
import { isDeviceHealthRawRecord, readDeviceHealthRawText } from '../device-health-values'
import { describeRecords, findNamedMetrics, isStale, METRICS, readCount, readNumber } from './metric-records'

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

/** The count of the others follows from the day itself. */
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
  const isOld = isStale(summary, now, staleAfterMs)
  const failed = getQueryFailureMetrics(raw)
  const isAnyFailed = raw['appleHealthQueryErrorsPresent'] === true && failed.size === 0

  const metrics = METRICS.map((metric): AppleHealthMetricDiagnostic => {
    const sampleCount = getMetricSampleCount(metric, summary, raw)
    const queryFailed = failed.has(metric) || (isAnyFailed && sampleCount === 0)
    const readStatus = (): AppleHealthMetricDiagnostic['status'] => {
      if (isAccessMissing) return 'permission_required'
      if (queryFailed) return 'partial_failure'
      if (sampleCount > 0) return isOld ? 'stale' : 'ready'
      return isBridgePending(raw) ? 'pending_source' : 'no_data'
    }
    return {
      ...describeRecords(summary, raw, metric, sampleCount),
      queryFailed,
      sourceRef: readDeviceHealthRawText(raw, SOURCE_KEYS[metric]),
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

function getQueryFailureMetrics(raw: RawHealthPayload): Set<HealthSyncMetric> {
  const failed = new Set(findNamedMetrics(raw['queryErrors'], /workout|трениров/))
  if (raw['appleHealthWorkoutHeartRateQueryFailed'] === true) failed.add('workout_heart_rate')
  return failed
}
