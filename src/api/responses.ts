import { todayValue } from '../lib/dates'
import { isRecord } from '../lib/guards'
import type { AssignedPlan } from '../types/training'
import { MobileApiError } from './request'

/**
 * Returns a list from a response. Throws if the list is missing: an empty list would delete the stored data.
 */
export function readList<Item>(response: unknown, name: string): Item[] {
  const list = isRecord(response) ? response[name] : undefined
  if (!Array.isArray(list) || !list.every(isRecord)) throw createMalformedResponseError(name)
  return list as Item[]
}

/**
 * Like `readList`, but returns an empty list if the list is missing, as it is in responses of older servers.
 */
export function readOptionalList<Item>(response: unknown, name: string): Item[] {
  return isRecord(response) && (response[name] ?? null) === null ? [] : readList(response, name)
}

/**
 * Returns the plans from a response. Ignores plans without a day, because the rest of the app needs the date.
 */
export function readPlans(response: unknown): AssignedPlan[] {
  return readList<AssignedPlan>(response, 'assignedPlans')
    .filter(plan => isRecord(plan.day))
    .map(keepPlanActiveUntilDayEnds)
}

/**
 * Changes a completed plan back to active if its day is not over yet by the clock of the phone. A server in a
 * time zone east of the phone completes the plan some hours earlier.
 */
export function keepPlanActiveUntilDayEnds(plan: AssignedPlan): AssignedPlan {
  const isStillOpen = plan.status === 'completed' && plan.day.dayDate >= todayValue()
  return isStillOpen ? { ...plan, status: 'active' } : plan
}

/**
 * Returns a record from a response, or null if the server has none. Throws if the response doesn't contain
 * the field.
 */
export function readRecord<Value>(response: unknown, name: string): Value | null {
  const value = isRecord(response) ? response[name] : undefined
  if (value !== null && !isRecord(value)) throw createMalformedResponseError(name)
  return value as Value | null
}

function createMalformedResponseError(name: string): MobileApiError {
  return new MobileApiError(`Unreadable answer: ${name}`, 502)
}
