import { loadSession } from '../../storage/local-store'
import { loadSignedInUserId, SESSION_KEY } from '../../storage/signed-in-user'
import type { MobileApp } from '../app/mobile-app'

/**
 * The tabs of a browser share its cookie and its storage, so a sign-out or a sign-in in one of them takes the phone from
 * the user of every other page. Such a page sends, shows and stores nothing more, and starts anew.
 */
export class PageOwner {
  private isStartingAnew = false

  constructor(private readonly app: MobileApp) {}

  listen(): void {
    window.addEventListener('storage', ({ key }) => {
      if (key === SESSION_KEY || key === null) this.followPhone()
    })
    // A sleeping page is told of nothing.
    document.addEventListener('visibilitychange', () => {
      if (document.visibilityState === 'visible') this.followPhone()
    })
  }

  /** Ask it before anything is stored that a sign-out takes off the phone. */
  isSignedIn(): boolean {
    const { user } = this.app.state.session
    return user !== null && loadSignedInUserId() === user.id
  }

  /** For every request. One without a user, such as the sign-in or the end of a sign-out, goes out as it is. */
  maySend(): boolean {
    if (!this.app.state.session.user || this.isSignedIn()) return true
    this.startAnew()
    return false
  }

  private followPhone(): void {
    const { isBusy, nutritionInvitationAcceptanceDraft, session } = this.app.state
    // A sign-in or a sign-out under way ends here first, and an invitation is in this page alone.
    const isFree = session.user !== null || !(isBusy || nutritionInvitationAcceptanceDraft)
    // As the page itself would start: a phone that cannot open the token names a user who has to sign in again.
    const { user } = loadSession(session.apiBaseUrl)
    if (isFree && user?.id !== session.user?.id) this.startAnew()
  }

  private startAnew(): void {
    if (this.isStartingAnew) return
    this.isStartingAnew = true
    location.reload()
  }
}
