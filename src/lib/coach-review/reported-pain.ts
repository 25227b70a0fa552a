/**
 * What a review knows of the pain that the athlete has reported. It travels among the recovery signals: the place, and
 * what became of it, but never the athlete's own words.
 */
import type { CoachDayData } from '../../types/training-day'
import { formatAthleteDiaryRestriction } from '../diary/diary-texts'

const MARK = 'боль или ограничение: '

/** As the coach reads them. */
export function listReportedPains({ restrictions }: Pick<CoachDayData, 'restrictions'>): string[] {
  return [...new Set(restrictions.map(formatAthleteDiaryRestriction))]
}

export function writePainSignals(day: Pick<CoachDayData, 'restrictions'>): string[] {
  return listReportedPains(day).map(pain => MARK + pain)
}

/** The same, of a day that was sent or stored. */
export function findReportedPains(recoverySignals: readonly string[]): string[] {
  return recoverySignals.filter(signal => signal.startsWith(MARK)).map(signal => signal.slice(MARK.length))
}

/** What can be said without having spoken to the athlete. Each stands under its own heading in the card. */
export const ADVICE_WITH_PAIN: readonly string[] = [
  'Оставить только работу, которая не нагружает это место.',
  'Проверить боль и подвижность до разминки.',
  'Не добавлять контакт, броски и объём.',
  'Вернуться к полной нагрузке после разговора со спортсменом.',
]
