import type { MobileApp } from '../app/mobile-app'
import { WatchBackgroundActions } from './background.actions'
import { WatchHistoryActions } from './history.actions'
import { WatchServiceActions } from './service.actions'
import { WatchSetupActions } from './setup.actions'

/** The door to everything about the direct link to a watch. */
export class DirectWatchActions {
  /** One exchange with the watch goes on at a time. */
  directWatchServiceSyncInFlight = false
  directWatchHistorySyncInFlight = false
  directWatchNativeSyncInFlight = false

  readonly setup: WatchSetupActions
  readonly service: WatchServiceActions
  readonly history: WatchHistoryActions
  readonly background: WatchBackgroundActions

  constructor(app: MobileApp) {
    this.setup = new WatchSetupActions(app)
    this.service = new WatchServiceActions(app)
    this.history = new WatchHistoryActions(app)
    this.background = new WatchBackgroundActions(app)
  }
}
