import type { MobileApiClient } from '../../api/client'
import type { MobileApp } from '../app/mobile-app'

/** One sign-in, from its start to the next change of the user. */
export interface SignIn {
  ownerId: string | undefined
  /** False from the moment in which someone else, or nobody, is signed in. */
  isCurrent: () => boolean
}

/** Who was signed in when an operation began, with a client that speaks for them alone. */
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
