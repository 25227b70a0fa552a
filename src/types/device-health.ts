/** Values from the provider for which there is no field. */
export type RawHealthPayload = Record<string, unknown>

export interface SleepSummary {
  awakeMinutes: number | null
  deepMinutes: number | null
  durationMinutes: number | null
  endTime: string | null
  lightMinutes: number | null
  remMinutes: number | null
  score: number | null
  startTime: string | null
}

export interface HeartRateSummary {
  averageBpm: number | null
  hrvRmssdMs: number | null
  maxBpm: number | null
  minBpm: number | null
  restingBpm: number | null
}

export interface OxygenSaturationSummary {
  averagePercent: number | null
  latestPercent: number | null
  maxPercent: number | null
  minPercent: number | null
  sampleCount: number
}

export interface WorkoutSummary {
  activeCalories: number | null
  averageHeartRateBpm: number | null
  count: number
  maxHeartRateBpm: number | null
  totalDistanceMeters: number | null
  totalDurationMinutes: number | null
}

/** The health data of one calendar day from one provider. */
export interface DeviceHealthDailySummary {
  entryDate: string
  /** "apple-health", "health-connect" or "direct-watch". Older records may contain "huawei-health". */
  provider: string
  sourceDevice: string
  sleep: SleepSummary | null
  heartRate: HeartRateSummary | null
  oxygenSaturation: OxygenSaturationSummary | null
  workout: WorkoutSummary | null
  rawPayload: RawHealthPayload | null
  syncedAt: string
  /** Only the server sets the following fields. */
  id?: string
  athleteId?: string
  createdAt?: string
  updatedAt?: string
}

export type DeviceHealthSampleMetric = 'heart_rate' | 'oxygen_saturation' | 'stress'

export interface DeviceHealthSample {
  metric: DeviceHealthSampleMetric
  sampledAt: string
  value: number
  rawPayload: RawHealthPayload | null
  /** Only the server sets the following fields. */
  athleteId?: string
  provider?: string
  entryDate?: string
}

export interface DeviceHealthPayload
  extends Omit<DeviceHealthDailySummary, 'id' | 'athleteId' | 'createdAt' | 'updatedAt'> {
  samples?: DeviceHealthSample[]
}

export interface DeviceWorkoutSample {
  distanceMeters: number | null
  heartRateBpm: number | null
  oxygenSaturationPercent: number | null
  paceSecondsPerKm: number | null
  rawPayload: RawHealthPayload | null
  sampleTime: string
  speedMetersPerSecond: number | null
}

export interface DeviceWorkout {
  activeCalories: number | null
  averageHeartRateBpm: number | null
  distanceMeters: number | null
  durationMinutes: number | null
  endTime: string
  entryDate: string
  maxHeartRateBpm: number | null
  minHeartRateBpm: number | null
  provider: string
  rawPayload: RawHealthPayload | null
  samples: DeviceWorkoutSample[]
  sourceDevice: string
  sourceWorkoutId: string
  startTime: string
  syncedAt: string
  workoutType: string
  /** Only the server sets the following fields. */
  id?: string
  athleteId?: string
  sampleCount?: number
}

export interface DeviceWorkoutsPayload {
  entryDate: string
  provider: string
  workouts: DeviceWorkout[]
}

/** Links a device workout to a block of an assigned plan, or to one exercise of the block. */
export interface DeviceWorkoutLink {
  id: string
  athleteId: string
  assignedPlanId: string
  assignedBlockId: string
  assignedExerciseId?: string | null
  deviceWorkoutId: string
  workout: DeviceWorkout
}

export interface DeviceWorkoutLinkPayload {
  assignedBlockId: string
  assignedPlanId: string
  deviceWorkoutId: string
  assignedExerciseId?: string
}

export interface WatchSourceResolution {
  attempts: ('direct-watch' | 'health-connect')[]
  confidence: 'high' | 'medium' | 'low'
  displayLabel: string
  preferredProvider: 'direct-watch' | 'health-connect'
  reason: string
}

/**
 * The settings of the linked watch and the results of its last syncs. The stored record never contains the
 * authentication key: `authKeyHex` is filled from protected storage.
 */
export interface DirectWatchConfig {
  authKeyHex: string | null
  deviceId: string | null
  deviceName: string | null
  /** True if the key in protected storage belongs to the previously linked watch. */
  isKeyMissing?: boolean
  /** When the user was asked whether all records on the watch are their own. Missing after the answer. */
  wearerAskedAt?: string | null
  /** Records from before this timestamp belong to a previous owner of the watch and are not used. */
  ownSince?: string | null
  /** The number of older days that are still on the watch. Only the history sync reads them. */
  unreadDays?: number
  lastHistorySyncAvailableDays: number | null
  lastHistorySyncCompletedDays: number | null
  lastHistorySyncCurrentDate: string | null
  lastHistorySyncError: string | null
  lastHistorySyncFileCount: number | null
  lastHistorySyncStartedAt: string | null
  lastHistorySyncStatus: 'completed' | 'error' | 'partial' | 'running' | null
  lastHistorySyncSuccessDays: number | null
  lastHistorySyncTotalDays: number | null
  lastHistorySyncedAt: string | null
  lastActivitySyncAt: string | null
  lastActivitySyncDiagnostic: string | null
  lastActivitySyncFileCount: number | null
  lastActivitySyncSportsFileCount: number | null
  lastActivitySyncStatus: 'error' | 'ok' | 'warning' | null
  lastActivitySyncWorkoutCount: number | null
  lastServiceBridgeUntil: string | null
  lastServiceError: string | null
  lastServiceStatus: 'error' | 'running' | 'stopped' | 'synced' | null
  lastServiceSyncedAt: string | null
  lastServiceUpdatedAt: string | null
  weatherCity: string | null
  weatherLatitude: number | null
  weatherLongitude: number | null
}

export type HealthSyncStatus =
  | 'idle'
  | 'checking'
  | 'ready'
  | 'queued'
  | 'retry_scheduled'
  | 'permission_required'
  | 'offline'
  | 'manual_required'

export type HealthSyncReasonCode =
  | 'not_started'
  | 'manual_requested'
  | 'automatic_due'
  | 'sync_succeeded'
  | 'queued_for_upload'
  | 'sync_failed'
  | 'permission_missing'
  | 'network_unavailable'
  | 'athlete_required'
  | 'app_not_visible'
  | 'current_day_only'
  | 'source_evidence_required'
  | 'sync_in_flight'
  | 'recent_success'
  | 'retry_not_due'
  | 'source_data_missing'

export type HealthSyncProvider =
  'apple_health' | 'health_connect' | 'direct_watch' | 'huawei_health' | 'unknown'

export type HealthSyncTrigger =
  'manual' | 'onboarding' | 'app_start' | 'app_visible' | 'network_restored' | 'retry_timer'

/** The state from which the app decides whether an automatic sync may start. Contains no health data. */
export interface HealthSyncReliabilityState {
  schemaVersion: 2
  status: HealthSyncStatus
  reasonCode: HealthSyncReasonCode
  provider: HealthSyncProvider
  lastTrigger: HealthSyncTrigger | null
  lastAttemptAt: string | null
  lastSuccessAt: string | null
  nextAutomaticAttemptAt: string | null
  consecutiveFailures: number
  queuedActionCount: number
}
