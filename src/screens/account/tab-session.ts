import { loadSession } from '../../storage/local-store'
import { loadSignedInUserId, SESSION_KEY } from '../../storage/signed-in-user'
import type { MobileApp } from '../app/mobile-app'

/**
 * Reloads this browser tab if the user has changed in another tab. Tabs share the cookie and local storage,
 * so a tab of the former user must send and store nothing until it is reloaded.
 */
export class TabSession {
  private isReloading = false

  constructor(private readonly app: MobileApp) {}

  listen(): void {
    window.addEventListener('storage', ({ key }) => {
      if (key === SESSION_KEY || key === null) this.reloadIfUserChanged()
    })
    // Checks again when the tab becomes visible, because a suspended tab receives no `storage` events.
    document.addEventListener('visibilitychange', () => {
      if (document.visibilityState === 'visible') this.reloadIfUserChanged()
    })
  }

  /**
   * True if this tab's user is still the one in local storage. Check this before you store data that a
   * sign-out deletes: otherwise the next user would find it.
   */
  isSignedIn(): boolean {
    const { user } = this.app.state.session
    return user !== null && loadSignedInUserId() === user.id
  }

  /**
   * Returns false and reloads the tab if its user is no longer signed in. Requests without a user, such as
   * the sign-in, are always allowed.
   */
  checkSignedInOrReload(): boolean {
    if (!this.app.state.session.user || this.isSignedIn()) return true
    this.reload()
    return false
  }

  private reloadIfUserChanged(): void {
    const { isBusy, nutritionInvitationAcceptanceDraft, session } = this.app.state
    // A tab without a user is not reloaded during a sign-in or sign-out, or while it contains an invitation
    // code, which is stored nowhere else.
    const canReload = session.user !== null || !(isBusy || nutritionInvitationAcceptanceDraft)
    // Compares with the user that this tab would have after a reload. `loadSession` returns no user if the
    // token can't be read, even if a user is stored.
    const { user } = loadSession(session.apiBaseUrl)
    if (canReload && user?.id !== session.user?.id) this.reload()
  }

  private reload(): void {
    if (this.isReloading) return
    this.isReloading = true
    location.reload()
  }
}
