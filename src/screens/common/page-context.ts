import type { MobileApp } from '../app/mobile-app'

/**
 * What the page is about, as one text. While it stays the same, a field in use holds the page; what was typed on
 * one day has no place on the next.
 */
export function describePage(app: MobileApp): string {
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
