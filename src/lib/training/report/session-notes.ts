import type { AthleteSessionDiary } from '../../../types/diary'
import type { HasSnapshot } from '../../../types/snapshot'
import type { AssignedSession, ExecutionResult } from '../../../types/training'
import { compareText } from '../../compare-text'
import {
  addAcknowledgedCoachResponses,
  parseAthleteSessionDiary,
  serializeAthleteSessionDiary,
} from '../../diary/athlete-session-diary'
import { isDefined } from '../../guards'
import { memoize } from '../../memoize'
import { getExecutionResultForBlock } from '../training-records'

/** Returns the session diary that a block report contains in its notes, or null for plain notes. */
export const readReportedDiary = memoize((result: ExecutionResult) => parseAthleteSessionDiary(result.notes))

/**
 * Returns the athlete's notes about a session: the stored text of its diary, or else the plain notes of its
 * blocks.
 */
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

/** Returns the RPE of a session if all its reports contain the same one, otherwise null. */
export function getExecutionSessionActualRpe(
  state: HasSnapshot,
  assignedPlanId: string,
  session: AssignedSession,
): number | null {
  const rpes = getSessionResults(state, assignedPlanId, session)
    .flatMap(result => [result, ...(result.exerciseResults ?? [])])
    .map(report => report.rpe)
    .filter(isDefined)
  const [rpe, ...others] = new Set(rpes)
  return rpe !== undefined && others.length === 0 ? rpe : null
}

/**
 * Returns the newest diary of a session. Acknowledgements of coach responses are merged from all its diaries.
 */
export function getNewestDiary(results: readonly ExecutionResult[]): AthleteSessionDiary | null {
  const [newest, ...others] = listDiaryReports(results)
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
 * Returns the reports of a session that contain a diary, newest first. The diaries can differ, for example
 * while a changed report has been accepted for only some of the blocks.
 */
export function listDiaryReports(results: readonly ExecutionResult[]): SessionReport[] {
  const reports = results
    .flatMap((result): SessionReport[] => {
      const diary = readReportedDiary(result)
      return diary ? [{ result, diary }] : []
    })
    // Corrected reports come last: their time is that of the correction and says nothing about the diary.
    .sort(
      ({ result: left }, { result: right }) =>
        Number(Boolean(left.latestCorrection)) - Number(Boolean(right.latestCorrection)) ||
        compareText(right.updatedAt, left.updatedAt),
    )
  // If only a corrected report is about pain, it comes first, so that the pain isn't overlooked.
  const painReport = reports.find(({ diary }) => diary.restriction !== null)
  if (!painReport?.result.latestCorrection) return reports
  return [painReport, ...reports.filter(report => report !== painReport)]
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
