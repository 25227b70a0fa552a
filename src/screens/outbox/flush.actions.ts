import { markDirectWatchRawCacheDelivered } from '../../integrations/direct-watch/raw-cache'
import { completeHealthSyncQueueFlush } from '../../integrations/health-sync-reliability'
import { saveHealthSyncReliabilityState } from '../../integrations/health-sync-reliability-store'
import { toFriendlyError } from '../../lib/friendly-error'
import { upsertReadinessHistory } from '../../lib/readiness/readiness-day'
import {
  acknowledgedExecutionDraftScopes,
  captureExecutionQueueDrafts,
  type ExecutionQueueDraftCapture,
} from '../../lib/training/report/queued-report-drafts'
import { listStoredPlans, upsertById, upsertExecutionResult } from '../../lib/training/training-records'
import { getHealthWritePermission, isHealthDataSyncAction } from '../../privacy/health-data-consent'
import { clearFormDraft, loadFormDraft } from '../../storage/form-drafts'
import { tryToStore } from '../../storage/json-records'
import { loadQueue } from '../../storage/local-store'
import { isExecutionResult } from '../../storage/valid-snapshot'
import { flushSyncQueue } from '../../sync/flush'
import {
  getEarliestPendingHealthQueueAttempt,
  getMaxPendingHealthQueueAttempts,
  getPendingHealthQueueCount,
} from '../../sync/health-queue'
import { isPendingSyncActionDue } from '../../sync/pending-action'
import { getPendingQueueItems } from '../../sync/queue-owner'
import type { HealthSyncReliabilityState } from '../../types/device-health'
import type { MobileUser } from '../../types/session'
import type { MobileDataSnapshot } from '../../types/snapshot'
import type {
  ExecutionAcknowledgement,
  PendingSyncAction,
  ServerRecord,
  SyncFlushResult,
} from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import type { SignedInUser } from '../common/sign-in'
import type { ScreenId } from '../common/state'
import { formatSyncResult } from './queue-texts'

const HEALTH_SCREENS: ReadonlySet<ScreenId> = new Set<ScreenId>(['watches', 'health-onboarding'])
const NOT_SAVED_MESSAGE =
  'Результат сохранён на сервере, но не удалось обновить копию на телефоне. Черновик сохранён; обновите данные.'

interface FlushOptions {
  silent?: boolean
  healthDataOnly?: boolean
}

/** A flush of the queue, for the user who was signed in at its start. */
interface Flush {
  isSilent: boolean
  isHealthDataOnly: boolean
  user: MobileUser
  owner: SignedInUser
  hadHealthConsent: boolean
  /** The unsent report drafts at the start of the flush. */
  drafts: ExecutionQueueDraftCapture[]
  /** The reports that the server has accepted so far. */
  reports: ExecutionAcknowledgement[]
  /** False if one of these reports could not be saved to local storage. */
  isSaved: boolean
}

/** Sends the pending writes of the queue and applies the server's responses. */
export class FlushActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Sends the pending writes. Returns undefined if no flush was started. Returns null if the flush has failed
   * or the user has signed out.
   */
  async tryFlushQueue(options: FlushOptions = {}): Promise<SyncFlushResult | null | undefined> {
    const flush = this.prepare(options)
    if (!flush) return undefined
    return this.run(flush)
  }

  private async run(flush: Flush): Promise<SyncFlushResult | null> {
    const { app } = this
    const { isSilent, owner } = flush

    app.syncQueueFlushInFlight = true
    if (!isSilent) app.updateInBackground({ error: null, isSyncing: true })
    try {
      const result = await this.send(flush)
      if (!owner.isCurrent()) {
        // Updates the visible queue, because the same user may have signed in again. Otherwise the sent
        // writes would still be visible as pending.
        app.updateInBackground({ queue: loadQueue() })
        return null
      }
      if (result) this.finish(flush, result)
      return result
    } finally {
      app.syncQueueFlushInFlight = false
      // Clears the flag even after a change of user, because nothing else clears it.
      if (!isSilent && app.state.isSyncing) app.updateInBackground({ isSyncing: false })
    }
  }

  private prepare({ silent = false, healthDataOnly = false }: FlushOptions): Flush | null {
    const { app } = this
    const { data, session } = app.state
    const { user, apiBaseUrl } = session
    if (!user || !navigator.onLine || app.syncQueueFlushInFlight) return null

    const queue = loadQueue()
    // Updates the visible queue if another tab has changed the stored one.
    if (queue.length !== app.state.queue.length) app.updateInBackground({ queue })
    const isWanted = (action: PendingSyncAction) => !healthDataOnly || isHealthDataSyncAction(action.kind)
    const pending = getPendingQueueItems(queue, user.id, user.role).filter(isWanted)
    // Ignores health data that can't be sent until the athlete has said whose phone this is. Otherwise this
    // data would start a flush with every live refresh.
    const canSend = (action: PendingSyncAction) =>
      isPendingSyncActionDue(action) &&
      getHealthWritePermission(app.state.healthDataConsent, action) !== 'waiting'
    if (silent && !pending.some(canSend)) return null

    return {
      isSilent: silent,
      isHealthDataOnly: healthDataOnly,
      user,
      owner: this.captureOwner(user),
      hadHealthConsent: app.consent.hasHealthDataConsent(),
      drafts: captureExecutionQueueDrafts(queue, listStoredPlans(data), apiBaseUrl, user.id, loadFormDraft),
      reports: [],
      isSaved: true,
    }
  }

  private async send(flush: Flush): Promise<SyncFlushResult | null> {
    const { app } = this
    const { isHealthDataOnly, isSilent, owner, user } = flush
    try {
      return await flushSyncQueue(owner.api, user.id, user.role, {
        healthDataConsentGranted: write => getHealthWritePermission(app.state.healthDataConsent, write),
        healthDataOnly: isHealthDataOnly,
        isCurrent: owner.isCurrent,
        applyOutcomes: outcomes => {
          if (owner.isCurrent()) this.applyOutcomes(flush, outcomes)
        },
      })
    } catch (error) {
      if (owner.isCurrent()) {
        app.setQuietly({ queue: loadQueue(), ...(!isSilent && { error: toFriendlyError(error) }) })
      }
      return null
    }
  }

  /**
   * Applies the outcomes of the writes that were sent. The server's records are saved to local storage before
   * the writes leave the queue, so that no data is missing if the app is closed.
   */
  private applyOutcomes(flush: Flush, outcomes: SyncFlushResult): void {
    const { app } = this
    for (const { body } of outcomes.healthWrites) markDirectWatchRawCacheDelivered(body)
    // Outdates running requests only if the server has accepted a write. Otherwise a write that keeps failing
    // would outdate every response on a slow connection, because it is sent with every live refresh.
    if (outcomes.syncedCount > outcomes.healthSyncedCount) app.assignedSessionMutationGeneration += 1

    const isSaved = this.saveServerRecords(outcomes)
    app.readiness.updateDraftBaseVersions(outcomes.readinessEntries)
    if (outcomes.executionAcknowledgements.length > 0) {
      flush.isSaved &&= isSaved
      if (isSaved) this.clearReportDrafts(flush, outcomes)
    }
    app.setQuietly({ queue: outcomes.queue })
    app.connection.updateConnectionDisplay()
  }

  /**
   * Saves the server's records with a single change, because each save blocks the app for a moment. Includes
   * the newer records that conflict with queued writes, so that the user can compare both. Returns false if a
   * report could not be saved.
   */
  private saveServerRecords(outcomes: SyncFlushResult): boolean {
    const reports = outcomes.executionAcknowledgements.map(({ result }) => result)
    const validReports = reports.filter(isExecutionResult)
    const records: ServerRecord[] = [
      ...outcomes.newerRecords,
      ...outcomes.readinessEntries.map(entry => ({ entry })),
      ...outcomes.coachDiaryEntries.map(coachEntry => ({ coachEntry })),
      ...validReports.map(result => ({ result })),
    ]
    if (records.length === 0) return reports.length === 0
    const savedAt = new Date().toISOString()
    const isStored = this.app.changeData(data => ({ ...records.reduce(withRecord, data), savedAt }))
    return isStored && validReports.length === reports.length
  }

  private clearReportDrafts(flush: Flush, { executionAcknowledgements, queue }: SyncFlushResult): void {
    const { executionReports, state } = this.app
    flush.reports.push(...executionAcknowledgements)
    const { executionResults } = state.data
    const sent = acknowledgedExecutionDraftScopes(
      flush.drafts,
      flush.reports,
      queue,
      executionResults,
      loadFormDraft,
    )
    for (const scope of sent) clearFormDraft(scope)
    executionReports.rebaseDrafts(executionAcknowledgements.map(({ result }) => result))
  }

  private finish(flush: Flush, result: SyncFlushResult): void {
    const { app } = this
    const { queue } = result
    app.readiness.deleteSavedDrafts()
    if (!flush.isSaved) {
      app.updateInBackground({ queue, isSyncing: false, message: null, error: NOT_SAVED_MESSAGE })
      return
    }
    app.updateInBackground({
      queue,
      healthSyncReliability: this.recordHealthSync(flush, result),
      ...(!flush.isSilent && { isSyncing: false, message: formatSyncResult(result) }),
    })
    if (result.syncedCount > 0) this.refreshAfterFlush(flush.owner, result)
  }

  private recordHealthSync(flush: Flush, result: SyncFlushResult): HealthSyncReliabilityState {
    const { healthSyncReliability: state } = this.app.state
    const { hadHealthConsent, user } = flush
    // Adds nothing to the state if the user has revoked the consent during the flush, because this has reset
    // the state.
    if (hadHealthConsent && !this.app.consent.hasHealthDataConsent()) return state
    const { queue, healthSyncedCount, healthFailedCount } = result
    const next = completeHealthSyncQueueFlush({
      state,
      provider: state.provider,
      healthSyncedCount,
      healthFailedCount,
      queuedActionCount: getPendingHealthQueueCount(queue, user.id, user.role),
      maxPendingAttempts: getMaxPendingHealthQueueAttempts(queue, user.id, user.role),
      nextAutomaticAttemptAt: getEarliestPendingHealthQueueAttempt(queue, user.id, user.role),
    })
    tryToStore(() => saveHealthSyncReliabilityState(user.id, next))
    return next
  }

  private refreshAfterFlush(owner: SignedInUser, { syncedCount, healthSyncedCount }: SyncFlushResult): void {
    const { app } = this
    if (syncedCount > healthSyncedCount) app.reads.refreshTrainingData({ force: true })
    app.directWatch.delivery.ackDirectWatchRawCachesAfterQueueFlush(owner.isCurrent).catch(() => {})
    const showsHealth = HEALTH_SCREENS.has(app.state.selectedScreen)
    if (showsHealth && healthSyncedCount > 0) app.refresh.refreshData(true)
  }

  private captureOwner({ role }: MobileUser): SignedInUser {
    const owner = this.app.captureSignedInUser()
    const isCurrent = () => owner.isCurrent() && this.app.state.session.user?.role === role
    return { ...owner, isCurrent }
  }
}

function withRecord(
  data: MobileDataSnapshot,
  { coachEntry, entry, result }: ServerRecord,
): MobileDataSnapshot {
  return {
    ...data,
    ...(coachEntry && { coachDiaryEntries: upsertById(data.coachDiaryEntries, coachEntry) }),
    ...(entry && { readinessHistory: upsertReadinessHistory(data.readinessHistory, entry) }),
    ...(result && { executionResults: upsertExecutionResult(data.executionResults, result) }),
  }
}
