/*
 * Renders the markup in which an athlete reports a block: a row for each exercise, or a single row
 * for the whole block if it has no exercises. Both kinds of row consist of a checkbox, the
 * prescription and a collapsible section of number fields built from `ACTUAL_FIELDS`. The names of
 * the inputs in exercise rows contain the exercise id, so one form can hold the values of several
 * exercises. Nothing is stored between calls: the lock and the ids done by a device are handed
 * down through the options.
 */
import { html, type Markup } from '../../../lib/markup'
import { isCompletedWithoutExerciseRows } from '../../../lib/training/day/execution-status'
import { formatExerciseActualDetails, formatInputValue } from '../../../lib/training/day/execution-texts'
import { getSortedBlockExercises } from '../../../lib/training/plans/plan-rows'
import { getExecutionSessionStatusRevision } from '../../../lib/training/plans/session-cancellation'
import { getExerciseResult } from '../../../lib/training/training-records'
import type {
  ActualValues,
  AssignedBlock,
  AssignedExercise,
  ExecutionResult,
  ExerciseResult,
} from '../../../types/training'
import type { ExecutionBlockItem } from '../../../types/training-day'
import { renderTrainingTextWithAbbreviationHints as renderTrainingText } from '../abbreviation-hints'
import { ACTUAL_FIELDS, renderNumberField } from '../actual-fields.view'
import {
  type DeviceWorkoutsOfDay,
  renderAthleteDeviceWorkoutLinkForBlock,
} from '../device-workout-links.view'
import {
  renderAssignedPlanBlockContext,
  renderAssignedPrescription,
  renderValuesWithUnits,
} from '../plan-table.view'

export interface BlockFormOptions extends DeviceWorkoutsOfDay {
  /** True if the report is only shown and can't be changed. */
  isLocked: boolean
  /** The version of the server's report on which this form is based, from `getReportVersion`. */
  knownVersion?: string
  /**
   * The ids of exercises and blocks that count as done only because of a device workout. Their checkboxes get a
   * pale check mark until the athlete checks them.
   */
  idsDoneByDevice?: readonly string[]
}

type RowOptions = Pick<BlockFormOptions, 'idsDoneByDevice' | 'isLocked'>

/**
 * Exercise rows get the notes of the day and of the block. The row of a whole block gets only
 * those of the day, because the block is then the prescribed item itself.
 */
type CommonNotes = readonly (string | null | undefined)[]

/**
 * Renders the form in which an athlete reports one block. It has no button: the session card sends the forms
 * of all blocks together.
 */
export function renderExecutionBlockForm(
  { block, plan }: ExecutionBlockItem,
  result: ExecutionResult | null,
  options: BlockFormOptions,
): Markup {
  const exercises = getSortedBlockExercises(block)
  const dayNotes = plan.day.notes
  // `data-execution-locked` is written as the text "true" or "false", so code that reads it has to
  // compare the value and not just look for the attribute.
  return html`<form class="mobile-execution-row-form lines" data-execution-form data-execution-locked="${String(options.isLocked)}">
    <input type="hidden" name="assignedPlanId" value="${plan.id}">
    <input type="hidden" name="assignedBlockId" value="${block.id}">
    <input type="hidden" name="expectedSessionStatusRevision" value="${getExecutionSessionStatusRevision([plan], plan.id, block.id)}">
    <input type="hidden" name="knownVersion" value="${options.knownVersion}">
    ${exercises.length > 0 && renderAssignedPlanBlockContext(block, dayNotes)}
    <div class="rows">${
      exercises.length > 0
        ? exercises.map(exercise =>
            renderExecutionExerciseRow(exercise, getExerciseResult(result, exercise.id), result, options, [
              dayNotes,
              block.notes,
            ]),
          )
        : renderExecutionBlockFallbackRow(block, result, options, [dayNotes])
    }</div>
    ${renderAthleteDeviceWorkoutLinkForBlock(plan, block, options)}
  </form>`
}

export function renderExecutionExerciseRow(
  exercise: AssignedExercise,
  exerciseResult: ExerciseResult | null,
  blockResult: ExecutionResult | null,
  options: RowOptions,
  commonNotes: CommonNotes,
): Markup {
  // A result of the exercise itself wins, even if it says "not completed". Without one, the report
  // of the block decides: a completed report without exercise rows checks all exercises, but one
  // that contains only "press" leaves "squat" unchecked.
  const isDone = exerciseResult ? exerciseResult.completed : isCompletedWithoutExerciseRows(blockResult)
  // The target is a placeholder and not a value, so a target of 60 kg isn't reported unless the
  // athlete enters it.
  const fields = ACTUAL_FIELDS.map(field =>
    renderNumberField({
      ...field,
      name: `exercise${field.exercisePart}:${exercise.id}`,
      value: exerciseResult?.[field.valueName],
      placeholder: exercise[field.targetName],
      isDisabled: options.isLocked,
    }),
  )
  // A locked row shows the reported values as text, and its input fields are hidden. `completed:
  // false` keeps the done state out of this text, because the checkbox already shows it.
  return html`<div class="execution-row" data-execution-exercise data-exercise-id="${exercise.id}">
    ${renderDoneCheckbox(`exerciseCompleted:${exercise.id}`, exercise, isDone, options)}
    ${renderAssignedPrescription(exercise, commonNotes)}
    ${options.isLocked && exerciseResult && hasActualValues(exerciseResult) && html`<p class="reported-values">Факт: ${renderValuesWithUnits(formatExerciseActualDetails({ ...exerciseResult, completed: false }))}</p>`}
    ${renderActualValues(exercise.id, html`<div class="fields is-figures">${fields}</div>`, options.isLocked)}
  </div>`
}

/** Renders the fields of a block without exercises, which is reported as a whole. */
export function renderExecutionBlockFallbackRow(
  block: AssignedBlock,
  result: ExecutionResult | null,
  options: RowOptions,
  commonNotes: CommonNotes,
): Markup {
  // This row has no text version of the reported values. A locked block therefore keeps its
  // disabled fields visible if they contain values, and hides them only if all are empty.
  return html`<div class="execution-row">
    ${renderDoneCheckbox('completed', block, result?.completed === true, options)}
    ${renderAssignedPrescription(block, commonNotes)}
    ${renderActualValues(block.id, renderBlockFallbackFields(result, options.isLocked), options.isLocked && !hasActualValues(result))}
  </div>`
}

/**
 * The inputs are named after the plain value, without an id, because the form contains just this
 * one block.
 */
export function renderBlockFallbackFields(result: ExecutionResult | null, isDisabled: boolean): Markup {
  const fields = ACTUAL_FIELDS.map(field => {
    const { blockLabel: label, valueName: name } = field
    return renderNumberField({ ...field, name, label, value: result?.[name], isDisabled })
  })
  return html`<div class="fields is-figures has-words">${fields}</div>`
}

function renderDoneCheckbox(
  name: string,
  item: Pick<AssignedBlock, 'id' | 'name'>,
  isDone: boolean,
  { idsDoneByDevice, isLocked }: RowOptions,
): Markup {
  // A device workout changes only the look of the checkbox. It doesn't check it, so the form
  // doesn't send the item as done.
  const isDoneByDevice = idsDoneByDevice?.includes(item.id)
  return html`<label class="check"><input type="checkbox" name="${name}" ${isDoneByDevice && html`class="is-counted"`} ${isDone && 'checked'} ${isLocked && 'disabled'}> <span>${renderTrainingText(item.name)}</span></label>`
}

function hasActualValues(result: ActualValues | null): boolean {
  // Compares the formatted text, because a check for a truthy value would treat a reported 0 as
  // missing.
  return ACTUAL_FIELDS.some(({ valueName }) => formatInputValue(result?.[valueName]) !== '')
}

/** Renders the collapsible section with the fields for the reported values. */
function renderActualValues(id: string, fields: Markup, isHidden: boolean): Markup {
  // `is-hidden` is just a class: the inputs stay in the form. The id in `data-keep` gives the
  // section of each exercise or block its own key.
  return html`<details class="mobile-execution-row-details is-athlete-fact ${isHidden && 'is-hidden'}" data-keep="facts ${id}">
    <summary><span>Указать фактические значения</span></summary>
    ${fields}
  </details>`
}
