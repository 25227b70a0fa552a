import { isNoResponseMessage } from '../../lib/friendly-error'
import { setMarkup } from '../../lib/markup'
import type { AppState } from '../common/state'
import { getShownError, isSignInNeeded, renderError, renderMessage } from '../common/status.view'
import type { MobileApp } from './mobile-app'

const MIN_MESSAGE_MS = 3_000
const READING_MS_PER_LETTER = 60
/**
 * The controls that the status lines never cover: the back button of an open report, the head of an open
 * training session, and save buttons that stay visible.
 */
const NEVER_COVERED =
  '[data-coach-inbox-back], .session-card[open] > summary, .save-bar, .stays-visible, .session-save.is-at-hand'
/** The distance in pixels between a control and the status lines above it. */
const GAP = 8
/** A form is short if it takes up less than this share of the screen's height. */
const MAX_SHORT_FORM_SHARE = 0.5

/**
 * The status lines: a message and an error that lie over the screen. A message disappears after the time that
 * it takes to read it. An error stays until the next operation, or until the view or the day changes.
 */
export class StatusLines {
  private hideTimer: ReturnType<typeof setTimeout> | undefined
  /**
   * The position of the last pressed control. A render removes its focus, but the user's finger is still
   * there.
   */
  private pressed: DOMRect | null = null
  /**
   * True if the visible error is about a failed request for data, so that the screen shows stored data. False
   * if it is about a failed write.
   */
  isFetchError = false
  /** The dates on which the current error and the current message appeared. */
  readonly appearedOn = { error: '', message: '' }

  constructor(private readonly app: MobileApp) {}

  start(): void {
    const { root } = this.app
    const storePress = ({ target }: Event) => {
      this.pressed = target instanceof Element ? getControlPosition(target) : null
    }
    const clearPress = () => {
      this.pressed = null
    }
    root.addEventListener('click', storePress, { capture: true })
    // Browsers send `pointercancel` when the finger begins to scroll.
    window.addEventListener('pointercancel', clearPress)
    window.addEventListener('wheel', clearPress, { passive: true })
    root.addEventListener('focusin', () => this.avoidControls())
    window.addEventListener('scroll', () => this.avoidControls(), { passive: true })
  }

  /**
   * Sets `isFetchError` after a change of the error. Only a failed request for data also shows a message, about
   * the stored data. If there is no such message, the caller must set `isFetchError` itself.
   */
  classifyError({ error, message }: Partial<AppState>): void {
    this.isFetchError = Boolean(error && message && isNoResponseMessage(error))
  }

  /**
   * Starts the timer that hides the message. Call this after every change of the message. Messages on the
   * sign-in screen stay.
   */
  beginStay(): void {
    clearTimeout(this.hideTimer)
    const { message, session } = this.app.state
    if (!message || !session.user) return
    const duration = MIN_MESSAGE_MS + READING_MS_PER_LETTER * message.length
    this.hideTimer = setTimeout(() => this.hideMessage(), duration)
  }

  /** Shows the current message and error in the status lines without a render. */
  updateStatusLines(): void {
    const { root, state } = this.app
    updateLine(root, '[data-status-message]', state.message, renderMessage)
    updateLine(root, '[data-status-error]', getShownError(state), renderError)
    root.querySelector('.status-lines')?.classList.toggle('is-expired', isSignInNeeded(state))
    this.avoidControls()
  }

  /** Moves the status lines up if they cover the control in use, its short form, or one of `NEVER_COVERED`. */
  avoidControls(): void {
    const { root } = this.app
    const lines = root.querySelector<HTMLElement>('.mobile-shell > .status-lines')
    if (!lines?.querySelector('p')) return
    lines.style.transform = ''
    const boxes = [...lines.querySelectorAll('p')].map(line => line.getBoundingClientRect())
    const top = Math.min(...boxes.map(box => box.top))
    const bottom = Math.max(...boxes.map(box => box.bottom))
    const control = (document.activeElement && getControlPosition(document.activeElement)) ?? this.pressed
    const neverCovered = [...root.querySelectorAll(NEVER_COVERED)].map(element =>
      element.getBoundingClientRect(),
    )
    let shift = 0
    for (const position of [...(control ? [control] : []), ...neverCovered].sort(
      (a, b) => b.bottom - a.bottom,
    )) {
      const isCovered = position.top < bottom - shift && position.bottom > top - shift
      if (isCovered) shift = bottom - position.top + GAP
    }
    // Keeps the lines on the screen. Above a text field that is as high as the screen, there is no room for them.
    shift = Math.min(shift, top - GAP)
    if (shift > 0) lines.style.transform = `translateY(${-shift}px)`
  }

  private hideMessage(): void {
    const { isBusy, isOnline, isSyncing } = this.app.state
    const isTouched = this.app.root.querySelector('[data-status-message]:is(:hover, :active)') !== null
    if (isBusy || isSyncing || isTouched || document.visibilityState === 'hidden') {
      this.beginStay()
    } else if (this.isFetchError && !isOnline) {
      // Also removes the error, because the header shows that the phone is offline.
      this.app.updateInBackground({ error: null, message: null })
    } else {
      this.app.setQuietly({ message: null })
      this.updateStatusLines()
    }
  }
}

/**
 * Returns the position of the control. If its form is short, returns the position of the whole form, because
 * an error may be about any of its fields.
 */
function getControlPosition(element: Element): DOMRect | null {
  // Ignores the buttons of the status lines, which must not move while they are pressed.
  if (element.closest('.status-lines')) return null
  const control = element.closest('a, button, input, label, select, summary, textarea')
  const form = control?.closest('form')?.getBoundingClientRect()
  const isShort = form && form.height < window.innerHeight * MAX_SHORT_FORM_SHARE
  return (isShort ? form : control?.getBoundingClientRect()) ?? null
}

/** Replaces the text only if it has changed, because screen readers read each replaced text again. */
function updateLine(
  root: HTMLElement,
  selector: string,
  text: string | null,
  render: typeof renderMessage,
): void {
  for (const line of root.querySelectorAll(selector)) {
    if (line.textContent?.trim() !== (text ?? '').trim()) setMarkup(line, render(text))
  }
}
