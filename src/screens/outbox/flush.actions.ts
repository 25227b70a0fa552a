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
const NOT_COPIED =
  'Результат сохранён на сервере, но не удалось обновить копию на телефоне. Черновик сохранён; обновите данные.'

interface FlushOptions {
  silent?: boolean
  healthDataOnly?: boolean
}

/** One run over the queue, for the user who was signed in at its start. */
interface Flush {
  isSilent: boolean
  isHealthDataOnly: boolean
  user: MobileUser
  owner: SignedInUser
  hadHealthConsent: boolean
  /** What the athlete had typed and not sent when the run began. */
  drafts: ExecutionQueueDraftCapture[]
  /** The reports that the server has taken so far. */
  reports: ExecutionAcknowledgement[]
  /** False once the phone's copy lacks one of them. */
  isCopied: boolean
}

/** Sends the writes that wait on the phone and works in what the server makes of them. */
export class FlushActions {
  constructor(private readonly app: MobileApp) {}

  /** Nothing when no flush started; null when it failed or its owner left. */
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
        // Whoever is signed in by now may be the same user, and would see what was sent still waiting.
        app.updateInBackground({ queue: loadQueue() })
        return null
      }
      if (result) this.finish(flush, result)
      return result
    } finally {
      app.syncQueueFlushInFlight = false
      // A change of the user leaves the flag to the flush that has set it.
      if (!isSilent && app.state.isSyncing) app.updateInBackground({ isSyncing: false })
    }
  }

  private prepare({ silent = false, healthDataOnly = false }: FlushOptions): Flush | null {
    const { app } = this
    const { data, session } = app.state
    const { user, apiBaseUrl } = session
    if (!user || !navigator.onLine || app.syncQueueFlushInFlight) return null

    const queue = loadQueue()
    // Another tab has sent some of it, or has more.
    if (queue.length !== app.state.queue.length) app.updateInBackground({ queue })
    const isWanted = (action: PendingSyncAction) => !healthDataOnly || isHealthDataSyncAction(action.kind)
    const waiting = getPendingQueueItems(queue, user.id, user.role).filter(isWanted)
    // What waits for its user's answer is due, and would draw the page again at each tick.
    const isSendable = (action: PendingSyncAction) =>
      isPendingSyncActionDue(action) &&
      getHealthWritePermission(app.state.healthDataConsent, action) !== 'waiting'
    if (silent && !waiting.some(isSendable)) return null

    return {
      isSilent: silent,
      isHealthDataOnly: healthDataOnly,
      user,
      owner: this.captureOwner(user),
      hadHealthConsent: app.consent.hasHealthDataConsent(),
      drafts: captureExecutionQueueDrafts(queue, listStoredPlans(data), apiBaseUrl, user.id, loadFormDraft),
      reports: [],
      isCopied: true,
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
        applyOutcomes: answered => {
          if (owner.isCurrent()) this.enter(flush, answered)
        },
      })
    } catch (error) {
      if (owner.isCurrent()) {
        app.setQuietly({ queue: loadQueue(), ...(!isSilent && { error: toFriendlyError(error) }) })
      }
      return null
    }
  }

  /** What has been sent so far stands in the phone's copy before it leaves the queue, on the phone and on the page. */
  private enter(flush: Flush, answered: SyncFlushResult): void {
    const { app } = this
    for (const { body } of answered.healthWrites) markDirectWatchRawCacheDelivered(body)
    // Only what the server has taken makes the reads before it out of date: a write that it keeps failing is sent
    // at every tick, and on a slow network no read would ever be new enough.
    if (answered.syncedCount > answered.healthSyncedCount) app.assignedSessionMutationGeneration += 1

    const isCopied = this.copyRecords(answered)
    app.readiness.renewDrafts(answered.readinessEntries)
    if (answered.executionAcknowledgements.length > 0) {
      flush.isCopied &&= isCopied
      if (isCopied) this.clearReportDrafts(flush, answered)
    }
    app.setQuietly({ queue: answered.queue })
    app.connection.updateConnectionDisplay()
  }

  /**
   * Everything in one change, since storing the copy holds up the page. What is asked about a held write is answered by
   * what stands on the server, so that comes along. False when the copy lacks a report afterwards.
   */
  private copyRecords(answered: SyncFlushResult): boolean {
    const reports = answered.executionAcknowledgements.map(({ result }) => result)
    const readable = reports.filter(isExecutionResult)
    const records: ServerRecord[] = [
      ...answered.newerRecords,
      ...answered.readinessEntries.map(entry => ({ entry })),
      ...answered.coachDiaryEntries.map(coachEntry => ({ coachEntry })),
      ...readable.map(result => ({ result })),
    ]
    if (records.length === 0) return reports.length === 0
    const savedAt = new Date().toISOString()
    const isStored = this.app.changeData(data => ({ ...records.reduce(withRecord, data), savedAt }))
    return isStored && readable.length === reports.length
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
    executionReports.renewDrafts(executionAcknowledgements.map(({ result }) => result))
  }

  private finish(flush: Flush, result: SyncFlushResult): void {
    const { app } = this
    const { queue } = result
    app.readiness.dropSavedDrafts()
    if (!flush.isCopied) {
      app.updateInBackground({ queue, isSyncing: false, message: null, error: NOT_COPIED })
      return
    }
    app.updateInBackground({
      queue,
      healthSyncReliability: this.recordHealthSync(flush, result),
      ...(!flush.isSilent && { isSyncing: false, message: formatSyncResult(result) }),
    })
    if (result.syncedCount > 0) this.startReads(flush.owner, result)
  }

  private recordHealthSync(flush: Flush, result: SyncFlushResult): HealthSyncReliabilityState {
    const { healthSyncReliability: state } = this.app.state
    const { hadHealthConsent, user } = flush
    // The record has been deleted with the consent.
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

  private startReads(owner: SignedInUser, { syncedCount, healthSyncedCount }: SyncFlushResult): void {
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
