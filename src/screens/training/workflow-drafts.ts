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
import { findOpenChoices } from './report/diary-reading'

export const DIARY_DRAFT_STORED = 'Черновик на телефоне'
const DIARY_DRAFT_LOST = 'Черновик не сохранён. Не закрывайте форму.'

type State = Pick<AppState, 'data' | 'selectedAthleteId' | 'session'>

/** The forms that people fill in day by day, and whose draft each of them holds. Null: it keeps none. */
const WORKFLOW_FORMS: Record<string, (state: State, form: HTMLFormElement) => FormDraftScope | null> = {
  'data-execution-form': getExecutionDraftScope,
  'data-coach-diary-form': getCoachReplyDraftScope,
  'data-competition-result-form': getCompetitionResultDraftScope,
  'data-coach-execution-correction-form': getCorrectionDraftScope,
}

/** Puts back what was typed before the page was drawn anew. Safe to call again for the same forms. */
export function bindDailyWorkflowFormDrafts(scope: ParentNode, state: State): void {
  for (const [hook, getDraftScope] of Object.entries(WORKFLOW_FORMS)) {
    for (const form of scope.querySelectorAll<HTMLFormElement>(`form[${hook}]`)) {
      const draftScope = getDraftScope(state, form)
      if (!draftScope) continue
      bindFormDraft(form, draftScope)
      // Closed, it would hide what is still unsent.
      const section = draftScope.kind === 'execution-correction' && form.closest('details')
      if (section && loadFormDraft(draftScope)) section.open = true
    }
  }
  for (const form of scope.querySelectorAll<HTMLFormElement>('form[data-assigned-exercise-edit]')) {
    const draftScope = getAssignedExerciseEditContext(state, form)?.scope
    if (draftScope) bindTouchedFormDraft(form, draftScope)
  }
}

/** A plan holds dozens of these forms and a coach opens one: the others wait until they are touched. */
function bindTouchedFormDraft(form: HTMLFormElement, scope: FormDraftScope): void {
  const bind = (): void => bindFormDraft(form, scope)
  if (loadFormDraft(scope)) bind()
  // Every touch asks again: a form that is locked for a save cannot be bound yet.
  else for (const touch of TOUCHES) form.addEventListener(touch, bind, { capture: true })
}

/** A field has the focus before it takes any input; a button may be pressed without focus or pointer. */
const TOUCHES = ['focusin', 'click', 'input']

/** The draft of a block's report; null for a block that this athlete cannot report now. */
export function getExecutionDraftScope(state: State, form: HTMLFormElement): FormDraftScope | null {
  const plan = getAssignedPlanById(state, readString(form, 'assignedPlanId'))
  const isOwn = plan !== null && plan.athleteId === state.session.user?.athleteId
  if (!isOwn || form.dataset['executionLocked'] === 'true') return null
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

/** The draft of one block of the session whose diary this is. */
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

export function saveAthleteSessionDiaryDraft(diaryElement: HTMLElement, diary: AthleteSessionDiary): void {
  const scope = getDiaryElementDraftScope(diaryElement)
  const minutes = diaryElement.querySelector<HTMLInputElement>('[data-diary-duration]')?.value.trim()
  const isStored = saveFormDraft(scope, {
    diary: serializeAthleteSessionDiary(diary),
    // The diary itself can only hold a valid number of minutes.
    ...(minutes && diary.actualDurationMinutes === null && { invalidMinutes: minutes }),
    // Without a pressed answer the diary holds a guess, which must not come back as an answer.
    openChoices: findOpenChoices(diaryElement)
      .map(({ dataset }) => dataset['diarySelect'])
      .join(' '),
    completionChosen: diaryElement.querySelector('[data-diary-completion][aria-pressed="true"]') !== null,
    ownTicks: diaryElement.dataset['diaryOwnTicks'] ?? '',
    expectedSessionStatusRevision: diaryElement.dataset['diarySessionStatusRevision'] ?? '',
    knownVersion: diaryElement.dataset['diaryKnownVersion'] ?? '',
  })
  const isHeld = hasMemoryOnlyFormDraft(scope)

  const status = diaryElement.querySelector('[data-diary-draft-status]')
  const text = isHeld ? FORM_DRAFT_MEMORY_WARNING : isStored ? DIARY_DRAFT_STORED : DIARY_DRAFT_LOST
  if (status && status.textContent !== text) status.textContent = text
  status?.classList.toggle('is-warning', !isStored)
  const discardButton = diaryElement.querySelector<HTMLElement>('[data-discard-session-diary-draft]')
  if (discardButton) discardButton.hidden = !isStored && !isHeld
}

/** The draft of a coach's answer to one report, or of the comment on the whole day. */
function getCoachReplyDraftScope(state: State, form: HTMLFormElement): FormDraftScope {
  const scope: FormDraftScope = {
    ...getOwner(state),
    athleteId: readString(form, 'athleteId'),
    kind: 'coach-reply',
    day: readString(form, 'entryDate'),
    assignedPlanId: readString(form, 'assignedPlanId'),
    sessionId: readString(form, 'sourceExecutionResultId') || 'day-comment',
  }
  // The answer may have been begun before the athlete reported more of the session.
  const reportIds = form.dataset['coachInboxResponseForm']?.split(' ') ?? []
  const begun = reportIds.map(sessionId => ({ ...scope, sessionId })).find(draft => loadFormDraft(draft))
  if (begun && isSentAnswer(state, begun)) clearFormDraft(begun)
  return begun ?? scope
}

/** The server may have taken the very answer, and the page have gone before it heard of that. */
function isSentAnswer({ data }: State, scope: FormDraftScope): boolean {
  const { decision, knownVersion, notes } = loadFormDraft(scope) ?? {}
  const answer = serializeCoachDiaryResponse({
    sourceExecutionResultId: scope.sessionId ?? '',
    decision,
    message: String(notes),
    readRestriction: parseRestriction(String(knownVersion)),
  })
  return data.coachDiaryEntries.some(entry => entry.notes === answer)
}

/** One for all starts of an athlete: which one it is about can still be changed in the form. */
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
