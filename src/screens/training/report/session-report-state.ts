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

/** How far an athlete has reported a session, and whether the server has the report. */
export interface SessionReportState {
  status: SessionReportStatus
  /** The queued reports of the session's blocks, including refused ones. */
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
  const hasDraft = hasReportDraft(state, plan, session)
  // Accepts a report of a past day without some of the blocks: an adaptation may have removed them, and
  // adaptations of past days are not known.
  const isOver = plan.day.dayDate < todayValue() && !hasDraft
  // Compares the diaries of all blocks, which differ if only a part of the report was sent. Ignores blocks
  // that a coach has corrected: the athlete can accept a correction, and the block then keeps its older
  // diary.
  const [first, ...others] = reports.filter(({ latestCorrection }) => !latestCorrection)
  const isComplete =
    (isOver || reports.length === blockIds.length) &&
    others.every(({ notes }) => isSameSessionNote(notes, first?.notes ?? ''))
  const isSaved = reports.length > 0 && isComplete
  const isPartlySaved = reports.length > 0 && !isComplete

  const getStatus = (): SessionReportStatus => {
    const queueStatus = getQueueStatus(queued)
    if (queueStatus) return queueStatus
    if (isPartlySaved) return 'partly-saved'
    // Returns "saved" instead of "draft" if a newer report has arrived from another device.
    if (hasDraft && !(isSaved && isDraftOutdated(state, plan, session))) return 'draft'
    return isSaved ? 'saved' : 'empty'
  }
  return { status: getStatus(), queued, isSaved, isPartlySaved }
}

/** True if the session has a draft: input that was not sent. */
export function hasReportDraft(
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
