/*
 * Shows a coach or other reader what the athlete reported about one session, as read-only markup.
 * The session's execution decides the path: if it has a diary, the full questionnaire is rendered,
 * otherwise a shorter report is put together from the block RPE and the stored note. Both paths
 * share the same heading and the same list of answers, and both end with a line naming the source
 * of the report. Nothing here changes the state.
 */
import { readinessLocale } from '../../lib/copy-language'
import { formatDateTime } from '../../lib/dates'
import { getAthleteSessionDiaryManualReviewReasons } from '../../lib/diary/athlete-session-diary'
import { ATHLETE_DIARY_COMPLETION_LABELS } from '../../lib/diary/diary-labels'
import {
  formatAthleteDiaryBlockers,
  formatAthleteDiaryRestriction,
  formatAthleteDiarySuccesses,
  formatDiaryCompletion,
  formatExecutionSessionDiaryName,
} from '../../lib/diary/diary-texts'
import { html, type Markup } from '../../lib/markup'
import { readinessCopy } from '../../lib/readiness/readiness.copy'
import { getSessionExecution, type SessionExecution } from '../../lib/training/day/block-executions'
import {
  getExecutionSessionActualRpe,
  getExecutionSessionStoredNote,
} from '../../lib/training/report/session-notes'
import type { AthleteSessionDiary } from '../../types/diary'
import type { HasSnapshot } from '../../types/snapshot'
import type { AssignedPlan, AssignedSession } from '../../types/training'

/** Renders what an athlete has reported about a session, without any control to change it. */
export function renderExecutionSessionNoteField(
  state: HasSnapshot,
  plan: AssignedPlan,
  session: AssignedSession,
): Markup {
  const execution = getSessionExecution(state, plan, session.id)
  const name = formatExecutionSessionDiaryName(session.name)
  return execution.diary
    ? renderDiary(name, execution.diary, execution.isCorrected)
    : renderPlainReport(state, plan, execution, name)
}

/**
 * Answers that are null are handled in two ways. Most get a text such as `unknownContext` or 'не
 * отмечена', so the reader sees that the question was left open. A missing restriction stays null,
 * which makes `renderAnswers` drop its row.
 */
function renderDiary(name: string, diary: AthleteSessionDiary, isCorrected: boolean): Markup {
  const { actualStart, actualMinutes, scheduleChanged, unknownContext, yes, no } =
    readinessCopy[readinessLocale()]
  // One reason is enough to mark the whole section and to show the chip 'ручная проверка'. Without
  // reasons the chip says 'получен' and is visually hidden, so only reports that need attention
  // stand out.
  const needsReview = getAthleteSessionDiaryManualReviewReasons(diary).length > 0
  return html`
    <section class="athlete-session-diary-coach stack ${needsReview && 'needs-review'}">
      ${renderHead(name, needsReview ? 'ручная проверка' : 'получен', needsReview ? 'needs-review' : 'visually-hidden')}
      ${renderAnswers([
        [
          actualStart,
          diary.actualStartedAt === null ? unknownContext : formatDateTime(diary.actualStartedAt),
        ],
        [actualMinutes, diary.actualDurationMinutes ?? unknownContext],
        [scheduleChanged, diary.scheduleChanged === null ? unknownContext : diary.scheduleChanged ? yes : no],
        ['Выполнение', formatDiaryCompletion(diary, isCorrected)],
        ['Фактическая нагрузка', diary.actualRpe === null ? 'не отмечена' : `RPE ${diary.actualRpe}/10`],
        ['Получилось', formatAthleteDiarySuccesses(diary)],
        ['Помешало', formatAthleteDiaryBlockers(diary)],
        ['Ограничение', diary.restriction && formatAthleteDiaryRestriction(diary.restriction)],
        ['Комментарий', diary.comment || 'не добавлен'],
      ])}
      <small>Источник: ручной отчёт спортсмена · решение тренера обязательно · без auto-apply.</small>
    </section>
  `
}

/** Renders a report from an older app version, which contains one plain comment instead of a diary. */
function renderPlainReport(
  state: HasSnapshot,
  plan: AssignedPlan,
  { session, status }: SessionExecution,
  name: string,
): Markup {
  // This value belongs to the blocks, not to a diary answer, hence the different wording: 7 is
  // shown as 'RPE блоков 7/10', where a diary shows 'RPE 7/10'.
  const rpe = getExecutionSessionActualRpe(state, plan.id, session)
  return html`
    <section class="athlete-session-diary-coach stack is-legacy">
      ${renderHead(name, 'старый формат')}
      ${renderAnswers([
        ['Выполнение', ATHLETE_DIARY_COMPLETION_LABELS[status]],
        ['Фактическая нагрузка', rpe === null ? 'не отмечена' : `RPE блоков ${rpe}/10`],
        ['Комментарий', getExecutionSessionStoredNote(state, plan.id, session)],
        ['Подробная анкета', 'не заполнялась'],
      ])}
      <small>Источник: прежний ручной отчёт спортсмена · решение тренера обязательно · без auto-apply.</small>
    </section>
  `
}

/**
 * `state` is the text of the chip and `tone` is its extra CSS class. The empty default leaves a
 * plain, visible chip, as in the old report format.
 */
function renderHead(name: string, state: string, tone = ''): Markup {
  return html`
    <header class="card-head">
      <strong>Отчёт спортсмена</strong>
      <h4 class="visually-hidden">${name}</h4>
      <span class="chip ${tone}">${state}</span>
    </header>
  `
}

/** Renders questions with their answers. Leaves out questions whose answer is null. */
function renderAnswers(answers: readonly (readonly [string, string | number | null])[]): Markup {
  // Compares with null instead of testing for truthiness, so that an answer of 0 or an empty text
  // keeps its row.
  const rows = answers.map(
    ([question, answer]) =>
      answer !== null && html`<div class="row"><dt>${question}</dt><dd>${answer}</dd></div>`,
  )
  return html`<dl class="rows">${rows}</dl>`
}
