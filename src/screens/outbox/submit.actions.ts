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
import { sendDirectly } from '../../sync/direct-write'
import { createPendingAction } from '../../sync/pending-action'
import { enqueueAction } from '../../sync/queue-changes'
import type { TrainingDomain } from '../../types/snapshot'
import type { PendingSyncAction, SubmitOutcome, SyncActionKind } from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import { beginOperation, type UserOperation } from '../common/user-operation'

const QUEUE_NOT_STORED =
  'Очередь не сохранена на телефоне. Не закрывайте форму; освободите место и повторите.'

/** The training writes, which go one at a time, and what of the athlete's day is read again after each. */
const DOMAINS_AFTER: Partial<Record<SyncActionKind, readonly TrainingDomain[]>> = {
  readiness: ['readiness', 'adaptedPlan'],
  'coach-diary': ['diary', 'execution'],
  'coach-response-acknowledgement': ['diary', 'execution'],
}

export interface SubmitOptions {
  silent?: boolean
  /** Of the button that has started it, where the kind of the write does not tell. */
  savingKey?: string
  /** Forgets what was typed: the server or the queue has it, also when its author has signed out meanwhile. */
  clearDraft?: () => void
  /** One more condition under which the caller still wants the result. */
  isCurrent?: () => boolean
}

/** One write on its way. */
interface Write {
  action: PendingSyncAction
  operation: UserOperation
  clearDraft: () => void
  isSilent: boolean
  /** False when its result is of no use to anybody. */
  isWanted: () => boolean
  selectedDayDate: string
}

/** The road of every write that may wait for the network. */
export class SubmitActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * `submit` sends the write under the given key and works in the answer. When that fails for want of a usable
   * answer, the write waits in the queue under the same key, so that the server never takes it twice.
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
    // Health data whose consent is withdrawn on the way is neither sent any more nor kept.
    const isWanted = () => isCurrent() && (!isHealthData || app.consent.hasHealthDataConsent())
    const write: Write = { action, operation, clearDraft, isSilent: silent, isWanted, selectedDayDate }
    if (!navigator.onLine) {
      return this.keep(write, action, 'Сохранено локально. Отправим при появлении интернета.')
    }

    if (isTrainingWrite(kind)) app.assignedSessionMutationGeneration += 1
    try {
      await sendDirectly(action, () => {
        // An older write of the same record may have been waited for.
        if (!isWanted()) throw new Error('Nobody waits for this write any more')
        return withTimeout(submit(action.idempotencyKey))
      })
    } catch (error) {
      return this.settleFailure(write, error)
    }
    return this.settleSuccess(write)
  }

  private settleSuccess(write: Write): SubmitOutcome {
    write.clearDraft()
    if (!write.isWanted()) return this.drop(write)
    if (isTrainingWrite(write.action.kind)) this.app.assignedSessionMutationGeneration += 1
    write.operation.end({ queue: loadQueue() }, { message: 'Сохранено на сервере' })
    if (write.operation.isInView()) this.readAgain(write)
    return 'submitted'
  }

  private settleFailure(write: Write, error: unknown): SubmitOutcome {
    const { action } = write
    if (!write.isWanted()) {
      // Whoever has signed out takes it for sent: the queue keeps it for them, and tells them of a refusal.
      const isKept = !isHealthDataSyncAction(action.kind) && tryToStore(() => enqueueAction(action))
      if (isKept) write.clearDraft()
      return this.drop(write)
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
    return this.keep(write, failed, 'Сервер недоступен. Данные сохранены локально.')
  }

  private keep(write: Write, action: PendingSyncAction, message: string): SubmitOutcome {
    let queue: PendingSyncAction[]
    try {
      queue = enqueueAction(action)
    } catch {
      // Nothing holds the values now but the page, so this is said for a silent write as well.
      const isSaid = write.operation.isInView() && !isFromLinkedWatch(action)
      write.operation.end(isSaid ? { error: QUEUE_NOT_STORED, message: null } : {})
      return 'skipped'
    }
    write.clearDraft()
    write.operation.end({ queue }, { message })
    return 'queued'
  }

  /** An accepted write has taken its older ones out of the stored queue all the same. */
  private drop(write: Write): SubmitOutcome {
    write.operation.end({ queue: loadQueue() })
    return 'skipped'
  }

  /** Nobody waits for it, and a failure changes nothing. */
  private readAgain({ action, isSilent, selectedDayDate }: Write): void {
    const { app } = this
    const { kind, body } = action
    const domains = DOMAINS_AFTER[kind]
    const answered = app.state.data.coachDiaryEntries.find(
      ({ id }) => kind === 'coach-response-acknowledgement' && id === body['coachDiaryEntryId'],
    )
    const athleteId =
      (kind === 'coach-diary' ? readText(body['athleteId']) : answered?.athleteId) ??
      getActiveAthleteId(app.state)
    if (domains && athleteId) {
      const entryDate = readText(body['entryDate']) ?? answered?.entryDate ?? selectedDayDate
      app.reads.refreshTrainingData({ athleteId, domains, entryDate, force: true })
    } else if (!isSilent) {
      app.refresh.refreshData(true)
    }
  }
}

function isTrainingWrite(kind: SyncActionKind): boolean {
  return DOMAINS_AFTER[kind] !== undefined
}

function readText(value: unknown): string | null {
  return typeof value === 'string' ? value : null
}
