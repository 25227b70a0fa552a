/** How reading the athlete's devices went, as the phone remembers it for each user: no health data, only moments. */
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

export function decideHealthSync(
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
    // Also for a new athlete whose first attempt has failed, or has ended with the page.
    sourceEvidenceEstablished:
      hasSourceBackedHealthEvidence(report) ||
      state.nextAutomaticAttemptAt !== null ||
      state.status === 'checking',
    state,
  })
}

export function recordRefusal(
  app: MobileApp,
  decision: HealthSyncReliabilityDecision,
  trigger: HealthSyncTrigger,
): void {
  const before = app.state.healthSyncReliability
  const after = applyHealthSyncReliabilityBlockedDecision(before, decision, trigger)
  if (after === before) return
  // An attempt that has ended with the page is still due.
  const dueAt = before.status === 'checking' ? before.lastAttemptAt : null
  enterRecord(app, { ...after, nextAutomaticAttemptAt: after.nextAutomaticAttemptAt ?? dueAt })
}

/** Notes the beginning of a run, and gives what notes its end. */
export function beginHealthSyncRecord(
  app: MobileApp,
  entryDate: string,
  trigger: HealthSyncTrigger,
): (result: DeviceHealthSyncResult) => void {
  if (entryDate !== todayValue()) {
    return result => {
      const present = app.state.healthSyncReliability
      enterRecord(app, withTodaysHealthSyncStatus(present, complete(app, present, trigger, result)))
    }
  }
  const begun = beginHealthSyncReliabilityAttempt(app.state.healthSyncReliability, trigger)
  enterRecord(app, begun)
  return result => enterRecord(app, complete(app, begun, trigger, result))
}

function complete(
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

/** On a full phone the record lives on in memory alone: it must not keep anybody from their data. */
function enterRecord(app: MobileApp, record: HealthSyncReliabilityState): void {
  const { healthSyncReliability, session } = app.state
  tryToStore(() => saveHealthSyncReliabilityState(session.user?.id ?? null, record))
  // A timer is refused every minute, mostly for the reason that the page shows already.
  if (JSON.stringify(record) === JSON.stringify(healthSyncReliability)) return
  app.updateInBackground({ healthSyncReliability: record })
}
