import type { DirectWatchSyncRequest } from '../../integrations/direct-watch/result-records'
import type { MobileApp } from '../app/mobile-app'

/** Takes over what the phone has read of the watch by itself, and lets the watch forget what the server has. */
export class WatchBackgroundActions {
  constructor(readonly app: MobileApp) {}

  startDirectWatchAutoSync(): void {}
  async handleDirectWatchNativeSyncRequest(_request: DirectWatchSyncRequest): Promise<void> {}
  async ackDirectWatchRawCachesAfterQueueFlush(_isSessionCurrent: () => boolean): Promise<void> {}
}
