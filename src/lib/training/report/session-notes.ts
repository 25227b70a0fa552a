import type { AthleteSessionDiary } from '../../../types/diary'
import type { HasSnapshot } from '../../../types/snapshot'
import type { AssignedSession, ExecutionResult } from '../../../types/training'
import { compareText } from '../../compare-text'
import {
  addAcknowledgedCoachResponses,
  parseAthleteSessionDiary,
  serializeAthleteSessionDiary,
} from '../../diary/athlete-session-diary'
import { isGiven } from '../../guards'
import { remember } from '../../remember'
import { getExecutionResultForBlock } from '../training-records'

/** The session diary that travels in the notes of a block report; null for plain notes. */
export const readReportedDiary = remember((result: ExecutionResult) => parseAthleteSessionDiary(result.notes))

/** What the athlete wrote about a session: its diary, else the plain notes of its blocks. */
export function getExecutionSessionStoredNote(
  state: HasSnapshot,
  assignedPlanId: string,
  session: AssignedSession,
): string {
  const results = getSessionResults(state, assignedPlanId, session)
  const diary = getNewestDiary(results)
  if (diary) return serializeAthleteSessionDiary(diary)
  const notes = results.map(result => result.notes.trim()).filter(Boolean)
  return [...new Set(notes)].join('\n\n')
}

/** The effort of a session when all its reports name the same one. */
export function getExecutionSessionActualRpe(
  state: HasSnapshot,
  assignedPlanId: string,
  session: AssignedSession,
): number | null {
  const efforts = getSessionResults(state, assignedPlanId, session)
    .flatMap(result => [result, ...(result.exerciseResults ?? [])])
    .map(report => report.rpe)
    .filter(isGiven)
  const [effort, ...others] = new Set(efforts)
  return effort !== undefined && others.length === 0 ? effort : null
}

/** The newest diary is the session's, and every acknowledgement stays. */
export function getNewestDiary(results: readonly ExecutionResult[]): AthleteSessionDiary | null {
  const [newest, ...others] = listReports(results)
  if (!newest) return null
  return addAcknowledgedCoachResponses(
    newest.diary,
    others.flatMap(({ diary }) => diary.acknowledgedCoachResponseIds),
  )
}

export interface SessionReport {
  result: ExecutionResult
  diary: AthleteSessionDiary
}

/**
 * What an athlete has reported of one session, the newest first. Its blocks may hold different diaries: a changed report
 * can be accepted for some of them, while the rest is still on its way. A corrected one bears the time of the correction,
 * which says nothing of them: it counts last, unless only such a one tells of a pain.
 */
export function listReports(results: readonly ExecutionResult[]): SessionReport[] {
  const reports = results
    .flatMap((result): SessionReport[] => {
      const diary = readReportedDiary(result)
      return diary ? [{ result, diary }] : []
    })
    .sort(
      ({ result: left }, { result: right }) =>
        Number(Boolean(left.latestCorrection)) - Number(Boolean(right.latestCorrection)) ||
        compareText(right.updatedAt, left.updatedAt),
    )
  const hurt = reports.find(({ diary }) => diary.restriction !== null)
  if (!hurt?.result.latestCorrection) return reports
  return [hurt, ...reports.filter(report => report !== hurt)]
}

function getSessionResults(
  state: HasSnapshot,
  assignedPlanId: string,
  session: AssignedSession,
): ExecutionResult[] {
  return session.blocks
    .map(block => getExecutionResultForBlock(state, assignedPlanId, block.id))
    .filter(result => result !== null)
}
