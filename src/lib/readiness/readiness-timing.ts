/*
 * Builds one line of text that says when the condition was rated, how that relates to training and
 * when the entry was saved. Each part falls back to the "not specified" text on its own, so an
 * entry without an assessment still gives a complete line.
 */
import type { ReadinessEntry } from '../../types/readiness'
import type { CopyLanguage } from '../copy-language'
import { createTimestampFormat } from '../dates'
import { isReportedIsoTimestamp } from '../reported-time'
import { readinessCopy } from './readiness.copy'

/**
 * Returns the time at which the athlete rated their condition and the time at which the entry was saved,
 * because they can differ.
 */
export function formatReadinessTiming(entry: ReadinessEntry, locale: CopyLanguage): string {
  const copy = readinessCopy[locale]
  const { calculatedAt, observationContext } = entry.assessment ?? {}
  // The check must come before formatting, so that a null or malformed time never reaches the
  // formatter.
  const formatMoment = (value: unknown) =>
    isReportedIsoTimestamp(value) ? MOMENT_FORMATS[locale](value) : copy.unknownContext
  const relation = observationContext?.trainingRelation
  // The comparisons narrow the value to keys that the copy has; `unknown` and a missing relation
  // get the general text.
  const relationLabel =
    relation === 'before_training' || relation === 'after_training' || relation === 'rest_day'
      ? copy[relation]
      : copy.unknownContext
  return [
    `${copy.observedAt} ${formatMoment(observationContext?.observedAt)}`,
    `${copy.context}: ${relationLabel}`,
    `${copy.savedAt}: ${formatMoment(calculatedAt)}`,
  ].join(' · ')
}

const SHORT: Intl.DateTimeFormatOptions = { dateStyle: 'short', timeStyle: 'short' }
/**
 * Declared below the function that uses it, which works because it is read only when that function
 * is called, after the module has loaded.
 */
const MOMENT_FORMATS: Record<CopyLanguage, (value: string) => string> = {
  ru: createTimestampFormat('ru', SHORT),
  bg: createTimestampFormat('bg', SHORT),
  en: createTimestampFormat('en', SHORT),
}
