import type { MobileApp } from '../app/mobile-app'

/** How long a click may take to follow the release of the pointer. */
const CLICK_DELAY_MS = 400

/**
 * Tells the render cycle when a pointer is pressed. A control must stay in its place until its click has been
 * handled: were it drawn anew in between, the tap would be lost.
 */
export class PressTracker {
  private pendingRelease: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly app: MobileApp,
    private readonly onRelease: () => void,
  ) {}

  /** Listens in the capture phase, before any control of the page. */
  start(): void {
    const { root } = this.app
    root.addEventListener('pointerdown', () => this.mark(true), { capture: true })
    root.addEventListener('click', () => this.takeClick(), { capture: true })
    window.addEventListener('pointerup', () => this.awaitClick(), { capture: true })
    window.addEventListener('pointercancel', () => this.release(), { capture: true })
    // The system's own menu swallows the end of the press that opened it.
    window.addEventListener('contextmenu', () => this.release(), { capture: true })
  }

  private mark(isPressed: boolean): void {
    clearTimeout(this.pendingRelease)
    this.app.trainingPointerActive = isPressed
  }

  private awaitClick(): void {
    if (this.app.trainingPointerActive) this.releaseAfter(CLICK_DELAY_MS)
  }

  /** The click's own handlers may draw the page; what is owed follows them and the submission of a form. */
  private takeClick(): void {
    this.mark(false)
    this.releaseAfter(0)
  }

  private releaseAfter(delay: number): void {
    clearTimeout(this.pendingRelease)
    this.pendingRelease = setTimeout(() => this.release(), delay)
  }

  private release(): void {
    this.mark(false)
    this.onRelease()
  }
}
