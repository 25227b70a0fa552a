/**
 * Stores when the health data of each user was last synced, and with which outcome. The health data itself is
 * not part of this record.
 */
import {
  applyHealthSyncReliabilityBlockedDecision,
  beginHealthSyncReliabilityAttempt,
  completeHealthSyncReliabilityAttempt,
  decideHealthSyncReliabilityAttempt,
  type HealthSyncReliabilityDecision,
  hasSourceBackedHealthEvidence,
  withTodaysHealthSyncStatus,
} from '../../integrations/health-sync-reliability'
import { saveHealthSyncReliabilityState } from '../../integrations/health-sync-reliability-store'
import { todayValue } from '../../lib/dates'
import {
  getDeviceHealthSummaryForDate,
  getDeviceWorkoutsForDate,
} from '../../lib/device-health/day/device-health-day'
import { buildHealthSyncObservabilityReport } from '../../lib/device-health/sync-report/sync-report'
import { tryToStore } from '../../storage/json-records'
import { getEarliestPendingHealthQueueAttempt, getPendingHealthQueueCount } from '../../sync/health-queue'
import type { HealthSyncReliabilityState, HealthSyncTrigger } from '../../types/device-health'
import type { MobileApp } from '../app/mobile-app'
import { isOnline } from '../common/online'
import type { DeviceHealthSyncResult } from './sync-run'

/** Decides whether a sync may start now, and returns the reason if it may not. */
export function getHealthSyncDecision(
  app: MobileApp,
  entryDate: string,
  trigger: HealthSyncTrigger,
  syncInFlight: boolean,
): HealthSyncReliabilityDecision {
  const { healthDataConsent, healthSyncReliability: state, session } = app.state
  const { athleteId = null, role = null } = session.user ?? {}
  const report = buildHealthSyncObservabilityReport({
    consentStatus: healthDataConsent.status,
    summary: getDeviceHealthSummaryForDate(app.state, athleteId, entryDate),
    workouts: getDeviceWorkoutsForDate(app.state, athleteId, entryDate),
  })
  return decideHealthSyncReliabilityAttempt({
    userRole: role,
    consentGranted: app.consent.hasHealthDataConsent(),
    syncInFlight,
    trigger,
    visible: !document.hidden,
    online: isOnline(app.state),
    currentDay: entryDate === todayValue(),
    // Also true after a failed or interrupted attempt. Otherwise there would be no automatic syncs for an
    // athlete who has no data yet.
    sourceEvidenceEstablished:
      hasSourceBackedHealthEvidence(report) ||
      state.nextAutomaticAttemptAt !== null ||
      state.status === 'checking',
    state,
  })
}

export function saveRefusedAttempt(
  app: MobileApp,
  decision: HealthSyncReliabilityDecision,
  trigger: HealthSyncTrigger,
): void {
  const before = app.state.healthSyncReliability
  const after = applyHealthSyncReliabilityBlockedDecision(before, decision, trigger)
  if (after === before) return
  // If the app was closed during the last attempt, schedules this attempt again.
  const dueAt = before.status === 'checking' ? before.lastAttemptAt : null
  saveSyncStatus(app, { ...after, nextAutomaticAttemptAt: after.nextAutomaticAttemptAt ?? dueAt })
}

/**
 * Stores the start of a sync, and returns a function that stores its outcome. For a past date, stores only
 * the outcome, because the shown status is about the sync of today.
 */
export function saveAttemptStart(
  app: MobileApp,
  entryDate: string,
  trigger: HealthSyncTrigger,
): (result: DeviceHealthSyncResult) => void {
  if (entryDate !== todayValue()) {
    return result => {
      const current = app.state.healthSyncReliability
      saveSyncStatus(
        app,
        withTodaysHealthSyncStatus(current, getCompletedStatus(app, current, trigger, result)),
      )
    }
  }
  const started = beginHealthSyncReliabilityAttempt(app.state.healthSyncReliability, trigger)
  saveSyncStatus(app, started)
  return result => saveSyncStatus(app, getCompletedStatus(app, started, trigger, result))
}

function getCompletedStatus(
  app: MobileApp,
  state: HealthSyncReliabilityState,
  trigger: HealthSyncTrigger,
  { outcome, provider }: DeviceHealthSyncResult,
): HealthSyncReliabilityState {
  const { queue, session } = app.state
  const { id = null, role = null } = session.user ?? {}
  return completeHealthSyncReliabilityAttempt({
    state,
    outcome,
    provider,
    trigger,
    queuedActionCount: getPendingHealthQueueCount(queue, id, role),
    nextAutomaticAttemptAt:
      outcome === 'queued' ? getEarliestPendingHealthQueueAttempt(queue, id, role) : null,
  })
}

/**
 * Stores and shows the status of the sync. If the storage is full, keeps the status only in memory, so that
 * the sync can go on.
 */
function saveSyncStatus(app: MobileApp, record: HealthSyncReliabilityState): void {
  const { healthSyncReliability, session } = app.state
  tryToStore(() => saveHealthSyncReliabilityState(session.user?.id ?? null, record))
  // Prevents a render every minute: automatic attempts are often refused for the reason that is already
  // shown.
  if (JSON.stringify(record) === JSON.stringify(healthSyncReliability)) return
  app.updateInBackground({ healthSyncReliability: record })
}
