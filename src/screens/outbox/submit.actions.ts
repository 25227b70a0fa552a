import { isRefusal, withTimeout } from '../../api/request'
import { getHealthSyncRetryDelayMs } from '../../integrations/health-sync-reliability'
import { toFriendlyError } from '../../lib/friendly-error'
import { canSubmitSyncAction, getSyncActionRestrictionMessage } from '../../lib/permissions'
import { getActiveAthleteId } from '../../lib/selection'
import { isHealthDataSyncAction } from '../../privacy/health-data-consent'
import { tryToStore } from '../../storage/json-records'
import { loadQueue } from '../../storage/local-store'
import { isFromLinkedWatch } from '../../storage/queued-action'
import { withBaseRecord } from '../../sync/base-records'
import { sendDirectly, sendOlderCoachEntries } from '../../sync/direct-write'
import { createPendingAction } from '../../sync/pending-action'
import { enqueueAction } from '../../sync/queue-changes'
import type { TrainingDomain } from '../../types/snapshot'
import type { PendingSyncAction, SubmitOutcome, SyncActionKind } from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import { beginOperation, type UserOperation } from '../common/user-operation'

const QUEUE_NOT_STORED =
  'Очередь не сохранена на телефоне. Не закрывайте форму; освободите место и повторите.'

/**
 * The training data to fetch after each kind of write. Only one write with such data can run at a time. After
 * a kind with null, everything is fetched, unless the write is silent.
 */
const DOMAINS_TO_REFRESH: Record<SyncActionKind, readonly TrainingDomain[] | null> = {
  readiness: ['readiness', 'adaptedPlan'],
  // Reports are sent by `execution-report.actions.ts`.
  execution: null,
  'device-health': null,
  'device-workouts': null,
  'competition-result': null,
  'coach-diary': ['diary', 'execution'],
  'coach-response-acknowledgement': ['diary', 'execution'],
}

export interface SubmitOptions {
  silent?: boolean
  /** Identifies the save button, whose label changes during the write. By default the kind of the write. */
  savingKey?: string
  /**
   * Deletes the draft of the form. Called when the server has accepted the input or the queue contains it,
   * even if the user has signed out since.
   */
  clearDraft?: () => void
  /** Returns false if the caller no longer needs the result. */
  isCurrent?: () => boolean
}

/** A write that is being sent. */
interface Write {
  action: PendingSyncAction
  operation: UserOperation
  clearDraft: () => void
  isSilent: boolean
  /** Returns false if the result is no longer needed. */
  isWanted: () => boolean
  selectedDayDate: string
}

/** Sends writes, and queues them if the server can't be reached. */
export class SubmitActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Calls `submit`, which must send the write with the given key and apply the response. Without a connection
   * or a usable response, queues the write with the same key, so that the server never applies it twice. A
   * refused write is not queued: the user sees the error.
   */
  async submitOrQueue(
    kind: SyncActionKind,
    payload: object,
    submit: (idempotencyKey: string) => Promise<void>,
    options: SubmitOptions = {},
  ): Promise<SubmitOutcome> {
    const { app } = this
    const { clearDraft = () => {}, silent = false, savingKey = kind } = options
    const { selectedDayDate, session, isBusy } = app.state
    const owner = app.captureSignedInUser()
    const isCurrent = () => owner.isCurrent() && options.isCurrent?.() !== false
    const role = session.user?.role ?? null
    const isHealthData = isHealthDataSyncAction(kind)

    if (!isCurrent() || (isTrainingWrite(kind) && isBusy)) return 'skipped'
    if (isHealthData && !app.consent.requireHealthDataConsent(silent)) return 'skipped'
    if (!canSubmitSyncAction(role, kind)) {
      const error = getSyncActionRestrictionMessage(role, kind)
      if (!silent) app.update({ error, message: null, queue: loadQueue() })
      return 'skipped'
    }

    const action = withBaseRecord(app.state, createPendingAction(kind, payload, owner.ownerId ?? null, role))
    const operation = beginOperation(app, `submitOrQueue ${kind}`, { isSilent: silent, patch: { savingKey } })
    // Also false for health data after the user has revoked the consent, so that it is neither sent nor
    // queued.
    const isWanted = () => isCurrent() && (!isHealthData || app.consent.hasHealthDataConsent())
    const write: Write = { action, operation, clearDraft, isSilent: silent, isWanted, selectedDayDate }
    if (!navigator.onLine) {
      return this.queueWrite(write, action, 'Сохранено локально. Отправим при появлении интернета.')
    }

    if (isTrainingWrite(kind)) app.assignedSessionMutationGeneration += 1
    try {
      await sendDirectly(owner.api, action, async () => {
        // Checks `isWanted` here, because `sendDirectly` may have waited for an older write of the same
        // record.
        if (!isWanted()) throw new Error('Nobody waits for this write any more')
        await sendOlderCoachEntries(owner.api, action)
        return withTimeout(submit(action.idempotencyKey))
      })
    } catch (error) {
      return this.handleFailure(write, error)
    }
    return this.handleSuccess(write)
  }

  private handleSuccess(write: Write): SubmitOutcome {
    write.clearDraft()
    if (!write.isWanted()) return this.endWithoutResult(write)
    if (isTrainingWrite(write.action.kind)) this.app.assignedSessionMutationGeneration += 1
    write.operation.end({ queue: loadQueue() }, { message: 'Сохранено на сервере' })
    if (write.operation.isSameView()) this.refreshAfterWrite(write)
    return 'submitted'
  }

  private handleFailure(write: Write, error: unknown): SubmitOutcome {
    const { action } = write
    if (!write.isWanted()) {
      // Queues the write, because the user has signed out and expects that it was sent. Also queues a refused
      // write, so that the queue shows the refusal after the next sign-in.
      const isQueued = !isHealthDataSyncAction(action.kind) && tryToStore(() => enqueueAction(action))
      if (isQueued) write.clearDraft()
      return this.endWithoutResult(write)
    }
    if (isRefusal(error)) {
      write.operation.end({}, { error: toFriendlyError(error) })
      return 'skipped'
    }
    const retryAt = new Date(Date.now() + getHealthSyncRetryDelayMs(1)).toISOString()
    const failed: PendingSyncAction = {
      ...action,
      attempts: 1,
      lastError: toFriendlyError(error),
      nextAttemptAt: isHealthDataSyncAction(action.kind) ? retryAt : null,
    }
    return this.queueWrite(write, failed, 'Сервер недоступен. Данные сохранены локально.')
  }

  private queueWrite(write: Write, action: PendingSyncAction, message: string): SubmitOutcome {
    let queue: PendingSyncAction[]
    try {
      queue = enqueueAction(action)
    } catch {
      // Shows the error even for a silent write, because the input is stored nowhere now. Data of a linked
      // watch is not lost: the watch still has it.
      const isErrorShown = write.operation.isSameView() && !isFromLinkedWatch(action)
      write.operation.end(isErrorShown ? { error: QUEUE_NOT_STORED, message: null } : {})
      return 'skipped'
    }
    write.clearDraft()
    write.operation.end({ queue }, { message })
    return 'queued'
  }

  /**
   * Ends the operation without a message. Updates the visible queue, because an accepted write also removes
   * older writes of the same record.
   */
  private endWithoutResult(write: Write): SubmitOutcome {
    write.operation.end({ queue: loadQueue() })
    return 'skipped'
  }

  /** Fetches the data that the write has changed. The caller doesn't wait for this. */
  private refreshAfterWrite({ action, isSilent, selectedDayDate }: Write): void {
    const { app } = this
    const { kind, body } = action
    const domains = DOMAINS_TO_REFRESH[kind]
    const coachEntry = app.state.data.coachDiaryEntries.find(
      ({ id }) => kind === 'coach-response-acknowledgement' && id === body['coachDiaryEntryId'],
    )
    const athleteId =
      (kind === 'coach-diary' ? readText(body['athleteId']) : coachEntry?.athleteId) ??
      getActiveAthleteId(app.state)
    if (domains && athleteId) {
      const entryDate = readText(body['entryDate']) ?? coachEntry?.entryDate ?? selectedDayDate
      app.reads.refreshTrainingData({ athleteId, domains, entryDate, force: true })
    } else if (!isSilent) {
      app.refresh.refreshData(true)
    }
  }
}

function isTrainingWrite(kind: SyncActionKind): boolean {
  return DOMAINS_TO_REFRESH[kind] !== null
}

function readText(value: unknown): string | null {
  return typeof value === 'string' ? value : null
}
