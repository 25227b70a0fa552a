import type { WatchPeriod } from '../../lib/device-health/watch-periods'
import type { MobileApp } from '../app/mobile-app'
import type { AppState } from '../common/state'

/** Moves about in the watch tab, whose views lie one on top of the other. */
export class WatchActions {
  /** How far each covered view was scrolled. */
  private readonly places: number[] = []

  constructor(private readonly app: MobileApp) {}

  openWatchDetail(metric: string): void {
    this.open({
      watchDetailMetric: metric || null,
      watchDetailPeriod: 'day',
      watchSettingsOpen: false,
      watchWorkoutDetailId: null,
      watchWorkoutHistoryOpen: false,
    })
  }

  closeWatchDetail(): void {
    this.close({ watchDetailMetric: null, watchWorkoutDetailId: null })
  }

  openWatchSettings(): void {
    this.open({
      watchDetailMetric: null,
      watchSettingsOpen: true,
      watchWorkoutDetailId: null,
      watchWorkoutHistoryOpen: false,
    })
  }

  closeWatchSettings(): void {
    this.close({ watchSettingsOpen: false, watchWorkoutDetailId: null })
  }

  openWatchWorkoutHistory(): void {
    this.open({
      watchDetailMetric: null,
      watchSettingsOpen: false,
      watchWorkoutDetailId: null,
      watchWorkoutHistoryOpen: true,
    })
  }

  closeWatchWorkoutHistory(): void {
    this.close({ watchWorkoutDetailId: null, watchWorkoutHistoryOpen: false })
  }

  /** The history stays open below it. */
  openWatchWorkoutDetail(workoutId: string): void {
    this.open({ watchDetailMetric: null, watchSettingsOpen: false, watchWorkoutDetailId: workoutId })
    this.app.healthWrites.hydrateDeviceWorkoutSamples(workoutId)
  }

  closeWatchWorkoutDetail(): void {
    this.close({ watchWorkoutDetailId: null })
  }

  updateWatchWorkoutHistoryPeriod(period: WatchPeriod): void {
    if (period === this.app.state.watchWorkoutHistoryPeriod) return
    this.app.updateWatchState({ watchWorkoutHistoryPeriod: period })
  }

  private open(patch: Partial<AppState>): void {
    this.places.push(window.scrollY)
    this.app.updateWatchState(patch)
    this.app.scrollToScreenTop()
  }

  private close(patch: Partial<AppState>): void {
    this.app.updateWatchState(patch)
    this.app.scrollToPlace(this.places.pop() ?? 0)
  }
}
