import type { Markup } from '../../lib/markup'
import { type DayOutcome, isOutcomeKnown } from '../../lib/training/day-coverage'
import type { HasSnapshot } from '../../types/snapshot'
import { renderEmpty } from './empty.view'
import type { AppState } from './state'

export type LoadingState = Pick<AppState, 'connection' | 'isOnline'>

/**
 * Returns the text for data that isn't loaded yet: "loading", or "not loaded" if nothing is being loaded.
 * `isDayLoaded` and `isTeamDayLoaded` tell if the data of a day is loaded.
 */
export function describeNotLoaded(state: LoadingState): string {
  return canLoad(state) ? 'Загружаю…' : 'Не загружено на телефон'
}

/** Like `describeNotLoaded`, for a day whose plan is loaded, but whose results are not. */
export function describeMissingResults(state: LoadingState): string {
  return canLoad(state) ? describeNotLoaded(state) : 'Отметки не загружены'
}

/**
 * True if missing data can be loaded now. False without a connection, after the login session has expired,
 * and after a failed request for data that the screen needs, until this request succeeds.
 */
export function canLoad({ connection, isOnline }: LoadingState): boolean {
  return (
    isOnline && connection.session !== 'expired' && Object.keys(connection.missedReads ?? {}).length === 0
  )
}

/**
 * Renders a card with the title and the text, for a list that is loaded but empty. If the list isn't loaded
 * yet, the card says this instead.
 */
export function renderEmptyOrNotLoaded(
  state: LoadingState,
  isRead: boolean,
  title: string,
  text: string,
): Markup {
  return isRead ? renderEmpty(title, text) : renderEmpty(describeNotLoaded(state), '')
}

/** Returns how an athlete's day went, or that the data isn't loaded yet. */
export function describeDayStatus(state: LoadingState & HasSnapshot, day: DayOutcome): string {
  if (isOutcomeKnown(state, day)) return day.summary.statusLabel
  return day.plans.length > 0 ? describeMissingResults(state) : describeNotLoaded(state)
}
