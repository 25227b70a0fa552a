/*
 * Keeps the app instance and declares two account deletion methods.
 */
import type { MobileApp } from './mobile-app'

export class AccountActions {
  constructor(readonly app: MobileApp) {}

  async requestAccountDeletion(): Promise<void> {}
  async cancelAccountDeletion(): Promise<void> {}
}
