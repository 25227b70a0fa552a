import type { MobileApp } from '../app/mobile-app'
import type { AppState } from './state'

/** The line for whoever has asked for a reading. */
export type ReadingEnd = Partial<Pick<AppState, 'error' | 'message'>>

/**
 * Somebody looks at what a watch or the phone's health store holds. That takes minutes in which the athlete goes on
 * with something else, or somebody else signs in: `isCurrent` is asked after every wait, and goes along with every
 * write.
 */
export class DeviceReading {
  /** What the status line says of it, until another operation says something else. */
  private message: string | null = null
  /** Where its end is waited for. */
  private readonly screen: AppState['selectedScreen']

  constructor(
    readonly app: MobileApp,
    /** Nobody has asked for it: it brings up no permission screen and says nothing. */
    readonly isSilent: boolean,
    /** False for good once the athlete has left, or has taken back the consent under which it began. */
    readonly isCurrent: () => boolean,
  ) {
    this.screen = app.state.selectedScreen
  }

  /** From here to the end no other reading can be asked for; everything else goes on. */
  begin(message: string): void {
    if (this.isSilent) return
    this.message = message
    this.app.deviceReading = this
    this.app.update({ error: null, isReadingDevice: true, message })
  }

  /** Says what happens now, where it is waited for. */
  tell(message: string): void {
    if (this.isSilent || !this.isCurrent()) return
    const isHeard = this.app.state.selectedScreen === this.screen
    if (isHeard) this.message = message
    this.app.updateInBackground(isHeard ? { message } : {})
  }

  /** What the server has made of the writes. A read that fails must not look like a failure of the writes. */
  async readAgain(): Promise<void> {
    if (!this.isCurrent() || !navigator.onLine) return
    const { refresh, state } = this.app
    const { error } = state
    await refresh.refreshData(true)
    const isOfRead = state.error !== error && refresh.isFailureShown()
    if (isOfRead && !this.isSilent && this.isCurrent()) this.app.setQuietly({ error })
  }

  end(said: ReadingEnd): void {
    if (this.isSilent) return
    const { app } = this
    // The reading took its time: the lines may tell of a report that was saved or refused meanwhile. On another
    // screen "saved" would be read as said of what is typed there.
    const ownMessage = this.message !== null && app.state.message === this.message && { message: null }
    const isHeard = said.error !== undefined || app.state.selectedScreen === this.screen
    app.updateInBackground({ ...this.release(), ...ownMessage, ...(isHeard && this.isCurrent() && said) })
  }

  /** For every way out: another reading can be asked for, unless one has been already. */
  leave(): void {
    const patch = this.release()
    if (this.app.state.isReadingDevice && patch.isReadingDevice === false) this.app.updateInBackground(patch)
  }

  private release(): Partial<AppState> {
    if (this.app.deviceReading !== this) return {}
    this.app.deviceReading = null
    return { isReadingDevice: false }
  }
}
