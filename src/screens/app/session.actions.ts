import type { MobileApp } from './mobile-app'

/** The only road by which the signed-in user changes. */
export class SessionActions {
  constructor(readonly app: MobileApp) {}

  async handleLogin(_form: HTMLFormElement): Promise<void> {}
  async handleNutritionInvitationAcceptance(_form: HTMLFormElement): Promise<void> {}
  async handleLogout(_preserveNutritionInvitation = false): Promise<void> {}
}
