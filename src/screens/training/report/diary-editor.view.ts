/*
 * Builds the HTML of the session diary from one of two sources: the athlete's stored draft, or the
 * saved note of the session if there is no draft or the diary is locked. The chosen text is parsed
 * once, and the question renderers below turn the parsed answers into pressed buttons, selected
 * options and field values. After that the markup itself holds the answers: the reading code finds
 * them again through the `data-diary-*` attributes, so attribute names and option values must
 * match on both sides. Values that have no visible field, such as the known version, travel as
 * data attributes of the section.
 */
import { readinessLocale } from '../../../lib/copy-language'
import { formatDateTime } from '../../../lib/dates'
import {
  getAthleteSessionDiaryComment,
  parseAthleteSessionDiary,
} from '../../../lib/diary/athlete-session-diary'
import {
  ATHLETE_DIARY_BLOCKER_LABELS,
  ATHLETE_DIARY_BODY_AREA_LABELS,
  ATHLETE_DIARY_COMPLETION_LABELS,
  ATHLETE_DIARY_RESTRICTION_CHANGE_LABELS,
  ATHLETE_DIARY_RESTRICTION_IMPACT_LABELS,
  ATHLETE_DIARY_SIDE_LABELS,
  ATHLETE_DIARY_SUCCESS_LABELS,
} from '../../../lib/diary/diary-labels'
import {
  formatAnsweredRestriction,
  formatAthleteDiaryRpeDescription,
  formatExecutionSessionDiaryName,
} from '../../../lib/diary/diary-texts'
import { html, type Markup } from '../../../lib/markup'
import { numberInput } from '../../../lib/number-fields'
import { readinessCopy } from '../../../lib/readiness/readiness.copy'
import { isoToLocalDateTime } from '../../../lib/reported-time'
import { getSessionExecutions } from '../../../lib/training/day/block-executions'
import { getQueuedReports } from '../../../lib/training/report/queued-reports'
import { getExecutionSessionStoredNote } from '../../../lib/training/report/session-notes'
import {
  FORM_DRAFT_MEMORY_WARNING,
  getCapturedDraftSessionRevision,
  hasMemoryOnlyFormDraft,
  loadFormDraft,
} from '../../../storage/form-drafts'
import { loadAthleteSessionDiaryDraft } from '../../../storage/session-diary-drafts'
import type { AthleteSessionDiary } from '../../../types/diary'
import type { AssignedPlan, AssignedSession } from '../../../types/training'
import type { AppState } from '../../common/state'
import { DIARY_DRAFT_STORED, getSessionDiaryDraftScope } from '../workflow-drafts'
import { getReportVersion } from './report-version'
import { REPORT_STATUSES } from './session-report-state'

/**
 * The editor needs just these parts of the app state. The queue and the signed-in user decide
 * which report status is shown.
 */
type State = Pick<AppState, 'data' | 'queue' | 'session'>

/**
 * The status of a saved diary. Hidden in a locked diary, because the heading of the session card already
 * shows that the report is saved.
 */
const SENT_MESSAGE = 'Отправлено'

/**
 * Renders the diary of a session: five short questions about how it went. A locked diary shows the saved
 * report and ignores any draft. Its questions without an answer are only for screen readers.
 */
export function renderAthleteSessionDiaryEditor(
  state: State,
  plan: AssignedPlan,
  session: AssignedSession,
  isLocked: boolean,
): Markup {
  // The same scope must be used for the diary text, its form draft and the memory check below, or
  // they would describe different drafts.
  const scope = getSessionDiaryDraftScope(state, plan, session.id)
  // Null stands for "no draft" in all the choices below, so a locked diary takes the same path as
  // an unlocked one without a draft.
  const draft = isLocked ? null : loadAthleteSessionDiaryDraft(scope)
  // Extra form state that the diary text does not contain, such as `completionChosen` and
  // `openChoices`. It is an empty object if the draft has no such state; every lookup then gives
  // undefined, and the completion counts as chosen, because only an explicit false clears it.
  const saved = draft === null ? null : (loadFormDraft(scope) ?? {})
  // Only null falls back to the saved note. A draft with an empty text is still a draft and hides
  // the saved answers.
  const text = draft ?? getExecutionSessionStoredNote(state, plan.id, session)
  const diary = parseAthleteSessionDiary(text)
  const isInMemoryOnly = draft !== null && hasMemoryOnlyFormDraft(scope)
  const draftStatus = isInMemoryOnly ? FORM_DRAFT_MEMORY_WARNING : DIARY_DRAFT_STORED
  // A draft takes precedence over the state of the report: while one exists, the status says where
  // the draft is stored, not whether an earlier report was sent.
  const status = draft === null ? describeReportStatus(state, plan, session, diary) : draftStatus
  // Selects the completion that results from a coach's correction. The athlete's earlier answer would undo
  // the correction if the athlete changes the report.
  const execution = getSessionExecutions(state, plan).find(({ session: { id } }) => id === session.id)
  // Only the completion is taken from the corrected diary. The other answers still come from
  // `diary`, and a draft keeps its own completion.
  const diaryWithCorrection = draft === null && execution?.isCorrected ? execution.diary : diary
  // Selects no answer if the athlete has not answered the first question yet. The draft then contains a
  // default, which must not look like an answer.
  const completion = saved?.['completionChosen'] === false ? null : diaryWithCorrection?.completion
  // Read from the text itself, so that it does not depend on whether the text could be parsed as a
  // diary.
  const comment = getAthleteSessionDiaryComment(text)
  const { actualStartedAt, actualDurationMinutes, scheduleChanged, actualRpe } = diary ?? {}
  // Compares with null instead of testing for truth, because false is an answer too. If only
  // `scheduleChanged` is given and is false, the result is true and a locked diary still shows the
  // question.
  const hasLoadAnswer = [actualStartedAt, actualDurationMinutes, scheduleChanged, actualRpe].some(
    answer => (answer ?? null) !== null,
  )

  // Conditions such as `isLocked && 'disabled'` rely on `html` to render false as nothing. Without
  // a diary, the fourth question shows "none" as pressed, so in a locked diary it counts as
  // answered only if a diary exists.
  return html`
    <section class="athlete-session-diary lines ${isLocked && 'is-disabled'}" data-athlete-session-diary
      data-diary-owner-user-id="${scope.ownerUserId}"
      data-diary-api-base-url="${scope.apiBaseUrl}"
      data-diary-athlete-id="${plan.athleteId}"
      data-diary-day="${plan.day.dayDate}"
      data-diary-assigned-plan-id="${plan.id}"
      data-diary-session-id="${session.id}"
      data-diary-known-version="${String(saved?.['knownVersion'] ?? getReportVersion(state, plan, session))}"
      data-diary-session-status-revision="${getCapturedDraftSessionRevision(saved, String(session.statusRevision ?? 0))}"
      data-diary-own-ticks="${String(saved?.['ownTicks'] ?? '')}"
      data-diary-released-completion="${String(saved?.['releasedCompletion'] ?? '')}"
      data-diary-acknowledged-responses="${JSON.stringify(diary?.acknowledgedCoachResponseIds ?? [])}"
      data-diary-original-start="${diary?.actualStartedAt}">
      <header class="card-head">
        <h3>Дневник тренировки</h3>
        <strong class="visually-hidden">${formatExecutionSessionDiaryName(session.name)}</strong>
        <p class="visually-hidden">Короткие ответы и один свободный комментарий для тренера.</p>
      </header>
      <p class="muted ${isLocked && status === SENT_MESSAGE && 'visually-hidden'} ${isInMemoryOnly && 'is-warning'}" role="status" data-diary-draft-status>${status}</p>
      ${!isLocked && renderDiscardButton(draft !== null)}
      <fieldset class="${hideIfUnanswered(isLocked, Boolean(completion))}" ${isLocked && 'disabled'}>
        ${renderQuestion('1 · Выполнение', 'Как прошла тренировка?')}
        ${renderChoices('data-diary-completion', ATHLETE_DIARY_COMPLETION_LABELS, [completion])}
      </fieldset>
      <fieldset class="${hideIfUnanswered(isLocked, hasLoadAnswer)}" ${isLocked && 'disabled'}>${renderLoad(diary, String(saved?.['invalidMinutes'] ?? ''), isLocked)}</fieldset>
      <fieldset class="${hideIfUnanswered(isLocked, Boolean(diary?.successfulAspects.length))}" ${isLocked && 'disabled'}>
        ${renderQuestion('3 · Результат', 'Что получилось?')}
        <small>Можно отметить несколько пунктов.</small>
        ${renderChoices('data-diary-success', ATHLETE_DIARY_SUCCESS_LABELS, diary?.successfulAspects ?? [])}
      </fieldset>
      <fieldset class="${hideIfUnanswered(isLocked, diary !== null)}" ${isLocked && 'disabled'}>
        ${renderQuestion('4 · Отклонения', 'Что помешало выполнить всё?')}
        ${renderChoices('data-diary-blocker', ATHLETE_DIARY_BLOCKER_LABELS, diary?.blockers ?? ['none'])}
        ${renderRestriction(diary, String(saved?.['openChoices'] ?? '').split(' '), isLocked)}
      </fieldset>
      <fieldset class="${hideIfUnanswered(isLocked, comment !== '')}" ${isLocked && 'disabled'}>
        <p class="kicker">5 · Комментарий</p>
        <label>Что важно знать тренеру?
          <textarea rows="4" maxlength="2000" placeholder="Что получилось, что было тяжело, самочувствие после" data-execution-session-notes>${comment}</textarea>
        </label>
        ${isLocked && html`<p class="quote" aria-hidden="true">${comment}</p>`}
      </fieldset>
    </section>
  `
}

/** Returns the class that hides a question without an answer in a locked diary. */
function hideIfUnanswered(isLocked: boolean, isAnswered: boolean): string | false {
  // In an unlocked diary this is false for each question, so that the athlete can see and answer
  // all of them.
  return isLocked && !isAnswered && 'visually-hidden'
}

/** Returns the texts that are shown for the selected RPE. */
export function getDiaryRpeTexts(rpe: number | null): { value: string; description: string } {
  // For example, 7 gives the value "7 / 10" and the description for 7, while null gives a dash and
  // a hint.
  return rpe === null
    ? { value: '—', description: readinessCopy[readinessLocale()].rpeHint }
    : { value: `${rpe} / 10`, description: formatAthleteDiaryRpeDescription(rpe) }
}

/**
 * Describes the report when there is no draft. A queued report wins over a saved diary, because it
 * has not reached the server yet.
 */
function describeReportStatus(
  { queue, session: { user } }: State,
  plan: AssignedPlan,
  session: AssignedSession,
  diary: AthleteSessionDiary | null,
): string {
  // Reports are queued for single blocks, not for sessions, so the session is found through the
  // ids of its blocks.
  const blockIds = session.blocks.map(({ id }) => id)
  const [queued] = getQueuedReports(queue, user?.id, plan.id, blockIds)
  // Only the first queued report decides. If it is waiting and a second one is invalid, the status
  // is still "queued".
  if (queued) return REPORT_STATUSES[queued.status === 'invalid' ? 'refused' : 'queued'].text
  // The editor compares the status with this constant to hide it in a locked diary, so both places
  // must use the same text.
  return diary ? SENT_MESSAGE : 'не заполнено'
}

/**
 * The button is part of an unlocked diary even without a draft, but is then hidden.
 */
function renderDiscardButton(hasDraft: boolean): Markup {
  return html`<button class="text-action" type="button" data-discard-session-diary-draft ${!hasDraft && 'hidden'}>Сбросить черновик дневника</button>`
}

/**
 * Returns a legend, which names the group of answers only if it is the first legend directly
 * inside its fieldset.
 */
function renderQuestion(step: string, question: string): Markup {
  return html`<legend><span class="kicker">${step}</span> ${question}</legend>`
}

/**
 * Renders the second question. `invalidMinutes` is the typed duration that the diary could not
 * take over; it is shown only if the diary has no duration, so that the athlete can correct it.
 */
function renderLoad(diary: AthleteSessionDiary | null, invalidMinutes: string, isLocked: boolean): Markup {
  const copy = readinessCopy[readinessLocale()]
  // The defaults turn missing fields, and a missing diary, into null. An undefined value would
  // pass the `!== null` checks below and count as an answer.
  const { actualStartedAt = null, actualDurationMinutes = null, scheduleChanged = null } = diary ?? {}
  const rpe = diary?.actualRpe ?? null
  const rpeTexts = getDiaryRpeTexts(rpe)
  // The keys are the option values. `String(scheduleChanged ?? '')` gives "true", "false" or an
  // empty string, and the reading code maps the first two back to booleans.
  const scheduleAnswers = { '': copy.unknownContext, false: copy.no, true: copy.yes }
  // The efforts 1 to 10: index 0 becomes 1 and index 9 becomes 10.
  const efforts = Array.from({ length: 10 }, (_, index) => index + 1)
  // The step of one second lets a start time with seconds pass the browser's validation. In a
  // locked diary the start is repeated as text that is hidden from screen readers, because they
  // already read the input. Without an RPE the checkbox is clear and the select is disabled; the
  // reading code ignores the select until the checkbox is checked.
  return html`
    <legend class="kicker">2 · Фактическая нагрузка</legend>
    <div class="fields">
      <label class="is-wide ${hideIfUnanswered(isLocked, actualStartedAt !== null)}">${copy.actualStart}
        <input type="datetime-local" step="1" value="${isoToLocalDateTime(actualStartedAt)}" data-diary-start>
        ${isLocked && actualStartedAt && html`<strong aria-hidden="true">${formatDateTime(actualStartedAt)}</strong>`}
      </label>
      <label class="is-inline ${hideIfUnanswered(isLocked, actualDurationMinutes !== null)}"><span>${copy.actualMinutes}</span>
        <input ${numberInput({ min: 1, max: 1440 })} placeholder="Например, 75" value="${actualDurationMinutes ?? invalidMinutes}" data-diary-duration>
      </label>
      <label class="is-inline ${hideIfUnanswered(isLocked, scheduleChanged !== null)}"><span>${copy.scheduleChanged}</span>${renderAnswerSelect('schedule-changed', scheduleAnswers, String(scheduleChanged ?? ''))}</label>
    </div>
    <p class="muted">${copy.actualHint}</p>
    <div class="diary-effort ${hideIfUnanswered(isLocked, rpe !== null)}">
      <h4>Насколько тяжело было?</h4>
      <output class="figure-large ${rpe === null && 'is-unknown'}" data-diary-rpe-value>${rpeTexts.value}</output>
    </div>
    <label class="check"><input type="checkbox" ${rpe !== null && 'checked'} data-diary-rpe-enabled> Указать фактический RPE</label>
    <select aria-label="Фактический RPE" ${rpe === null && 'disabled'} data-diary-rpe>
      <option value="">${copy.unknownContext}</option>
      ${efforts.map(effort => html`<option value="${effort}" ${effort === rpe && 'selected'}>${effort}/10</option>`)}
    </select>
    <p class="diary-scale muted"><span>Легко</span> <span>Умеренно</span> <span>Очень тяжело</span></p>
    <p class="muted ${hideIfUnanswered(isLocked, rpe !== null)}" data-diary-rpe-description>${rpeTexts.description}</p>
  `
}

/**
 * Renders the questions about pain. `openChoices` contains the required questions that are not answered yet.
 * The draft contains defaults for them, which are not shown.
 */
function renderRestriction(
  diary: AthleteSessionDiary | null,
  openChoices: readonly string[],
  isLocked: boolean,
): Markup {
  // Only the side has a default here, because it is not a required question. The other three stay
  // undefined and fall back to the blank option.
  const { bodyArea, side = 'unspecified', change, impact } = diary?.restriction ?? {}
  // Adds a blank option and makes the question required. If `openChoices` is "body-area impact",
  // those two selects show the blank option although the draft has values for them, while "change"
  // shows its value. The blank value is also how the reading code recognizes an unanswered
  // question.
  const renderChoice = (field: string, label: string, labels: Record<string, string>, selected = '') =>
    renderSelect(
      field,
      label,
      { '': 'Выберите', ...labels },
      openChoices.includes(field) ? '' : selected,
      true,
    )
  // Without a restriction the panel is hidden but stays in the document, so its selects can still
  // be found and read. Code that checks them must first check whether pain is reported.
  return html`
    <div class="stack" data-diary-restriction-panel ${!diary?.restriction && 'hidden'}>
      <div class="card-head">
        <h4>Уточнение для тренера</h4>
        <p>Фиксируется тренировочное ограничение, без постановки диагноза.</p>
      </div>
      <div class="fields">
        ${renderChoice('body-area', 'Область', ATHLETE_DIARY_BODY_AREA_LABELS, bodyArea)}
        ${renderSelect('side', 'Сторона', ATHLETE_DIARY_SIDE_LABELS, side)}
        ${renderChoice('change', 'Изменение', ATHLETE_DIARY_RESTRICTION_CHANGE_LABELS, change)}
        ${renderChoice('impact', 'На что повлияло', ATHLETE_DIARY_RESTRICTION_IMPACT_LABELS, impact)}
      </div>
      ${isLocked && diary?.restriction && html`<strong aria-hidden="true">${formatAnsweredRestriction(diary.restriction)}</strong>`}
      <p class="muted">Запись создаёт сигнал ручной проверки. Назначенный план не изменяется автоматически.</p>
    </div>
  `
}

/** Renders a button for each answer. Which answers are selected is stored only in `aria-pressed`. */
function renderChoices(
  attribute: string,
  labels: Record<string, string>,
  pressed: readonly (string | null | undefined)[],
): Markup {
  // A completion of null or undefined equals no label key, so no button is pressed.
  const buttons = Object.entries(labels).map(
    ([value, label]) =>
      html`<button type="button" aria-pressed="${String(pressed.includes(value))}" ${attribute}="${value}">${label}</button>`,
  )
  const { length } = buttons
  // At most one of the two classes applies, so they need no space between them. Three answers give
  // "choices is-three"; five give only "choices".
  return html`<div class="choices ${length === 3 && 'is-three'}${length === 4 && 'is-four'}">${buttons}</div>`
}

/**
 * The select is nested in its label, which connects the two without an id.
 */
function renderSelect(
  field: string,
  label: string,
  labels: Record<string, string>,
  selected: string,
  isRequired = false,
): Markup {
  return html`<label>${label}${renderAnswerSelect(field, labels, selected, isRequired)}</label>`
}

/**
 * Used directly by the schedule question, which has its own label markup, and through
 * `renderSelect` by the questions about pain.
 */
function renderAnswerSelect(
  field: string,
  labels: Record<string, string>,
  selected: string,
  isRequired = false,
): Markup {
  // Values are compared as strings. If none equals `selected`, the browser shows the first option,
  // so a blank option must come first.
  const options = Object.entries(labels).map(
    ([value, text]) => html`<option value="${value}" ${value === selected && 'selected'}>${text}</option>`,
  )
  // The reading code finds the select by this field name, and looks for unanswered questions only
  // among the required ones.
  return html`<select data-diary-select="${field}" ${isRequired && 'required'}>${options}</select>`
}
