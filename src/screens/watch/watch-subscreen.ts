import type { AppState } from '../common/state'

/** True if a detail view is open in the watch screen. Detail views hide the header of the app. */
export function isWatchSubscreenActive(
  state: Pick<
    AppState,
    | 'selectedScreen'
    | 'watchDetailMetric'
    | 'watchSettingsOpen'
    | 'watchWorkoutDetailId'
    | 'watchWorkoutHistoryOpen'
  >,
): boolean {
  const isOpen =
    state.watchDetailMetric ||
    state.watchWorkoutDetailId ||
    state.watchWorkoutHistoryOpen ||
    state.watchSettingsOpen
  return state.selectedScreen === 'watches' && Boolean(isOpen)
}
