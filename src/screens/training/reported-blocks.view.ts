import { html, type Markup } from '../../lib/markup'
import type { BlockExecution } from '../../lib/training/day/block-executions'
import { getDayStatusClass } from '../../lib/training/day/execution-status'
import {
  formatBlockStatus,
  formatExecutionBlockLoadDelta,
  formatExerciseFact,
  formatExerciseStatus,
  formatLoadValue,
  formatSignedLoadDelta,
  formatTrainingExternalLoad,
  formatTrainingLoadDataQuality,
} from '../../lib/training/day/execution-texts'
import { roundLoad } from '../../lib/training/day/training-load'
import { getRepeatedSingleExerciseBlock, getSortedBlockExercises } from '../../lib/training/plans/plan-rows'
import type { AssignedExercise } from '../../types/training'
import type { LoadSource } from '../../types/training-day'
import { renderTrainingTextWithAbbreviationHints as renderTrainingText } from './abbreviation-hints'
import { renderCoachExecutionCorrectionForm } from './correction-form.view'
import {
  renderAssignedPlanInstructions,
  renderAssignedPrescription,
  renderValuesWithUnits,
} from './plan-table.view'

/**
 * Renders a block as rows of a plan table: its targets, what was done, its load, and the form with which a
 * coach corrects the report. `isBeforeTraining` hides that nothing was done yet.
 */
export function renderExecutionBlockReadonly(execution: BlockExecution, isBeforeTraining = false): Markup {
  const { item, result } = execution
  const { block, plan } = item
  const dayNotes = plan.day.notes
  const repeated = getRepeatedSingleExerciseBlock(block)
  const status = formatBlockStatus(execution)
  const statusClass = execution.status && getDayStatusClass(execution.status, plan.day.dayDate)
  const isNotReported = execution.status === null
  const isLoadCollapsed = isBeforeTraining || isLoadAsPlanned(execution)
  const exercises = repeated || isNotReported ? [] : getSortedBlockExercises(block)
  return html`<tbody class="plan-block ${isLoadCollapsed && 'has-collapsed-load'}">
    <tr>
      <th scope="row">${renderTrainingText(block.name)} <small class="${isBeforeTraining ? 'visually-hidden' : statusClass}">${status}</small></th>
      <td class="plan-work">${
        repeated
          ? html`${renderAssignedPrescription(repeated, [dayNotes, block.notes])}
              ${renderAssignedPlanInstructions(block.notes, [dayNotes])}`
          : renderAssignedPrescription(block, [dayNotes])
      }</td>
    </tr>
    ${!isNotReported && html`<tr class="plan-block-detail"><td colspan="2">${renderBlockLoad(execution, isLoadCollapsed)}</td></tr>`}
    ${
      exercises.length > 0 &&
      html`<tr><td colspan="2"><div class="rows">${exercises.map(exercise =>
        renderExecutionExerciseReadonly(exercise, execution, [dayNotes, block.notes], status),
      )}</div></td></tr>`
    }
    ${result && html`<tr class="plan-block-detail"><td colspan="2">${renderCoachExecutionCorrectionForm(item, result)}</td></tr>`}
  </tbody>`
}

/** Renders an exercise with its target and result. Hides its status if the block above has the same one. */
export function renderExecutionExerciseReadonly(
  exercise: AssignedExercise,
  execution: BlockExecution,
  commonNotes: readonly (string | null | undefined)[] = [],
  blockStatus = '',
): Markup {
  const statusClass = `is-${execution.exercises.get(exercise.id) ?? 'missed'}`
  const status = formatExerciseStatus(execution, exercise.id)
  const isMissing = blockStatus !== '' && execution.source === 'none'
  return html`<div class="execution-readonly-exercise card-head ${statusClass}">
    <strong>${renderTrainingText(exercise.name)}</strong>
    <p class="${isMissing && 'visually-hidden'}">Факт: ${renderValuesWithUnits(formatExerciseFact(execution, exercise.id))}</p>
    <div>План: ${renderAssignedPrescription(exercise, commonNotes)}</div>
    <span class="chip ${statusClass} ${(isMissing || status === blockStatus) && 'visually-hidden'}">${status}</span>
  </div>`
}

/** True if the load was reported or measured and equals the plan, so that it needs no sentence. */
function isLoadAsPlanned({ actualLoad, calculation, plannedLoad }: BlockExecution): boolean {
  return !calculation.isEstimated && roundLoad(actualLoad - plannedLoad) === 0
}

/**
 * Renders the load of a block: a sentence, and the values after a tap. `isCollapsed` hides the sentence until
 * the tap.
 */
function renderBlockLoad(execution: BlockExecution, isCollapsed: boolean): Markup {
  const { actualLoad, calculation, item, plannedLoad: planned, result } = execution
  const { isEstimated } = calculation
  const isCorrected = Boolean(result?.latestCorrection)
  // Opens the details of a corrected block, because the values would otherwise look like the athlete's own.
  // The number of corrections is part of `data-keep`, so that a new correction opens closed details.
  const version = isCorrected ? ` corrected ${result?.corrections?.length ?? 0}` : ''
  return html`<details class="block-load" ${isCorrected && 'open'} data-keep="load ${item.plan.id} ${item.block.id}${version}">
    <summary><span>
      <span class="is-more">План / факт / Δ
      <strong>${formatLoadValue(planned)} / ${isEstimated && '≈ '}${formatLoadValue(actualLoad)} / ${formatSignedLoadDelta(actualLoad - planned)}</strong></span>
      <small class="${isCollapsed && 'is-more'}">${formatExecutionBlockLoadDelta(actualLoad, planned, isEstimated)}</small>
    </span></summary>
    <small>Источник: ${describeSource(execution)} · ${describeQuality(execution)}</small>
    <small>Внешний объём: ${formatTrainingExternalLoad(calculation)}</small>
  </details>`
}

const SOURCES: Record<LoadSource, string> = {
  correction: 'исправлено тренером',
  athlete: 'факт спортсмена',
  device: 'подтверждение устройства',
  mark: 'оценка по отметке',
  none: 'нет факта',
}

function describeSource({ result, source }: BlockExecution): string {
  return source === 'correction'
    ? `${SOURCES.correction}: ${result?.latestCorrection?.actorName ?? ''}`
    : SOURCES[source]
}

function describeQuality({ calculation, result, status }: BlockExecution): string {
  return result && status === 'missed' ? 'нагрузки не было' : formatTrainingLoadDataQuality(calculation)
}
