import { todayValue } from '../lib/dates'
import type { AssignedPlan, ExecutionResult } from '../types/training'

/**
 * Returns the results of one day. Older servers send results without a date: the date of their plan counts
 * then. If a plan is unknown, `areAllDated` is false, because the list may be incomplete.
 */
export function selectResultsOfDay(
  results: readonly ExecutionResult[],
  plans: readonly AssignedPlan[],
  entryDate: string,
): { ofDay: ExecutionResult[]; areAllDated: boolean } {
  const planDays = new Map(plans.map(plan => [plan.id, plan.day.dayDate]))
  const readDay = (result: ExecutionResult) => result.trainingDate || planDays.get(result.assignedPlanId)
  return {
    ofDay: results.filter(result => readDay(result) === entryDate),
    areAllDated: results.every(readDay),
  }
}

/** False for a future day. There can be no readiness entry yet, and the server refuses the request. */
export function shouldRequestReadinessDate(entryDate: string, now = new Date()): boolean {
  return entryDate !== '' && entryDate <= todayValue(now)
}
