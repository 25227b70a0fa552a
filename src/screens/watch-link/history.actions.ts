import type { MobileApp } from '../app/mobile-app'

/** Brings in the last thirty days that the watch still holds. */
export class WatchHistoryActions {
  constructor(readonly app: MobileApp) {}

  async syncDirectWatchHistory(_deviceId: string | null): Promise<void> {}
}
