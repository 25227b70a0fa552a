/*
 * Renders the collapsed form in which a coach corrects what an athlete reported for a block, with
 * the latest stored values filled in. A block with exercises gets a checkbox and number fields for
 * each exercise, and a block without them gets one set for the whole block. Both variants share
 * the same helpers and differ in their field names and in where the values come from. Hidden
 * inputs and data attributes carry the ids and the report's update time to the code that handles
 * the form.
 */
import { formatDateTime } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { isCompletedWithoutExerciseRows } from '../../lib/training/day/execution-status'
import { getSortedBlockExercises } from '../../lib/training/plans/plan-rows'
import { formatExecutionCorrectionChanges } from '../../lib/training/report/execution-correction-texts'
import { getExerciseResult } from '../../lib/training/training-records'
import { CORRECTION_REASON_LENGTH } from '../../lib/training/value-limits'
import type {
  ActualValues,
  AssignedExercise,
  ExecutionCorrection,
  ExecutionResult,
} from '../../types/training'
import type { ExecutionBlockItem } from '../../types/training-day'
import { disableWhileBusy, renderSaveLabel } from '../common/busy-controls'
import { renderTrainingTextWithAbbreviationHints } from './abbreviation-hints'
import { ACTUAL_FIELDS, type ActualField, renderNumberField } from './actual-fields.view'

/**
 * The history is cut to the first entries in the given order; nothing here sorts them.
 */
const MAX_SHOWN_CORRECTIONS = 5

/**
 * Renders the form in which a coach corrects an athlete's report of one block, and the list of earlier
 * corrections.
 */
export function renderCoachExecutionCorrectionForm(
  { block, plan }: ExecutionBlockItem,
  result: ExecutionResult,
): Markup {
  const exercises = getSortedBlockExercises(block)
  return html`<details data-keep="correction ${result.id}">
    <summary>Исправить факт выполнения</summary>
    <div class="stack">
      <form class="stack" data-coach-execution-correction-form data-report-version="${result.updatedAt}">
        <input type="hidden" name="athleteId" value="${plan.athleteId}">
        <input type="hidden" name="executionResultId" value="${result.id}">
        ${exercises.length > 0 ? exercises.map(exercise => renderExercise(exercise, result)) : renderBlock(result)}
        <label>Причина исправления<textarea name="correctionReason" rows="2" required minlength="${CORRECTION_REASON_LENGTH.min}" maxlength="${CORRECTION_REASON_LENGTH.max}" placeholder="Например: уточнено вместе со спортсменом"></textarea></label>
        <button class="primary-action" ${disableWhileBusy()}>${renderSaveLabel(`correction ${result.id}`, 'Сохранить исправление')}</button>
      </form>
      ${renderHistory(result.corrections ?? [])}
    </div>
  </details>`
}

function renderExercise(exercise: AssignedExercise, result: ExecutionResult): Markup {
  const row = getExerciseResult(result, exercise.id)
  // The exercise's own row decides if there is one, and an explicit `false` stays unchecked,
  // because `??` replaces only null and undefined. Without a row, the state is derived from the
  // report as a whole.
  const isDone = row?.completed ?? isCompletedWithoutExerciseRows(result)
  const name = renderTrainingTextWithAbbreviationHints(exercise.name)
  // All exercises share one form, so each field name ends with the exercise id. For an exercise
  // with the id `7`, the checkbox is named `correctionExerciseCompleted:7`. The code that reads
  // the form depends on this pattern.
  return html`<section class="stack" data-coach-correction-exercise="${exercise.id}">
    ${renderDoneCheckbox(`correctionExerciseCompleted:${exercise.id}`, isDone, name, html`<small class="visually-hidden">Фактические значения упражнения</small>`)}
    ${renderFields(row, field => `correctionExercise${field.exercisePart}:${exercise.id}`)}
  </section>`
}

/**
 * Used for a block without exercises. The values come from the report itself, and the fields keep
 * their plain value names, since there is only one set in the form.
 */
function renderBlock(result: ExecutionResult): Markup {
  const explanation = html`<br><small>Меняется только сохранённый факт, исходный план остаётся прежним.</small>`
  return html`
    ${renderDoneCheckbox('completed', result.completed, html`Выполнено`, explanation)}
    ${renderFields(result, ({ valueName }) => valueName)}`
}

function renderDoneCheckbox(name: string, isDone: boolean, label: Markup, explanation: Markup): Markup {
  return html`<label class="check"><input type="checkbox" name="${name}" ${isDone && 'checked'}> <span><strong>${label}</strong>${explanation}</span></label>`
}

/**
 * `actual` is null if the exercise has no row yet. The fields are still rendered, with undefined
 * values, so that the coach can enter what is absent from the report. The caller's `getFieldName`
 * keeps the names of exercises and of a whole block apart.
 */
function renderFields(actual: ActualValues | null, getFieldName: (field: ActualField) => string): Markup {
  const fields = ACTUAL_FIELDS.map(field =>
    renderNumberField({ ...field, name: getFieldName(field), value: actual?.[field.valueName] }),
  )
  return html`<div class="fields is-figures">${fields}</div>`
}

function renderHistory(corrections: readonly ExecutionCorrection[]): Markup | null {
  // Without corrections, the heading is left out too.
  if (corrections.length === 0) return null
  return html`<div>
    <h4>История исправлений</h4>
    <ul class="rows">${corrections.slice(0, MAX_SHOWN_CORRECTIONS).map(
      correction => html`<li class="row">
        <strong>${correction.actorName} · ${formatDateTime(correction.createdAt)}</strong>
        <p>${correction.correctionReason}</p>
        <small>${formatExecutionCorrectionChanges(correction)}</small>
      </li>`,
    )}</ul>
  </div>`
}
