import { matchesSentDiary, matchesSentReport } from '../../../lib/training/report/execution-draft-match'
import { getExecutionResultForBlock, type HasExecutionResults } from '../../../lib/training/training-records'
import { setDraftBaseVersion } from '../../../storage/form-draft-binding'
import { clearFormDraft, loadFormDraft } from '../../../storage/form-drafts'
import type { FormDraftFields, FormDraftScope } from '../../../types/form-draft'
import type { AssignedPlan, AssignedSession, ExecutionResult } from '../../../types/training'
import type { AppState } from '../../common/state'
import { getBlockDraftScope, getSessionDiaryDraftScope } from '../workflow-drafts'

type State = Pick<AppState, 'data' | 'session'>

/** The server's mark of the newest word on a session, the coach's corrections included; empty before the first. */
export function getReportVersion(
  state: HasExecutionResults,
  plan: AssignedPlan,
  { blocks }: AssignedSession,
): string {
  const marks = blocks.map(({ id }) => getExecutionResultForBlock(state, plan.id, id)?.updatedAt ?? '')
  return marks.sort().at(-1) ?? ''
}

/** Whether somebody has reported anew since the athlete began to write, perhaps the same person on another device. */
export function isDraftOutdated(state: State, plan: AssignedPlan, session: AssignedSession): boolean {
  const version = getReportVersion(state, plan, session)
  return getDraftScopes(state, plan, session).some(scope => {
    const draft = loadFormDraft(scope)
    if (typeof draft?.['knownVersion'] !== 'string' || draft['knownVersion'] === version) return false
    return !isSentDraft(state, plan, session, scope)
  })
}

/** Lets the drafts of a session go whose reports say all that they do; otherwise they belong together, and stay. */
export function dropSentDrafts(state: State, plan: AssignedPlan, session: AssignedSession): void {
  const scopes = getDraftScopes(state, plan, session)
  const areSent = scopes.every(scope => isSentDraft(state, plan, session, scope))
  if (areSent) for (const scope of scopes) clearFormDraft(scope)
}

/** The server may have taken the very draft, and the page have gone before it heard of that. */
function isSentDraft(
  state: State,
  plan: AssignedPlan,
  { blocks }: AssignedSession,
  scope: FormDraftScope,
): boolean {
  const draft = loadFormDraft(scope)
  const blockIds = scope.blockId ? [scope.blockId] : blocks.map(({ id }) => id)
  const reports = blockIds.flatMap(id => getExecutionResultForBlock(state, plan.id, id) ?? [])
  return draft === null || reports.every(report => isSaidBy(report, draft))
}

function isSaidBy(report: ExecutionResult, draft: FormDraftFields): boolean {
  if (report.latestCorrection) return false
  const { diary, expectedSessionStatusRevision } = draft
  if (diary !== undefined) return matchesSentDiary(draft, report.notes)
  return matchesSentReport(draft, {
    ...report,
    exercises: report.exerciseResults,
    expectedSessionStatusRevision,
  })
}

/** After the athlete's own report has arrived: whatever is typed on top of it goes on from there. */
export function renewReportVersion(state: State, plan: AssignedPlan, session: AssignedSession): void {
  const version = getReportVersion(state, plan, session)
  for (const scope of getDraftScopes(state, plan, session)) setDraftBaseVersion(scope, version)
  const diary = document.querySelector<HTMLElement>(`[data-diary-session-id="${CSS.escape(session.id)}"]`)
  if (diary) diary.dataset['diaryKnownVersion'] = version
}

function getDraftScopes(state: State, plan: AssignedPlan, session: AssignedSession) {
  const scope = getSessionDiaryDraftScope(state, plan, session.id)
  return [scope, ...session.blocks.map(({ id }) => getBlockDraftScope(scope, id))]
}
