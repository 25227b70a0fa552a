/**
 * Reports which data was synchronized for one day. The report contains only statuses and counts, no health
 * values or identifiers.
 */
import type {
  DeviceHealthDailySummary,
  DeviceWorkout,
  HealthSyncProvider,
} from '../../../types/device-health'
import type {
  HealthSyncMetricReason,
  HealthSyncMetricStatus,
  HealthSyncObservabilityEvent,
  HealthSyncObservabilityReport,
} from '../../../types/health-sync-report'
import type { HealthDataConsent } from '../../../types/session'
import type { PendingSyncAction } from '../../../types/sync'
import { compareText } from '../../compare-text'
import { isDefined, isOneOf, isRecord } from '../../guards'
import { buildAppleHealthSyncDiagnostics } from './apple-health-diagnostics'
import { isStale } from './metric-records'
import { buildProviderMetrics, type MetricFindings, normalizeSourceKind } from './sync-report-metrics'

const MAX_EVENTS = 8

export interface HealthSyncObservabilityInput {
  consentStatus: HealthDataConsent['status']
  /**
   * Decides whether data is stale and stamps the report; the current time if omitted.
   */
  now?: Date
  /** Used if there is no summary or if it names no provider. */
  provider?: string | null
  /** The queued writes of the signed-in athlete. */
  queue?: readonly PendingSyncAction[]
  /**
   * Null if nothing is stored for the day; the report then still lists its metrics.
   */
  summary: DeviceHealthDailySummary | null
  /**
   * May include other days and providers, which are filtered out against the summary. Not used for
   * Apple Health.
   */
  workouts?: readonly DeviceWorkout[]
}

/** Sorted by priority: the first status that any metric has is the status of the whole day. */
const REASONS: Record<HealthSyncMetricStatus, HealthSyncMetricReason> = {
  permission_required: 'permission_required',
  partial_failure: 'read_failed',
  pending_source: 'source_pending',
  stale: 'stale_sync',
  no_data: 'no_data_for_day',
  ready: 'source_backed',
}
/**
 * Object.keys returns these names in the order they are written, so moving an entry of REASONS
 * changes the overall status. A day with ready and stale metrics is reported as stale.
 */
const STATUS_PRIORITY = Object.keys(REASONS) as HealthSyncMetricStatus[]

/**
 * Collects the findings per metric first, then lays the consent over them, and derives the overall
 * status and the counts from the result, so that these cannot contradict the list of metrics.
 */
export function buildHealthSyncObservabilityReport(
  input: HealthSyncObservabilityInput,
): HealthSyncObservabilityReport {
  const { consentStatus, now = new Date(), queue = [], summary } = input
  // With || an empty provider name in the summary also gives way to the one from the input.
  const provider = normalizeProvider(summary?.provider || input.provider)
  const metrics = buildMetrics(input, provider, now).map(findings => {
    // Without consent each metric reports the missing permission, whatever was found. Sample
    // counts and sync times stay as they are, and the reason follows the replaced status.
    const status = consentStatus === 'granted' ? findings.status : 'permission_required'
    return { ...findings, status, reasonCode: REASONS[status] }
  })
  const statuses = new Set(metrics.map(({ status }) => status))
  // The queue also holds writes that have nothing to do with health data; they must affect neither
  // the events nor the count.
  const healthWrites = queue.filter(({ kind }) => kind === 'device-health' || kind === 'device-workouts')
  // The sync times are sorted as text, which gives the order in time only while they share one ISO
  // format and zone. Invalid writes appear among the events as failures but are not counted as
  // queued.
  return {
    events: buildHealthSyncObservabilityEvents(summary, healthWrites, provider),
    generatedAt: now.toISOString(),
    latestSuccessfulSyncAt:
      metrics
        .map(({ lastSuccessfulSyncAt }) => lastSuccessfulSyncAt)
        .filter(isDefined)
        .sort()
        .at(-1) ?? null,
    metrics,
    overallStatus: STATUS_PRIORITY.find(status => statuses.has(status)) ?? 'no_data',
    provider,
    queuedCount: healthWrites.filter(({ status }) => status !== 'invalid').length,
    readyCount: metrics.filter(({ status }) => status === 'ready').length,
    totalCount: metrics.length,
  }
}

function buildMetrics(
  { summary, workouts = [] }: HealthSyncObservabilityInput,
  provider: HealthSyncProvider,
  now: Date,
): MetricFindings[] {
  // A payload that is not an object is treated as empty, so both paths below can read fields from
  // it.
  const raw = isRecord(summary?.rawPayload) ? summary.rawPayload : {}
  if (provider === 'apple_health') {
    const { metrics } = buildAppleHealthSyncDiagnostics(summary, { now })
    // sourceRef is taken out of the findings and only the source kind derived from it goes into
    // the report.
    return metrics.map(({ sourceRef, ...findings }) => ({
      ...findings,
      sourceKind: normalizeSourceKind(sourceRef, provider, raw),
    }))
  }
  // Workouts are compared with the summary in the spelling of records, not with the normalized
  // provider. A missing summary, date or provider does not restrict them.
  return buildProviderMetrics({
    provider,
    summary,
    raw,
    workouts: workouts.filter(
      workout =>
        (!summary?.entryDate || workout.entryDate === summary.entryDate) &&
        (!summary?.provider || workout.provider === summary.provider),
    ),
    isStale: isStale(summary, now),
  })
}

const PROVIDERS = ['apple_health', 'health_connect', 'direct_watch', 'huawei_health'] as const

/** Converts the spelling of records ("apple-health") to that of reports ("apple_health"). */
export function normalizeProvider(provider: string | null | undefined): HealthSyncProvider {
  // Replaces the first hyphen only, which is enough because each known name has a single
  // separator. Names that already use the underscore pass unchanged.
  const name = provider?.replace('-', '_')
  return isOneOf(PROVIDERS, name) ? name : 'unknown'
}

function buildHealthSyncObservabilityEvents(
  summary: DeviceHealthDailySummary | null,
  healthWrites: readonly PendingSyncAction[],
  provider: HealthSyncProvider,
): HealthSyncObservabilityEvent[] {
  const events = healthWrites.map(action => buildWriteEvent(action, provider))
  if (summary?.syncedAt) {
    // Takes the provider from the summary alone: if it names none, this event says unknown even
    // where the report falls back to the input.
    events.unshift({
      at: summary.syncedAt,
      attemptCount: 0,
      outcome: 'sync_succeeded',
      provider: normalizeProvider(summary.provider),
      reasonCode: 'source_backed_summary',
    })
  }
  // Unreadable dates go first, since they have no place in the order. Sorting newest first must
  // precede the cut, or recent events could be lost; outcome and provider settle equal times so
  // that the order is stable.
  return events
    .filter(({ at }) => !Number.isNaN(Date.parse(at)))
    .sort(
      (left, right) =>
        compareText(right.at, left.at) ||
        compareText(left.outcome, right.outcome) ||
        compareText(left.provider, right.provider),
    )
    .slice(0, MAX_EVENTS)
}

function buildWriteEvent(
  { attempts, body, createdAt, status }: PendingSyncAction,
  provider: HealthSyncProvider,
): HealthSyncObservabilityEvent {
  const isInvalid = status === 'invalid'
  // The body can have any shape. A provider given as text is used even if it is unknown; otherwise
  // that of the report applies.
  const named = isRecord(body) ? body['provider'] : null
  const waitingFor = attempts > 0 ? 'queued_retry' : 'queued_offline'
  // The attempt count becomes a whole number that is not negative: 2.7 gives 2, while -1 and NaN
  // give 0.
  return {
    at: createdAt,
    attemptCount: Math.max(0, Math.trunc(attempts) || 0),
    outcome: isInvalid ? 'sync_failed' : 'sync_queued',
    provider: typeof named === 'string' ? normalizeProvider(named) : provider,
    reasonCode: isInvalid ? 'queue_invalid' : waitingFor,
  }
}
