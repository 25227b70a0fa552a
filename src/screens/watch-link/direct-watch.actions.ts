import type { DirectWatchSyncRequest } from '../../integrations/direct-watch/plugin'
import type { DirectWatchDailySyncPayload, DirectWatchDayReadResult } from '../../types/direct-watch'
import type { SubmitOutcome } from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import type { SubmitOptions } from '../outbox/submit.actions'

/** The door to everything about the direct link to a watch. */
export class DirectWatchActions {
  directWatchHistorySyncInFlight = false
  directWatchNativeSyncInFlight = false
  directWatchServiceSyncInFlight = false

  constructor(readonly app: MobileApp) {}

  startDirectWatchAutoSync(): void {}
  async syncDirectWatchNativeCoordinatorConfig(): Promise<void> {}
  async handleDirectWatchNativeSyncRequest(_request: DirectWatchSyncRequest): Promise<void> {}
  async readDirectWatchDailyWithServiceSession(
    _entryDate: string,
    _deviceId: string,
  ): Promise<DirectWatchDayReadResult> {
    return { payload: null, payloadError: null, serviceBusy: false, serviceOk: false, serviceResult: null }
  }
  async submitDirectWatchSyncPayload(
    _payload: DirectWatchDailySyncPayload,
    _options: SubmitOptions,
  ): Promise<SubmitOutcome> {
    return 'skipped'
  }
  formatDirectWatchDailySyncResultMessage(
    _payload: DirectWatchDailySyncPayload,
    _serviceResult: DirectWatchDayReadResult['serviceResult'],
  ): string {
    return ''
  }
  async ackDirectWatchRawCachesAfterQueueFlush(_isCurrent: () => boolean): Promise<void> {}
}
