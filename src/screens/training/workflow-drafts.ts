import { serializeAthleteSessionDiary } from '../../lib/diary/athlete-session-diary'
import { serializeCoachDiaryResponse } from '../../lib/diary/coach-diary-response'
import { parseRestriction } from '../../lib/diary/reported-restriction'
import { readString } from '../../lib/forms'
import { getPlanDraftScope } from '../../lib/training/draft-scope'
import { getAssignedPlanById } from '../../lib/training/training-records'
import { bindFormDraft } from '../../storage/form-draft-binding'
import {
  clearFormDraft,
  FORM_DRAFT_MEMORY_WARNING,
  hasMemoryOnlyFormDraft,
  loadFormDraft,
  saveFormDraft,
} from '../../storage/form-drafts'
import type { AthleteSessionDiary } from '../../types/diary'
import type { FormDraftScope } from '../../types/form-draft'
import type { AssignedPlan } from '../../types/training'
import type { AppState } from '../common/state'
import { getAssignedExerciseEditContext } from './assigned-exercise-edit'
import { findUnansweredPainQuestions } from './report/diary-reading'

export const DIARY_DRAFT_STORED = 'Черновик на телефоне'
const DIARY_DRAFT_NOT_STORED = 'Черновик не сохранён. Не закрывайте форму.'

type State = Pick<AppState, 'data' | 'selectedAthleteId' | 'session'>

/**
 * The forms whose input is stored as a draft, by data attribute. Each function returns the scope of the
 * form's draft, or null if the form has none.
 */
const WORKFLOW_FORMS: Record<string, (state: State, form: HTMLFormElement) => FormDraftScope | null> = {
  'data-execution-form': getExecutionDraftScope,
  'data-coach-diary-form': findCoachEntryDraftScope,
  'data-competition-result-form': getCompetitionResultDraftScope,
  'data-coach-execution-correction-form': getCorrectionDraftScope,
}

/**
 * Restores the drafts of all forms in `scope`, and saves them at every change from now on. May be called
 * several times for the same forms.
 */
export function bindDailyWorkflowFormDrafts(scope: ParentNode, state: State): void {
  for (const [attribute, getDraftScope] of Object.entries(WORKFLOW_FORMS)) {
    for (const form of scope.querySelectorAll<HTMLFormElement>(`form[${attribute}]`)) {
      const draftScope = getDraftScope(state, form)
      if (!draftScope) continue
      bindFormDraft(form, draftScope)
      // Expands the form of a correction that was not sent yet, so that the coach doesn't overlook it.
      const section = draftScope.kind === 'execution-correction' && form.closest('details')
      if (section && loadFormDraft(draftScope)) section.open = true
    }
  }
  for (const form of scope.querySelectorAll<HTMLFormElement>('form[data-assigned-exercise-edit]')) {
    const draftScope = getAssignedExerciseEditContext(state, form)?.scope
    if (draftScope) bindFormDraftOnFirstUse(form, draftScope)
  }
}

/**
 * Binds the edit form of an exercise to its draft. If there is no draft yet, waits until the coach uses the
 * form, because a plan contains dozens of these forms and a coach changes only a few.
 */
function bindFormDraftOnFirstUse(form: HTMLFormElement, scope: FormDraftScope): void {
  const bind = (): void => bindFormDraft(form, scope)
  if (loadFormDraft(scope)) bind()
  // Tries again at every event, because a form can't be bound while its controls are disabled for a save.
  else for (const eventName of FIRST_USE_EVENTS) form.addEventListener(eventName, bind, { capture: true })
}

/**
 * The events that show that the coach uses a form. `focusin` covers text fields, and `click` covers buttons
 * that get no focus. `input` is for a form that was still disabled when its field got the focus.
 */
const FIRST_USE_EVENTS = ['focusin', 'click', 'input']

/**
 * Returns the scope of the draft for a block report. Returns null if the user can't report this block now.
 */
export function getExecutionDraftScope(state: State, form: HTMLFormElement): FormDraftScope | null {
  const plan = getAssignedPlanById(state, readString(form, 'assignedPlanId'))
  const isOwnPlan = plan !== null && plan.athleteId === state.session.user?.athleteId
  if (!isOwnPlan || form.dataset['executionLocked'] === 'true') return null
  const diaryElement = form
    .closest('[data-execution-session]')
    ?.querySelector<HTMLElement>('[data-athlete-session-diary]')
  const sessionId = diaryElement?.dataset['diarySessionId'] ?? ''
  return getBlockDraftScope(
    getSessionDiaryDraftScope(state, plan, sessionId),
    readString(form, 'assignedBlockId'),
  )
}

export function getSessionDiaryDraftScope(
  state: Pick<AppState, 'session'>,
  plan: AssignedPlan,
  sessionId: string,
): FormDraftScope {
  return { ...getPlanDraftScope(state.session, plan, 'session-diary'), sessionId }
}

/** Returns the scope of the draft for one block. `diaryScope` is the scope of the session diary. */
export function getBlockDraftScope(diaryScope: FormDraftScope, blockId: string): FormDraftScope {
  return { ...diaryScope, kind: 'execution', blockId }
}

export function getDiaryElementDraftScope({ dataset }: HTMLElement): FormDraftScope {
  return {
    apiBaseUrl: dataset['diaryApiBaseUrl'] ?? '',
    ownerUserId: dataset['diaryOwnerUserId'] ?? '',
    athleteId: dataset['diaryAthleteId'] ?? '',
    kind: 'session-diary',
    day: dataset['diaryDay'] ?? '',
    assignedPlanId: dataset['diaryAssignedPlanId'] ?? '',
    sessionId: dataset['diarySessionId'] ?? '',
  }
}

/** Stores the draft of a session diary, and updates the status text and the discard button in the diary. */
export function saveAthleteSessionDiaryDraft(diaryElement: HTMLElement, diary: AthleteSessionDiary): void {
  const scope = getDiaryElementDraftScope(diaryElement)
  const minutes = diaryElement.querySelector<HTMLInputElement>('[data-diary-duration]')?.value.trim()
  const isStored = saveFormDraft(scope, {
    diary: serializeAthleteSessionDiary(diary),
    // Stores an invalid duration separately, because the diary can contain only a valid number.
    ...(minutes && diary.actualDurationMinutes === null && { invalidMinutes: minutes }),
    // Stores which questions about pain are not answered yet. The diary contains a default for each of them,
    // which must not be restored as an answer.
    openChoices: findUnansweredPainQuestions(diaryElement)
      .map(({ dataset }) => dataset['diarySelect'])
      .join(' '),
    completionChosen: diaryElement.querySelector('[data-diary-completion][aria-pressed="true"]') !== null,
    ownTicks: diaryElement.dataset['diaryOwnTicks'] ?? '',
    releasedCompletion: diaryElement.dataset['diaryReleasedCompletion'] ?? '',
    expectedSessionStatusRevision: diaryElement.dataset['diarySessionStatusRevision'] ?? '',
    knownVersion: diaryElement.dataset['diaryKnownVersion'] ?? '',
  })
  const isInMemoryOnly = hasMemoryOnlyFormDraft(scope)

  const status = diaryElement.querySelector('[data-diary-draft-status]')
  const text = isInMemoryOnly
    ? FORM_DRAFT_MEMORY_WARNING
    : isStored
      ? DIARY_DRAFT_STORED
      : DIARY_DRAFT_NOT_STORED
  if (status && status.textContent !== text) status.textContent = text
  status?.classList.toggle('is-warning', !isStored)
  const discardButton = diaryElement.querySelector<HTMLElement>('[data-discard-session-diary-draft]')
  if (discardButton) discardButton.hidden = !isStored && !isInMemoryOnly
}

/**
 * Returns the scope of the draft for a coach's response to a report, or for a comment on the whole day.
 * Deletes the draft if the server already has this response.
 */
function findCoachEntryDraftScope(state: State, form: HTMLFormElement): FormDraftScope {
  const scope: FormDraftScope = {
    ...getOwner(state),
    athleteId: readString(form, 'athleteId'),
    kind: 'coach-reply',
    day: readString(form, 'entryDate'),
    assignedPlanId: readString(form, 'assignedPlanId'),
    sessionId: readString(form, 'sourceExecutionResultId') || 'day-comment',
  }
  // Continues a draft that the coach has begun for another block of the session, because each block has a
  // report of its own.
  const reportIds = form.dataset['coachInboxResponseForm']?.split(' ') ?? []
  const begunDraft = reportIds.map(sessionId => ({ ...scope, sessionId })).find(draft => loadFormDraft(draft))
  if (begunDraft && isDeliveredResponse(state, begunDraft)) clearFormDraft(begunDraft)
  return begunDraft ?? scope
}

/**
 * True if the server already has this response. This happens if the app was closed before the server's
 * confirmation arrived.
 */
function isDeliveredResponse({ data }: State, scope: FormDraftScope): boolean {
  const { decision, knownVersion, notes } = loadFormDraft(scope) ?? {}
  const response = serializeCoachDiaryResponse({
    sourceExecutionResultId: scope.sessionId ?? '',
    decision,
    message: String(notes),
    readRestriction: parseRestriction(String(knownVersion)),
  })
  return data.coachDiaryEntries.some(entry => entry.notes === response)
}

/**
 * Returns the same scope for all competitions of an athlete, because the coach can still select another
 * competition in the form.
 */
function getCompetitionResultDraftScope(state: State, form: HTMLFormElement): FormDraftScope {
  const athleteId = form.dataset['competitionResultForm'] ?? ''
  return { ...getOwner(state), athleteId, kind: 'competition-result', day: '' }
}

function getCorrectionDraftScope(state: State, form: HTMLFormElement): FormDraftScope | null {
  const resultId = readString(form, 'executionResultId')
  const result = state.data.executionResults.find(({ id }) => id === resultId)
  const plan = result && getAssignedPlanById(state, result.assignedPlanId)
  if (!plan) return null
  return { ...getPlanDraftScope(state.session, plan, 'execution-correction'), sessionId: resultId }
}

function getOwner({
  session,
}: Pick<AppState, 'session'>): Pick<FormDraftScope, 'apiBaseUrl' | 'ownerUserId'> {
  return { apiBaseUrl: session.apiBaseUrl, ownerUserId: session.user?.id ?? '' }
}
