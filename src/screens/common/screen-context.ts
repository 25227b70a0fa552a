import type { MobileApp } from '../app/mobile-app'

/**
 * Returns a key for what the app shows: the user, the screen, the athlete, the day and the open training
 * session. While the key stays the same, a field in use delays renders. After a change it doesn't, because
 * the field belongs to the previous content.
 */
export function getScreenContextKey(app: MobileApp): string {
  const { session, ...state } = app.state
  const { apiBaseUrl, sessionToken, user } = session
  return JSON.stringify([
    apiBaseUrl,
    app.sessionGeneration,
    sessionToken,
    user?.id,
    user?.role,
    state.isSignInOpen,
    state.selectedScreen,
    state.selectedAthleteId,
    state.selectedDayDate,
    state.planDateFilter,
    state.executionDateFilter,
    state.executionEditDate,
    state.executionOpenSessionKey,
    state.executionEditSessionKey,
    app.getPlansUi().section,
  ])
}
