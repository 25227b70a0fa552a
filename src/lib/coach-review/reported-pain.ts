/**
 * What a review knows of the pain that the athlete has reported. It travels as a rule of the day: the place, and what
 * became of it, but never the athlete's own words.
 */
import type { CoachDayData } from '../../types/training-day'
import { formatAthleteDiaryRestriction } from '../diary/diary-texts'

const RULE =
  'Боль или ограничение важнее всех остальных данных: не советовать контакт, броски и нагрузку на это место, пока тренер не поговорил со спортсменом.'
/** By this alone the pain is found in stored reviews: the rule before it may be reworded, the mark never. */
const MARK = ' Сообщено: '
const BETWEEN_PAINS = '; '
/** Reviews of earlier versions hold each pain among the recovery signals. */
const FORMER_MARK = 'боль или ограничение: '

/** As the coach reads them. */
export function listReportedPains({ restrictions = [] }: Pick<CoachDayData, 'restrictions'>): string[] {
  return [...new Set(restrictions.map(formatAthleteDiaryRestriction))]
}

export function writePainRule(day: Pick<CoachDayData, 'restrictions'>): string[] {
  const pains = listReportedPains(day)
  return pains.length > 0 ? [RULE + MARK + pains.join(BETWEEN_PAINS)] : []
}

/** The same, of a day that was sent or stored. */
export function findReportedPains(texts: readonly string[]): string[] {
  return texts.flatMap(text => {
    const [, pains] = text.split(MARK)
    if (pains) return pains.split(BETWEEN_PAINS)
    return text.startsWith(FORMER_MARK) ? text.slice(FORMER_MARK.length) : []
  })
}

export const REST_ONLY = 'Оставить только отдых, пока тренер не увидит спортсмена.'

/** What can be said without having spoken to the athlete. Each stands under its own heading in the card. */
export function adviseWithPain(readinessStatus: unknown): string[] {
  return [
    readinessStatus === 'red' ? REST_ONLY : 'Оставить только работу, которая не нагружает это место.',
    'Проверить боль и подвижность до разминки.',
    'Не добавлять контакт, броски и объём.',
    'Вернуться к полной нагрузке после разговора со спортсменом.',
  ]
}
