/*
 * Turns a training block and its execution result into markup that sets the plan against the
 * report. The block renderer hands the same result to the load summary and, exercise by exercise,
 * to the exercise rows, so that they all describe one report. The caller passes in the result and
 * the device links; nothing is loaded or stored here. A null result still gives the load row, but
 * no correction form. The links affect nothing but the wording of the load's source.
 */
import { html, type Markup } from '../../lib/markup'
import { getExecutionExerciseStatus } from '../../lib/training/execution-status'
import {
  formatExecutionBlockLoadDelta,
  formatExecutionResultStatus,
  formatExerciseActualDetails,
  formatExerciseResultStatus,
  formatLoadValue,
  formatSignedLoadDelta,
  formatTrainingExternalLoad,
  formatTrainingLoadDataQuality,
} from '../../lib/training/execution-texts'
import { getRepeatedSingleExerciseBlock, getSortedBlockExercises } from '../../lib/training/plan-rows'
import {
  getExecutionBlockActualLoad,
  getExecutionBlockLoadCalculation,
  getExecutionBlockPlannedLoad,
} from '../../lib/training/training-load'
import { getExerciseResult } from '../../lib/training/training-records'
import type { DeviceWorkoutLink } from '../../types/device-health'
import type {
  AssignedExercise,
  ExecutionResult,
  ExerciseResult,
  TrainingLoadEstimate,
} from '../../types/training'
import type { ExecutionBlockItem } from '../../types/training-day'
import { renderTrainingTextWithAbbreviationHints as renderTrainingText } from './abbreviation-hints'
import { renderCoachExecutionCorrectionForm } from './correction-form.view'
import { renderAssignedPlanInstructions, renderAssignedPrescription, renderFigures } from './plan-table.view'

/** One block as a coach reads it, as rows of a plan table: what was asked for, what was done, what it cost. */
export function renderExecutionBlockReadonly(
  item: ExecutionBlockItem,
  result: ExecutionResult | null,
  links: readonly DeviceWorkoutLink[] = [],
): Markup {
  const { block, plan } = item
  const dayNotes = plan.day.notes
  const repeated = getRepeatedSingleExerciseBlock(block)
  // A block that counts as one repeated exercise shows that exercise's prescription in its heading
  // row, so the list stays empty and the row for exercises is left out.
  const exercises = repeated ? [] : getSortedBlockExercises(block)
  return html`<tbody class="plan-block">
    <tr>
      <th scope="row">${renderTrainingText(block.name)}<br><small>${formatExecutionResultStatus(result)}</small></th>
      <td>${
        repeated
          ? html`${renderAssignedPrescription(repeated, [dayNotes, block.notes])}
              ${renderAssignedPlanInstructions(block.notes, [dayNotes])}`
          : renderAssignedPrescription(block, [dayNotes])
      }</td>
    </tr>
    <tr class="plan-block-detail"><td colspan="2">${renderLoad(item, result, links)}</td></tr>
    ${
      exercises.length > 0 &&
      html`<tr><td colspan="2"><div class="rows">${exercises.map(exercise =>
        renderExecutionExerciseReadonly(exercise, getExerciseResult(result, exercise.id), [
          dayNotes,
          block.notes,
        ]),
      )}</div></td></tr>`
    }
    ${result && html`<tr class="plan-block-detail"><td colspan="2">${renderCoachExecutionCorrectionForm(item, result)}</td></tr>`}
  </tbody>`
}

/**
 * Accepts a null `row` for an exercise without a result: the card is still rendered, and the
 * helpers choose the status and texts for null. `commonNotes` holds the notes of the day and the
 * block, which the block renderer shows around this card.
 */
export function renderExecutionExerciseReadonly(
  exercise: AssignedExercise,
  row: ExerciseResult | null,
  commonNotes: readonly (string | null | undefined)[] = [],
): Markup {
  // The card and its chip share this class, so their styling can't disagree.
  const status = `is-${getExecutionExerciseStatus(row)}`
  return html`<div class="execution-readonly-exercise card-head has-status ${status}">
    <strong>${renderTrainingText(exercise.name)}</strong>
    <p>Факт: ${renderFigures(formatExerciseActualDetails(row))}</p>
    <div>План: ${renderAssignedPrescription(exercise, commonNotes)}</div>
    <span class="chip ${status}">${formatExerciseResultStatus(row)}</span>
  </div>`
}

function renderLoad(
  item: ExecutionBlockItem,
  result: ExecutionResult | null,
  links: readonly DeviceWorkoutLink[],
): Markup {
  // The planned load has to come first, because both calls below take it as an argument. It
  // depends on the result too, not just on the block.
  const planned = getExecutionBlockPlannedLoad(item.block, result)
  const actual = getExecutionBlockActualLoad(item.block, result, planned)
  const calculation = getExecutionBlockLoadCalculation(item.block, result, planned)
  const { isEstimated } = calculation
  // The difference is actual minus planned: 40 against a plan of 50 gives -10, so less work than
  // planned is negative. An estimate is marked at the actual load, while the difference next to it
  // carries no such mark.
  return html`<p class="tile block-load">
    План / факт / Δ
    <strong>${formatLoadValue(planned)} / ${isEstimated && '≈ '}${formatLoadValue(actual)} / ${formatSignedLoadDelta(actual - planned)}</strong>
    <small>${formatExecutionBlockLoadDelta(actual, planned, isEstimated)}</small>
    <small>Источник: ${describeSource(item, result, calculation, links)} · ${formatTrainingLoadDataQuality(calculation)}</small>
    <small>Внешний объём: ${formatTrainingExternalLoad(calculation)}</small>
  </p>`
}

/**
 * The order of the checks sets the priority: a correction hides every other source, and observed
 * data comes before a device link.
 */
function describeSource(
  { block, plan }: ExecutionBlockItem,
  result: ExecutionResult | null,
  { dataQuality }: TrainingLoadEstimate,
  links: readonly DeviceWorkoutLink[],
): string {
  if (result?.latestCorrection) return `исправлено тренером: ${result.latestCorrection.actorName}`
  if (dataQuality === 'observed') return 'факт спортсмена'
  // Both ids must match, so a link to the same block id under another plan doesn't count.
  const isLinked = links.some(
    ({ assignedBlockId, assignedPlanId }) => assignedPlanId === plan.id && assignedBlockId === block.id,
  )
  // Comes before the check of `result`, so a linked workout is named as the source even if the
  // athlete has reported nothing.
  if (isLinked) return 'подтверждение устройства'
  return result ? 'оценка по отметке' : 'нет факта'
}
