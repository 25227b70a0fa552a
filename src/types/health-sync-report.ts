import type { HealthSyncProvider } from './device-health'

/** The values are in the order in which a report lists them. */
export type HealthSyncMetric =
  | 'sleep'
  | 'steps'
  | 'heart_rate'
  | 'resting_heart_rate'
  | 'oxygen_saturation'
  | 'workouts'
  | 'workout_heart_rate'

export type HealthSyncMetricStatus =
  'permission_required' | 'partial_failure' | 'pending_source' | 'stale' | 'no_data' | 'ready'

export type HealthSyncMetricReason =
  | 'permission_required'
  | 'read_failed'
  | 'source_pending'
  | 'stale_sync'
  | 'no_data_for_day'
  | 'source_backed'

/** The application or device from which a value comes. */
export type HealthSyncSourceKind =
  | 'apple_health'
  | 'health_connect'
  | 'health_sync_bridge'
  | 'huawei_health'
  | 'mi_fitness'
  | 'direct_watch'
  | 'unknown'

export interface HealthSyncMetricObservation {
  /**
   * True if the values come from a single source. The app selects one if several applications have recorded
   * the same data.
   */
  canonicalized: boolean
  dataDate: string | null
  ignoredDuplicateCount: number
  lastSuccessfulSyncAt: string | null
  metric: HealthSyncMetric
  queryFailed: boolean
  reasonCode: HealthSyncMetricReason
  sampleCount: number
  sourceKind: HealthSyncSourceKind
  status: HealthSyncMetricStatus
}

export interface HealthSyncObservabilityEvent {
  at: string
  attemptCount: number
  outcome: 'sync_succeeded' | 'sync_queued' | 'sync_failed'
  provider: HealthSyncProvider
  reasonCode: 'source_backed_summary' | 'queued_offline' | 'queued_retry' | 'queue_invalid'
}

/** The result of a day's sync. Contains statuses and counts, but no health values and no identifiers. */
export interface HealthSyncObservabilityReport {
  /** Newest first. */
  events: HealthSyncObservabilityEvent[]
  generatedAt: string
  latestSuccessfulSyncAt: string | null
  metrics: HealthSyncMetricObservation[]
  overallStatus: HealthSyncMetricStatus
  provider: HealthSyncProvider
  /** The number of pending writes. */
  queuedCount: number
  readyCount: number
  totalCount: number
}
