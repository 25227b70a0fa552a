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

/** What a form edits; null when this user may not edit it or it has left the plan. */
export function getAssignedExerciseEditContext(
  state: Pick<AppState, 'data' | 'selectedAthleteId' | 'session'>,
  form: HTMLFormElement,
): AssignedExerciseEditContext | null {
  const { user } = state.session
  if (!user || !isCoachRole(user.role)) return null

  const plan = getAssignedPlanById(state, readAssignedIdentity(form, 'assignedPlanId'))
  if (!plan || plan.athleteId !== state.selectedAthleteId) return null

  const exercise = findActiveExercise(plan, readAssignedIdentity(form, 'assignedExerciseId'))
  return exercise ? { exercise, scope: getDraftScope(state.session, plan, exercise) } : null
}

/** Whether a coach has begun to change the exercise and has not saved it. */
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

/** The identity of a form stands in hidden fields; a field that a user could type into does not count. */
export function readAssignedIdentity(form: HTMLFormElement, name: string): string {
  const control = form.elements.namedItem(name)
  return control instanceof HTMLInputElement && control.type === 'hidden' ? control.value.trim() : ''
}

/** What the coach saw when the edit began: it is refused once the server holds another prescription. */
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

/** While another field is in use the page stays as it is; the next edit starts from what was saved all the same. */
export function renewAssignedExerciseBaseline(app: MobileApp, planId: string, saved: AssignedExercise): void {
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

/** While one exercise is being saved, no other can be sent; only the saved one's own fields are locked. */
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

/** Cancelled sessions are not searched: nobody trains by them. */
export function findActiveExercise(plan: AssignedPlan, exerciseId: string): AssignedExercise | undefined {
  return exercisesById(plan).get(exerciseId)
}

const exercisesById = memoize((plan: AssignedPlan) => {
  const exercises = plan.day.sessions.flatMap(session =>
    session.blocks.flatMap(block => block.exercises ?? []),
  )
  return new Map(exercises.map(exercise => [exercise.id, exercise]))
})
