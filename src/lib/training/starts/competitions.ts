/*
 * Narrows the plans and competitions of a snapshot to those of one athlete, and picks the start
 * that comes next or whose result is due. The selectors work on plain lists and sort only filtered
 * copies, so the snapshot keeps its order. Dates are compared as text, so they need the same form
 * as the result of todayValue, in which text order is date order.
 */
import type { MobileDataSnapshot } from '../../../types/snapshot'
import type { Competition, CompetitionPlan } from '../../../types/training'
import { compareText } from '../../compare-text'
import { addDays, countDaysBetween, todayValue } from '../../dates'

/** What the server takes of a result. */
export const COMPETITION_RESULT_LIMITS = {
  finalPlace: { min: 1, max: 1000 },
  matchesCount: { min: 0, max: 100 },
  weightAtWeighIn: { min: 0, max: 300, step: 0.1 },
  weightAfter: { min: 0, max: 300, step: 0.1 },
}
export const LONGEST_RESULT_NOTE = 20_000

export function getCompetitionPlansForAthlete(
  state: { data: Pick<MobileDataSnapshot, 'competitionPlans'> },
  athleteId: string | null | undefined,
): CompetitionPlan[] {
  if (!athleteId) return []
  return state.data.competitionPlans.filter(plan => plan.athleteId === athleteId)
}

/** The competitions that the plans name, earliest first; past ones stay. */
export function getPlannedCompetitions(
  state: { data: Pick<MobileDataSnapshot, 'competitions'> },
  plans: readonly CompetitionPlan[],
): Competition[] {
  // Two plans for one competition give it once. A plan whose competition isn't in the snapshot
  // gives nothing.
  const plannedIds = new Set(plans.map(plan => plan.competitionId))
  return state.data.competitions
    .filter(competition => competition.id !== '' && plannedIds.has(competition.id))
    .sort((left, right) => compareText(left.startDate, right.startDate))
}

export function getNextCompetitionPlan(plans: readonly CompetitionPlan[]): CompetitionPlan | null {
  const today = todayValue()
  // A start today still counts as the next one. A plan without a date is dropped.
  const ahead = plans.filter(plan => plan.competitionStartDate && plan.competitionStartDate >= today)
  ahead.sort((left, right) => compareText(left.competitionStartDate, right.competitionStartDate))
  return ahead[0] ?? null
}

/** The latest start whose weigh-in can have been: that is on the evening before. Before the first of all, that one. */
export function findStartToReport(plans: readonly CompetitionPlan[]): CompetitionPlan | null {
  const tomorrow = addDays(todayValue(), 1)
  // On the 10th, a start on the 11th passes and wins over one on the 5th, but one on the 12th
  // doesn't pass.
  const held = plans.filter(plan => plan.competitionStartDate && plan.competitionStartDate <= tomorrow)
  held.sort((left, right) => compareText(right.competitionStartDate, left.competitionStartDate))
  return held[0] ?? plans[0] ?? null
}

/** "-" for what is no date. */
export function daysUntil(dateValue: string | null | undefined): string {
  return String(countDaysBetween(todayValue(), dateValue) ?? '-')
}

export function formatCompetitionDistance(dateValue: string | null | undefined): string {
  const days = countDaysBetween(todayValue(), dateValue)
  // Must come before the comparisons: null would otherwise reach the last line and read as "прошло
  // 0 дн."
  if (days === null) return 'дата не определена'
  if (days === 0) return 'сегодня'
  return days > 0 ? `через ${days} дн.` : `прошло ${-days} дн.`
}
