import { MobileApiClient } from '../../api/client'
import {
  DEFAULT_REQUEST_TIMEOUT_MS,
  MobileApiError,
  type RequestOutcome,
  withTimeout,
} from '../../api/request'
import {
  confirmMobileSessionIdentity,
  isMobileSessionIdentity,
  observeMobileConnection,
} from '../../lib/connection-status'
import { getErrorMessage } from '../../lib/friendly-error'
import { isRecord } from '../../lib/guards'
import { SESSION_EXPIRED_MESSAGE } from '../../lib/server-messages'
import type { MobileConnectionState, MobileUser } from '../../types/session'
import { captureSignIn, type SignIn } from '../common/sign-in'
import { mobileConnectionStatus } from './connection.view'
import type { MobileApp } from './mobile-app'

export class ConnectionActions {
  /** How many reads that the page waits for have got no answer at all. */
  lostReads = 0
  /** The question whose the session is, for all requests that wait for its answer. */
  private confirmation: Promise<void> | null = null

  constructor(private readonly app: MobileApp) {}

  /**
   * A client that speaks for the present sign-in, to the end: what it still hears after a change of user
   * says nothing about the next one.
   */
  client(): MobileApiClient {
    const { apiBaseUrl, sessionToken } = this.app.state.session
    const signIn = captureSignIn(this.app)
    const observe = (outcome: RequestOutcome) => {
      if (!signIn.isCurrent()) return
      if (outcome.isMissed && outcome.statusCode === null) this.lostReads += 1
      const connection = observeMobileConnection(this.app.state.connection, outcome)
      this.showConnection(noteMissedRead(connection, outcome))
      if (outcome.statusCode === 401) this.app.statusLines.show()
    }
    // Without a token the cookie speaks, and that is the next user's as soon as there is one.
    const isSignedIn = () => {
      const { user } = this.app.state.session
      const isOwn = sessionToken !== null || user === null || user.id === signIn.ownerId
      return isOwn && this.app.pageOwner.maySend()
    }
    const asker = new MobileApiClient(apiBaseUrl, sessionToken, observe, { isSignedIn })
    const confirm = (method: string) =>
      this.isInDoubt(signIn, sessionToken, method) ? this.confirmSession(asker, signIn) : undefined
    return new MobileApiClient(apiBaseUrl, sessionToken, observe, { isSignedIn, confirm })
  }

  /** Takes in whom the server has named as the user of this page; fails when that is not its owner. */
  confirmUser(answer: unknown, ownerId: string): MobileUser {
    const { connection } = this.app.state
    const user = isRecord(answer) ? answer['user'] : null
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
   * Everything on the page has been read again since. What was missed before and not asked for again, such as a day that
   * somebody has turned away from, is waited for by nobody.
   */
  forgetMissedReads(before: number): void {
    const { connection } = this.app.state
    const missed = Object.entries(connection.missedReads ?? {}).filter(([, moment]) => moment >= before)
    this.app.setQuietly({ connection: { ...connection, missedReads: Object.fromEntries(missed) } })
  }

  /** Changes the line in place; a render could take a field from under the user's fingers. */
  updateConnectionDisplay(): void {
    const { primary, detail, tone, isConfirmed } = mobileConnectionStatus(this.app.state)
    for (const line of this.app.root.querySelectorAll<HTMLElement>('[data-connection-status]')) {
      line.dataset['tone'] = tone
      line.dataset['confirmed'] = String(isConfirmed)
      showText(line.querySelector('[data-connection-primary]'), primary)
      showText(line.querySelector('[data-connection-detail]'), detail)
    }
  }

  /**
   * What a server answers that has ended the session is known, and may be true no longer. Without a token somebody else
   * may have signed in since, and the answer has been lost on its way: the browser has their cookie then, and nobody
   * knows. Reads of a fresh page need not wait, since a full refresh asks first anyway.
   */
  private isInDoubt({ isCurrent }: SignIn, sessionToken: string | null, method: string): boolean {
    const { session } = this.app.state.connection
    const isCookieInDoubt = sessionToken === null && session === 'unverified' && method !== 'GET'
    return isCurrent() && (session === 'expired' || isCookieInDoubt)
  }

  private confirmSession(client: MobileApiClient, signIn: SignIn): Promise<void> {
    this.confirmation ??= this.askWhoseSession(client, signIn)
      .catch((error: unknown) => {
        if (error instanceof MobileApiError && error.statusCode === 401) throw error
        // Whatever the server has said to the question, it has refused none of the requests that wait for it.
        throw new MobileApiError(getErrorMessage(error, ''), null)
      })
      .finally(() => {
        this.confirmation = null
      })
    return this.confirmation
  }

  private async askWhoseSession(client: MobileApiClient, { isCurrent, ownerId = '' }: SignIn): Promise<void> {
    const answer: unknown = await withTimeout(client.me(), DEFAULT_REQUEST_TIMEOUT_MS)
    const user = isRecord(answer) ? answer['user'] : null
    if (isRecord(user) && typeof user['id'] === 'string' && user['id'] !== ownerId) {
      if (isCurrent()) this.showConnection({ ...this.app.state.connection, session: 'expired' })
      this.app.statusLines.show()
      throw new MobileApiError(SESSION_EXPIRED_MESSAGE, 401)
    }
    if (!isCurrent()) return
    this.confirmUser(answer, ownerId)
    // Also after the end of a session: the same user has signed in again in another tab.
    const { connection, error } = this.app.state
    if (error === SESSION_EXPIRED_MESSAGE) this.app.setQuietly({ error: null })
    this.showConnection({ ...connection, session: 'verified' })
    this.app.statusLines.show()
  }

  private showConnection(connection: MobileConnectionState): void {
    this.app.setQuietly({ connection })
    this.updateConnectionDisplay()
  }
}

function noteMissedRead(
  connection: MobileConnectionState,
  { isMissed, path }: RequestOutcome,
): MobileConnectionState {
  if (isMissed === undefined) return connection
  const { [path]: _known, ...others } = connection.missedReads ?? {}
  return { ...connection, missedReads: isMissed ? { ...others, [path]: Date.now() } : others }
}

/** An unchanged text stays untouched, or a screen reader would say it again. */
function showText(element: Element | null, text: string): void {
  if (element && element.textContent !== text) element.textContent = text
}
