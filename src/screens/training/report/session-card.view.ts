import {
  getDeviceWorkoutLinksForDate,
  getDeviceWorkoutsForDate,
} from '../../../lib/device-health/day/device-health-day'
import { html, type Markup } from '../../../lib/markup'
import { getSessionExecution, listIdsDoneByDevice } from '../../../lib/training/day/block-executions'
import { getExecutionDayStatusLabel } from '../../../lib/training/day/execution-status'
import { isDayLoaded } from '../../../lib/training/day-coverage'
import { formatWorkCount } from '../../../lib/training/plans/plan-rows'
import { athleteExecutionSessionKey } from '../../../lib/training/report/execution-session-key'
import { withQueuedReports } from '../../../lib/training/report/queued-reports'
import { getExecutionResultForBlock } from '../../../lib/training/training-records'
import type { AssignedBlock, AssignedPlan, AssignedSession } from '../../../types/training'
import { disableWhileBusy, renderSaveLabel } from '../../common/busy-controls'
import { describeMissingResults, type LoadingState } from '../../common/not-loaded.view'
import type { AppState } from '../../common/state'
import { queueRecoveryHint } from '../../outbox/queue-texts'
import {
  type DeviceWorkoutsOfDay,
  renderAthleteSessionDeviceWorkoutLinkSelect,
} from '../device-workout-links.view'
import { renderAthleteCoachResponsesForSession } from '../results/coach-responses.view'
import { renderExecutionBlockForm } from './block-report-form.view'
import { renderAthleteSessionDiaryEditor } from './diary-editor.view'
import { getReportVersion, isDraftOutdated } from './report-version'
import {
  getSessionReportState,
  hasReportDraft,
  REPORT_STATUSES,
  type SessionReportState,
  type SessionReportStatus,
} from './session-report-state'

export type SessionCardState = Pick<
  AppState,
  'data' | 'executionEditSessionKey' | 'executionOpenSessionKey' | 'isBusy' | 'queue' | 'session'
> &
  LoadingState

export interface SessionCardOptions extends Partial<DeviceWorkoutsOfDay> {
  /**
   * True for a past day or a plan that is no longer assigned. The card then shows the data of the server and
   * can't be changed, unless it has a refused report or a draft.
   */
  isHistorical?: boolean
}

/**
 * Renders a session card: the collapsible card in which an athlete reports one training session. At most one
 * card is open, and only this one has its content rendered.
 */
export function renderAthleteExecutionSession(
  state: SessionCardState,
  plan: AssignedPlan,
  session: AssignedSession,
  options: SessionCardOptions = {},
): Markup {
  const key = athleteExecutionSessionKey(state, plan, session)
  const report = getSessionReportState(state, plan, session)
  const isOpen = key === state.executionOpenSessionKey
  const status = REPORT_STATUSES[report.status]
  const isExpected = isReportExpected(session, report)
  const isUnsent = report.status === 'refused' || report.status === 'draft'
  // Doesn't mark an unsent report of a past day as archived, because it can still be changed. Always marks a
  // plan that the coach has removed, because the athlete must not continue the training.
  const isArchived = options.isHistorical && (isRemoved(plan) || !isUnsent)
  const isKnown =
    report.status !== 'empty' || isDayLoaded(state, plan.athleteId, plan.day.dayDate, 'execution')
  return html`<details class="card session-card" ${isOpen && 'open'} data-execution-session
    data-execution-session-key="${key}" data-execution-session-id="${session.id}"
  >
    <summary><span>
      <strong>${session.name}</strong>
      <small>${formatWorkCount(session.blocks)}${isExpected && html` · <span class="chip ${status.tone}">${isArchived && 'Архив · '}${isKnown ? status.text : describeMissingResults(state)}</span>`}</small>
    </span></summary>
    <div class="stack" data-execution-session-content>${
      isOpen && renderContent(state, plan, session, { ...options, key, report })
    }</div>
  </details>`
}

/** True if the session has blocks, or an old report or draft, which must stay visible. */
function isReportExpected({ blocks }: AssignedSession, { status }: SessionReportState): boolean {
  return blocks.length > 0 || status !== 'empty'
}

/** True if the coach has removed the plan. */
function isRemoved({ status }: AssignedPlan): boolean {
  return status === 'archived'
}

interface OpenCard extends SessionCardOptions {
  key: string
  report: SessionReportState
}

function renderContent(
  state: SessionCardState,
  plan: AssignedPlan,
  session: AssignedSession,
  card: OpenCard,
): Markup {
  const { key, report } = card
  const isRefused = report.status === 'refused'
  const isQueued = report.queued.some(({ status }) => status !== 'invalid')
  // Lets the athlete finish a refused report or a draft of a past session.
  const isHistorical = card.isHistorical && !isRefused && !hasReportDraft(state, plan, session)
  const isEdited = state.executionEditSessionKey === key
  const isLocked = isHistorical || isQueued || (report.isSaved && !isEdited)
  const { athleteId, day } = plan
  const options = {
    deviceWorkouts: card.deviceWorkouts ?? getDeviceWorkoutsForDate(state, athleteId, day.dayDate),
    deviceWorkoutLinks:
      card.deviceWorkoutLinks ?? getDeviceWorkoutLinksForDate(state, athleteId, day.dayDate),
    isLocked,
    // The version of the server's report, even if the form shows a queued one.
    knownVersion: getReportVersion(state, plan, session),
  }
  const isOutdated = report.queued.length === 0 && isDraftOutdated(state, plan, session)
  // Shows a refused report only if the server has no complete report of the session. It can have one from
  // another device.
  const isQueueShown = isQueued || (isRefused && !report.isSaved)
  const shownState = isQueueShown && !isHistorical ? withQueuedReports(state, plan, report.queued) : state
  const blocks =
    report.isSaved || (card.isHistorical && isRefused)
      ? listReportedBlocks(state, plan, session, report)
      : session.blocks
  const {
    blocks: executions,
    isCorrected,
    status: outcome,
  } = getSessionExecution(shownState, plan, session.id)
  // `isCorrected` is only true if the correction has changed how much of the session was done.
  const hasCorrection = executions.some(({ source }) => source === 'correction')
  const idsDoneByDevice = executions.flatMap(listIdsDoneByDevice)
  return html`
    ${isRemoved(plan) && (isQueued || !isHistorical) && html`<p class="note is-warning" role="status">Тренер убрал эту тренировку: выполнять её не нужно. Отчёт о том, что уже сделано, можно отправить.</p>`}
    ${isLocked && !isHistorical && !isQueued && renderSavedNote(key, report.status)}
    ${isOutdated && renderOutdatedNote(isLocked)}
    ${report.queued.length > 0 && renderQueuedNote(report)}
    ${report.isPartlySaved && report.queued.length === 0 && html`<p class="note is-partial" role="status">Сохранена только часть тренировки. Черновик оставшихся данных доступен ниже.</p>`}
    ${hasCorrection && html`<p class="note" role="status">Тренер исправил отчёт${isCorrected && `: ${getExecutionDayStatusLabel(outcome).toLowerCase()}`}.</p>`}
    ${blocks.map(block =>
      renderExecutionBlockForm(
        { block, plan, sessionId: session.id, sessionName: session.name },
        getExecutionResultForBlock(shownState, plan.id, block.id),
        { ...options, idsDoneByDevice },
      ),
    )}
    ${renderAthleteSessionDeviceWorkoutLinkSelect(plan, session, options)}
    ${renderAthleteCoachResponsesForSession(state, plan, session)}
    ${
      isReportExpected(session, report)
        ? renderAthleteSessionDiaryEditor(shownState, plan, session, isLocked)
        : html`<p class="muted">В этой тренировке нет заданий: отчёт не нужен.</p>`
    }
    ${!isLocked && blocks.length > 0 && renderSaveButton(state, key, report.isSaved)}`
}

/**
 * Renders the button to edit a saved report. The text is only for screen readers if the heading of the card
 * already shows that the report is saved. With a draft or a refused report, the heading shows that instead.
 */
function renderSavedNote(key: string, status: SessionReportStatus): Markup {
  const isDraft = status === 'draft'
  const isInHeading = status === 'saved'
  return html`<div class="note ${isInHeading ? 'is-button' : 'is-good'}" role="status">
    <strong class="${isInHeading && 'visually-hidden'}">Отчёт по тренировке сохранён</strong>
    <p class="${!isDraft && 'visually-hidden'}">${
      isDraft
        ? 'Более поздние изменения ещё не отправлены: они остались в черновике.'
        : 'Другие тренировки заполняются отдельно.'
    }</p>
    <button class="text-action" type="button" data-execution-edit-session="${key}">Редактировать отчёт</button>
  </div>`
}

function renderOutdatedNote(isLocked: boolean): Markup {
  return html`<p class="note is-warning" role="status">Пока вы заполняли форму, появился более новый отчёт этой тренировки. ${
    isLocked
      ? 'Он показан ниже, ваши ответы остались в черновике.'
      : 'Ваши ответы остались; сохранение заменит новый отчёт. Чтобы увидеть его, сбросьте черновик.'
  }</p>`
}

/**
 * Returns the blocks that were reported or have a queued report. Leaves out the others, because the
 * adaptation of that day may have removed them.
 */
function listReportedBlocks(
  state: SessionCardState,
  plan: AssignedPlan,
  { blocks }: AssignedSession,
  { queued }: SessionReportState,
): AssignedBlock[] {
  return blocks.filter(
    ({ id }) =>
      queued.some(({ body }) => body['assignedBlockId'] === id) ||
      getExecutionResultForBlock(state, plan.id, id) !== null,
  )
}

function renderQueuedNote({ status, queued }: SessionReportState): Markup {
  const { text, tone } = REPORT_STATUSES[status]
  const [refused] = queued.filter(action => action.status === 'invalid')
  const reason = refused
    ? refused.isSessionCancelled
      ? 'Тренировка снова в плане. Отчёт остался на телефоне таким, каким вы его написали.'
      : queueRecoveryHint(refused)
    : 'Отчёт этой тренировки сохранён на телефоне. Сначала завершите его отправку; статус доступен в профиле.'
  return html`<div class="note ${tone}" role="status">
    <strong class="${!refused && 'visually-hidden'}">${text}</strong>
    <p>${reason}</p>
    ${refused?.isSessionCancelled && html`<button class="primary-action" type="button" data-queue-retry="${refused.id}">Отправить отчёт</button>`}
  </div>`
}

function renderSaveButton(state: SessionCardState, key: string, isSaved: boolean): Markup {
  const label = isSaved ? 'Сохранить изменения тренировки' : 'Сохранить тренировку'
  return html`<div class="stack session-save ${isSaved && 'is-at-hand'}">
    <button class="primary-action" type="button" data-execution-save-session ${disableWhileBusy(state.isBusy)}>${renderSaveLabel(key, label)}</button>
  </div>`
}
