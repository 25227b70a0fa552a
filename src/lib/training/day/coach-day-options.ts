import type { HasSnapshot } from '../../../types/snapshot'
import type { CoachDayOption } from '../../../types/training-day'
import { compareText } from '../../compare-text'
import { normalizeDateValue, todayValue } from '../../dates'
import { getStoredReadinessEntries } from '../../readiness/readiness-day'
import { getAllAssignedPlansForAthlete } from '../plans/plan-selectors'
import { getCompetitionPlansForAthlete } from '../starts/competitions'
import { getCoachDiaryEntriesForAthlete } from '../training-records'

const SHOWN_LABEL_COUNT = 2

type AthleteId = string | null | undefined

/**
 * The days on which a coach finds something, each named by the first things found there. Reports that wait for an
 * answer come before all else, and say so when one of them is about a pain.
 */
export function getCoachSelectableDayOptions(
  state: HasSnapshot,
  athleteId: AthleteId,
  owedDays: readonly string[] = [],
  painDays: readonly string[] = [],
): CoachDayOption[] {
  const labelsByDate = new Map<string, Set<string>>()
  const owed = owedDays.map(day => ({
    day,
    label: painDays.includes(day) ? 'нужен ответ о боли' : 'нужен ответ',
  }))
  for (const { day, label } of [...owed, ...listDayLabels(state, athleteId)]) {
    const date = normalizeDateValue(day)
    if (date) labelsByDate.set(date, (labelsByDate.get(date) ?? new Set()).add(label))
  }
  return [...labelsByDate]
    .sort(([left], [right]) => compareText(left, right))
    .map(([date, labels]) => ({ date, label: [...labels].slice(0, SHOWN_LABEL_COUNT).join(' · ') }))
}

/** In the order in which a day takes its labels. */
function listDayLabels(state: HasSnapshot, athleteId: AthleteId): { day: string | null; label: string }[] {
  const readiness = getStoredReadinessEntries(state).filter(
    entry => !athleteId || entry.athleteId === athleteId,
  )
  const plans = getAllAssignedPlansForAthlete(state, athleteId)
  const diaryEntries = getCoachDiaryEntriesForAthlete(state, athleteId)
  const competitionPlans = getCompetitionPlansForAthlete(state, athleteId)
  return [
    { day: todayValue(), label: 'Сегодня' },
    ...plans.map(({ day }) => ({ day: day.dayDate, label: day.label ? `План ${day.label}` : 'План' })),
    ...readiness.map(entry => ({ day: entry.entryDate, label: 'Готовность' })),
    ...diaryEntries.map(entry => ({ day: entry.entryDate, label: 'Дневник' })),
    ...competitionPlans.map(plan => ({ day: plan.competitionStartDate, label: 'Старт' })),
  ]
}
