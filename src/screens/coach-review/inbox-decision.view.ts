/*
 * Renders what the coach has answered to a report and, when needed, the form for the next answer.
 * The status of the signal decides whether the form is needed, while a matching draft can keep it
 * on the page and fill it in. The stored answers become cards, with a notice before them if an
 * answer is still queued. The form sends its context in hidden inputs, so the submitted data says
 * which report, plan and blocks it refers to.
 */
import type { CoachAnswer, CoachDiaryInboxSignal } from '../../lib/coach-review/inbox'
import { formatDateTime } from '../../lib/dates'
import { COACH_DIARY_RESPONSE_DECISIONS } from '../../lib/diary/coach-diary-response'
import { COACH_DIARY_RESPONSE_DECISION_LABELS } from '../../lib/diary/diary-labels'
import { isPainReadByCoach, serializeRestriction } from '../../lib/diary/reported-restriction'
import { html, type Markup } from '../../lib/markup'
import type { AthleteSessionDiary } from '../../types/diary'
import { disableWhileBusy, renderSaveLabel } from '../common/busy-controls'
import type { CoachDiaryResponseDraft } from '../common/state'

const MAX_RESPONSE_LENGTH = 2000

/**
 * Renders the coach responses to a report, and the form for a new one if it is needed. The form also stays if
 * the coach has begun to type, even if a new report or another coach's response arrives meanwhile.
 */
export function renderCoachInboxDecisionArea(
  signal: CoachDiaryInboxSignal,
  isBusy: boolean,
  draft: CoachDiaryResponseDraft | null,
): Markup {
  const { response, responseEntry: entry, status } = signal
  // The draft is compared with all reports of the signal, not just the current source. If a draft
  // was begun for `report-run` and `report-squat` then becomes the source, the draft still matches
  // as long as both ids are in the list. A draft for another signal is ignored, so its text can't
  // show up here.
  const isDraftForSignal = draft !== null && signal.executionResultIds.includes(draft.sourceExecutionResultId)
  const signalDraft = isDraftForSignal ? draft : null
  const isOpen = status === 'needs_response' || status === 'informational'
  // For a signal that isn't open, only typed text keeps the form. A draft with a chosen decision
  // and an empty message doesn't.
  const form = (isOpen || signalDraft?.message) && renderResponseForm(signal, isBusy, signalDraft)
  // Stands in for the optional list `answers`. Here the status tells whether the athlete has read
  // the response, since there is no `isRead` to take it from.
  const latestAnswer = entry && response ? [{ entry, response, isRead: status === 'acknowledged' }] : []
  // `??` falls back only if the list is missing. An empty list is respected and gives no cards.
  const answers = (signal.answers ?? latestAnswer).map(answer => renderCoachResponse(answer, signal.diary))
  const decisions = html`${status === 'response_queued' && QUEUED}${answers}`
  // If a new response is needed, the form comes first. Otherwise the older responses would seem to refer to
  // the current report.
  return isOpen ? html`${form}${decisions}` : html`${decisions}${form}`
}

/**
 * Defined below the function that uses it, which works because that function runs only after the
 * module has been evaluated.
 */
const QUEUED = html`<section class="card">
  <header class="card-head">
    <p class="kicker">Решение тренера</p>
    <h3>Ожидает отправки</h3>
  </header>
  <p>Ответ сохранён в офлайн-очереди и будет отправлен спортсмену после восстановления связи.</p>
</section>`

/**
 * The heading depends on the diary as it is now. If `isPainReadByCoach` is false for the response,
 * the card is labelled as a decision made before the new report.
 */
function renderCoachResponse({ entry, isRead, response }: CoachAnswer, diary: AthleteSessionDiary): Markup {
  return html`<section class="card">
    <header class="card-head">
      <p class="kicker">${isPainReadByCoach(response, diary) ? 'Решение тренера' : 'Решение до нового отчёта'}</p>
      <h3>${COACH_DIARY_RESPONSE_DECISION_LABELS[response.decision]}</h3>
      ${
        isRead
          ? html`<span class="chip is-good">Ознакомился</span>`
          : html`<span class="chip is-watch">Ждём ознакомления</span>`
      }
    </header>
    <p class="quote">${response.message}</p>
    <small>${entry.coachName} · ${formatDateTime(entry.updatedAt)}</small>
    <p class="muted">План не изменён автоматически. Корректировка плана выполняется тренером отдельно.</p>
  </section>`
}

/**
 * Renders the response form. Its input is also stored as a form draft, so that it is still there after a
 * restart.
 */
function renderResponseForm(
  signal: CoachDiaryInboxSignal,
  isBusy: boolean,
  draft: CoachDiaryResponseDraft | null,
): Markup {
  const restriction = serializeRestriction(signal.diary.restriction)
  // The block ids become repeated inputs with the same name, so a session with two blocks submits
  // two `assignedBlockIds` values. Read them with `getAll`, as `get` returns just the first.
  // `knownVersion` holds the restriction as it was when this form was rendered.
  const hidden = [
    ['athleteId', signal.athleteId],
    ['assignedPlanId', signal.assignedPlanId],
    ['entryDate', signal.trainingDate],
    ['scope', 'tasks'],
    ['sourceExecutionResultId', signal.sourceExecutionResultId],
    ['knownVersion', restriction],
    ...signal.assignedBlockIds.map(id => ['assignedBlockIds', id]),
  ]
  // The form carries all report ids, separated by spaces, while the hidden input names the single
  // source report. Without a draft no decision is checked, and `required` makes the browser ask
  // for one before it submits.
  return html`<form class="card" data-coach-diary-form data-coach-inbox-response-form="${signal.executionResultIds.join(' ')}" data-shown-restriction="${restriction}">
    ${hidden.map(([name, value]) => html`<input type="hidden" name="${name}" value="${value}">`)}
    <header class="card-head">
      <p class="kicker visually-hidden">Решение тренера</p>
      <h3>Что делать дальше?</h3>
    </header>
    <fieldset class="options">
      <legend class="visually-hidden">Выберите действие</legend>
      ${COACH_DIARY_RESPONSE_DECISIONS.map(
        decision =>
          html`<label class="check"><input type="radio" name="decision" value="${decision}" required ${decision === draft?.decision && 'checked'}> <span>${COACH_DIARY_RESPONSE_DECISION_LABELS[decision]}</span></label>`,
      )}
    </fieldset>
    <label>Ответ спортсмену<textarea name="notes" rows="5" maxlength="${MAX_RESPONSE_LENGTH}" required placeholder="Коротко напишите, что спортсмену делать дальше">${draft?.message}</textarea></label>
    <p class="muted">План не меняется автоматически. Любую корректировку тренер подтверждает отдельно.</p>
    <button class="primary-action" ${disableWhileBusy(isBusy)}>${renderSaveLabel('coach-answer', 'Отправить спортсмену', 'Отправка...')}</button>
  </form>`
}
