import { todayValue } from '../lib/dates'
import { isRecord } from '../lib/guards'
import type { AssignedPlan } from '../types/training'
import { MobileApiError } from './request'

/**
 * The list under a name. An answer without it counts as a failed read: an empty list would say that there
 * is nothing, and what the phone has stored would be deleted.
 */
export function readList<Item>(answer: unknown, name: string): Item[] {
  const list = isRecord(answer) ? answer[name] : undefined
  if (!Array.isArray(list) || !list.every(isRecord)) throw malformedAnswer(name)
  return list as Item[]
}

/** As `readList`, for a list that older servers leave out. */
export function readOptionalList<Item>(answer: unknown, name: string): Item[] {
  return isRecord(answer) && (answer[name] ?? null) === null ? [] : readList(answer, name)
}

/** Whatever is done with a plan starts from its day: one without it would stop the whole load. */
export function readPlans(answer: unknown): AssignedPlan[] {
  return readList<AssignedPlan>(answer, 'assignedPlans')
    .filter(plan => isRecord(plan.day))
    .map(keepOpenToday)
}

/** A server east of the phone calls the plan of a day completed at its own midnight, some hours before the athlete's. */
export function keepOpenToday(plan: AssignedPlan): AssignedPlan {
  const isStillOpen = plan.status === 'completed' && plan.day.dayDate >= todayValue()
  return isStillOpen ? { ...plan, status: 'active' } : plan
}

/** The record under a name, or null where the server says that there is none. */
export function readRecord<Value>(answer: unknown, name: string): Value | null {
  const value = isRecord(answer) ? answer[name] : undefined
  if (value !== null && !isRecord(value)) throw malformedAnswer(name)
  return value as Value | null
}

function malformedAnswer(name: string): MobileApiError {
  return new MobileApiError(`Unreadable answer: ${name}`, 502)
}
