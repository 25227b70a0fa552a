import type { AthleteSessionDiary } from '../../types/diary'
import type { HasSnapshot } from '../../types/snapshot'
import type { AssignedSession, ExecutionResult } from '../../types/training'
import { compareText } from '../compare-text'
import {
  addAcknowledgedCoachResponses,
  parseAthleteSessionDiary,
  serializeAthleteSessionDiary,
} from '../diary/athlete-session-diary'
import { isGiven } from '../guards'
import { remember } from '../remember'
import { getExecutionResultForBlock } from './training-records'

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

/**
 * The blocks of one session may hold different diaries: an acknowledgement reaches one block only, and a
 * changed report can be accepted for some of them. The newest one is the session's, and every
 * acknowledgement stays.
 */
export function getNewestDiary(results: readonly ExecutionResult[]): AthleteSessionDiary | null {
  const diaries = [...results]
    .sort(compareReports)
    .map(readReportedDiary)
    .filter(diary => diary !== null)
  const [newest, ...others] = diaries
  if (!newest) return null
  return addAcknowledgedCoachResponses(
    newest,
    others.flatMap(diary => diary.acknowledgedCoachResponseIds),
  )
}

/** The athlete's newest report first. A corrected one bears the time of the correction, which says nothing of them. */
export function compareReports(left: ExecutionResult, right: ExecutionResult): number {
  return (
    Number(Boolean(left.latestCorrection)) - Number(Boolean(right.latestCorrection)) ||
    compareText(right.updatedAt, left.updatedAt)
  )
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
