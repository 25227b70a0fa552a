/*
 * Keeps the app reference; both methods finish without touching any state.
 */
import type { MobileApp } from './mobile-app'

export class LiveRefreshActions {
  constructor(readonly app: MobileApp) {}

  async refreshLiveData(): Promise<void> {}
  startLiveDataRefreshLifecycle(): void {}
}
