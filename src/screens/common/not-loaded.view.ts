import type { Markup } from '../../lib/markup'
import { type DayOutcome, isOutcomeKnown } from '../../lib/training/day-coverage'
import type { HasSnapshot } from '../../types/snapshot'
import { renderEmpty } from './empty.view'
import type { AppState } from './state'

export type ReadsState = Pick<AppState, 'connection' | 'isOnline'>

/**
 * Stands wherever a screen would say that there is nothing, as long as nobody has asked the server. Whether a day has
 * been read is told by `isDayLoaded` and `isTeamDayLoaded`.
 */
export function describeUnread(state: ReadsState): string {
  return canRead(state) ? 'Загружаю…' : 'Не загружено на телефон'
}

/** Like `describeUnread`, for a day whose plan is loaded: only its results are missing. */
export function describeMissingResults(state: ReadsState): string {
  return canRead(state) ? describeUnread(state) : 'Отметки не загружены'
}

/** Whether what has not been read is on its way. */
export function canRead({ connection, isOnline }: ReadsState): boolean {
  return (
    isOnline && connection.session !== 'expired' && Object.keys(connection.missedReads ?? {}).length === 0
  )
}

/** The empty card of a screen, which says so only of what has been read. */
export function renderEmptyOrUnread(state: ReadsState, isRead: boolean, title: string, text: string): Markup {
  return isRead ? renderEmpty(title, text) : renderEmpty(describeUnread(state), '')
}

/** How an athlete's day went, as far as it is known. */
export function describeDayStatus(state: ReadsState & HasSnapshot, day: DayOutcome): string {
  if (isOutcomeKnown(state, day)) return day.summary.statusLabel
  return day.plans.length > 0 ? describeMissingResults(state) : describeUnread(state)
}
