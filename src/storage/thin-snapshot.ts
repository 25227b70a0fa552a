import { addDays, todayValue } from '../lib/dates'
import { forgetReads, narrowActivePlans } from '../lib/training/day-coverage'
import type { MobileDataSnapshot } from '../types/snapshot'
import type { AssignedPlan } from '../types/training'
import { createResultDating } from './partitions'

/** Of a team's last days; they come newest first. */
const FEW_REVIEWS = 30

/**
 * What the stored copy goes without when it does not fit, one after the other. Whoever coaches a large team keeps at
 * least yesterday, today and the plans of the next days, also where a character takes two bytes. What has gone counts as
 * never read, or a day would pass for one on which nothing happened.
 */
export const SNAPSHOT_THINNERS: readonly ((copy: MobileDataSnapshot) => MobileDataSnapshot)[] = [
  copy => ({ ...copy, coachAiReviews: copy.coachAiReviews.slice(0, FEW_REVIEWS) }),
  copy => ({
    ...copy,
    deviceHealthSamples: [],
    deviceWorkouts: [],
    deviceWorkoutLinks: [],
    trainingCoverage: forgetReads(copy.trainingCoverage, part => part === 'devices' || part === 'links'),
  }),
  copy => keepLastDays(copy, 14),
  copy => keepLastDays(copy, 7),
  copy => keepLastDays(copy, 2),
  copy => keepNextPlans(copy, 3),
]

function keepNextPlans(copy: MobileDataSnapshot, count: number): MobileDataSnapshot {
  const days = Array.from({ length: count }, (_, index) => addDays(todayValue(), index))
  const end = addDays(todayValue(), count)
  // A day further ahead may also have been read on its own.
  const coverage = forgetReads(copy.trainingCoverage, (part, date) => part === 'plans' && date >= end)
  return {
    ...copy,
    assignedPlans: copy.assignedPlans.filter(({ day }) => day.dayDate < end),
    trainingCoverage: narrowActivePlans(coverage, days),
  }
}

function keepLastDays(copy: MobileDataSnapshot, days: number): MobileDataSnapshot {
  const first = addDays(todayValue(), 1 - days)
  const isKept = ({ entryDate = '' }: { entryDate?: string }): boolean => entryDate >= first
  const isPlanKept = (plan: AssignedPlan): boolean => plan.day.dayDate >= first
  const dayOf = createResultDating(copy.assignedPlans, copy.assignedPlanHistory)
  const shortened = new Set(
    copy.assignedPlanHistory.filter(plan => !isPlanKept(plan)).map(plan => plan.athleteId),
  )
  const histories = Object.entries(copy.historyCoverage ?? {}).filter(([id]) => !shortened.has(id))
  return {
    ...copy,
    assignedPlanHistory: copy.assignedPlanHistory.filter(isPlanKept),
    coachAiReviews: copy.coachAiReviews.filter(isKept),
    coachDiaryEntries: copy.coachDiaryEntries.filter(isKept),
    deviceHealthSamples: copy.deviceHealthSamples.filter(isKept),
    deviceHealthSummaries: copy.deviceHealthSummaries.filter(isKept),
    executionResults: copy.executionResults.filter(result => (dayOf(result) ?? '') >= first),
    readinessHistory: copy.readinessHistory.filter(isKept),
    historyCoverage: Object.fromEntries(histories),
    trainingCoverage: forgetReads(copy.trainingCoverage, (_part, date) => date !== '' && date < first),
  }
}
