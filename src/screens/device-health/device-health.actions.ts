import type { HealthSyncTrigger } from '../../types/device-health'
import type { MobileApp } from '../app/mobile-app'
import { WatchSourceActions } from './watch-source.actions'

export class DeviceHealthActions {
  private readonly watchSource: WatchSourceActions

  constructor(readonly app: MobileApp) {
    this.watchSource = new WatchSourceActions(app)
  }

  /** For the selected day, unless another is named. */
  refreshWatchSourceResolution(entryDate?: string): Promise<void> {
    return this.watchSource.refreshWatchSourceResolution(entryDate)
  }

  startHealthSyncReliabilityLifecycle(): void {}
  async syncDeviceHealth(_entryDate: string, _options: { trigger: HealthSyncTrigger }): Promise<unknown> {
    return null
  }
}
