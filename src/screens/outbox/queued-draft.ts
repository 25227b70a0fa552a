import { parseAthleteSessionDiary } from '../../lib/diary/athlete-session-diary'
import { getCoachDiaryDisplayText, parseCoachDiaryResponse } from '../../lib/diary/coach-diary-response'
import { isRecord } from '../../lib/guards'
import { getReadinessDraftScope } from '../../lib/readiness/draft-scope'
import { isoToLocalDateTime } from '../../lib/reported-time'
import { getExecutionSessionStatusRevision } from '../../lib/training/plans/session-cancellation'
import {
  createDraftFromReport,
  matchesSentDiary,
  matchesSentReport,
} from '../../lib/training/report/execution-draft-match'
import { captureExecutionQueueDrafts } from '../../lib/training/report/queued-report-drafts'
import { listStoredPlans } from '../../lib/training/training-records'
import { loadFormDraft } from '../../storage/form-drafts'
import { listWritesDecidedTogether } from '../../sync/related-writes'
import type { FormDraftFields, FormDraftScope } from '../../types/form-draft'
import type { PendingSyncAction } from '../../types/sync'
import type { AppState } from '../common/state'

/** The draft of a form, recreated from a queued write. */
export interface RestoredDraft {
  scope: FormDraftScope
  fields: FormDraftFields
  /** True if the given draft contains the same input. */
  matches: (draft: FormDraftFields) => boolean
}

type State = Pick<AppState, 'data' | 'queue' | 'session'>

/** Returns those drafts whose form has a draft with different input in local storage. */
export function findChangedDrafts(drafts: readonly RestoredDraft[]): RestoredDraft[] {
  return drafts.filter(({ matches, scope }) => {
    const draft = loadFormDraft(scope)
    return draft !== null && !matches(draft)
  })
}

/**
 * Recreates the drafts of the forms in which a queued write was entered. Returns [] if the form is unknown.
 */
export function createDraftsFromWrite(state: State, action: PendingSyncAction, day: string): RestoredDraft[] {
  switch (action.kind) {
    case 'readiness': {
      const scope = getReadinessDraftScope(state.session, day)
      return scope ? [createDraft(scope, getReadinessFields(action.body))] : []
    }
    case 'coach-diary':
      return createCoachReplyDraft(state, action, day)
    default:
      return createReportDrafts(state, listWritesDecidedTogether(state.queue, action))
  }
}

function createDraft(scope: FormDraftScope, fields: FormDraftFields): RestoredDraft {
  const matches = (draft: FormDraftFields) =>
    Object.entries(fields).every(([name, value]) => !(name in draft) || draft[name] === value)
  return { scope, fields, matches }
}

/**
 * Returns the fields of the readiness form for a queued entry. All values are text, because the form stores
 * yes and no in selects.
 */
function getReadinessFields(body: PendingSyncAction['body']): FormDraftFields {
  const { observationContext, ...answers } = body
  if (isRecord(observationContext)) {
    const { observedAt, trainingRelation } = observationContext
    Object.assign(answers, { observedAt: isoToLocalDateTime(observedAt), trainingRelation })
  }
  const fields: FormDraftFields = {}
  for (const [name, value] of Object.entries(answers)) {
    if (value === null) fields[name] = ''
    else if (['string', 'number', 'boolean'].includes(typeof value)) fields[name] = String(value)
  }
  return fields
}

function createCoachReplyDraft(
  { session }: State,
  { body }: PendingSyncAction,
  day: string,
): RestoredDraft[] {
  const { assignedPlanId, athleteId, notes } = body
  const response = parseCoachDiaryResponse(notes)
  const scope: FormDraftScope = {
    apiBaseUrl: session.apiBaseUrl,
    ownerUserId: session.user?.id ?? '',
    athleteId: String(athleteId),
    kind: 'coach-reply',
    day,
    assignedPlanId: String(assignedPlanId),
    sessionId: response?.sourceExecutionResultId ?? 'day-comment',
  }
  const text = getCoachDiaryDisplayText(String(notes))
  return [createDraft(scope, { notes: text, ...(response && { decision: response.decision }) })]
}

/**
 * Creates a draft for the diary of the training session and one for each block. They belong to the current
 * version of the training session.
 */
function createReportDrafts(
  { data, session }: State,
  reports: readonly PendingSyncAction[],
): RestoredDraft[] {
  const plans = listStoredPlans(data)
  const ownerId = session.user?.id ?? ''
  const captures = captureExecutionQueueDrafts(reports, plans, session.apiBaseUrl, ownerId, loadFormDraft)
  return captures.flatMap(({ action: { body }, blockScope, diaryScope }, index) => {
    const { assignedBlockId, assignedPlanId, notes } = body
    const revision = getExecutionSessionStatusRevision(plans, String(assignedPlanId), String(assignedBlockId))
    const expectedSessionStatusRevision = String(revision ?? '')
    const block = {
      scope: blockScope,
      fields: { ...createDraftFromReport(body), expectedSessionStatusRevision },
      matches: (draft: FormDraftFields) => matchesSentReport(draft, body),
    }
    if (index > 0 || typeof notes !== 'string' || !parseAthleteSessionDiary(notes)) return [block]
    const diary = {
      scope: diaryScope,
      fields: { diary: notes, completionChosen: true, expectedSessionStatusRevision },
      matches: (draft: FormDraftFields) => matchesSentDiary(draft, notes),
    }
    return [diary, block]
  })
}
