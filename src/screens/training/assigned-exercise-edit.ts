import { memoize } from '../../lib/memoize'
import { isCoachRole } from '../../lib/selection'
import { getPlanDraftScope } from '../../lib/training/draft-scope'
import { getAssignedPlanById } from '../../lib/training/training-records'
import { loadFormDraft } from '../../storage/form-drafts'
import type { FormDraftScope } from '../../types/form-draft'
import type { MobileSession } from '../../types/session'
import type { AssignedExercise, AssignedPlan, ExercisePrescription } from '../../types/training'
import type { MobileApp } from '../app/mobile-app'
import type { AppState } from '../common/state'

export interface AssignedExerciseEditContext {
  exercise: AssignedExercise
  scope: FormDraftScope
}

/**
 * Returns the exercise that a form edits, and the scope of its draft. Returns null if the user isn't a coach,
 * or if the exercise is no longer scheduled for the selected athlete.
 */
export function getAssignedExerciseEditContext(
  state: Pick<AppState, 'data' | 'selectedAthleteId' | 'session'>,
  form: HTMLFormElement,
): AssignedExerciseEditContext | null {
  const { user } = state.session
  if (!user || !isCoachRole(user.role)) return null

  const plan = getAssignedPlanById(state, readAssignedIdentity(form, 'assignedPlanId'))
  if (!plan || plan.athleteId !== state.selectedAthleteId) return null

  const exercise = findScheduledExercise(plan, readAssignedIdentity(form, 'assignedExerciseId'))
  return exercise ? { exercise, scope: getDraftScope(state.session, plan, exercise) } : null
}

/** True if the coach has changed the exercise in its form and not saved it yet. */
export function hasExerciseDraft(
  { session }: Pick<AppState, 'session'>,
  plan: AssignedPlan,
  exercise: AssignedExercise,
): boolean {
  return loadFormDraft(getDraftScope(session, plan, exercise)) !== null
}

function getDraftScope(
  session: MobileSession,
  plan: AssignedPlan,
  { id: exerciseId }: AssignedExercise,
): FormDraftScope {
  return { ...getPlanDraftScope(session, plan, 'assigned-exercise'), exerciseId }
}

/**
 * Reads an id from a hidden field. Returns an empty string if the field isn't hidden, because a user could
 * have changed it.
 */
export function readAssignedIdentity(form: HTMLFormElement, name: string): string {
  const control = form.elements.namedItem(name)
  return control instanceof HTMLInputElement && control.type === 'hidden' ? control.value.trim() : ''
}

/**
 * Returns the targets and notes of an exercise as text, to compare two versions. An edit form contains this
 * text as it was when the coach began. If the server has other targets when the coach saves, the change is
 * refused.
 */
export function assignedExerciseBaseline(exercise: ExercisePrescription): string {
  return JSON.stringify([
    exercise.targetSets ?? null,
    exercise.targetReps ?? null,
    exercise.targetWeightKg ?? null,
    exercise.targetDurationMinutes ?? null,
    exercise.targetRpe ?? null,
    exercise.notes ?? '',
  ])
}

/**
 * Updates the open forms of an exercise that was just saved, so that the next edit starts from the saved
 * targets. This is necessary because the screen is not rendered while a field has the focus.
 */
export function updateAssignedExerciseBaseline(
  app: MobileApp,
  planId: string,
  saved: AssignedExercise,
): void {
  for (const form of app.root.querySelectorAll<HTMLFormElement>('form[data-assigned-exercise-edit]')) {
    const isSaved =
      readAssignedIdentity(form, 'assignedPlanId') === planId &&
      readAssignedIdentity(form, 'assignedExerciseId') === saved.id
    const baseline = form.elements.namedItem('assignedPrescriptionBaseline')
    if (isSaved && baseline instanceof HTMLInputElement) baseline.value = assignedExerciseBaseline(saved)
  }
}

export function assignedExerciseSaveKey(app: MobileApp, scope: FormDraftScope): string {
  return JSON.stringify([app.sessionGeneration, scope])
}

export function hasPendingAssignedExerciseSave(app: MobileApp): boolean {
  return [...app.assignedExerciseSavesInFlight.values()].includes(app.sessionGeneration)
}

/**
 * Disables or enables the controls of the edit forms. While an exercise is being saved, all its fields and
 * the save buttons of all other exercises are disabled.
 */
export function updateAssignedExercisePendingControls(app: MobileApp, scope: ParentNode = app.root): void {
  const isAnyPending = hasPendingAssignedExerciseSave(app)
  for (const form of scope.querySelectorAll<HTMLFormElement>('form[data-assigned-exercise-edit]')) {
    const context = getAssignedExerciseEditContext(app.state, form)
    if (!context) continue
    const isPending = app.assignedExerciseSavesInFlight.has(assignedExerciseSaveKey(app, context.scope))
    for (const control of form.querySelectorAll<EditControl>(
      'input:not([type="hidden"]), textarea, button',
    )) {
      control.disabled = isPending || (isAnyPending && isSubmitButton(control))
    }
  }
}

type EditControl = HTMLInputElement | HTMLTextAreaElement | HTMLButtonElement

function isSubmitButton(control: EditControl): boolean {
  return control instanceof HTMLButtonElement && control.type === 'submit'
}

/** Finds an exercise of a plan by its id. Ignores cancelled sessions. */
export function findScheduledExercise(plan: AssignedPlan, exerciseId: string): AssignedExercise | undefined {
  return exercisesById(plan).get(exerciseId)
}

const exercisesById = memoize((plan: AssignedPlan) => {
  const exercises = plan.day.sessions.flatMap(session =>
    session.blocks.flatMap(block => block.exercises ?? []),
  )
  return new Map(exercises.map(exercise => [exercise.id, exercise]))
})
