import { todayValue } from '../../lib/dates'
import type { AppState } from './state'

/**
 * Returns the change of the state that selects a day on the readiness screen. Also stores when the day was
 * selected: if this was the current day, the selection ends at midnight.
 */
export function buildReadinessDatePatch(
  date: string,
): Pick<AppState, 'readinessSelectedDate' | 'readinessDateChosenOn'> {
  return { readinessSelectedDate: date, readinessDateChosenOn: todayValue() }
}
