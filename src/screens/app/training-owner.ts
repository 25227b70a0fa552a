import type { MobileApiClient } from '../../api/client'
import type { MobileApp } from './mobile-app'

/** Who was signed in when an operation began, with a client that speaks for them alone. */
export interface TrainingOwner {
  ownerId: string | undefined
  api: MobileApiClient
  /** False from the moment in which someone else, or nobody, is signed in. */
  isCurrent: () => boolean
}

export function captureTrainingOwner(app: MobileApp): TrainingOwner {
  const { apiBaseUrl, sessionToken, user } = app.state.session
  const ownerId = user?.id
  const generation = app.sessionGeneration
  return {
    ownerId,
    api: app.connection.client(),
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
