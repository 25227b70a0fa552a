import type { AppState } from './state'

/**
 * True if the phone is online. Also checks the browser's value, because `state.isOnline` may not be updated
 * yet.
 */
export function isOnline(state: Pick<AppState, 'isOnline'>): boolean {
  return state.isOnline && navigator.onLine
}
