/*
 * Prepares a saved readiness entry for display as translated texts: the recommendation, the labels
 * of its reasons and the rows of its answers. The stored status, reasons and flags decide what is
 * shown, and no answer is rated again here. Only the recommendation is withheld for an entry of
 * another date; the labels and rows describe whatever entry is passed in.
 */
import type { ReadinessAnswers, ReadinessEntry, ReadinessFactorRow } from '../../types/readiness'
import type { CopyLanguage } from '../copy-language'
import { isFiniteNumber } from '../guards'
import { readinessCopy } from './readiness.copy'
import { getReadinessReasonLabel, getReadinessRecommendation } from './readiness-policy-texts'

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

export function isCurrentReadiness(entry: ReadinessEntry, today: string): boolean {
  // Compares text, so both dates must be written in the same format.
  return entry.entryDate === today
}

/**
 * Returns the recommendation of today's entry. If the entry is missing or has another date, says so instead.
 */
export function mobileReadinessRecommendation(
  entry: ReadinessEntry | null,
  locale: CopyLanguage,
  today: string,
): string {
  if (!entry) return readinessCopy[locale].missingToday
  // Must come before the recommendation: otherwise yesterday's red status would tell the athlete
  // to postpone training today.
  if (!isCurrentReadiness(entry, today)) return contextCopy[locale].otherDate
  return getReadinessRecommendation(entry, locale)
}

export function mobileReadinessReasonLabels(entry: ReadinessEntry, locale: CopyLanguage): string[] {
  // Unlike the recommendation, this keeps all reasons in their stored order, including repeated
  // labels and those about competitions.
  const labels = entry.explanation.map(reason => getReadinessReasonLabel(reason, locale))
  return labels.length > 0 ? labels : [contextCopy[locale].noNotes]
}

/** Returns the label for pain if it is one of the reasons of this entry, otherwise null. */
export function findReadinessPainLabel(entry: ReadinessEntry, locale: CopyLanguage): string | null {
  const painLabel = getReadinessReasonLabel({ code: 'pain' }, locale)
  // Compares the translated texts, not the codes, so `pain`, `pain_reported` and
  // `high_pain_legacy_threshold` are all found through their common label. This works only while
  // no other reason has the same text as pain.
  return mobileReadinessReasonLabels(entry, locale).includes(painLabel) ? painLabel : null
}

/** The order in which the answers are shown if none of them is flagged. */
const ANSWERS: readonly (keyof ReadinessAnswers)[] = [
  'restingHr',
  'sleepHours',
  'sleepQuality',
  'generalFeeling',
  'fatigueLevel',
  'muscleSoreness',
  'motivationLevel',
  'painLevel',
  'bodyWeight',
  'illnessFlag',
  'feverFlag',
]

/**
 * Created once and shared by all rows. A weight of 72.456 is shown as 72.46 in English and as
 * 72,46 in Russian and Bulgarian.
 */
const NUMBER_FORMATS: Record<CopyLanguage, Intl.NumberFormat> = {
  ru: new Intl.NumberFormat('ru', { maximumFractionDigits: 2 }),
  bg: new Intl.NumberFormat('bg', { maximumFractionDigits: 2 }),
  en: new Intl.NumberFormat('en', { maximumFractionDigits: 2 }),
}

/**
 * Returns the answers that the server has flagged. If there are none, returns all answers without rating
 * them.
 */
export function mobileReadinessFactorRows(entry: ReadinessEntry, locale: CopyLanguage): ReadinessFactorRow[] {
  const copy = readinessCopy[locale]
  const applied = entry.assessment?.applied
  // The check of the version comes first, because flags are read only from this formula. Another
  // version gives false and a missing assessment gives undefined, and both become an empty list,
  // which leads to the unrated rows below.
  const flags = (applied?.formulaVersion === 'readiness-v2' && applied.flags) || []
  if (flags.length > 0) {
    return flags.map(flag => ({
      label: copy[flag.field],
      value: formatAnswer(flag.value, locale),
      detail: getReadinessReasonLabel(flag, locale),
      severity: flag.severity === 'review_required' ? 'risk' : 'watch',
    }))
  }
  // These rows stay neutral, and their details say that the answer was saved without a rating. The
  // pulse has its own text because it is a measurement.
  return ANSWERS.map(field => ({
    label: copy[field],
    value: formatAnswer(entry[field], locale),
    detail: contextCopy[locale][field === 'restingHr' ? 'pulse' : 'raw'],
    severity: 'neutral',
  }))
}

function formatAnswer(value: unknown, locale: CopyLanguage): string {
  const copy = readinessCopy[locale]
  // Booleans are handled first, so false is shown as "no" and not as an unknown value. Null is
  // neither a boolean nor a number and gets the text for unknown, while a pain level of 0 is shown
  // as 0.
  if (typeof value === 'boolean') return value ? copy.yes : copy.no
  const isNumber = isFiniteNumber(value)
  return isNumber ? NUMBER_FORMATS[locale].format(value) : copy.unknownContext
}
