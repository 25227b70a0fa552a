/**
 * A health sync reads the athlete's watch or health store and sends the data to the server. These functions
 * decide when one may start, and calculate the status that is stored for each user.
 */
import type { CopyLanguage } from '../lib/copy-language'
import type {
  HealthSyncProvider,
  HealthSyncReasonCode,
  HealthSyncReliabilityState,
  HealthSyncTrigger,
} from '../types/device-health'
import { type HealthSyncReliabilityLabels, healthSyncReliabilityCopy } from './health-sync-reliability.copy'

const MINUTE_MS = 60_000
export const HEALTH_SYNC_AUTOMATIC_FRESH_MS = 15 * MINUTE_MS
export const HEALTH_SYNC_QUEUED_RETRY_MS = 5 * MINUTE_MS
export const HEALTH_SYNC_RETRY_DELAYS_MS = [MINUTE_MS, 5 * MINUTE_MS, 15 * MINUTE_MS, 60 * MINUTE_MS] as const

export interface HealthSyncReliabilityDecision {
  reasonCode: HealthSyncReasonCode
  shouldRun: boolean
}

export type HealthSyncOutcome = 'succeeded' | 'queued' | 'permission_required' | 'no_data' | 'failed'

export interface HealthSyncDecisionInput {
  userRole: string | null
  consentGranted: boolean
  syncInFlight: boolean
  trigger: HealthSyncTrigger
  visible: boolean
  online: boolean
  /** True if the requested date is today on the phone. */
  currentDay: boolean
  /** True if the athlete has a working health source: it has delivered data, or a sync was tried before. */
  sourceEvidenceEstablished: boolean
  state: HealthSyncReliabilityState
  now?: number
}

export interface HealthSyncCompletionInput {
  state: HealthSyncReliabilityState
  outcome: HealthSyncOutcome
  provider: HealthSyncProvider
  trigger: HealthSyncTrigger
  queuedActionCount: number
  nextAutomaticAttemptAt?: string | null
  now?: number
}

export interface HealthSyncQueueFlushInput {
  state: HealthSyncReliabilityState
  queuedActionCount: number
  healthSyncedCount: number
  healthFailedCount: number
  maxPendingAttempts: number
  nextAutomaticAttemptAt: string | null
  provider: HealthSyncProvider
  now?: number
}

/** True for triggers that start a sync without a request of the user. */
export const AUTOMATIC_TRIGGERS: Record<HealthSyncTrigger, boolean> = {
  manual: false,
  onboarding: false,
  app_start: true,
  app_visible: true,
  network_restored: true,
  retry_timer: true,
}

export function isAutomaticTrigger(trigger: HealthSyncTrigger): boolean {
  return AUTOMATIC_TRIGGERS[trigger]
}

/**
 * Decides whether a sync may start. If the user requested it, only the wrong role, missing consent or a
 * running sync can prevent it. The other rules apply to automatic triggers only.
 */
export function decideHealthSyncReliabilityAttempt(
  input: HealthSyncDecisionInput,
): HealthSyncReliabilityDecision {
  const { state, now = Date.now() } = input
  const refuse = (reasonCode: HealthSyncReasonCode) => ({ reasonCode, shouldRun: false })

  if (input.userRole !== 'athlete') return refuse('athlete_required')
  if (!input.consentGranted) return refuse('permission_missing')
  if (input.syncInFlight) return refuse('sync_in_flight')
  if (!isAutomaticTrigger(input.trigger)) return { reasonCode: 'manual_requested', shouldRun: true }
  if (!input.visible) return refuse('app_not_visible')
  if (!input.online) return refuse('network_unavailable')
  if (!input.currentDay) return refuse('current_day_only')
  if (!input.sourceEvidenceEstablished && !state.lastSuccessAt) return refuse('source_evidence_required')
  if (isWaitingForRetry(state.nextAutomaticAttemptAt, now))
    return refuse(state.status === 'ready' ? 'recent_success' : 'retry_not_due')
  return { reasonCode: 'automatic_due', shouldRun: true }
}

/**
 * True if the next attempt is not due yet. Ignores a time further ahead than the longest retry delay, because
 * the device clock was wrong when it was calculated.
 */
export function isWaitingForRetry(nextAttemptAt: string | null, now: number): boolean {
  const waitMs = Date.parse(nextAttemptAt ?? '') - now
  return waitMs > 0 && waitMs <= Math.max(...HEALTH_SYNC_RETRY_DELAYS_MS)
}

export function beginHealthSyncReliabilityAttempt(
  state: HealthSyncReliabilityState,
  trigger: HealthSyncTrigger,
  now = Date.now(),
): HealthSyncReliabilityState {
  return {
    ...state,
    status: 'checking',
    reasonCode: isAutomaticTrigger(trigger) ? 'automatic_due' : 'manual_requested',
    lastTrigger: trigger,
    lastAttemptAt: toIsoTime(now),
  }
}

export function completeHealthSyncReliabilityAttempt(
  input: HealthSyncCompletionInput,
): HealthSyncReliabilityState {
  const { nextAutomaticAttemptAt = null, now = Date.now() } = input
  const consecutiveFailures = input.state.consecutiveFailures + 1
  const attempted: HealthSyncReliabilityState = {
    ...input.state,
    provider: input.provider,
    lastTrigger: input.trigger,
    lastAttemptAt: toIsoTime(now),
    queuedActionCount: Math.max(0, Math.trunc(input.queuedActionCount)),
  }

  switch (input.outcome) {
    case 'succeeded':
      return {
        ...attempted,
        status: 'ready',
        reasonCode: 'sync_succeeded',
        lastSuccessAt: toIsoTime(now),
        nextAutomaticAttemptAt: toIsoTime(now + HEALTH_SYNC_AUTOMATIC_FRESH_MS),
        consecutiveFailures: 0,
      }
    case 'queued':
      return {
        ...attempted,
        status: 'queued',
        reasonCode: 'queued_for_upload',
        nextAutomaticAttemptAt: nextAutomaticAttemptAt ?? toIsoTime(now + HEALTH_SYNC_QUEUED_RETRY_MS),
      }
    case 'permission_required':
      return {
        ...attempted,
        status: 'permission_required',
        reasonCode: 'permission_missing',
        nextAutomaticAttemptAt: null,
        consecutiveFailures: 0,
      }
    case 'no_data':
      return {
        ...attempted,
        status: 'manual_required',
        reasonCode: 'source_data_missing',
        nextAutomaticAttemptAt: toIsoTime(now + HEALTH_SYNC_AUTOMATIC_FRESH_MS),
        consecutiveFailures: 0,
      }
    default:
      return {
        ...attempted,
        status: 'retry_scheduled',
        reasonCode: 'sync_failed',
        nextAutomaticAttemptAt:
          nextAutomaticAttemptAt ?? toIsoTime(now + getHealthSyncRetryDelayMs(consecutiveFailures)),
        consecutiveFailures,
      }
  }
}

/**
 * Returns the state after a flush of the queue, depending on how many health writes were sent, failed or are
 * still pending.
 */
export function completeHealthSyncQueueFlush(input: HealthSyncQueueFlushInput): HealthSyncReliabilityState {
  const { queuedActionCount, nextAutomaticAttemptAt, provider, now = Date.now() } = input
  const completion = { provider, trigger: 'retry_timer', queuedActionCount, now } as const
  const counted = { ...input.state, queuedActionCount }
  const state =
    input.healthSyncedCount > 0
      ? completeHealthSyncReliabilityAttempt({ ...completion, state: counted, outcome: 'succeeded' })
      : counted

  if (input.healthFailedCount > 0) {
    const consecutiveFailures = Math.max(state.consecutiveFailures, input.maxPendingAttempts - 1)
    return completeHealthSyncReliabilityAttempt({
      ...completion,
      state: { ...state, consecutiveFailures },
      outcome: 'failed',
      nextAutomaticAttemptAt,
    })
  }
  if (queuedActionCount <= 0) return state
  const isRetryScheduled = state.status === 'retry_scheduled'
  return {
    ...state,
    status: isRetryScheduled ? 'retry_scheduled' : 'queued',
    reasonCode: isRetryScheduled ? 'sync_failed' : 'queued_for_upload',
    nextAutomaticAttemptAt: nextAutomaticAttemptAt ?? state.nextAutomaticAttemptAt,
  }
}

/**
 * Returns the state after a sync was not allowed to start. Returns the same object if the reason is not
 * recorded.
 */
export function applyHealthSyncReliabilityBlockedDecision(
  state: HealthSyncReliabilityState,
  { reasonCode, shouldRun }: HealthSyncReliabilityDecision,
  trigger: HealthSyncTrigger,
): HealthSyncReliabilityState {
  if (shouldRun) return state
  switch (reasonCode) {
    case 'permission_missing':
      return {
        ...state,
        status: 'permission_required',
        reasonCode,
        lastTrigger: trigger,
        nextAutomaticAttemptAt: null,
      }
    case 'network_unavailable':
      return { ...state, status: 'offline', reasonCode, lastTrigger: trigger }
    case 'source_evidence_required':
      return { ...state, status: 'manual_required', reasonCode, lastTrigger: trigger }
    case 'retry_not_due':
      return isTemporaryStatus(state) ? { ...state, ...getLastingStatus(state) } : state
    default:
      return state
  }
}

/**
 * True for a status that should last only for a moment. It remains stored if the app is closed in this
 * moment.
 */
function isTemporaryStatus({ status }: HealthSyncReliabilityState): boolean {
  return status === 'offline' || status === 'checking'
}

/** Derives a status from the other fields of the state, to replace an outdated temporary status. */
function getLastingStatus(
  state: HealthSyncReliabilityState,
): Pick<HealthSyncReliabilityState, 'status' | 'reasonCode'> {
  if (state.consecutiveFailures > 0) return { status: 'retry_scheduled', reasonCode: 'sync_failed' }
  if (state.queuedActionCount > 0) return { status: 'queued', reasonCode: 'queued_for_upload' }
  if (state.lastSuccessAt) return { status: 'ready', reasonCode: 'sync_succeeded' }
  return { status: 'idle', reasonCode: 'not_started' }
}

/**
 * Returns the state after the sync of a past date. Keeps the status, the failures and the next attempt from
 * `before`, because they are about the sync of today.
 */
export function withTodaysHealthSyncStatus(
  before: HealthSyncReliabilityState,
  after: HealthSyncReliabilityState,
): HealthSyncReliabilityState {
  const { status, reasonCode, nextAutomaticAttemptAt, consecutiveFailures } = before
  return { ...after, status, reasonCode, nextAutomaticAttemptAt, consecutiveFailures }
}

/** Returns one minute after the first failure, then 5, 15 and 60 minutes. */
export function getHealthSyncRetryDelayMs(consecutiveFailures: number): number {
  const [first, second, third, last] = HEALTH_SYNC_RETRY_DELAYS_MS
  const failures = Math.trunc(consecutiveFailures)
  if (failures <= 1) return first
  if (failures === 2) return second
  return failures === 3 ? third : last
}

/** True if the report contains measured data, which proves that the athlete has a working health source. */
export function hasSourceBackedHealthEvidence(report: {
  metrics: readonly { sampleCount: number; status: string }[]
}): boolean {
  return report.metrics.some(
    ({ sampleCount, status }) => sampleCount > 0 && (status === 'ready' || status === 'stale'),
  )
}

export function getHealthSyncReliabilityCopy(
  state: HealthSyncReliabilityState,
  locale: CopyLanguage,
): HealthSyncReliabilityLabels & { statusLabel: string; statusDetail: string } {
  const { labels, statuses, details } = healthSyncReliabilityCopy[locale]
  return { ...labels, statusLabel: statuses[state.status], statusDetail: details[state.reasonCode] }
}

function toIsoTime(time: number): string {
  return new Date(time).toISOString()
}
