/*
 * Decides from the current app state whether health data may be used, without storing an answer of
 * its own.
 */
import type { MobileApp } from './mobile-app'

export class ConsentActions {
  constructor(private readonly app: MobileApp) {}

  /** The gate of every background read and write of health data. */
  hasHealthDataConsent(): boolean {
    const { healthDataConsent, session } = this.app.state
    // Without a user, the role is undefined and the result is false; a coach gets false even with
    // `granted`.
    return session.user?.role === 'athlete' && healthDataConsent.status === 'granted'
  }

  requireHealthDataConsent(_silent = false): boolean {
    return this.hasHealthDataConsent()
  }

  async disableHealthDataBackgroundSync(): Promise<void> {}
  async grantHealthDataAccess(): Promise<void> {}
  async continueWithoutHealthDataSync(): Promise<void> {}
  async revokeHealthDataAccess(): Promise<void> {}
}
