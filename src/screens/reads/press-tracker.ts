import type { MobileApp } from '../app/mobile-app'

/** How long to wait for the click after the pointer was released. */
const CLICK_DELAY_MS = 400

/**
 * Sets `trainingPointerActive` while a pointer is pressed. Renders wait during this time, because the tap
 * would be lost if they replaced the pressed control before its click.
 */
export class PressTracker {
  private pendingRelease: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly app: MobileApp,
    private readonly onRelease: () => void,
  ) {}

  /**
   * Starts to listen. Uses the capture phase, so that the flag is set before the event handlers of the
   * controls run.
   */
  start(): void {
    const { root } = this.app
    root.addEventListener('pointerdown', () => this.setPressed(true), { capture: true })
    root.addEventListener('click', () => this.handleClick(), { capture: true })
    window.addEventListener('pointerup', () => this.handlePointerUp(), { capture: true })
    window.addEventListener('pointercancel', () => this.release(), { capture: true })
    // Also ends the press when the system's context menu opens, because no `pointerup` event follows.
    window.addEventListener('contextmenu', () => this.release(), { capture: true })
  }

  private setPressed(isPressed: boolean): void {
    clearTimeout(this.pendingRelease)
    this.app.trainingPointerActive = isPressed
  }

  private handlePointerUp(): void {
    if (this.app.trainingPointerActive) this.releaseAfter(CLICK_DELAY_MS)
  }

  /**
   * Clears the flag before the click handlers run, so that they can render immediately. `onRelease` runs
   * after them and after the submission of a form.
   */
  private handleClick(): void {
    this.setPressed(false)
    this.releaseAfter(0)
  }

  private releaseAfter(delay: number): void {
    clearTimeout(this.pendingRelease)
    this.pendingRelease = setTimeout(() => this.release(), delay)
  }

  private release(): void {
    this.setPressed(false)
    this.onRelease()
  }
}
