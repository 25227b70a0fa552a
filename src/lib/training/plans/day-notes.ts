import type { HasSnapshot } from '../../../types/snapshot'
import type { AssignedPlan } from '../../../types/training'
import type { ExecutionPlanGroup } from '../../../types/training-day'
import { readinessLocale } from '../../copy-language'
import {
  formatExecutionSessionDiaryName,
  formatSessionDiaryParts,
  joinNoteParts,
  type SessionNoteParts,
} from '../../diary/diary-texts'
import { getSessionExecutions } from '../day/block-executions'
import { getExecutionSessionStoredNote } from '../report/session-notes'

/** The athlete's notes about one session of a day. */
export interface SessionNote extends SessionNoteParts {
  sessionName: string
  plan: AssignedPlan
  /** False for a cancelled session. */
  isActive: boolean
}

/**
 * Returns the athlete's notes of a day for the coach, each with the name of its session. Cancelled sessions
 * are included.
 */
export function getExecutionDayNoteForGroups(
  state: HasSnapshot,
  groups: readonly Pick<ExecutionPlanGroup, 'plan'>[],
  language = readinessLocale(),
): string {
  return listSessionNotes(state, groups, language)
    .map(note => `${note.sessionName}: ${joinNoteParts(note)}`)
    .join('\n\n')
}

/**
 * Returns the notes of `getExecutionDayNoteForGroups` in parts. If several sessions have the same notes,
 * returns only those of the first session.
 */
export function listSessionNotes(
  state: HasSnapshot,
  groups: readonly Pick<ExecutionPlanGroup, 'plan'>[],
  language = readinessLocale(),
): SessionNote[] {
  const notes = new Map<string, SessionNote>()
  for (const { plan } of groups) {
    for (const { diary, isActive, isCorrected, session } of getSessionExecutions(state, plan)) {
      const parts = diary
        ? formatSessionDiaryParts(diary, isCorrected, language)
        : { answers: '', restriction: '', comment: getExecutionSessionStoredNote(state, plan.id, session) }
      const text = joinNoteParts(parts)
      const sessionName = formatExecutionSessionDiaryName(session.name)
      if (text && !notes.has(text)) notes.set(text, { ...parts, sessionName, plan, isActive })
    }
  }
  return [...notes.values()]
}
