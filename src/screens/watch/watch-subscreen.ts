import type { AppState } from '../common/state'

/** Whether something is open on top of the watch screen; the header makes room for it. */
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
