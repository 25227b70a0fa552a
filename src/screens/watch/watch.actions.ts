import type { WatchPeriod } from '../../lib/device-health/day/watch-periods'
import type { MobileApp } from '../app/mobile-app'
import { CLOSED_WATCH_VIEWS } from '../common/state'

/**
 * Opens and closes the detail views of the watch screen: one metric, one workout, the workout history, and
 * the settings.
 */
export class WatchActions {
  constructor(private readonly app: MobileApp) {}

  openWatchDetail(metric: string): void {
    this.app.updateWatchState({
      ...CLOSED_WATCH_VIEWS,
      watchDetailMetric: metric || null,
      watchDetailPeriod: 'day',
    })
  }

  closeWatchDetail(): void {
    this.app.updateWatchState({ watchDetailMetric: null, watchWorkoutDetailId: null })
  }

  openWatchSettings(): void {
    this.app.updateWatchState({ ...CLOSED_WATCH_VIEWS, watchSettingsOpen: true })
  }

  closeWatchSettings(): void {
    this.app.updateWatchState({ watchSettingsOpen: false, watchWorkoutDetailId: null })
  }

  openWatchWorkoutHistory(): void {
    this.app.updateWatchState({ ...CLOSED_WATCH_VIEWS, watchWorkoutHistoryOpen: true })
  }

  closeWatchWorkoutHistory(): void {
    this.app.updateWatchState({ watchWorkoutDetailId: null, watchWorkoutHistoryOpen: false })
  }

  /** Opens a workout and fetches its samples. The workout history stays open, so that "back" leads there. */
  openWatchWorkoutDetail(workoutId: string): void {
    this.app.updateWatchState({
      watchDetailMetric: null,
      watchSettingsOpen: false,
      watchWorkoutDetailId: workoutId,
    })
    this.app.healthWrites.hydrateDeviceWorkoutSamples(workoutId)
  }

  closeWatchWorkoutDetail(): void {
    this.app.updateWatchState({ watchWorkoutDetailId: null })
  }

  updateWatchWorkoutHistoryPeriod(period: WatchPeriod): void {
    if (period === this.app.state.watchWorkoutHistoryPeriod) return
    this.app.updateWatchState({ watchWorkoutHistoryPeriod: period })
  }
}
