import type { MobileApp } from '../app/mobile-app'
import type { AppState } from './state'

/** The status message or error that the user sees after a device read. */
export type DeviceReadOutcome = Partial<Pick<AppState, 'error' | 'message'>>

/**
 * A device read: the app reads data from a watch or from the phone's health store. This takes minutes, in
 * which another user may sign in. Check `isCurrent` after every `await`, and pass it on with every write.
 */
export class DeviceReadOperation {
  /** The last status message of this device read. `end` removes it if it is still visible. */
  private message: string | null = null
  /** The screen on which the device read began. Status messages are shown only there. */
  private readonly screen: AppState['selectedScreen']

  constructor(
    readonly app: MobileApp,
    /**
     * True if the app has started the device read by itself. A silent device read opens no permission screen
     * and shows no messages.
     */
    readonly isSilent: boolean,
    /**
     * Returns false if the result must be discarded, for example after the user has signed out or revoked the
     * consent to read health data.
     */
    readonly isCurrent: () => boolean,
  ) {
    this.screen = app.state.selectedScreen
  }

  /**
   * Disables the controls that start a device read, and shows the message. Does nothing for a silent device
   * read.
   */
  begin(message: string): void {
    if (this.isSilent) return
    this.message = message
    this.app.deviceReading = this
    this.app.update({ error: null, isReadingDevice: true, message })
  }

  /** Shows the current step as a status message, unless the user has moved on to another screen. */
  showProgress(message: string): void {
    if (this.isSilent || !this.isCurrent()) return
    const isVisible = this.app.state.selectedScreen === this.screen
    if (isVisible) this.message = message
    this.app.updateInBackground(isVisible ? { message } : {})
  }

  /**
   * Refreshes all data from the server after the writes of this device read. If only the refresh fails, its
   * error is hidden, because it would look like a failure of the writes.
   */
  async refreshAfterWrites(): Promise<void> {
    if (!this.isCurrent() || !navigator.onLine) return
    const { refresh, state } = this.app
    const { error } = state
    await refresh.refreshData(true)
    const hasRefreshFailed = state.error !== error && refresh.isFailureShown()
    if (hasRefreshFailed && !this.isSilent && this.isCurrent()) this.app.setQuietly({ error })
  }

  end(outcome: DeviceReadOutcome): void {
    if (this.isSilent) return
    const { app } = this
    // Removes only the message of this device read, not that of another operation. If the user is on another
    // screen, shows only errors, because "saved" would seem to refer to the input there.
    const ownMessage = this.message !== null && app.state.message === this.message && { message: null }
    const isVisible = outcome.error !== undefined || app.state.selectedScreen === this.screen
    app.updateInBackground({
      ...this.release(),
      ...ownMessage,
      ...(isVisible && this.isCurrent() && outcome),
    })
  }

  /**
   * Enables the controls that start a device read. Call this in `finally`, in case `end` was not called. Does
   * nothing if another device read has begun.
   */
  releaseLock(): void {
    const patch = this.release()
    if (this.app.state.isReadingDevice && patch.isReadingDevice === false) this.app.updateInBackground(patch)
  }

  private release(): Partial<AppState> {
    if (this.app.deviceReading !== this) return {}
    this.app.deviceReading = null
    return { isReadingDevice: false }
  }
}
