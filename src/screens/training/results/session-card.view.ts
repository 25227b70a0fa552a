/*
 * Draws one training session as a collapsible card whose status chip, notes and controls follow
 * from the state of its report. The head is drawn for every card, while the content is built just
 * for the card whose key equals `executionOpenSessionKey`. Inside the open card a single decision,
 * locked or editable, is passed on to the block forms, the workout link and the diary, and it also
 * decides whether there is a save button.
 */
import { html, type Markup } from '../../../lib/markup'
import { athleteExecutionSessionKey } from '../../../lib/training/execution-session-key'
import { formatAthleteExerciseCount } from '../../../lib/training/plan-rows'
import { getExecutionResultForBlock } from '../../../lib/training/training-records'
import type { AssignedPlan, AssignedSession } from '../../../types/training'
import { lockWhileBusy, renderSaveLabel } from '../../common/busy-controls'
import type { AppState } from '../../common/state'
import { type DayWorkouts, renderAthleteSessionDeviceWorkoutLinkSelect } from '../device-workout-links.view'
import { renderAthleteSessionDiaryEditor } from '../report/diary-editor.view'
import { renderExecutionBlockForm } from '../report/fact-form.view'
import {
  getSessionReportState,
  REPORT_STATUSES,
  type SessionReportState,
  type SessionReportStatus,
  withQueuedReports,
} from '../report/session-report-state'
import { renderAthleteCoachResponsesForSession } from './coach-answers.view'

/**
 * Names the parts of the app state that a card depends on, so a caller can pass less than the
 * whole state.
 */
export type SessionCardState = Pick<
  AppState,
  | 'data'
  | 'executionEditSessionKey'
  | 'executionOpenSessionKey'
  | 'isBusy'
  | 'queue'
  | 'savingKey'
  | 'session'
>

export interface SessionCardOptions extends DayWorkouts {
  /** A day gone by, or a plan that counts no more: what the server holds, and nothing to change. */
  isHistorical: boolean
}

/** One session that an athlete reports. Only the open card is built, and one at most is open. */
export function renderAthleteExecutionSession(
  state: SessionCardState,
  plan: AssignedPlan,
  session: AssignedSession,
  options: SessionCardOptions,
): Markup {
  // This key ties the card to the state: it is compared with the open and the edited session, and
  // it is written into the markup, where the click handlers read it back.
  const key = athleteExecutionSessionKey(state, plan, session)
  const report = getSessionReportState(state, plan, session)
  const isOpen = key === state.executionOpenSessionKey
  // A block without exercises counts as one task. Blocks with 3 exercises, an empty list and no
  // list give 3 + 1 + 1 = 5. With `??` instead of `||` the empty list would count as 0.
  const taskCount = session.blocks.reduce((count, { exercises }) => count + (exercises?.length || 1), 0)
  const status = REPORT_STATUSES[report.status]
  return html`<details class="card session-card" ${isOpen && 'open'} data-execution-session
    data-execution-session-key="${key}" data-execution-session-id="${session.id}"
  >
    <summary><span>
      <strong>${session.name}</strong>
      <small>${formatAthleteExerciseCount(taskCount)}</small>
      <span class="chip ${status.tone}">${options.isHistorical && 'Архив · '}${status.text}</span>
    </span></summary>
    <div class="stack" data-execution-session-content>${
      isOpen && renderContent(state, plan, session, { ...options, key, report })
    }</div>
  </details>`
}

/**
 * Hands the key and the report state from the head to the content, so both show the same status
 * without working it out twice.
 */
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
  const { isHistorical, key, report } = card
  const isQueued = report.queued.length > 0
  const isEdited = state.executionEditSessionKey === key
  // A saved report is locked until the edit button puts this card's key into
  // `executionEditSessionKey`. A queued report stays locked even then, because its sending has to
  // finish first. A historical card can't be unlocked at all.
  const isLocked = isHistorical || isQueued || (report.isSaved && !isEdited)
  const options = { ...card, isLocked }
  // A report still waiting in the queue is laid over the stored results, so the athlete sees the
  // answers just given. A historical card shows the state as it is.
  const shown = isHistorical ? state : withQueuedReports(state, plan, report.queued)
  // The conditions of the first note leave one case: saved and not being edited. It therefore
  // never appears together with the queued note.
  return html`
    ${isLocked && !isHistorical && !isQueued && renderSavedNote(key, report.status)}
    ${isQueued && renderQueuedNote(report.status)}
    ${report.isPartlySaved && !isQueued && html`<p class="note is-partial" role="status">Сохранена только часть тренировки. Черновик оставшихся данных доступен ниже.</p>`}
    ${session.blocks.map(block =>
      renderExecutionBlockForm(
        { block, plan, sessionName: session.name },
        getExecutionResultForBlock(shown, plan.id, block.id),
        options,
      ),
    )}
    ${renderAthleteSessionDeviceWorkoutLinkSelect(plan, session, options)}
    ${renderAthleteCoachResponsesForSession(state, plan, session)}
    ${renderAthleteSessionDiaryEditor(shown, plan, session, isLocked)}
    ${!isLocked && session.blocks.length > 0 && renderSaveButton(state, key, report.isSaved)}`
}

/**
 * A report can be saved and still have status 'draft', when answers were changed after the save.
 * The text then says that those changes have not been sent.
 */
function renderSavedNote(key: string, status: SessionReportStatus): Markup {
  return html`<div class="note is-good" role="status">
    <strong>Отчёт по тренировке сохранён</strong>
    <p>${
      status === 'draft'
        ? 'Более поздние изменения ещё не отправлены: они остались в черновике.'
        : 'Другие тренировки заполняются отдельно.'
    }</p>
    <button class="secondary-action" type="button" data-execution-edit-session="${key}">Редактировать отчёт</button>
  </div>`
}

/**
 * Takes text and tone from the same table as the chip in the head, so the two agree. Status
 * 'refused' adds a paragraph that sends the athlete to the queue in the profile.
 */
function renderQueuedNote(status: SessionReportStatus): Markup {
  const { text, tone } = REPORT_STATUSES[status]
  return html`<div class="note ${tone}" role="status">
    <strong>${text}</strong>
    <p>Отчёт этой тренировки сохранён на телефоне. Сначала завершите его отправку; статус доступен в профиле.</p>
    ${status === 'refused' && html`<p>Сервер не принял запись. Откройте список отправки в профиле, чтобы проверить причину и исправить её.</p>`}
  </div>`
}

/**
 * `isSaved` is true here just while a saved report is being edited, since a saved card is
 * otherwise locked and has no save button.
 */
function renderSaveButton(state: SessionCardState, key: string, isSaved: boolean): Markup {
  const label = isSaved ? 'Сохранить изменения тренировки' : 'Сохранить тренировку'
  return html`<button class="primary-action" type="button" data-execution-save-session ${lockWhileBusy(state.isBusy)}>${renderSaveLabel(state, key, label)}</button>`
}
