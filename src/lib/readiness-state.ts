/*
 * Chooses the texts shown for a saved readiness entry in one of three languages. The date decides
 * first: an entry gives advice only on its own day, while a missing entry or one of another day
 * gets a fixed notice. Reasons are labelled whatever the date.
 */
import type { ReadinessEntry } from '../types/readiness'
import { readinessCopy } from './readiness.copy'
import type { CopyLanguage } from './readiness-locale'
import { getReadinessReasonLabel, getReadinessRecommendation } from './readiness-policy-texts'

/**
 * The nested Record makes the type check fail if a language or one of the four texts is left out.
 */
export const contextCopy: Record<CopyLanguage, Record<'raw' | 'noNotes' | 'pulse' | 'otherDate', string>> = {
  ru: {
    raw: 'Сохранённый ответ, без отдельной оценки нормы.',
    noNotes: 'Дополнительных пояснений к сохранённой оценке нет.',
    pulse: 'Сохранённое измерение; персональная норма не подтверждена.',
    otherDate: 'Запись за другую дату. Она не отражает состояние сегодня.',
  },
  bg: {
    raw: 'Запазен отговор, без отделна оценка за норма.',
    noNotes: 'Няма допълнителни пояснения към запазената оценка.',
    pulse: 'Запазено измерване; личната норма не е потвърдена.',
    otherDate: 'Запис за друга дата. Той не отразява състоянието днес.',
  },
  en: {
    raw: 'Saved answer, without a separate normal-range assessment.',
    noNotes: 'No additional explanations for the saved assessment.',
    pulse: 'Saved measurement; a personal normal range is not confirmed.',
    otherDate: "An entry for a different date. It does not describe today's condition.",
  },
}

/**
 * Compares the dates as plain strings, so both must have the same format: '2026-03-09' and
 * '2026-3-9' would not match.
 */
export function isCurrentReadiness(entry: ReadinessEntry, today: string): boolean {
  return entry.entryDate === today
}

/** What the saved check-in advises for today; a check-in of another day advises nothing. */
export function mobileReadinessRecommendation(
  entry: ReadinessEntry | null,
  locale: CopyLanguage,
  today: string,
): string {
  if (!entry) return readinessCopy[locale].missingToday
  // Must come after the null check, because it reads entryDate.
  if (!isCurrentReadiness(entry, today)) return contextCopy[locale].otherDate
  return getReadinessRecommendation(entry, locale)
}

/**
 * Keeps the order of the stored reasons. An empty explanation gives one notice, so the list has at
 * least one line.
 */
export function mobileReadinessReasonLabels(entry: ReadinessEntry, locale: CopyLanguage): string[] {
  const labels = entry.explanation.map(reason => getReadinessReasonLabel(reason, locale))
  return labels.length > 0 ? labels : [contextCopy[locale].noNotes]
}
