import type { MobileApp } from '../app/mobile-app'
import { WatchBackgroundActions } from './background.actions'
import { WatchDayActions } from './day.actions'
import { WatchDeliveryActions } from './delivery.actions'
import { WatchHistoryActions } from './history.actions'
import { WatchServiceActions } from './service.actions'
import { WatchSetupActions } from './setup.actions'

/** The door to everything about the direct link to a watch. */
export class DirectWatchActions {
  /** One exchange with the watch goes on at a time. */
  directWatchServiceSyncInFlight = false
  directWatchHistorySyncInFlight = false
  directWatchNativeSyncInFlight = false
  /** Days of the watch on their way to the server, and the word to the watch that they have arrived. */
  directWatchDeliveriesInFlight = 0

  readonly setup: WatchSetupActions
  readonly service: WatchServiceActions
  readonly day: WatchDayActions
  readonly delivery: WatchDeliveryActions
  readonly history: WatchHistoryActions
  readonly background: WatchBackgroundActions

  constructor(app: MobileApp) {
    this.setup = new WatchSetupActions(app)
    this.service = new WatchServiceActions(app)
    this.day = new WatchDayActions(app)
    this.delivery = new WatchDeliveryActions(app)
    this.history = new WatchHistoryActions(app)
    this.background = new WatchBackgroundActions(app)
  }

  /** Something is being read from the watch, or sent from there to the server. */
  get isBusy(): boolean {
    return this.directWatchHistorySyncInFlight || this.isExchanging
  }

  /** The same, the history apart, which is a row of exchanges. */
  get isExchanging(): boolean {
    return (
      this.directWatchServiceSyncInFlight ||
      this.directWatchNativeSyncInFlight ||
      this.directWatchDeliveriesInFlight > 0
    )
  }
}
