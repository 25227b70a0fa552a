/** Determines the sync status of each metric for a day from a watch or from Health Connect. */
import type {
  DeviceHealthDailySummary,
  DeviceWorkout,
  HealthSyncProvider,
  RawHealthPayload,
} from '../../../types/device-health'
import type {
  HealthSyncMetric,
  HealthSyncMetricObservation,
  HealthSyncMetricStatus,
  HealthSyncSourceKind,
} from '../../../types/health-sync-report'
import { isDefined } from '../../guards'
import {
  deviceHealthStepKeys,
  readDeviceHealthRawBoolean,
  readDeviceHealthRawText,
} from '../device-health-values'
import { buildRecordObservation, findMetricsInErrors, METRICS, readCount, readNumber } from './metric-records'

/** The data that a provider has delivered for one day. */
export interface ProviderDay {
  provider: HealthSyncProvider
  /**
   * May be null. Counts stored in `raw` and loaded workouts still apply then, but a metric without
   * records becomes `no_data`, not `pending_source`.
   */
  summary: DeviceHealthDailySummary | null
  raw: RawHealthPayload
  workouts: readonly DeviceWorkout[]
  /**
   * Set by the caller for the whole day; it only affects metrics that have records.
   */
  isStale: boolean
}

export type MetricFindings = Omit<HealthSyncMetricObservation, 'reasonCode'>

/** Fields that may name the source of a metric. The first one that contains a text is used. */
const SOURCE_KEYS: Record<HealthSyncMetric, readonly string[]> = {
  sleep: ['sleepSelectedSource', 'sleepDataOrigins', 'dataOrigin'],
  steps: ['stepsSource', 'stepsDataOrigins', 'dataOrigin'],
  heart_rate: ['heartRateSelectedSource', 'heartRateDataOrigins', 'dataOrigin'],
  resting_heart_rate: ['restingHeartRateSource', 'restingHeartRateDataOrigins', 'dataOrigin'],
  oxygen_saturation: ['oxygenSaturationSelectedSource', 'oxygenSaturationDataOrigins', 'dataOrigin'],
  workouts: ['workoutSelectedSource', 'exerciseDataOrigins', 'dataOrigin'],
  workout_heart_rate: ['workoutHeartRateSelectedSource', 'exerciseDataOrigins', 'dataOrigin'],
}

/**
 * Functions that count the records of each metric. If the provider has stored a count, they return it, even
 * if it is 0.
 */
const SAMPLE_COUNTERS: Record<HealthSyncMetric, (day: ProviderDay) => number> = {
  // `??` skips only null, so a stored 0 wins: `sleepRecordCount` 0 with a duration of 420 minutes
  // gives 0. Without stored counts, a known duration counts as one record.
  sleep: ({ raw, summary }) =>
    readCount(raw, 'sleepRecordCount') ??
    readCount(raw, 'sleepStageCount') ??
    Number(isDefined(summary?.sleep?.durationMinutes)),
  // Without a stored count, a number in one of the step fields counts as one record. A step value
  // of 0 counts too, since only null is excluded.
  steps: ({ raw }) =>
    readCount(raw, 'stepsRecordCount') ??
    Number(deviceHealthStepKeys.some(key => readNumber(raw, key) !== null)),
  heart_rate: ({ raw, summary }) => {
    // The empty object allows for a missing summary. The three values are then undefined,
    // `Number.isFinite` rejects them, and the count is 0.
    const { averageBpm, minBpm, maxBpm } = summary?.heartRate ?? {}
    return (
      readCount(raw, 'heartRateRecordCount') ??
      readCount(raw, 'minuteSampleCount') ??
      Number([averageBpm, minBpm, maxBpm].some(Number.isFinite))
    )
  },
  resting_heart_rate: ({ raw, summary }) =>
    readCount(raw, 'restingHeartRateRecordCount') ?? Number(isDefined(summary?.heartRate?.restingBpm)),
  // Spreading a missing value gives an empty object, so `readCount` returns null and the result is
  // 0.
  oxygen_saturation: ({ raw, summary }) =>
    readCount(raw, 'oxygenSaturationRecordCount') ??
    readCount({ ...summary?.oxygenSaturation }, 'sampleCount') ??
    0,
  // Takes the largest of three counts instead of the first one stored, so a stored 0 can't hide
  // loaded workouts: counts of 0 and 1 with 2 loaded workouts give 2.
  workouts: ({ raw, summary, workouts }) =>
    Math.max(
      readCount(raw, 'exerciseRecordCount') ?? 0,
      readCount({ ...summary?.workout }, 'count') ?? 0,
      workouts.length,
    ),
  // Has no stored count to fall back on, so the result is 0 if no workouts were passed in.
  workout_heart_rate: ({ workouts }) =>
    workouts.reduce((total, workout) => total + countHeartRateSamples(workout), 0),
}

/**
 * Reads the failures and the known source once for the day, then derives each metric from its own
 * count. With `sleepRecordCount` 2, sleep is `ready` on a fresh day. If an error mentions sleep,
 * the count stays 2 but the status becomes `partial_failure`.
 */
export function buildProviderMetrics(day: ProviderDay): MetricFindings[] {
  const failures = getQueryFailureMetrics(day.raw)
  const isSourceKnown = hasKnownSource(day)
  return METRICS.map(metric => {
    const sampleCount = SAMPLE_COUNTERS[metric](day)
    const queryFailed = failures.has(metric)
    return {
      ...buildRecordObservation(day.summary, day.raw, metric, sampleCount),
      queryFailed,
      sourceKind: sampleCount > 0 ? getMetricSourceKind(day, metric) : 'unknown',
      status: getStatus(queryFailed, sampleCount, day.isStale, isSourceKnown),
    }
  })
}

/**
 * The order sets the priority: a failed query outranks existing records, because they may be
 * incomplete. Staleness matters only with records, and a known source only without them.
 */
function getStatus(
  queryFailed: boolean,
  sampleCount: number,
  isStale: boolean,
  isSourceKnown: boolean,
): HealthSyncMetricStatus {
  if (queryFailed) return 'partial_failure'
  if (sampleCount > 0) return isStale ? 'stale' : 'ready'
  return isSourceKnown ? 'pending_source' : 'no_data'
}

/** Uses `sampleCount` if the samples are not loaded, which is the case for most workouts. */
function countHeartRateSamples({ averageHeartRateBpm, sampleCount, samples }: DeviceWorkout): number {
  // Loaded samples are counted one by one, and those without a heart rate are skipped: 3 samples,
  // 2 of them with a heart rate, give 2. An empty list counts as not loaded.
  if (samples?.length) return samples.filter(sample => isDefined(sample.heartRateBpm)).length
  // Without an average there is no sign that the samples contain heart rates. A `sampleCount` of
  // 120 therefore gives 120 with an average and 0 without one.
  return isDefined(averageHeartRateBpm) ? (readCount({ sampleCount }, 'sampleCount') ?? 0) : 0
}

/**
 * Decides between `pending_source` and `no_data`. A direct watch or Huawei Health is itself the
 * source, while the health stores need a flag or a stored origin as evidence.
 */
function hasKnownSource({ provider, raw, summary }: ProviderDay): boolean {
  if (!summary) return false
  return (
    provider === 'direct_watch' ||
    provider === 'huawei_health' ||
    readDeviceHealthRawBoolean(raw, 'hasKnownHealthSource') === true ||
    readDeviceHealthRawBoolean(raw, 'hasWatchBridgeOrigin') === true ||
    readDeviceHealthRawBoolean(raw, 'appleHealthRecentHasWatchBridgeOrigin') === true ||
    readDeviceHealthRawText(raw, 'knownHealthSourceOrigins') !== null ||
    readDeviceHealthRawText(raw, 'dataOrigin') !== null
  )
}

function getQueryFailureMetrics(raw: RawHealthPayload): Set<HealthSyncMetric> {
  // A field that is missing or isn't a list adds no metrics. The set merges a metric that both
  // lists mention.
  const errors = [raw['queryErrors'], raw['readFailedMetrics']]
  return new Set(errors.flatMap(list => findMetricsInErrors(list, /workout|exercise|трениров/)))
}

function getMetricSourceKind({ provider, raw }: ProviderDay, metric: HealthSyncMetric): HealthSyncSourceKind {
  // The order of the keys matters: the field for the selected source comes first and the general
  // `dataOrigin` last.
  const source = SOURCE_KEYS[metric].map(key => readDeviceHealthRawText(raw, key)).find(isDefined)
  return normalizeSourceKind(source ?? null, provider, raw)
}

/**
 * Returns the app that `source` names, or else the one that the flags in `raw` show, or else the provider.
 */
export function normalizeSourceKind(
  source: string | null,
  provider: HealthSyncProvider,
  raw: RawHealthPayload,
): HealthSyncSourceKind {
  const text = source?.toLowerCase() ?? ''
  // Must come before the Huawei check: a text such as "Health Sync, Huawei Health" names both, and
  // the bridge should win. The `.?` also matches "healthsync" and "health_sync".
  if (/health.?sync|appyhapps/s.test(text)) return 'health_sync_bridge'
  if (/huawei|aspiegel/.test(text)) return 'huawei_health'
  if (/mi.?fitness|xiaomi/s.test(text)) return 'mi_fitness'
  // The flags describe the whole day and not a single metric, so they are used only if the text
  // names no known app. The bridge again comes before Huawei.
  if (readDeviceHealthRawBoolean(raw, 'hasHuaweiBridgeOrigin') === true) return 'health_sync_bridge'
  if (readDeviceHealthRawBoolean(raw, 'hasHuaweiHealthOrigin') === true) return 'huawei_health'
  return readDeviceHealthRawBoolean(raw, 'hasMiFitnessOrigin') === true ? 'mi_fitness' : provider
}
