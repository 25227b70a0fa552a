import { todayValue } from '../../../lib/dates'
import { isSameSessionNote } from '../../../lib/diary/athlete-session-diary'
import { getQueuedReports, getQueueStatus } from '../../../lib/training/report/queued-reports'
import { readReportedDiary } from '../../../lib/training/report/session-notes'
import { getExecutionResultForBlock } from '../../../lib/training/training-records'
import { loadFormDraft } from '../../../storage/form-drafts'
import { loadAthleteSessionDiaryDraft } from '../../../storage/session-diary-drafts'
import type { PendingSyncAction } from '../../../types/sync'
import type { AssignedPlan, AssignedSession } from '../../../types/training'
import type { AppState } from '../../common/state'
import { getBlockDraftScope, getSessionDiaryDraftScope } from '../workflow-drafts'
import { isDraftOutdated } from './report-version'

export type SessionReportStatus = 'refused' | 'queued' | 'partly-saved' | 'draft' | 'saved' | 'empty'

export const REPORT_STATUSES: Record<SessionReportStatus, { text: string; tone: string }> = {
  refused: { text: 'Нужно исправить отправку', tone: 'is-invalid' },
  queued: { text: 'Ожидает отправки', tone: 'is-warning' },
  'partly-saved': { text: 'Сохранено частично', tone: 'is-partial' },
  draft: { text: 'Черновик на телефоне', tone: 'is-info' },
  saved: { text: 'Отчёт сохранён', tone: 'is-good' },
  empty: { text: 'Не заполнено', tone: '' },
}

/** How far an athlete has reported a session. */
export interface SessionReportState {
  status: SessionReportStatus
  /** The reports of its blocks that wait on the phone. */
  queued: PendingSyncAction[]
  isSaved: boolean
  isPartlySaved: boolean
}

type State = Pick<AppState, 'data' | 'queue' | 'session'>

export function getSessionReportState(
  state: State,
  plan: AssignedPlan,
  session: AssignedSession,
): SessionReportState {
  const blockIds = session.blocks.map(({ id }) => id)
  const queued = getQueuedReports(state.queue, state.session.user?.id, plan.id, blockIds)
  const reports = blockIds.flatMap(id => {
    const result = getExecutionResultForBlock(state, plan.id, id)
    return result && readReportedDiary(result) ? result : []
  })
  const hasDraft = hasSessionDraft(state, plan, session)
  // Readiness may have spared the athlete a block, which the plan of a past day no longer tells.
  const isOver = plan.day.dayDate < todayValue() && !hasDraft
  // Every block of a saved report carries the same diary, but for those that the athlete has left as a coach corrected
  // them; an acknowledgement in one of them changes nothing.
  const [own, ...others] = reports.filter(({ latestCorrection }) => !latestCorrection)
  const isWhole =
    (isOver || reports.length === blockIds.length) &&
    others.every(({ notes }) => isSameSessionNote(notes, own?.notes ?? ''))
  const isSaved = reports.length > 0 && isWhole
  const isPartlySaved = reports.length > 0 && !isWhole

  const readStatus = (): SessionReportStatus => {
    const waiting = getQueueStatus(queued)
    if (waiting) return waiting
    if (isPartlySaved) return 'partly-saved'
    // A newer report from another device is not hidden by the draft.
    if (hasDraft && !(isSaved && isDraftOutdated(state, plan, session))) return 'draft'
    return isSaved ? 'saved' : 'empty'
  }
  return { status: readStatus(), queued, isSaved, isPartlySaved }
}

/** Whether something typed about the session was never sent. */
export function hasSessionDraft(
  state: Pick<AppState, 'session'>,
  plan: AssignedPlan,
  session: AssignedSession,
): boolean {
  const scope = getSessionDiaryDraftScope(state, plan, session.id)
  return (
    loadAthleteSessionDiaryDraft(scope) !== null ||
    session.blocks.some(({ id }) => loadFormDraft(getBlockDraftScope(scope, id)) !== null)
  )
}
