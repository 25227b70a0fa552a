import type { MobileApiClient } from '../../api/client'
import type { MobileApp } from '../app/mobile-app'

/** The login session at the start of an operation. */
export interface SignIn {
  ownerId: string | undefined
  /** Returns false after the user has signed out or signed in again. */
  isCurrent: () => boolean
}

/** The user at the start of an operation, with a client that sends requests only for this user. */
export interface SignedInUser extends SignIn {
  api: MobileApiClient
}

export function captureSignedInUser(app: MobileApp): SignedInUser {
  return { ...captureSignIn(app), api: app.connection.client() }
}

export function captureSignIn(app: MobileApp): SignIn {
  const { apiBaseUrl, sessionToken, user } = app.state.session
  const ownerId = user?.id
  const generation = app.sessionGeneration
  return {
    ownerId,
    isCurrent: () => {
      const { session } = app.state
      return (
        ownerId !== undefined &&
        session.user?.id === ownerId &&
        session.sessionToken === sessionToken &&
        session.apiBaseUrl === apiBaseUrl &&
        app.sessionGeneration === generation
      )
    },
  }
}
