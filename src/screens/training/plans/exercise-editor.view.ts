/*
 * Builds the collapsible forms in which a coach edits the targets and notes of assigned exercises.
 * The exercises of all given blocks become one flat list, and each gets its own form with its ids,
 * a baseline and the current values. Nothing is saved here: the form only carries what a submit
 * handler needs. Whether an editor starts open depends on the draft and on the ids in the plans UI
 * state.
 */
import { html, type Markup } from '../../../lib/markup'
import { numberInput } from '../../../lib/number-fields'
import { formatInputValue } from '../../../lib/training/day/execution-texts'
import { MAX_EXERCISE_NOTE_LENGTH, TARGET_LIMITS } from '../../../lib/training/value-limits'
import type {
  AssignedBlock,
  AssignedExercise,
  AssignedPlan,
  PrescriptionTargets,
} from '../../../types/training'
import type { AppState } from '../../common/state'
import { renderTrainingTextWithAbbreviationHints as renderTrainingText } from '../abbreviation-hints'
import { assignedExerciseBaseline, hasExerciseDraft } from '../assigned-exercise-edit'
import type { PlansUiState } from '../plans-ui-state'

/**
 * `name` serves as the input's name, as the key of its limits and as the key of the exercise's
 * value, so a new target needs all three to match.
 */
interface TargetField {
  name: keyof PrescriptionTargets
  label: string
  /**
   * In HTML, the step `any` turns off the check for multiples. A step of 0.5 would reject 1.67.
   */
  step: number | 'any'
}

/**
 * The targets that a coach can change. Minutes accept any fraction: five sets of 20 seconds are 1.67 minutes.
 */
const TARGET_FIELDS: readonly TargetField[] = [
  { name: 'targetSets', label: 'Подходы', step: 1 },
  { name: 'targetReps', label: 'Повторы', step: 1 },
  { name: 'targetWeightKg', label: 'Вес, кг', step: 0.5 },
  { name: 'targetDurationMinutes', label: 'Минуты', step: 'any' },
  { name: 'targetRpe', label: 'RPE', step: 0.5 },
]

/**
 * Renders a form for each exercise, in which a coach changes its targets for one athlete and one day. The
 * template of the plan stays unchanged.
 */
export function renderCoachAssignedExerciseEditors(
  state: Pick<AppState, 'session'>,
  plan: AssignedPlan,
  blocks: readonly AssignedBlock[],
  { closedExerciseIds }: PlansUiState,
): Markup {
  // A block without an exercise list adds nothing. The index below runs across blocks: with two
  // blocks of two exercises it goes from 0 to 3, and only 0 shows the caption.
  const exercises = blocks.flatMap(block => (block.exercises ?? []).map(exercise => ({ block, exercise })))
  // A draft alone doesn't open an editor: if the coach has closed it, it stays closed and the
  // draft remains.
  return html`${exercises.map(({ block, exercise }, index) => {
    const isOpen = !closedExerciseIds.has(exercise.id) && hasExerciseDraft(state, plan, exercise)
    return renderEditor(plan.id, block, exercise, { isFirst: index === 0, isOpen })
  })}`
}

function renderEditor(
  planId: string,
  block: AssignedBlock,
  exercise: AssignedExercise,
  { isFirst, isOpen }: { isFirst: boolean; isOpen: boolean },
): Markup {
  // The key combines plan and exercise, so it differs between plans. The baseline is taken from
  // the same exercise as the field values and must stay in step with them.
  return html`<details data-keep="exercise ${planId} ${exercise.id}" data-exercise-editor="${exercise.id}" ${isOpen && 'open'}>
    <summary><span><small class="${!isFirst && 'visually-hidden'}">Изменить задание</small> <strong>${exercise.name}</strong></span></summary>
    <form class="stack" data-assigned-exercise-edit>
      <input type="hidden" name="assignedPlanId" value="${planId}">
      <input type="hidden" name="assignedExerciseId" value="${exercise.id}">
      <input type="hidden" name="assignedPrescriptionBaseline" value="${assignedExerciseBaseline(exercise)}">
      <p class="muted">Изменение действует только для этого спортсмена и дня. Шаблон «${renderTrainingText(block.name)}» останется прежним.</p>
      <div class="fields is-figures has-words">${TARGET_FIELDS.map(field => renderTarget(field, exercise))}</div>
      <label>Уточнение тренера<textarea name="notes" rows="2" maxlength="${MAX_EXERCISE_NOTE_LENGTH}">${exercise.notes}</textarea></label>
      <button class="primary-action">Сохранить задание</button>
    </form>
  </details>`
}

function renderTarget({ name, label, step }: TargetField, exercise: AssignedExercise): Markup {
  // `step` comes after the spread limits, so the step of the field wins over one in the limits.
  return html`<label>${label}<input
    name="${name}" ${numberInput({ ...TARGET_LIMITS[name], step })} value="${formatInputValue(exercise[name])}"
  ></label>`
}
