import { getAthleteCoachMessageItems } from '../../../lib/diary/coach-messages'
import { getUnacknowledgedStops } from '../../../lib/diary/contact-stops'
import { isDayLoaded } from '../../../lib/training/day-coverage'
import type { TrainingDomain } from '../../../types/snapshot'
import type { MobileApp } from '../../app/mobile-app'
import { readEach, storeOnce } from '../../common/many-reads'

const DOMAINS: readonly TrainingDomain[] = ['plans', 'execution']

export class CoachMessageActions {
  private isReading = false

  constructor(private readonly app: MobileApp) {}

  /** Call it before a message is confirmed: sinking then, it would leave the next one to a second tap. */
  keepPlace(messageId: string): void {
    const { confirmedMessageIds = [] } = this.app.state
    this.app.setQuietly({ confirmedMessageIds: [...confirmedMessageIds, messageId] })
  }

  /**
   * That an answer has been acknowledged stands in the report that it answers. A phone that is new to the
   * athlete has only the reports of today, and every answer of the season would pass for a new one.
   */
  async readMessageDays(): Promise<void> {
    if (this.isReading || !this.findMissingDay()) return
    const { isCurrent } = this.app.captureSignedInUser()
    let shownStops = 0
    const readDay = async (entryDate: string) => {
      await this.app.reads.refreshTrainingData({
        domains: DOMAINS,
        entryDate,
        isOneOfMany: true,
        planMode: 'day',
      })
      // Its athlete may be on the way to the mat: it does not wait for the answers of a season.
      const stops = getUnacknowledgedStops(this.app.state).length
      if (stops > shownStops) this.app.renderInBackground()
      shownStops = stops
    }
    this.isReading = true
    try {
      await storeOnce(this.app, () => readEach(this.findMissingDays(), 1, isCurrent, readDay))
    } finally {
      this.isReading = false
    }
    if (isCurrent()) this.app.renderInBackground()
  }

  /** A day that could not be read is for the next call, or a silent server would be asked without end. */
  private *findMissingDays(): Generator<string> {
    let asked: string | undefined
    for (let day = this.findMissingDay(); day && day !== asked; day = this.findMissingDay()) {
      asked = day
      yield day
    }
  }

  private findMissingDay(): string | undefined {
    const { data, selectedScreen } = this.app.state
    // A day that was read and holds nothing is not asked for again.
    const items = getAthleteCoachMessageItems(this.app.state).filter(
      ({ entry }) => !isDayLoaded({ data }, entry.athleteId, entry.entryDate, ...DOMAINS),
    )
    // What was confirmed on another phone meanwhile is not asked for here.
    const doubtful = items.filter(({ unread }) => unread)
    // Only the open feed names the sessions.
    const nameless = selectedScreen === 'messages' ? items.filter(({ plan }) => plan === null) : []
    return (doubtful[0] ?? nameless[0])?.entry.entryDate
  }
}
