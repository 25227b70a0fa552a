import type { MobileApp } from '../app/mobile-app'
import { WatchBackgroundActions } from './background.actions'
import { WatchDayActions } from './day.actions'
import { WatchDeliveryActions } from './delivery.actions'
import { WatchHistoryActions } from './history.actions'
import { WatchServiceActions } from './service.actions'
import { WatchSetupActions } from './setup.actions'

/** Contains all operations on the linked watch, and tracks which of them are running. */
export class DirectWatchActions {
  /**
   * Each of these flags is true while its operation uses the watch. `isBusy` combines them, because the watch
   * accepts only one connection at a time.
   */
  directWatchServiceSyncInFlight = false
  directWatchHistorySyncInFlight = false
  directWatchNativeSyncInFlight = false
  /**
   * Number of running deliveries. A delivery sends days to the server and acknowledges their files to the
   * watch.
   */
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

  /** True while the watch is being read, or its data is being delivered. */
  get isBusy(): boolean {
    return this.directWatchHistorySyncInFlight || this.isExchanging
  }

  /**
   * Like `isBusy`, but ignores the history sync. The history sync uses this to wait for all other operations.
   */
  get isExchanging(): boolean {
    return (
      this.directWatchServiceSyncInFlight ||
      this.directWatchNativeSyncInFlight ||
      this.directWatchDeliveriesInFlight > 0
    )
  }
}
