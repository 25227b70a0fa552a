import type { MobileApp } from '../app/mobile-app'

/** Finds a watch, links it with its key, and says for which place it shows the weather. */
export class WatchSetupActions {
  constructor(readonly app: MobileApp) {}

  async scanDirectWatch(): Promise<void> {}
  selectDirectWatchDevice(_deviceId: string): void {}
  async saveDirectWatchAuthKey(): Promise<void> {}
  async saveDirectWatchWeatherLocation(): Promise<void> {}
}
