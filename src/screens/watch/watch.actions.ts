import type { MobileApp } from '../app/mobile-app'
import type { WatchPeriod } from '../common/state'

export class WatchActions {
  constructor(private readonly app: MobileApp) {}

  /** Draws the watch screen alone, or the whole page when another screen is open. */
  renderWatchPanel(): void {
    this.app.render()
  }

  closeWatchWorkoutHistory(): void {
    this.app.updateWatchState({
      watchExpandedWorkoutGraphId: null,
      watchExpandedWorkoutId: null,
      watchWorkoutDetailId: null,
      watchWorkoutHistoryOpen: false,
    })
    this.app.scrollToScreenTop()
  }

  closeWatchWorkoutDetail(): void {
    this.app.updateWatchState({ watchWorkoutDetailId: null })
    this.app.scrollToScreenTop()
  }

  updateWatchWorkoutHistoryPeriod(period: WatchPeriod): void {
    if (period === this.app.state.watchWorkoutHistoryPeriod) return
    this.app.updateWatchState({ watchWorkoutHistoryPeriod: period })
  }
}
