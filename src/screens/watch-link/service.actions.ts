import type { DirectWatchConfig } from '../../types/device-health'
import type { DirectWatchDailySyncPayload, DirectWatchDayReadResult } from '../../types/direct-watch'
import type { SubmitOutcome } from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import type { SubmitOptions } from '../outbox/submit.actions'

/** Reads a day of the watch through the phone's own service, and sends it. */
export class WatchServiceActions {
  constructor(readonly app: MobileApp) {}

  async syncDirectWatchNativeCoordinatorConfig(_config?: DirectWatchConfig): Promise<void> {}
  /** Time and weather to the watch; with `fetchActivity`, a day's files from it. */
  async syncDirectWatchServiceSettings(_deviceId: string | null, _options: object = {}): Promise<boolean> {
    return false
  }
  async readDirectWatchDailyWithServiceSession(
    _entryDate: string,
    _deviceId: string,
  ): Promise<DirectWatchDayReadResult> {
    return { payload: null, payloadError: null, serviceBusy: false, serviceOk: false, serviceResult: null }
  }
  async syncDirectWatch(_entryDate: string, _deviceId: string | null): Promise<boolean> {
    return false
  }
  async submitDirectWatchSyncPayload(
    _payload: DirectWatchDailySyncPayload,
    _options: SubmitOptions & { skipWatchAck?: boolean },
  ): Promise<SubmitOutcome> {
    return 'skipped'
  }
  async refreshDirectWatchSyncService(): Promise<void> {}
  async stopDirectWatchForegroundService(): Promise<void> {}
}
