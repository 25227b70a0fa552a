/** Formats the counts and times of a sync report in the language of the device. */
import type { HealthSyncMetricObservation } from '../../../types/health-sync-report'
import type { CopyLanguage } from '../../copy-language'
import { createTimestampFormat } from '../../dates'
import { formatRussianCount } from '../../text'

type Format = 'moment' | 'day' | 'time'

/**
 * Built once when the module loads, so that formatting a value only needs a lookup.
 * `createFormats` can be called above its declaration because function declarations are hoisted.
 */
const FORMATS: Record<CopyLanguage, Record<Format, (value: string) => string>> = {
  ru: createFormats('ru-RU'),
  bg: createFormats('bg-BG'),
  en: createFormats('en-US'),
}

function createFormats(locale: string): Record<Format, (value: string) => string> {
  return {
    moment: createTimestampFormat(locale, {
      day: '2-digit',
      month: '2-digit',
      hour: '2-digit',
      minute: '2-digit',
    }),
    day: createTimestampFormat(locale, { day: '2-digit', month: '2-digit', year: 'numeric' }),
    time: createTimestampFormat(locale, { hour: '2-digit', minute: '2-digit' }),
  }
}

/**
 * Stands for a time that is missing, whereas `UNREADABLE` stands for one that exists but can't be
 * formatted.
 */
const NEVER: Record<CopyLanguage, string> = { ru: 'ещё не было', bg: 'още няма', en: 'not yet' }
const UNREADABLE: Record<CopyLanguage, string> = { ru: 'неизвестно', bg: 'неизвестно', en: 'unknown' }

/** Returns "11.03, 08:05". */
export function formatHealthSyncObservabilityTimestamp(value: string | null, locale: CopyLanguage): string {
  // An empty string is treated like `null` and gives the "not yet" text.
  return value ? (format(value, 'moment', locale) ?? UNREADABLE[locale]) : NEVER[locale]
}

/** Returns "3 из 7 категорий получено". */
export function formatHealthSyncObservabilityCount(
  readyCount: number,
  totalCount: number,
  locale: CopyLanguage,
): string {
  if (locale === 'en') return `${readyCount} of ${totalCount} categories received`
  return locale === 'bg'
    ? `${readyCount} от ${totalCount} категории са получени`
    : `${readyCount} из ${totalCount} категорий получено`
}

export function formatHealthSyncAttemptCount(attemptCount: number, locale: CopyLanguage): string {
  // The number follows the label, so the word doesn't have to agree with it: "attempts: 1",
  // "attempts: 5".
  const label = { ru: 'попыток', bg: 'опити', en: 'attempts' }[locale]
  return `${label}: ${attemptCount}`
}

/** Returns "1 запись · 25.07.2026 · синхр. 08:05 · канонический источник". */
export function formatAppleHealthDiagnosticEvidence(
  metric: Pick<
    HealthSyncMetricObservation,
    'canonicalized' | 'dataDate' | 'ignoredDuplicateCount' | 'lastSuccessfulSyncAt' | 'sampleCount'
  >,
  locale: CopyLanguage,
): string {
  const { canonicalized, dataDate, ignoredDuplicateCount, lastSuccessfulSyncAt, sampleCount } = metric
  // Stays empty if there was no sync or its time is invalid. The word "synced" is then left out
  // too, instead of standing there without a time.
  const time = lastSuccessfulSyncAt && format(lastSuccessfulSyncAt, 'time', locale)
  // Duplicates take precedence over the canonical note: a canonical metric with 2 ignored
  // duplicates shows only "duplicates removed: 2". The note appears when the duplicate count is 0.
  const parts = [
    `${sampleCount} ${getRecordWord(sampleCount, locale)}`,
    // Adds a time, because a date without one is read as UTC and could be shown as the day before.
    dataDate && format(`${dataDate}T00:00:00`, 'day', locale),
    time && `${locale === 'en' ? 'synced' : 'синхр.'} ${time}`,
    ignoredDuplicateCount > 0
      ? `${DUPLICATES[locale]}: ${ignoredDuplicateCount}`
      : canonicalized && CANONICAL[locale],
  ]
  // Drops `null`, `false` and empty parts before joining, so no separator is left over. A metric
  // without records, dates, duplicates or canonical mark gives just "0 records" in English.
  return parts.filter(Boolean).join(' · ')
}

const DUPLICATES: Record<CopyLanguage, string> = {
  ru: 'дубли исключены',
  bg: 'премахнати дубли',
  en: 'duplicates removed',
}
const CANONICAL: Record<CopyLanguage, string> = {
  ru: 'канонический источник',
  bg: 'каноничен източник',
  en: 'canonical source',
}

/**
 * Russian has three forms (1 запись, 2 записи, 5 записей). Bulgarian and English use the singular
 * for exactly 1, so 0 takes the plural.
 */
function getRecordWord(count: number, locale: CopyLanguage): string {
  if (locale === 'ru') return formatRussianCount(count, 'запись', 'записи', 'записей')
  if (locale === 'bg') return count === 1 ? 'запис' : 'записа'
  return count === 1 ? 'record' : 'records'
}

/** Returns null for an invalid time. */
function format(value: string, name: Format, locale: CopyLanguage): string | null {
  const text = FORMATS[locale][name](value)
  // The formatter's "-" is turned into `null` so that each caller can choose its own fallback: the
  // timestamp shows "unknown", the evidence line omits the part.
  return text === '-' ? null : text
}
