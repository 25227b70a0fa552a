import { type AthleteCoachMessageItem, getAthleteCoachMessageItems } from '../../../lib/diary/coach-messages'
import {
  getActiveContactStopsOfAthlete,
  getUnacknowledgedContactStops,
} from '../../../lib/diary/contact-stops'
import { getActiveAthleteId, isCoachRole } from '../../../lib/selection'
import { isDayLoaded } from '../../../lib/training/day-coverage'
import type { TrainingDomain } from '../../../types/snapshot'
import type { MobileApp } from '../../app/mobile-app'
import { runConcurrently, runWithSingleSave } from '../../common/concurrent-reads'

const DOMAINS: readonly TrainingDomain[] = ['plans', 'execution']

export class CoachMessageActions {
  private isLoading = false

  constructor(private readonly app: MobileApp) {}

  /**
   * Keeps a message at its position in the list after the athlete has acknowledged it. Call this before the
   * acknowledgement. Otherwise the message would move down, and a second tap would acknowledge the next one.
   */
  keepMessagePosition(messageId: string): void {
    const { confirmedMessageIds = [] } = this.app.state
    this.app.setQuietly({ confirmedMessageIds: [...confirmedMessageIds, messageId] })
  }

  /**
   * Fetches the plans and reports of the days to which the coach's messages belong. The reports contain which
   * responses the athlete has acknowledged. Without them, all old responses would look new. For a coach,
   * fetches only the days of the contact stops that the results screen shows.
   */
  async refreshMessageDays(): Promise<void> {
    if (this.isLoading || !this.findMissingDay()) return
    const { isCurrent } = this.app.captureSignedInUser()
    let shownStops = 0
    const readDay = async (entryDate: string) => {
      await this.app.reads.refreshTrainingData({
        domains: DOMAINS,
        entryDate,
        isOneOfMany: true,
        planMode: 'day',
      })
      // If this day contains a contact stop, renders before the other days are loaded, because the athlete
      // may be about to train.
      const stops = getUnacknowledgedContactStops(this.app.state).length
      if (stops > shownStops) this.app.renderInBackground()
      shownStops = stops
    }
    this.isLoading = true
    try {
      await runWithSingleSave(this.app, () => runConcurrently(this.listMissingDays(), 1, isCurrent, readDay))
    } finally {
      this.isLoading = false
    }
    if (isCurrent()) this.app.renderInBackground()
  }

  /**
   * Lists the days of messages that are not loaded yet. Stops if a day could not be loaded. Otherwise this
   * day would be requested again and again.
   */
  private *listMissingDays(): Generator<string> {
    let lastDay: string | undefined
    for (let day = this.findMissingDay(); day && day !== lastDay; day = this.findMissingDay()) {
      lastDay = day
      yield day
    }
  }

  private findMissingDay(): string | undefined {
    const { data, selectedScreen } = this.app.state
    const items = this.listShownMessages().filter(
      ({ entry }) => !isDayLoaded({ data }, entry.athleteId, entry.entryDate, ...DOMAINS),
    )
    // Starts with responses that look new, because the athlete may have acknowledged them on another phone.
    const unacknowledged = items.filter(({ unread }) => unread)
    // Loads missing plans only for the messages screen, which shows the name of each session.
    const withoutPlan = selectedScreen === 'messages' ? items.filter(({ plan }) => plan === null) : []
    return (unacknowledged[0] ?? withoutPlan[0])?.entry.entryDate
  }

  private listShownMessages(): AthleteCoachMessageItem[] {
    const { state } = this.app
    if (!isCoachRole(state.session.user?.role)) return getAthleteCoachMessageItems(state)
    const athleteId = getActiveAthleteId(state)
    return athleteId && state.selectedScreen === 'results'
      ? getActiveContactStopsOfAthlete(state, athleteId)
      : []
  }
}
