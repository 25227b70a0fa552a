import type { Markup } from '../../lib/markup'
import { isDayRead } from '../../lib/training/day-coverage'
import type { HasSnapshot } from '../../types/snapshot'
import type { CoachDayData } from '../../types/training-day'
import { renderEmpty } from './empty.view'
import type { AppState } from './state'

export type ReadsState = Pick<AppState, 'connection' | 'isOnline'>

/**
 * Stands wherever a screen would say that there is nothing, as long as nobody has asked the server. Whether a day has
 * been read is told by `isDayRead` and `isTeamDayRead`.
 */
export function describeUnread(state: ReadsState): string {
  return canRead(state) ? 'Загружаю…' : 'Не загружено на телефон'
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

type DayOutcome = Pick<CoachDayData, 'athleteId' | 'date' | 'plans'> & {
  summary: { status: string; statusLabel: string }
}

/**
 * How an athlete's day went. That nothing was planned or done is said only of what has been read; what nobody has
 * reported may have been confirmed by a watch.
 */
export function describeDayStatus(
  state: ReadsState & HasSnapshot,
  { athleteId, date, plans, summary }: DayOutcome,
): string {
  const isKnown =
    plans.length === 0
      ? isDayRead(state, athleteId, date, 'plans')
      : summary.status !== 'missed' || isDayRead(state, athleteId, date, 'execution', 'links')
  return isKnown ? summary.statusLabel : describeUnread(state)
}
