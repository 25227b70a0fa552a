import { isRefusal, withTimeout } from '../../../api/request'
import { toFriendlyError } from '../../../lib/friendly-error'
import { canSubmitSyncAction, getSyncActionRestrictionMessage } from '../../../lib/permissions'
import {
  applyMatchingAdaptedPlan,
  getCurrentMobileAdaptation,
} from '../../../lib/training/plans/plan-adaptation'
import { findSessionOfBlock } from '../../../lib/training/plans/session-cancellation'
import { getQueuedReports } from '../../../lib/training/report/queued-reports'
import { createReportPayloads, type SessionCardInput } from '../../../lib/training/report/report-payloads'
import {
  getAssignedPlanById,
  listStoredPlans,
  upsertExecutionResult,
} from '../../../lib/training/training-records'
import { tryToStore } from '../../../storage/json-records'
import { loadQueue } from '../../../storage/local-store'
import { isExecutionResult } from '../../../storage/valid-snapshot'
import { withBaseRecord } from '../../../sync/base-records'
import { rebaseReport } from '../../../sync/conflict-check'
import { sendDirectly } from '../../../sync/direct-write'
import { createPendingAction } from '../../../sync/pending-action'
import { enqueueActions } from '../../../sync/queue-changes'
import { readExecutionResultOrThrow } from '../../../sync/send-action'
import { ServerDayRecords } from '../../../sync/server-day-records'
import type { PendingSyncAction } from '../../../types/sync'
import type { AssignedSession, ExecutionPayload, ExecutionResult } from '../../../types/training'
import type { MobileApp } from '../../app/mobile-app'
import { blockTapsBriefly, scrollToCenterAndFocus } from '../../common/scroll-to'
import type { AppState } from '../../common/state'
import { beginOperation, type UserOperation } from '../../common/user-operation'
import { getExecutionConflictText } from '../../outbox/queue-texts'
import { ReportDrafts } from './report-drafts'
import { validateSessionCard } from './report-validity'
import { deleteSentDrafts, updateDraftBaseVersions } from './report-version'
import { readSessionCard } from './session-card-reading'
import { getSessionReportState, hasReportDraft } from './session-report-state'

const NOT_ANSWERED = 'Выберите, как прошла тренировка. Пропуск отмечается только явно.'
const ALREADY_QUEUED =
  'Предыдущий отчёт этой тренировки ещё ожидает отправки. Проверьте список отправки в профиле.'
const NOT_STORED =
  'Результат сохранён на сервере, но не удалось обновить копию на телефоне. Обновите данные; черновик сохранён.'
const REPORT_NOT_QUEUED = 'Не удалось сохранить тренировку в очередь.'
const REST_NOT_QUEUED = 'Не удалось сохранить неотправленные записи в очередь.'
const SESSION_CANCELLED =
  'Тренер отменил эту тренировку. Отчёт сохранён на телефоне: его можно отправить, когда тренировку восстановят.'
const DRAFT_STORED = 'Черновик остаётся на телефоне.'
const DRAFT_IN_MEMORY = 'Черновик остаётся только в памяти приложения: не закрывайте его.'

/** A report that is being sent: one write for each block of the session. */
interface SessionReport {
  operation: UserOperation
  blocks: readonly PendingSyncAction[]
  /** The results that the server has confirmed so far. */
  confirmed: ExecutionResult[]
  drafts: ReportDrafts
  sessionKey: string | null
}

/** Sends an athlete's report of a session. Queues it if the server can't be reached. */
export class ExecutionReportActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Sends the report of the session card that contains the button. If an answer is missing or invalid, shows
   * the error instead.
   */
  async submitExecutionDay(button: HTMLElement): Promise<void> {
    const { app } = this
    const card = button.closest<HTMLElement>('[data-execution-session-key]')
    if (!card || app.state.isBusy) return
    const input = readSessionCard(card)
    const payloads = createReportPayloads(app.state, input)
    const submitError = this.getSubmitError(input, payloads)
    if (submitError) {
      app.update({ error: submitError, message: null, queue: loadQueue() })
      if (submitError === NOT_ANSWERED) this.scrollToCompletionQuestion()
      return
    }
    if (!validateSessionCard(card)) return blockTapsBriefly(card)

    const { user } = app.state.session
    const createAction = (payload: ExecutionPayload) =>
      withBaseRecord(
        app.state,
        createPendingAction('execution', payload, user?.id ?? null, user?.role ?? null),
      )
    const { sessionKey } = input
    const report: SessionReport = {
      blocks: payloads.map(createAction),
      confirmed: [],
      drafts: new ReportDrafts(app.state, card),
      sessionKey,
      operation: beginOperation(app, 'submitExecutionDay', { patch: { savingKey: sessionKey } }),
    }
    if (navigator.onLine) {
      await this.send(report)
      if (report.operation.owner.isCurrent()) this.rebaseDrafts(report.confirmed)
    } else {
      this.enqueue(
        report,
        report.blocks,
        'Сохранено локально. Отправим при появлении интернета.',
        REPORT_NOT_QUEUED,
      )
    }
  }

  /**
   * Stores reports that the server has confirmed, without a render. Leaves out invalid ones. Returns false if
   * a report is invalid or the storage is full.
   */
  saveExecutionResultsSnapshot(results: readonly ExecutionResult[]): boolean {
    const valid = results.filter(isExecutionResult)
    const isStored = this.app.changeData(data => ({
      ...data,
      executionResults: valid.reduce(upsertExecutionResult, data.executionResults),
      savedAt: new Date().toISOString(),
    }))
    return isStored && valid.length === results.length
  }

  /**
   * Sets the base version of the drafts to the reports that the server has just accepted. Otherwise the
   * athlete's own report would look like a newer one from another device. Call this after the sent drafts
   * were deleted.
   */
  rebaseDrafts(reports: readonly ExecutionResult[]): void {
    const { state } = this.app
    const sessions = new Set<AssignedSession>()
    for (const { assignedBlockId, assignedPlanId } of reports) {
      const plan = getAssignedPlanById(state, assignedPlanId)
      const session = findSessionOfBlock(plan, assignedBlockId)
      if (!plan || !session || sessions.has(session)) continue
      sessions.add(session)
      updateDraftBaseVersions(state, plan, session)
    }
  }

  /**
   * Deletes drafts whose content the server already has. They are left over if the app was closed while a
   * report was sent. Does nothing while the athlete edits a saved report or an operation is running.
   */
  deleteAllSentDrafts(): void {
    // Loads the queue again, because another tab may have added a report.
    const state = { ...this.app.state, queue: loadQueue() }
    const isEditing = state.isBusy || state.executionEditSessionKey !== null
    if (isEditing || state.session.user?.role !== 'athlete') return
    const adapted = getCurrentMobileAdaptation(state)
    for (const assigned of listStoredPlans(state.data)) {
      // Ignores blocks that today's adaptation has removed, because they are never reported.
      const plan = applyMatchingAdaptedPlan(assigned, adapted)
      // Checks only sessions with a draft, because checking a whole season would take long.
      for (const session of plan.day.sessions.filter(item => hasReportDraft(state, plan, item))) {
        const { isSaved, status } = getSessionReportState(state, plan, session)
        if (isSaved && status === 'draft') deleteSentDrafts(state, plan, session)
      }
    }
  }

  private getSubmitError(
    { isAnswered }: SessionCardInput,
    payloads: readonly ExecutionPayload[],
  ): string | null {
    const { user } = this.app.state.session
    if (!isAnswered) return NOT_ANSWERED
    const [first] = payloads
    if (!first) return 'Нет блоков для сохранения.'
    const blockIds = payloads.map(({ assignedBlockId }) => assignedBlockId)
    // Ignores refused reports, which the new report replaces.
    const queued = getQueuedReports(loadQueue(), user?.id, first.assignedPlanId, blockIds)
    if (queued.some(({ status }) => status !== 'invalid')) return ALREADY_QUEUED
    return canSubmitSyncAction(user?.role, 'execution')
      ? null
      : getSyncActionRestrictionMessage(user?.role, 'execution')
  }

  /** Sends one block after another, and stores each result before the next request, which may fail. */
  private async send(report: SessionReport): Promise<void> {
    const { app } = this
    const { api, isCurrent } = report.operation.owner
    const unsent = [...report.blocks]
    let areAllStored = true
    try {
      for (const action of report.blocks) {
        app.assignedSessionMutationGeneration += 1
        const { body, idempotencyKey } = action
        const submit = async () =>
          readExecutionResultOrThrow(await withTimeout(api.submitExecution(body, idempotencyKey)), body)
        const result = await sendDirectly(api, action, submit, unsent)
        unsent.shift()
        if (!isCurrent()) {
          if (unsent.length > 0) report.drafts.clearBlock(result.assignedBlockId)
          else report.drafts.clearAll()
          throw new Error('Its athlete has signed out')
        }
        app.assignedSessionMutationGeneration += 1
        report.confirmed.push(result)
        if (this.saveExecutionResultsSnapshot([result])) report.drafts.clearBlock(result.assignedBlockId)
        else areAllStored = false
      }
    } catch (error) {
      if (isCurrent()) return this.handleFailure(report, unsent, error)
      // Queues the unsent blocks if the athlete has signed out in the meantime. The sign-in screen mentions
      // pending writes.
      tryToStore(() => enqueueActions(unsent))
      return app.updateInBackground({ queue: loadQueue() })
    }
    if (areAllStored) this.handleSuccess(report)
    else report.operation.end({}, { error: NOT_STORED })
  }

  private handleSuccess(report: SessionReport): void {
    const hasNewerInput = report.drafts.clearAll()
    report.operation.end(
      { queue: loadQueue(), ...this.buildEditingEndPatch(report, hasNewerInput) },
      {
        message: hasNewerInput
          ? 'Отчёт отправлен. Более поздние изменения остались в черновике.'
          : 'Сохранено выполнение тренировки.',
      },
    )
    if (!hasNewerInput) this.scrollToCard(report)
    this.refreshReports(report)
  }

  private async handleFailure(
    report: SessionReport,
    unsent: readonly PendingSyncAction[],
    error: unknown,
  ): Promise<void> {
    const reason = toFriendlyError(error)
    const confirmedCount = report.blocks.length - unsent.length
    if (isRefusal(error)) {
      const isConflict = error.statusCode === 409
      if (isConflict && (await this.retryAfterConflict(report, unsent))) return
      report.operation.end({}, { error: isConflict ? getExecutionConflictText() : reason })
      if (confirmedCount > 0) this.refreshReports(report)
      return
    }
    const message =
      confirmedCount > 0
        ? `Часть тренировки сохранена: ${confirmedCount}. Остальное добавлено в офлайн-очередь.`
        : 'Сервер недоступен. Тренировка сохранена локально.'
    const failed = unsent.map(action => ({ ...action, attempts: 1, lastError: reason }))
    this.enqueue(report, failed, message, REST_NOT_QUEUED)
  }

  /**
   * Handles a report that was refused because the coach has cancelled or restored its session. Queues the
   * report if the session is cancelled, otherwise sends it again. Returns false if the report was refused for
   * another reason.
   */
  private async retryAfterConflict(
    report: SessionReport,
    unsent: readonly PendingSyncAction[],
  ): Promise<boolean> {
    const { api, isCurrent } = report.operation.owner
    const days = new ServerDayRecords(api)
    const rebased = await Promise.all(unsent.map(action => rebaseReport(action, days))).catch(() => [])
    const blocks = rebased.flatMap(action => action ?? [])
    if (!isCurrent()) return true
    if (blocks.length === 0) return false
    if (blocks.some(({ status }) => status === 'invalid')) {
      this.enqueue(report, blocks, SESSION_CANCELLED, REPORT_NOT_QUEUED)
    } else {
      await this.send({ ...report, blocks })
    }
    return true
  }

  /**
   * Queues the writes of a report and ends the operation with a message. If the storage is full, queues none
   * of them: a part of a report in the queue would block the next attempt.
   */
  private enqueue(
    report: SessionReport,
    actions: readonly PendingSyncAction[],
    message: string,
    failure: string,
  ): void {
    let queue: PendingSyncAction[]
    try {
      queue = enqueueActions(actions)
    } catch {
      const draft = report.drafts.areStored() ? DRAFT_STORED : DRAFT_IN_MEMORY
      const error = `${failure} ${draft} Освободите место и повторите отправку.`
      report.operation.end({ queue: loadQueue() }, { error })
      return
    }
    report.operation.end({ queue, ...this.buildEditingEndPatch(report) }, { message })
    this.scrollToCard(report)
  }

  /**
   * Returns the patch that ends the editing of this report, or lets it continue if there is newer input.
   * Returns an empty patch if the athlete is already editing another session.
   */
  private buildEditingEndPatch({ sessionKey }: SessionReport, hasNewerInput = false): Partial<AppState> {
    const { executionEditSessionKey: edited } = this.app.state
    const isOther = edited !== null && edited !== sessionKey
    return isOther ? {} : { executionEditSessionKey: hasNewerInput ? sessionKey : null }
  }

  /**
   * Scrolls to the top of the session card, which shows the status of the report. The save button is at the
   * end of a long card.
   */
  private scrollToCard({ operation, sessionKey }: SessionReport): void {
    const { deferredTrainingRender, root } = this.app
    if (!operation.isSameView() || deferredTrainingRender) return
    const card = root.querySelector<HTMLElement>('[data-execution-session-key][open]')
    if (card?.dataset['executionSessionKey'] !== sessionKey) return
    card.scrollIntoView()
    blockTapsBriefly(card)
  }

  /** Scrolls to the first question of the diary, which is far above the save button. */
  private scrollToCompletionQuestion(): void {
    const selector = '[data-execution-session-key][open] [data-diary-completion]'
    scrollToCenterAndFocus(this.app.root.querySelector<HTMLElement>(selector))
  }

  private refreshReports({ blocks, operation }: SessionReport): void {
    if (!operation.isSameView()) return
    const { app } = this
    const plan = getAssignedPlanById(app.state, String(blocks[0]?.body['assignedPlanId']))
    app.reads.refreshTrainingData({
      ...(plan && { athleteId: plan.athleteId, entryDate: plan.day.dayDate }),
      domains: ['execution', 'diary'],
      force: true,
    })
  }
}
