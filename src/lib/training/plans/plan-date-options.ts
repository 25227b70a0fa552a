import type { AssignedPlan } from '../../../types/training'

/** A date with a plan, and the label that the coach gave to this day. */
export interface PlanDateOption {
  date: string
  label: string
}

/** Returns each date once, in the order of the plans. The label is that of its first plan. */
export function getPlanDateOptions(plans: readonly AssignedPlan[]): PlanDateOption[] {
  const labels = new Map<string, string>()
  for (const { day } of plans) if (!labels.has(day.dayDate)) labels.set(day.dayDate, day.label)
  return [...labels].map(([date, label]) => ({ date, label }))
}

export function getExecutionDateOptions(groups: readonly { plan: AssignedPlan }[]): PlanDateOption[] {
  return getPlanDateOptions(groups.map(group => group.plan))
}
