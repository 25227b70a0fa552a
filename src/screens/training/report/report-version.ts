import { matchesSentDiary, matchesSentReport } from '../../../lib/training/report/execution-draft-match'
import { getExecutionResultForBlock, type HasExecutionResults } from '../../../lib/training/training-records'
import { setDraftBaseVersion } from '../../../storage/form-draft-binding'
import { clearFormDraft, loadFormDraft } from '../../../storage/form-drafts'
import type { FormDraftFields, FormDraftScope } from '../../../types/form-draft'
import type { AssignedPlan, AssignedSession, ExecutionResult } from '../../../types/training'
import type { AppState } from '../../common/state'
import { getBlockDraftScope, getSessionDiaryDraftScope } from '../workflow-drafts'

type State = Pick<AppState, 'data' | 'session'>

/**
 * Returns the version of a session's report: the time of the latest change to any of its blocks, including
 * the coach's corrections. Empty if there is no report.
 */
export function getReportVersion(
  state: HasExecutionResults,
  plan: AssignedPlan,
  { blocks }: AssignedSession,
): string {
  const versions = blocks.map(({ id }) => getExecutionResultForBlock(state, plan.id, id)?.updatedAt ?? '')
  return versions.sort().at(-1) ?? ''
}

/**
 * True if the session has a newer report than the one on which its drafts are based, and the drafts differ
 * from it. The report can come from another device of the athlete.
 */
export function isDraftOutdated(state: State, plan: AssignedPlan, session: AssignedSession): boolean {
  const version = getReportVersion(state, plan, session)
  return getDraftScopes(state, plan, session).some(scope => {
    const draft = loadFormDraft(scope)
    if (typeof draft?.['knownVersion'] !== 'string' || draft['knownVersion'] === version) return false
    return !isSentDraft(state, plan, session, scope)
  })
}

/**
 * Deletes the drafts of a session if its reports contain everything in them. Otherwise deletes none, because
 * the drafts belong together.
 */
export function deleteSentDrafts(state: State, plan: AssignedPlan, session: AssignedSession): void {
  const scopes = getDraftScopes(state, plan, session)
  const areSent = scopes.every(scope => isSentDraft(state, plan, session, scope))
  if (areSent) for (const scope of scopes) clearFormDraft(scope)
}

/**
 * True if the server already has the content of this draft, or if there is no draft. The server can have it
 * if the app was closed before the confirmation arrived.
 */
function isSentDraft(
  state: State,
  plan: AssignedPlan,
  { blocks }: AssignedSession,
  scope: FormDraftScope,
): boolean {
  const draft = loadFormDraft(scope)
  const blockIds = scope.blockId ? [scope.blockId] : blocks.map(({ id }) => id)
  const reports = blockIds.flatMap(id => getExecutionResultForBlock(state, plan.id, id) ?? [])
  return draft === null || reports.every(report => isContainedIn(report, draft))
}

function isContainedIn(report: ExecutionResult, draft: FormDraftFields): boolean {
  if (report.latestCorrection) return false
  const { diary, expectedSessionStatusRevision } = draft
  if (diary !== undefined) return matchesSentDiary(draft, report.notes)
  return matchesSentReport(draft, {
    ...report,
    exercises: report.exerciseResults,
    expectedSessionStatusRevision,
  })
}

/**
 * Sets the base version of the drafts and of the visible diary to the present report. Call this after the
 * athlete's own report was accepted.
 */
export function updateDraftBaseVersions(state: State, plan: AssignedPlan, session: AssignedSession): void {
  const version = getReportVersion(state, plan, session)
  for (const scope of getDraftScopes(state, plan, session)) setDraftBaseVersion(scope, version)
  const diary = document.querySelector<HTMLElement>(`[data-diary-session-id="${CSS.escape(session.id)}"]`)
  if (diary) diary.dataset['diaryKnownVersion'] = version
}

function getDraftScopes(state: State, plan: AssignedPlan, session: AssignedSession) {
  const scope = getSessionDiaryDraftScope(state, plan, session.id)
  return [scope, ...session.blocks.map(({ id }) => getBlockDraftScope(scope, id))]
}
