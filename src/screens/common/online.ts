import type { AppState } from './state'

/** For what only the server can do: the page may not have been told yet that the network is gone. */
export function isOnline(state: Pick<AppState, 'isOnline'>): boolean {
  return state.isOnline && navigator.onLine
}
