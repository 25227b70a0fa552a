import { todayValue } from '../lib/dates'
import type { AssignedPlan, ExecutionResult } from '../types/training'

/**
 * The results of one day. Older servers send none with a date, and then the day of the plan counts; where
 * that is unknown too, the answer cannot prove that the day lacks anything.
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

/** Nobody has answered the questions of a morning to come, and the server refuses to be asked for them. */
export function shouldRequestReadinessDate(entryDate: string, now = new Date()): boolean {
  return entryDate !== '' && entryDate <= todayValue(now)
}
