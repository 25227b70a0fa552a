import { countDaysBetween } from '../../../lib/dates'
import { parseNumber } from '../../../lib/forms'
import { isOneOf, isRecord } from '../../../lib/guards'
import type {
  MenstrualEpisode,
  MenstrualImpact,
  MenstrualJournalState,
} from '../../../types/menstrual-journal'

export const IMPACTS: readonly MenstrualImpact[] = ['unknown', 'none', 'mild', 'moderate', 'severe']

/**
 * The text of each field in the form of an episode. An episode is one menstruation, with its first and last
 * day. Fields are missing until the athlete types something.
 */
export type EpisodeDraft = Partial<Record<'startDate' | 'endDate' | 'painLevel' | 'impact', string>>

type EpisodeValues = Omit<MenstrualEpisode, 'id' | 'version'>

/**
 * Returns the number of days, including the first and the last one. Returns null if the end is missing or
 * before the start.
 */
export function journalDuration(start: string, end: string | null): number | null {
  const days = countDaysBetween(start, end)
  return days === null || days < 0 ? null : days + 1
}

/**
 * Returns null if the response is not a journal. An empty journal would wrongly say that there are no
 * episodes.
 */
export function readMenstrualJournal(response: unknown): MenstrualJournalState | null {
  if (!isRecord(response) || !isRecord(response['consent']) || !Array.isArray(response['episodes']))
    return null
  const { consent, episodes } = response as unknown as MenstrualJournalState
  return { consent, episodes: episodes.filter(isEpisode) }
}

export function readEpisodeDraft({
  startDate = '',
  endDate,
  painLevel = '',
  impact,
}: EpisodeDraft): EpisodeValues {
  return {
    startDate,
    endDate: endDate || null,
    painLevel: parseNumber(painLevel),
    impact: isOneOf(IMPACTS, impact) ? impact : 'unknown',
  }
}

export function toEpisodeDraft({ startDate, endDate, painLevel, impact }: EpisodeValues): EpisodeDraft {
  return { startDate, endDate: endDate ?? '', painLevel: String(painLevel ?? ''), impact }
}

export function isSameEpisode(draft: EpisodeDraft, episode: EpisodeValues): boolean {
  const draftValues = readEpisodeDraft(draft)
  const episodeValues = readEpisodeDraft(toEpisodeDraft(episode))
  return JSON.stringify(draftValues) === JSON.stringify(episodeValues)
}

function isEpisode(episode: unknown): boolean {
  return isRecord(episode) && typeof episode['id'] === 'string' && typeof episode['startDate'] === 'string'
}
