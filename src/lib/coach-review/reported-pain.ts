/**
 * Reported pain in the day payload of a review. It is stored as a rule that contains the body area and how
 * the pain changed, but never the athlete's own words.
 */
import type { CoachDayData } from '../../types/training-day'
import { formatAthleteDiaryRestriction } from '../diary/diary-texts'

const RULE =
  'Боль или ограничение важнее всех остальных данных: не советовать контакт, броски и нагрузку на это место, пока тренер не поговорил со спортсменом.'
/**
 * The pains of a stored review are found by this text, so it must never change. The rule before it may be
 * reworded.
 */
const PAIN_MARKER = ' Сообщено: '
const BETWEEN_PAINS = '; '
/** Reviews from earlier app versions contain each pain in a recovery signal that starts with this text. */
const OLD_PAIN_MARKER = 'боль или ограничение: '

/** Returns the reported pains as text for the coach. */
export function listReportedPains({ restrictions = [] }: Pick<CoachDayData, 'restrictions'>): string[] {
  return [...new Set(restrictions.map(formatAthleteDiaryRestriction))]
}

export function buildPainRules(day: Pick<CoachDayData, 'restrictions'>): string[] {
  const pains = listReportedPains(day)
  return pains.length > 0 ? [RULE + PAIN_MARKER + pains.join(BETWEEN_PAINS)] : []
}

/** Returns the pains that the texts of a stored day payload contain. */
export function parseReportedPains(texts: readonly string[]): string[] {
  return texts.flatMap(text => {
    const [, pains] = text.split(PAIN_MARKER)
    if (pains) return pains.split(BETWEEN_PAINS)
    return text.startsWith(OLD_PAIN_MARKER) ? text.slice(OLD_PAIN_MARKER.length) : []
  })
}

export const REST_ADVICE = 'Оставить только отдых, пока тренер не увидит спортсмена.'

/** Returns advice for an athlete who has reported pain. The card shows each text under its own heading. */
export function getAdviceWithPain(readinessStatus: unknown): string[] {
  return [
    readinessStatus === 'red' ? REST_ADVICE : 'Оставить только работу, которая не нагружает это место.',
    'Проверить боль и подвижность до разминки.',
    'Не добавлять контакт, броски и объём.',
    'Вернуться к полной нагрузке после разговора со спортсменом.',
  ]
}
