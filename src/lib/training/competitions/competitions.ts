import type { MobileDataSnapshot } from '../../../types/snapshot'
import type { Competition, CompetitionPlan } from '../../../types/training'
import { compareText } from '../../compare-text'
import { addDays, countDaysBetween, todayValue } from '../../dates'

/** The ranges of the values in a competition result, for the form and the server. */
export const COMPETITION_RESULT_LIMITS = {
  finalPlace: { min: 1, max: 1000 },
  matchesCount: { min: 0, max: 100 },
  weightAtWeighIn: { min: 0, max: 300, step: 0.1 },
  weightAfter: { min: 0, max: 300, step: 0.1 },
}
export const MAX_RESULT_NOTE_LENGTH = 20_000

export function getCompetitionPlansForAthlete(
  state: { data: Pick<MobileDataSnapshot, 'competitionPlans'> },
  athleteId: string | null | undefined,
): CompetitionPlan[] {
  if (!athleteId) return []
  return state.data.competitionPlans.filter(plan => plan.athleteId === athleteId)
}

/** Returns the competitions of these plans, earliest first. Past competitions are included. */
export function getPlannedCompetitions(
  state: { data: Pick<MobileDataSnapshot, 'competitions'> },
  plans: readonly CompetitionPlan[],
): Competition[] {
  const plannedIds = new Set(plans.map(plan => plan.competitionId))
  return state.data.competitions
    .filter(competition => competition.id !== '' && plannedIds.has(competition.id))
    .sort((left, right) => compareText(left.startDate, right.startDate))
}

export function getNextCompetitionPlan(plans: readonly CompetitionPlan[]): CompetitionPlan | null {
  const today = todayValue()
  const ahead = plans.filter(plan => plan.competitionStartDate && plan.competitionStartDate >= today)
  ahead.sort((left, right) => compareText(left.competitionStartDate, right.competitionStartDate))
  return ahead[0] ?? null
}

/**
 * Returns the competition whose result is due: the latest one that starts tomorrow or earlier, because the
 * weigh-in is on the evening before. If all start later, returns the first of `plans`.
 */
export function findCompetitionToReport(plans: readonly CompetitionPlan[]): CompetitionPlan | null {
  const tomorrow = addDays(todayValue(), 1)
  const started = plans.filter(plan => plan.competitionStartDate && plan.competitionStartDate <= tomorrow)
  started.sort((left, right) => compareText(right.competitionStartDate, left.competitionStartDate))
  return started[0] ?? plans[0] ?? null
}

/** Returns the number of days as text, "-" without a valid date. */
export function daysUntil(dateValue: string | null | undefined): string {
  return String(countDaysBetween(todayValue(), dateValue) ?? '-')
}

export function formatCompetitionDistance(dateValue: string | null | undefined): string {
  const days = countDaysBetween(todayValue(), dateValue)
  if (days === null) return 'дата не определена'
  if (days === 0) return 'сегодня'
  return days > 0 ? `через ${days} дн.` : `прошло ${-days} дн.`
}
