import type { HealthSyncTrigger } from '../../types/device-health'
import type { MobileApp } from '../app/mobile-app'

export class DeviceHealthActions {
  constructor(readonly app: MobileApp) {}
  startHealthSyncReliabilityLifecycle(): void {}
  async refreshWatchSourceResolution(_entryDate?: string): Promise<void> {}
  async syncDeviceHealth(_entryDate: string, _options: { trigger: HealthSyncTrigger }): Promise<unknown> {
    return null
  }
}
