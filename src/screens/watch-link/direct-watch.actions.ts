import type { DirectWatchSyncRequest } from '../../integrations/direct-watch/plugin'
import type { MobileApp } from '../app/mobile-app'

/** The door to everything about the direct link to a watch. */
export class DirectWatchActions {
  directWatchHistorySyncInFlight = false
  directWatchNativeSyncInFlight = false
  directWatchServiceSyncInFlight = false

  constructor(readonly app: MobileApp) {}

  startDirectWatchAutoSync(): void {}
  async syncDirectWatchNativeCoordinatorConfig(): Promise<void> {}
  async handleDirectWatchNativeSyncRequest(_request: DirectWatchSyncRequest): Promise<void> {}
  async ackDirectWatchRawCachesAfterQueueFlush(_isCurrent: () => boolean): Promise<void> {}
}
