import type { HasSnapshot } from '../../../types/snapshot'
import type { ExecutionPlanGroup } from '../../../types/training-day'
import { readinessLocale } from '../../copy-language'
import { formatExecutionSessionDiaryName, formatSessionDiary } from '../../diary/diary-texts'
import { getSessionExecutions } from '../day/block-executions'
import { getExecutionSessionStoredNote } from '../report/session-notes'

/**
 * Returns the athlete's notes of a day for the coach, each with the name of its session. Cancelled sessions
 * are included.
 */
export function getExecutionDayNoteForGroups(
  state: HasSnapshot,
  groups: readonly Pick<ExecutionPlanGroup, 'plan'>[],
  language = readinessLocale(),
): string {
  const namesByNote = new Map<string, string>()
  for (const { plan } of groups) {
    for (const { diary, isCorrected, session } of getSessionExecutions(state, plan)) {
      const note = diary
        ? formatSessionDiary(diary, isCorrected, language)
        : getExecutionSessionStoredNote(state, plan.id, session)
      if (note && !namesByNote.has(note)) namesByNote.set(note, formatExecutionSessionDiaryName(session.name))
    }
  }
  return [...namesByNote].map(([note, name]) => `${name}: ${note}`).join('\n\n')
}
