import { todayValue } from '../../lib/dates'
import type { AppState } from './state'

/** Opens a day on the readiness screen. Today is today only until midnight, so the day of the choice counts too. */
export function chooseReadinessDate(
  date: string,
): Pick<AppState, 'readinessSelectedDate' | 'readinessDateChosenOn'> {
  return { readinessSelectedDate: date, readinessDateChosenOn: todayValue() }
}
