/*
 * Holds the app; its push methods do nothing when called.
 */
import type { MobileApp } from './mobile-app'

export class PushActions {
  constructor(readonly app: MobileApp) {}

  async connectPush(): Promise<void> {}
  async clearPushBeforeLogout(): Promise<void> {}
  bindPushSettings(): void {}
}
