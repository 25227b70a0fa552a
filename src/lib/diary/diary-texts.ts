import type { AthleteDiaryRestriction, AthleteSessionDiary } from '../../types/diary'
import { readinessLocale } from '../copy-language'
import { formatDateTime } from '../dates'
import { readinessCopy } from '../readiness/readiness.copy'
import { parseAthleteSessionDiary } from './athlete-session-diary'
import {
  ATHLETE_DIARY_BLOCKER_LABELS,
  ATHLETE_DIARY_BODY_AREA_LABELS,
  ATHLETE_DIARY_COMPLETION_LABELS,
  ATHLETE_DIARY_RESTRICTION_CHANGE_LABELS,
  ATHLETE_DIARY_RESTRICTION_IMPACT_LABELS,
  ATHLETE_DIARY_SIDE_LABELS,
  ATHLETE_DIARY_SUCCESS_LABELS,
} from './diary-labels'

/** Returns a stored session diary as one line of text. Plain notes are returned as they were written. */
export function formatAthleteSessionDiaryForCoach(storedNote: string, language = readinessLocale()): string {
  const diary = parseAthleteSessionDiary(storedNote)
  return diary ? joinNoteParts(formatSessionDiaryParts(diary, false, language)) : storedNote.trim()
}

/** The athlete's notes about a session in three parts, which already contain the separators between them. */
export interface SessionNoteParts {
  /** All answers except the restriction. Empty for plain notes. */
  answers: string
  /** Pain or another restriction. Empty if there is none. */
  restriction: string
  /** The comment or the plain notes. */
  comment: string
}

/** Formats a session diary as one line of text, in parts that a screen can show differently. */
export function formatSessionDiaryParts(
  diary: AthleteSessionDiary,
  isCorrected: boolean,
  language = readinessLocale(),
): SessionNoteParts {
  const copy = readinessCopy[language]
  const { actualStartedAt, scheduleChanged, actualDurationMinutes, actualRpe, restriction, comment } = diary
  const answers = [formatDiaryCompletion(diary, isCorrected)]
  if (actualStartedAt !== null) answers.push(`${copy.actualStart} ${formatDateTime(actualStartedAt)}`)
  if (scheduleChanged !== null)
    answers.push(`${copy.scheduleChanged} ${scheduleChanged ? copy.yes : copy.no}`)
  if (actualDurationMinutes !== null) answers.push(`${actualDurationMinutes} мин`)
  if (actualRpe !== null) answers.push(`RPE ${actualRpe}/10`)
  answers.push(`получилось: ${formatAthleteDiarySuccesses(diary)}`)
  answers.push(`помешало: ${formatAthleteDiaryBlockers(diary)}`)
  const separator = comment && ' · '
  const commentLabel = comment && 'комментарий: '
  return restriction
    ? {
        answers: `${answers.join(' · ')} · `,
        restriction: `ограничение: ${formatAthleteDiaryRestriction(restriction)}${separator}`,
        comment: commentLabel + comment,
      }
    : { answers: answers.join(' · ') + separator + commentLabel, restriction: '', comment }
}

export function joinNoteParts({ answers, comment, restriction }: SessionNoteParts): string {
  return answers + restriction + comment
}

/** Returns how the session went, and whether a coach has corrected this. */
export function formatDiaryCompletion(
  { completion }: Pick<AthleteSessionDiary, 'completion'>,
  isCorrected: boolean,
): string {
  const label = ATHLETE_DIARY_COMPLETION_LABELS[completion]
  return isCorrected ? `${label} · исправлено тренером` : label
}

export function formatAthleteDiaryRestriction(restriction: AthleteDiaryRestriction): string {
  return [
    ATHLETE_DIARY_BODY_AREA_LABELS[restriction.bodyArea],
    ATHLETE_DIARY_SIDE_LABELS[restriction.side],
    ATHLETE_DIARY_RESTRICTION_CHANGE_LABELS[restriction.change],
    ATHLETE_DIARY_RESTRICTION_IMPACT_LABELS[restriction.impact],
  ].join(' · ')
}

/**
 * Like `formatAthleteDiaryRestriction`, but leaves out the side if the athlete has not selected one. Without the
 * name of the question, "Не указана" could mean the body area.
 */
export function formatAnsweredRestriction(restriction: AthleteDiaryRestriction): string {
  const { bodyArea, change, impact, side } = restriction
  if (side !== 'unspecified') return formatAthleteDiaryRestriction(restriction)
  return [
    ATHLETE_DIARY_BODY_AREA_LABELS[bodyArea],
    ATHLETE_DIARY_RESTRICTION_CHANGE_LABELS[change],
    ATHLETE_DIARY_RESTRICTION_IMPACT_LABELS[impact],
  ].join(' · ')
}

export function formatAthleteDiarySuccesses(diary: Pick<AthleteSessionDiary, 'successfulAspects'>): string {
  return (
    diary.successfulAspects.map(aspect => ATHLETE_DIARY_SUCCESS_LABELS[aspect]).join(', ') || 'не отмечено'
  )
}

export function formatAthleteDiaryBlockers(diary: Pick<AthleteSessionDiary, 'blockers'>): string {
  return diary.blockers.map(blocker => ATHLETE_DIARY_BLOCKER_LABELS[blocker]).join(', ')
}

export function formatAthleteDiaryRpeDescription(value: number | null): string {
  if (value === null) return 'RPE не будет подставлен без отметки спортсмена.'
  if (value <= 3) return 'Легко, ниже плановой нагрузки.'
  if (value <= 6) return 'Умеренно тяжело, в рабочем диапазоне.'
  if (value <= 8) return 'Тяжело, тренеру стоит сверить объём.'
  return 'Почти максимум, требуется ручная проверка.'
}

/**
 * Matches a dash between two parts of a name, but not inside a word or a range ("Скоростно-силовая", "5–6
 * км").
 */
const DASH_BETWEEN_PARTS = /—|\s[–-]|[–-]\s/

/** Returns the first part of the session name in lower case: "утро" for "Утро — техника". */
export function formatExecutionSessionDiaryName(sessionName: string): string {
  const [beforeDash = ''] = sessionName.split(DASH_BETWEEN_PARTS)
  const name = beforeDash.trim() || sessionName.trim()
  return /[^—–\-\s]/.test(name) ? name.toLowerCase() : 'сессия'
}
