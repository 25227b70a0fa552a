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
import { leadIntoMiddle, letBeSeen } from '../../common/scroll-to'
import type { AppState } from '../../common/state'
import { beginOperation, type UserOperation } from '../../common/user-operation'
import { getExecutionConflictText } from '../../outbox/queue-texts'
import { ReportDrafts } from './report-drafts'
import { reportSessionValidity } from './report-validity'
import { dropSentDrafts, renewReportVersion } from './report-version'
import { readSessionCard } from './session-card-reading'
import { getSessionReportState, hasSessionDraft } from './session-report-state'

const NOT_ANSWERED = 'Выберите, как прошла тренировка. Пропуск отмечается только явно.'
const ALREADY_QUEUED =
  'Предыдущий отчёт этой тренировки ещё ожидает отправки. Проверьте список отправки в профиле.'
const NOT_COPIED =
  'Результат сохранён на сервере, но не удалось обновить копию на телефоне. Обновите данные; черновик сохранён.'
const REPORT_NOT_QUEUED = 'Не удалось сохранить тренировку в очередь.'
const REST_NOT_QUEUED = 'Не удалось сохранить неотправленные записи в очередь.'
const SESSION_CANCELLED =
  'Тренер отменил эту тренировку. Отчёт сохранён на телефоне: его можно отправить, когда тренировку восстановят.'
const DRAFT_STORED = 'Черновик остаётся на телефоне.'
const DRAFT_IN_MEMORY = 'Черновик остаётся только в памяти приложения: не закрывайте его.'

/** The report of one session on its way: one write for each of its blocks. */
interface SessionReport {
  operation: UserOperation
  blocks: readonly PendingSyncAction[]
  /** What the server has taken so far. */
  confirmed: ExecutionResult[]
  drafts: ReportDrafts
  sessionKey: string | null
}

/** Sends what an athlete reports of a session, or keeps it until the server can be reached. */
export class ExecutionReportActions {
  constructor(private readonly app: MobileApp) {}

  /** Saves the session card that holds the button. */
  async submitExecutionDay(button: HTMLElement): Promise<void> {
    const { app } = this
    const card = button.closest<HTMLElement>('[data-execution-session-key]')
    if (!card || app.state.isBusy) return
    const input = readSessionCard(card)
    const payloads = createReportPayloads(app.state, input)
    const obstacle = this.findObstacle(input, payloads)
    if (obstacle) {
      app.update({ error: obstacle, message: null, queue: loadQueue() })
      if (obstacle === NOT_ANSWERED) this.showQuestion()
      return
    }
    if (!reportSessionValidity(card)) return letBeSeen(card)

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
      if (report.operation.owner.isCurrent()) this.renewDrafts(report.confirmed)
    } else {
      this.keep(
        report,
        report.blocks,
        'Сохранено локально. Отправим при появлении интернета.',
        REPORT_NOT_QUEUED,
      )
    }
  }

  /**
   * Lays reports that the server has confirmed over the phone's copy; the next render shows them. False when the
   * copy lacks one afterwards: it could not be stored, or holds what no screen can read.
   */
  saveExecutionResultsSnapshot(results: readonly ExecutionResult[]): boolean {
    const readable = results.filter(isExecutionResult)
    const isStored = this.app.changeData(data => ({
      ...data,
      executionResults: readable.reduce(upsertExecutionResult, data.executionResults),
      savedAt: new Date().toISOString(),
    }))
    return isStored && readable.length === results.length
  }

  /** Call it once the athlete's own reports of these blocks have arrived, and the drafts that they have sent are gone. */
  renewDrafts(reports: readonly ExecutionResult[]): void {
    const { state } = this.app
    const sessions = new Set<AssignedSession>()
    for (const { assignedBlockId, assignedPlanId } of reports) {
      const plan = getAssignedPlanById(state, assignedPlanId)
      const session = findSessionOfBlock(plan, assignedBlockId)
      if (!plan || !session || sessions.has(session)) continue
      sessions.add(session)
      renewReportVersion(state, plan, session)
    }
  }

  /**
   * The page may have gone as a report was sent, and the phone's copy have lacked a part of it when the rest arrived. While
   * another version is written or on its way, its drafts may be the newer ones.
   */
  dropSavedDrafts(): void {
    // Another tab may have queued one.
    const state = { ...this.app.state, queue: loadQueue() }
    const isWritten = state.isBusy || state.executionEditSessionKey !== null
    if (isWritten || state.session.user?.role !== 'athlete') return
    const adapted = getCurrentMobileAdaptation(state)
    for (const assigned of listStoredPlans(state.data)) {
      // Readiness may have spared the athlete a block, which no report will ever tell of.
      const plan = applyMatchingAdaptedPlan(assigned, adapted)
      // To read the reports of a whole season takes long.
      for (const session of plan.day.sessions.filter(item => hasSessionDraft(state, plan, item))) {
        const { isSaved, status } = getSessionReportState(state, plan, session)
        if (isSaved && status === 'draft') dropSentDrafts(state, plan, session)
      }
    }
  }

  private findObstacle(
    { isAnswered }: SessionCardInput,
    payloads: readonly ExecutionPayload[],
  ): string | null {
    const { user } = this.app.state.session
    if (!isAnswered) return NOT_ANSWERED
    const [first] = payloads
    if (!first) return 'Нет блоков для сохранения.'
    const blockIds = payloads.map(({ assignedBlockId }) => assignedBlockId)
    // A refused one gives way to what the athlete has made of it.
    const queued = getQueuedReports(loadQueue(), user?.id, first.assignedPlanId, blockIds)
    if (queued.some(({ status }) => status !== 'invalid')) return ALREADY_QUEUED
    return canSubmitSyncAction(user?.role, 'execution')
      ? null
      : getSyncActionRestrictionMessage(user?.role, 'execution')
  }

  /** One block after another: what the server has confirmed is stored before the next request can fail. */
  private async send(report: SessionReport): Promise<void> {
    const { app } = this
    const { api, isCurrent } = report.operation.owner
    const unsent = [...report.blocks]
    let isCopied = true
    try {
      for (const action of report.blocks) {
        app.assignedSessionMutationGeneration += 1
        const { body, idempotencyKey } = action
        const submit = async () =>
          readExecutionResultOrThrow(await withTimeout(api.submitExecution(body, idempotencyKey)), body)
        const result = await sendDirectly(action, submit, unsent)
        unsent.shift()
        if (!isCurrent()) {
          if (unsent.length > 0) report.drafts.clearBlock(result.assignedBlockId)
          else report.drafts.clearAll()
          throw new Error('Its athlete has signed out')
        }
        app.assignedSessionMutationGeneration += 1
        report.confirmed.push(result)
        if (this.saveExecutionResultsSnapshot([result])) report.drafts.clearBlock(result.assignedBlockId)
        else isCopied = false
      }
    } catch (error) {
      if (isCurrent()) return this.settleFailure(report, unsent, error)
      // Its athlete takes it for sent: the queue keeps it for them, and the sign-in page says so.
      tryToStore(() => enqueueActions(unsent))
      return app.updateInBackground({ queue: loadQueue() })
    }
    if (isCopied) this.settleSuccess(report)
    else report.operation.end({}, { error: NOT_COPIED })
  }

  private settleSuccess(report: SessionReport): void {
    const hasNewerInput = report.drafts.clearAll()
    report.operation.end(
      { queue: loadQueue(), ...this.endEditing(report, hasNewerInput) },
      {
        message: hasNewerInput
          ? 'Отчёт отправлен. Более поздние изменения остались в черновике.'
          : 'Сохранено выполнение тренировки.',
      },
    )
    if (!hasNewerInput) this.showCard(report)
    this.readAgain(report)
  }

  private async settleFailure(
    report: SessionReport,
    unsent: readonly PendingSyncAction[],
    error: unknown,
  ): Promise<void> {
    const reason = toFriendlyError(error)
    const confirmedCount = report.blocks.length - unsent.length
    if (isRefusal(error)) {
      const isConflict = error.statusCode === 409
      if (isConflict && (await this.sendAnew(report, unsent))) return
      report.operation.end({}, { error: isConflict ? getExecutionConflictText() : reason })
      if (confirmedCount > 0) this.readAgain(report)
      return
    }
    const message =
      confirmedCount > 0
        ? `Часть тренировки сохранена: ${confirmedCount}. Остальное добавлено в офлайн-очередь.`
        : 'Сервер недоступен. Тренировка сохранена локально.'
    const failed = unsent.map(action => ({ ...action, attempts: 1, lastError: reason }))
    this.keep(report, failed, message, REST_NOT_QUEUED)
  }

  /**
   * The coach may have called the session off while the athlete was writing: the report waits for it. One that is on
   * again takes the report as it stands. False when the refusal has another reason, or none can be found.
   */
  private async sendAnew(report: SessionReport, unsent: readonly PendingSyncAction[]): Promise<boolean> {
    const { api, isCurrent } = report.operation.owner
    const days = new ServerDayRecords(api)
    const renewed = await Promise.all(unsent.map(action => rebaseReport(action, days))).catch(() => [])
    const blocks = renewed.flatMap(action => action ?? [])
    if (!isCurrent()) return true
    if (blocks.length === 0) return false
    if (blocks.some(({ status }) => status === 'invalid')) {
      this.keep(report, blocks, SESSION_CANCELLED, REPORT_NOT_QUEUED)
    } else {
      await this.send({ ...report, blocks })
    }
    return true
  }

  /** All of them or none: half a report in the queue would refuse the repeat that is asked for. */
  private keep(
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
    report.operation.end({ queue, ...this.endEditing(report) }, { message })
    this.showCard(report)
  }

  /** By then the athlete may be editing the report of another session, which stays open. */
  private endEditing({ sessionKey }: SessionReport, hasNewerInput = false): Partial<AppState> {
    const { executionEditSessionKey: edited } = this.app.state
    const isOther = edited !== null && edited !== sessionKey
    return isOther ? {} : { executionEditSessionKey: hasNewerInput ? sessionKey : null }
  }

  /** A card is long, and its button the last thing in it: what has become of the report stands at its head. */
  private showCard({ operation, sessionKey }: SessionReport): void {
    const { deferredTrainingRender, root } = this.app
    if (!operation.isInView() || deferredTrainingRender) return
    const card = root.querySelector<HTMLElement>('[data-execution-session-key][open]')
    if (card?.dataset['executionSessionKey'] !== sessionKey) return
    card.scrollIntoView()
    letBeSeen(card)
  }

  /** The question without an answer stands far above the button that asks for one. */
  private showQuestion(): void {
    const answer = '[data-execution-session-key][open] [data-diary-completion]'
    leadIntoMiddle(this.app.root.querySelector<HTMLElement>(answer))
  }

  private readAgain({ blocks, operation }: SessionReport): void {
    if (!operation.isInView()) return
    const { app } = this
    const plan = getAssignedPlanById(app.state, String(blocks[0]?.body['assignedPlanId']))
    app.reads.refreshTrainingData({
      ...(plan && { athleteId: plan.athleteId, entryDate: plan.day.dayDate }),
      domains: ['execution', 'diary'],
      force: true,
    })
  }
}
