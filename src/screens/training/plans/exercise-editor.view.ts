import { html, type Markup } from '../../../lib/markup'
import { type NumberRange, numberInput } from '../../../lib/number-fields'
import { formatInputValue } from '../../../lib/training/day/execution-texts'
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

interface TargetField extends NumberRange {
  name: keyof PrescriptionTargets
  label: string
}

/**
 * The targets that a coach can change. Minutes accept any fraction: five sets of 20 seconds are 1.67 minutes.
 */
const TARGET_FIELDS: readonly TargetField[] = [
  { name: 'targetSets', label: 'Подходы', min: 0, max: 100, step: 1 },
  { name: 'targetReps', label: 'Повторы', min: 0, max: 1000, step: 1 },
  { name: 'targetWeightKg', label: 'Вес, кг', min: 0, max: 1000, step: 0.5 },
  { name: 'targetDurationMinutes', label: 'Минуты', min: 0, max: 1440, step: 'any' },
  { name: 'targetRpe', label: 'RPE', min: 1, max: 10, step: 0.5 },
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
  const exercises = blocks.flatMap(block => (block.exercises ?? []).map(exercise => ({ block, exercise })))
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
  return html`<details data-keep="exercise ${planId} ${exercise.id}" data-exercise-editor="${exercise.id}" ${isOpen && 'open'}>
    <summary><span><small class="${!isFirst && 'for-readers'}">Изменить задание</small> <strong>${exercise.name}</strong></span></summary>
    <form class="stack" data-assigned-exercise-edit>
      <input type="hidden" name="assignedPlanId" value="${planId}">
      <input type="hidden" name="assignedExerciseId" value="${exercise.id}">
      <input type="hidden" name="assignedPrescriptionBaseline" value="${assignedExerciseBaseline(exercise)}">
      <p class="muted">Изменение действует только для этого спортсмена и дня. Шаблон «${renderTrainingText(block.name)}» останется прежним.</p>
      <div class="fields is-figures has-words">${TARGET_FIELDS.map(field => renderTarget(field, exercise))}</div>
      <label>Уточнение тренера<textarea name="notes" rows="2" maxlength="2000">${exercise.notes}</textarea></label>
      <button class="primary-action">Сохранить задание</button>
    </form>
  </details>`
}

function renderTarget({ name, label, min, max, step }: TargetField, exercise: AssignedExercise): Markup {
  return html`<label>${label}<input
    name="${name}" ${numberInput({ min, max, step })} value="${formatInputValue(exercise[name])}"
  ></label>`
}
