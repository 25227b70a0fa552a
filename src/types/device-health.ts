/** Facts of the provider that no fixed field holds. */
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

/** One provider's record of one calendar day. */
export interface DeviceHealthDailySummary {
  entryDate: string
  /** "apple-health", "health-connect", "direct-watch"; "huawei-health" in older records. */
  provider: string
  sourceDevice: string
  sleep: SleepSummary | null
  heartRate: HeartRateSummary | null
  oxygenSaturation: OxygenSaturationSummary | null
  workout: WorkoutSummary | null
  rawPayload: RawHealthPayload | null
  syncedAt: string
  /** The last four come from the server only. */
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
  /** The last three come from the server only. */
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
  /** The last three come from the server only. */
  id?: string
  athleteId?: string
  sampleCount?: number
}

export interface DeviceWorkoutsPayload {
  entryDate: string
  provider: string
  workouts: DeviceWorkout[]
}

/** Ties a device workout to a block of an assigned plan, and optionally to one exercise of it. */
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

/** The paired watch's settings and last sync reports; the key itself is kept in the protected store. */
export interface DirectWatchConfig {
  authKeyHex: string | null
  deviceId: string | null
  deviceName: string | null
  /** The key that the phone holds is that of the watch before. */
  isKeyMissing?: boolean
  /** When it was linked, as long as nobody has said whose records are on it. */
  wearerAskedAt?: string | null
  /** What began earlier was recorded on another wrist. */
  ownSince?: string | null
  /** Days that the watch still holds and no daily reading asks for. */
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

/** Decides whether an automatic sync may start; holds no health data. */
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
