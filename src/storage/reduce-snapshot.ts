import { addDays, todayValue } from '../lib/dates'
import { limitPlanCoverage, removeCoverage } from '../lib/training/day-coverage'
import type { MobileDataSnapshot } from '../types/snapshot'
import type { AssignedPlan } from '../types/training'
import { createResultDateLookup } from './partitions'

/**
 * The number of reviews that the first reduction keeps. They are the latest, because reviews are sorted from
 * new to old.
 */
const MAX_REDUCED_REVIEWS = 30

/**
 * The steps that reduce a snapshot that is too large to be stored, one after another. Even the last step
 * keeps yesterday, today and the plans of the next days. The removed data counts as not loaded. Otherwise a
 * day would look as if nothing had happened.
 */
export const SNAPSHOT_REDUCTIONS: readonly ((copy: MobileDataSnapshot) => MobileDataSnapshot)[] = [
  copy => ({ ...copy, coachAiReviews: copy.coachAiReviews.slice(0, MAX_REDUCED_REVIEWS) }),
  copy => ({
    ...copy,
    deviceHealthSamples: [],
    deviceWorkouts: [],
    deviceWorkoutLinks: [],
    trainingCoverage: removeCoverage(copy.trainingCoverage, part => part === 'devices' || part === 'links'),
  }),
  copy => keepLastDays(copy, 14),
  copy => keepLastDays(copy, 7),
  copy => keepLastDays(copy, 2),
  copy => keepNextPlans(copy, 3),
]

function keepNextPlans(copy: MobileDataSnapshot, count: number): MobileDataSnapshot {
  const days = Array.from({ length: count }, (_, index) => addDays(todayValue(), index))
  const end = addDays(todayValue(), count)
  // Removes the entries of all later days, including those that were loaded separately.
  const coverage = removeCoverage(copy.trainingCoverage, (part, date) => part === 'plans' && date >= end)
  return {
    ...copy,
    assignedPlans: copy.assignedPlans.filter(({ day }) => day.dayDate < end),
    trainingCoverage: limitPlanCoverage(coverage, days),
  }
}

function keepLastDays(copy: MobileDataSnapshot, days: number): MobileDataSnapshot {
  const first = addDays(todayValue(), 1 - days)
  const isKept = ({ entryDate = '' }: { entryDate?: string }): boolean => entryDate >= first
  const isPlanKept = (plan: AssignedPlan): boolean => plan.day.dayDate >= first
  const getDate = createResultDateLookup(copy.assignedPlans, copy.assignedPlanHistory)
  const shortenedAthleteIds = new Set(
    copy.assignedPlanHistory.filter(plan => !isPlanKept(plan)).map(plan => plan.athleteId),
  )
  const histories = Object.entries(copy.historyCoverage ?? {}).filter(([id]) => !shortenedAthleteIds.has(id))
  return {
    ...copy,
    assignedPlanHistory: copy.assignedPlanHistory.filter(isPlanKept),
    coachAiReviews: copy.coachAiReviews.filter(isKept),
    coachDiaryEntries: copy.coachDiaryEntries.filter(isKept),
    deviceHealthSamples: copy.deviceHealthSamples.filter(isKept),
    deviceHealthSummaries: copy.deviceHealthSummaries.filter(isKept),
    executionResults: copy.executionResults.filter(result => (getDate(result) ?? '') >= first),
    readinessHistory: copy.readinessHistory.filter(isKept),
    historyCoverage: Object.fromEntries(histories),
    trainingCoverage: removeCoverage(copy.trainingCoverage, (_part, date) => date !== '' && date < first),
  }
}
