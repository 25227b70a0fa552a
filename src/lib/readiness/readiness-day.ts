import type { ReadinessEntry, ReadinessFactorRow } from '../../types/readiness'
import type { MobileDataSnapshot } from '../../types/snapshot'
import { compareText } from '../compare-text'
import { readinessLocale } from '../copy-language'
import { countDaysBetween, todayValue } from '../dates'
import { isOneOf } from '../guards'
import { readinessCopy } from './readiness.copy'
import {
  isCurrentReadiness,
  mobileReadinessFactorRows,
  mobileReadinessReasonLabels,
  mobileReadinessRecommendation,
} from './readiness-state'

const TREND_ENTRIES = 7

const FACTOR_ORDER: readonly ReadinessFactorRow['severity'][] = ['risk', 'watch', 'neutral']

type HasReadiness = { data: Pick<MobileDataSnapshot, 'readinessHistory' | 'readinessEntry'> }

export function getReadinessEntryForDate(
  state: HasReadiness,
  athleteId: string | null | undefined,
  date: string,
): ReadinessEntry | null {
  if (!athleteId) return null
  return (
    getStoredReadinessEntries(state).find(
      entry => entry.entryDate === date && entry.athleteId === athleteId,
    ) ?? null
  )
}

/** Returns all entries of the athlete, oldest first. */
export function getReadinessEntriesForAthlete(
  state: HasReadiness,
  athleteId: string | null | undefined,
): ReadinessEntry[] {
  if (!athleteId) return []
  return getStoredReadinessEntries(state)
    .filter(entry => entry.athleteId === athleteId)
    .sort((left, right) => compareText(left.entryDate, right.entryDate))
}

/** Returns the latest entries up to and including `maxDate`, oldest first. */
export function getRecentReadinessEntriesForAthlete(
  state: HasReadiness,
  athleteId: string | null | undefined,
  limit = TREND_ENTRIES,
  maxDate?: string,
): ReadinessEntry[] {
  const entries = getReadinessEntriesForAthlete(state, athleteId)
  return entries.filter(entry => maxDate === undefined || entry.entryDate <= maxDate).slice(-limit)
}

/** Returns the latest ten entries, newest first. */
export function getReadinessHistory(state: HasReadiness, athleteId?: string | null): ReadinessEntry[] {
  return getReadinessEntriesForAthlete(state, athleteId).reverse().slice(0, 10)
}

/** Adds an entry and removes the stored entry of the same date. */
export function upsertReadinessHistory(
  items: readonly ReadinessEntry[],
  entry: ReadinessEntry,
): ReadinessEntry[] {
  return [entry, ...items.filter(item => item.entryDate !== entry.entryDate)].sort((left, right) =>
    compareText(right.entryDate, left.entryDate),
  )
}

/** Returns the age of the entry in days. Returns 0 for a date in the future and for an invalid date. */
export function getReadinessEntryAgeDays(entry: ReadinessEntry, referenceDate = todayValue()): number {
  return Math.max(0, countDaysBetween(entry.entryDate, referenceDate) ?? 0)
}

export function isReadinessEntryStale(entry: ReadinessEntry, referenceDate = todayValue()): boolean {
  return !isCurrentReadiness(entry, referenceDate)
}

export function formatReadinessStatus(status: string, language = readinessLocale()): string {
  return isOneOf(['green', 'yellow', 'red'], status) ? readinessCopy[language][status] : status
}

export function formatReadinessFlags(entry: ReadinessEntry, language = readinessLocale()): string {
  return mobileReadinessReasonLabels(entry, language).join(' · ')
}

/** Like `mobileReadinessFactorRows`, but with the most severe answers first. */
export function getReadinessPriorityRows(entry: ReadinessEntry): ReadinessFactorRow[] {
  return mobileReadinessFactorRows(entry, readinessLocale()).sort(
    (left, right) => FACTOR_ORDER.indexOf(left.severity) - FACTOR_ORDER.indexOf(right.severity),
  )
}

/**
 * Explains the result of the entry. If the entry is older than `referenceDate`, says instead that there is
 * none for today.
 */
export function formatReadinessContext(entry: ReadinessEntry, referenceDate = todayValue()): string {
  const isPast = getReadinessEntryAgeDays(entry, referenceDate) > 0
  return isPast ? readinessCopy[readinessLocale()].missingToday : formatReadinessFlags(entry)
}

export function formatAthleteTodayRecommendation(entry: ReadinessEntry | null): string {
  return mobileReadinessRecommendation(entry, readinessLocale(), todayValue())
}

/** False for entries without a score, which are left out of comparisons. */
export function hasScore({ score }: Pick<ReadinessEntry, 'score'>): boolean {
  return Number.isFinite(score)
}

/**
 * Returns the difference between the oldest and the newest of the last seven scores, or null if there are
 * fewer than two.
 */
export function getReadinessTrendDelta(entries: readonly Pick<ReadinessEntry, 'score'>[]): number | null {
  const [first, ...later] = entries.filter(hasScore).slice(-TREND_ENTRIES)
  const last = later.at(-1)
  return first && last ? last.score - first.score : null
}

export function formatReadinessTrendDelta(delta: number | null): string {
  if (delta === null) return 'нужны ещё замеры'
  if (delta === 0) return 'без изменений'
  return `${delta > 0 ? '+' : ''}${delta} за период`
}

export function getReadinessTrendClass(delta: number | null): 'good' | 'watch' | 'risk' {
  if (delta === null || Math.abs(delta) < 4) return 'watch'
  return delta > 0 ? 'good' : 'risk'
}

/** Returns "7" for 7 and "7.3" for 7.25. */
export function formatReadinessNumber(value: number): string {
  return Number.isInteger(value) ? String(value) : value.toFixed(1)
}

/** Returns the readiness history. If no history is loaded, returns only the current entry. */
export function getStoredReadinessEntries(state: HasReadiness): readonly ReadinessEntry[] {
  const { readinessHistory, readinessEntry } = state.data
  return readinessHistory.length > 0 || !readinessEntry ? readinessHistory : [readinessEntry]
}
