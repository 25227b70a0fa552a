import type { ScreenId } from '../common/state'
import type { MobileApp } from './mobile-app'

export type NestedViewKind = 'privacy' | 'coach-inbox-detail' | 'coach-device-workout'

/** Lets the phone's own back gesture leave a view that was opened on top of a screen. */
export class NestedViews {
  private returnScreen: ScreenId = 'dashboard'
  private returnPlace = 0
  /** The browser goes back a moment after it was asked to. */
  private isGoingBack = false

  constructor(private readonly app: MobileApp) {}

  /** Call it before the patch that opens the view. */
  pushNestedHistory(kind: NestedViewKind): void {
    // An entry may be left of a view that was closed by a tab: what counts is where this one was opened.
    this.returnScreen = this.app.state.selectedScreen
    this.returnPlace = window.scrollY
    history.pushState({ kaldrinNestedView: kind }, document.title)
    this.app.nestedHistoryDepth += 1
    this.isGoingBack = false
  }

  /** For the back controls inside a nested view. */
  closeNestedView(): void {
    if (this.app.nestedHistoryDepth === 0) {
      this.close('dashboard', 0)
    } else if (!this.isGoingBack) {
      // The second tap of a double one would leave the application.
      this.isGoingBack = true
      history.back()
    }
  }

  /** The page's history went back one step: the "popstate" listener of start-up. */
  leaveNestedView(): void {
    this.isGoingBack = false
    if (this.app.nestedHistoryDepth === 0) return
    this.app.nestedHistoryDepth -= 1
    this.close(this.returnScreen, this.returnPlace)
  }

  private close(privacyLeadsTo: ScreenId, place: number): void {
    const { selectedScreen } = this.app.state
    this.app.update({
      coachDeviceWorkoutDetailId: null,
      coachDiaryInboxSignalId: null,
      selectedScreen: selectedScreen === 'privacy' ? privacyLeadsTo : selectedScreen,
      watchDetailMetric: null,
      watchSettingsOpen: false,
      watchWorkoutDetailId: null,
    })
    // A report that was opened from the team's day leads back to the inbox, which was not scrolled.
    this.app.scrollToPlace(this.app.state.selectedScreen === this.returnScreen ? place : 0)
  }
}
