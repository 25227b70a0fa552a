import type { AssignedPlan } from '../../../types/training'

/** A day that has a plan, with the name that the coach gave it. */
export interface PlanDateOption {
  date: string
  label: string
}

/** Each day once, in the order of the plans; the first plan of a day names it. */
export function getPlanDateOptions(plans: readonly AssignedPlan[]): PlanDateOption[] {
  const labels = new Map<string, string>()
  for (const { day } of plans) if (!labels.has(day.dayDate)) labels.set(day.dayDate, day.label)
  return [...labels].map(([date, label]) => ({ date, label }))
}

export function getExecutionDateOptions(groups: readonly { plan: AssignedPlan }[]): PlanDateOption[] {
  return getPlanDateOptions(groups.map(group => group.plan))
}
