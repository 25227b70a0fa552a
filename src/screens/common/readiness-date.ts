import { todayValue } from '../../lib/dates'
import type { AppState } from './state'

/**
 * Returns the change of the state that selects a day on the readiness screen. Includes today's date, because
 * a selected "today" is outdated after midnight.
 */
export function chooseReadinessDate(
  date: string,
): Pick<AppState, 'readinessSelectedDate' | 'readinessDateChosenOn'> {
  return { readinessSelectedDate: date, readinessDateChosenOn: todayValue() }
}
