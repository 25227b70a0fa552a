import type { HasSnapshot } from '../../../types/snapshot'
import type { CoachDayOption } from '../../../types/training-day'
import { compareText } from '../../compare-text'
import { normalizeDateValue, todayValue } from '../../dates'
import { getStoredReadinessEntries } from '../../readiness/readiness-day'
import { getCompetitionPlansForAthlete } from '../competitions/competitions'
import { getAllAssignedPlansForAthlete } from '../plans/plan-selectors'
import { getCoachDiaryEntriesForAthlete } from '../training-records'

const SHOWN_LABEL_COUNT = 2

type AthleteId = string | null | undefined

/**
 * Lists the days that have data, for the coach's date selection, each with its first two labels.
 * `unansweredDays` have reports that need a coach response, and `painDays` are those where such a report is
 * about pain. Without an `athleteId`, lists the days of the whole team.
 */
export function getCoachSelectableDayOptions(
  state: HasSnapshot,
  athleteId: AthleteId,
  unansweredDays: readonly string[] = [],
  painDays: readonly string[] = [],
): CoachDayOption[] {
  const labelsByDate = new Map<string, Set<string>>()
  const unanswered = unansweredDays.map(day => ({
    day,
    label: painDays.includes(day) ? 'нужен ответ о боли' : 'нужен ответ',
  }))
  for (const { day, label } of [...unanswered, ...listDayLabels(state, athleteId)]) {
    const date = normalizeDateValue(day)
    if (date) labelsByDate.set(date, (labelsByDate.get(date) ?? new Set()).add(label))
  }
  return [...labelsByDate]
    .sort(([left], [right]) => compareText(left, right))
    .map(([date, labels]) => ({ date, label: [...labels].slice(0, SHOWN_LABEL_COUNT).join(' · ') }))
}

/** Returns the labels by priority: a day shows only the first ones. */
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
