import { MobileApiClient } from '../../api/client'
import type { MobileApp } from './mobile-app'

export class ConnectionActions {
  constructor(private readonly app: MobileApp) {}

  /** A client that speaks for the present sign-in. */
  client(): MobileApiClient {
    const { apiBaseUrl, sessionToken } = this.app.state.session
    return new MobileApiClient(apiBaseUrl, sessionToken)
  }

  /** Changes the connection line in place; never renders. */
  updateConnectionDisplay(): void {}
}
