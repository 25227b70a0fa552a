import { MobileApiClient } from '../../api/client'
import type { RequestOutcome } from '../../api/request'
import { isFailedRefresh, observeMobileConnection } from '../../lib/connection-status'
import { captureSignIn } from '../common/sign-in'
import { mobileConnectionStatus } from './connection.view'
import type { MobileApp } from './mobile-app'

export class ConnectionActions {
  /** By path: when a read has failed last. */
  private readonly failedAt = new Map<string, number>()

  constructor(private readonly app: MobileApp) {}

  /**
   * A client that speaks for the present sign-in, to the end: what it still hears after a change of user
   * says nothing about the next one.
   */
  client(): MobileApiClient {
    const { apiBaseUrl, sessionToken } = this.app.state.session
    const { isCurrent } = captureSignIn(this.app)
    const observe = (outcome: RequestOutcome) => {
      if (!isCurrent()) return
      if (isFailedRefresh(outcome.statusCode)) this.failedAt.set(outcome.path, Date.now())
      this.app.setQuietly({ connection: observeMobileConnection(this.app.state.connection, outcome) })
      this.updateConnectionDisplay()
      if (outcome.statusCode === 401) this.app.statusLines.show()
    }
    return new MobileApiClient(apiBaseUrl, sessionToken, observe, () => this.app.pageOwner.maySend())
  }

  /**
   * Everything on the page has been read again since. What failed before and was not asked for again, such as a day that
   * somebody has turned away from, is missed by nobody.
   */
  forgetFailuresBefore(moment: number): void {
    const { connection } = this.app.state
    const failedReads = connection.failedReads.filter(path => (this.failedAt.get(path) ?? 0) >= moment)
    if (failedReads.length === connection.failedReads.length) return
    this.app.setQuietly({ connection: { ...connection, failedReads } })
    this.updateConnectionDisplay()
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
}

/** An unchanged text stays untouched, or a screen reader would say it again. */
function showText(element: Element | null, text: string): void {
  if (element && element.textContent !== text) element.textContent = text
}
