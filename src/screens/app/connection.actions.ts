import { MobileApiClient } from '../../api/client'
import { DEFAULT_REQUEST_TIMEOUT_MS, MobileApiError, withTimeout } from '../../api/request'
import {
  confirmMobileSessionIdentity,
  isMobileSessionIdentity,
  observeMobileConnection,
} from '../../lib/connection-status'
import { getErrorMessage } from '../../lib/friendly-error'
import { isRecord } from '../../lib/guards'
import { SESSION_EXPIRED_MESSAGE } from '../../lib/server-messages'
import type { MobileConnectionState, MobileUser, RequestOutcome } from '../../types/session'
import { captureSignIn, type SignIn } from '../common/sign-in'
import { mobileConnectionStatus } from './connection.view'
import type { MobileApp } from './mobile-app'

export class ConnectionActions {
  /** How many requests for data that a screen needs have failed without a response. */
  lostRequestCount = 0
  /**
   * The running request that asks the server who is signed in. All requests that need the result wait for it.
   */
  private confirmation: Promise<void> | null = null

  constructor(private readonly app: MobileApp) {}

  /**
   * Returns a client that sends requests only for the current login session. After a change of user, its
   * responses no longer affect the connection status.
   */
  client(): MobileApiClient {
    const { apiBaseUrl, sessionToken } = this.app.state.session
    const signIn = captureSignIn(this.app)
    const observe = (outcome: RequestOutcome) => {
      if (!signIn.isCurrent()) return
      if (outcome.isMissed && outcome.statusCode === null) this.lostRequestCount += 1
      const connection = observeMobileConnection(this.app.state.connection, outcome)
      this.showConnection(withMissedRead(connection, outcome))
      if (outcome.statusCode === 401) this.app.statusLines.updateStatusLines()
    }
    // Refuses a request without a token if the user has signed out. The server would identify the user by a
    // cookie, which belongs to the next user as soon as the server has accepted their sign-in.
    const isSignedIn = () => {
      const isSameUser = sessionToken !== null || this.app.state.session.user?.id === signIn.ownerId
      return isSameUser && this.app.pageOwner.checkSignedInOrReload()
    }
    const identityClient = new MobileApiClient(apiBaseUrl, sessionToken, observe, { isSignedIn })
    const confirm = (method: string) =>
      this.mustConfirmUser(signIn, sessionToken, method)
        ? this.confirmSession(identityClient, signIn)
        : undefined
    return new MobileApiClient(apiBaseUrl, sessionToken, observe, { isSignedIn, confirm })
  }

  /**
   * Returns the user from a response of `/auth/me`, and marks the login session as verified. Throws if the
   * response doesn't contain the user with the id `ownerId`.
   */
  confirmUserOrThrow(response: unknown, ownerId: string): MobileUser {
    const { connection } = this.app.state
    const user = isRecord(response) ? response['user'] : null
    if (isMobileSessionIdentity(user, ownerId)) {
      this.showConnection(confirmMobileSessionIdentity(connection))
      return user
    }
    if (connection.session !== 'expired') {
      const failure = { path: '/auth/me', method: 'GET', statusCode: null }
      this.showConnection(observeMobileConnection({ ...connection, session: 'unverified' }, failure))
    }
    throw new MobileApiError('The server answered for another user', null)
  }

  /**
   * Removes the entries of `missedReads` that are older than `startedAt`. Call this after a full refresh,
   * with the time of its start: older entries are for data that the screen no longer needs, for example for
   * another day.
   */
  removeMissedReads(startedAt: number): void {
    const { connection } = this.app.state
    const stillMissed = Object.entries(connection.missedReads ?? {}).filter(
      ([, missedAt]) => missedAt >= startedAt,
    )
    this.app.setQuietly({ connection: { ...connection, missedReads: Object.fromEntries(stillMissed) } })
  }

  /** Updates the connection line without a render, which could replace a field while the user types. */
  updateConnectionDisplay(): void {
    const { primary, detail, tone, isConfirmed } = mobileConnectionStatus(this.app.state)
    for (const element of this.app.root.querySelectorAll<HTMLElement>('[data-connection-status]')) {
      element.dataset['tone'] = tone
      element.dataset['confirmed'] = String(isConfirmed)
      setText(element.querySelector('[data-connection-primary]'), primary)
      setText(element.querySelector('[data-connection-detail]'), detail)
    }
  }

  /**
   * True if the server must confirm the user before this request is sent. This is necessary if the login
   * session has expired, because it may be valid again. It is also necessary for writes if only a cookie
   * identifies the user, because the cookie may belong to another user.
   */
  private mustConfirmUser({ isCurrent }: SignIn, sessionToken: string | null, method: string): boolean {
    const { session } = this.app.state.connection
    const isCookieInDoubt = sessionToken === null && session === 'unverified' && method !== 'GET'
    return isCurrent() && (session === 'expired' || isCookieInDoubt)
  }

  private confirmSession(client: MobileApiClient, signIn: SignIn): Promise<void> {
    this.confirmation ??= this.fetchSignedInUser(client, signIn)
      .catch((error: unknown) => {
        if (error instanceof MobileApiError && error.statusCode === 401) throw error
        // Reports all failures except 401 as a missing response, without their status code. The server has
        // refused only the request for the user, not the requests that wait for the result.
        throw new MobileApiError(getErrorMessage(error, ''), null)
      })
      .finally(() => {
        this.confirmation = null
      })
    return this.confirmation
  }

  private async fetchSignedInUser(
    client: MobileApiClient,
    { isCurrent, ownerId = '' }: SignIn,
  ): Promise<void> {
    const response: unknown = await withTimeout(client.me(), DEFAULT_REQUEST_TIMEOUT_MS)
    const user = isRecord(response) ? response['user'] : null
    if (isRecord(user) && typeof user['id'] === 'string' && user['id'] !== ownerId) {
      if (isCurrent()) this.showConnection({ ...this.app.state.connection, session: 'expired' })
      this.app.statusLines.updateStatusLines()
      throw new MobileApiError(SESSION_EXPIRED_MESSAGE, 401)
    }
    if (!isCurrent()) return
    this.confirmUserOrThrow(response, ownerId)
    // Marks the login session as verified, even if it had expired: the same user may have signed in again in
    // another tab.
    const { connection, error } = this.app.state
    if (error === SESSION_EXPIRED_MESSAGE) this.app.setQuietly({ error: null })
    this.showConnection({ ...connection, session: 'verified' })
    this.app.statusLines.updateStatusLines()
  }

  private showConnection(connection: MobileConnectionState): void {
    this.app.setQuietly({ connection })
    this.updateConnectionDisplay()
  }
}

function withMissedRead(
  connection: MobileConnectionState,
  { isMissed, path }: RequestOutcome,
): MobileConnectionState {
  if (isMissed === undefined) return connection
  const { [path]: _previous, ...others } = connection.missedReads ?? {}
  return { ...connection, missedReads: isMissed ? { ...others, [path]: Date.now() } : others }
}

/** Replaces the text only if it has changed, because screen readers read each replaced text again. */
function setText(element: Element | null, text: string): void {
  if (element && element.textContent !== text) element.textContent = text
}
