import { countDaysBetween } from '../../../lib/dates'
import { parseNumber } from '../../../lib/forms'
import { isOneOf, isRecord } from '../../../lib/guards'
import type {
  MenstrualEpisode,
  MenstrualImpact,
  MenstrualJournalState,
} from '../../../types/menstrual-journal'

export const IMPACTS: readonly MenstrualImpact[] = ['unknown', 'none', 'mild', 'moderate', 'severe']

/** What the form of an episode holds, as typed; empty until something is. */
export type EpisodeDraft = Partial<Record<'startDate' | 'endDate' | 'painLevel' | 'impact', string>>

type EpisodeFacts = Omit<MenstrualEpisode, 'id' | 'version'>

/** Days from the first to the last, both counted; null while the last is unknown or lies before the first. */
export function journalDuration(start: string, end: string | null): number | null {
  const days = countDaysBetween(start, end)
  return days === null || days < 0 ? null : days + 1
}

/** Null for an answer that is no journal: shown as one, it would say that there are no episodes. */
export function readMenstrualJournal(answer: unknown): MenstrualJournalState | null {
  if (!isRecord(answer) || !isRecord(answer['consent']) || !Array.isArray(answer['episodes'])) return null
  const { consent, episodes } = answer as unknown as MenstrualJournalState
  return { consent, episodes: episodes.filter(isEpisode) }
}

export function readEpisodeDraft({
  startDate = '',
  endDate,
  painLevel = '',
  impact,
}: EpisodeDraft): EpisodeFacts {
  return {
    startDate,
    endDate: endDate || null,
    painLevel: parseNumber(painLevel),
    impact: isOneOf(IMPACTS, impact) ? impact : 'unknown',
  }
}

export function toEpisodeDraft({ startDate, endDate, painLevel, impact }: EpisodeFacts): EpisodeDraft {
  return { startDate, endDate: endDate ?? '', painLevel: String(painLevel ?? ''), impact }
}

/** Whether the draft, once saved, would be this episode. */
export function isSameEpisode(draft: EpisodeDraft, episode: EpisodeFacts): boolean {
  const typed = readEpisodeDraft(draft)
  const saved = readEpisodeDraft(toEpisodeDraft(episode))
  return JSON.stringify(typed) === JSON.stringify(saved)
}

function isEpisode(episode: unknown): boolean {
  return isRecord(episode) && typeof episode['id'] === 'string' && typeof episode['startDate'] === 'string'
}
