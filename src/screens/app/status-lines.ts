import { isNoResponseMessage } from '../../lib/friendly-error'
import { setMarkup } from '../../lib/markup'
import type { AppState } from '../common/state'
import { getShownError, isSignInNeeded, renderError, renderMessage } from '../common/status.view'
import type { MobileApp } from './mobile-app'

const SHORTEST_STAY_MS = 3_000
const READING_MS_PER_LETTER = 60
/** The way on from a screen that has just been answered, and what has just been saved. */
const UNCOVERED = '[data-coach-inbox-back], .session-card[open] > summary'
/** Between the control in use and the lines that have stepped below it. */
const GAP = 8

/**
 * The lines that tell what has come of a press lie over the page, wherever it stands. A message steps back once it
 * has been read; a refusal stays until the next operation.
 */
export class StatusLines {
  private departure: ReturnType<typeof setTimeout> | undefined
  /** Where the last control was pressed: a render takes the focus from it, and its place is under the thumb still. */
  private pressed: DOMRect | null = null
  /**
   * The error tells of a read, in whose place the phone shows what it has. A read whose failure comes without a message
   * sets this after its error.
   */
  isOfRead = false

  constructor(private readonly app: MobileApp) {}

  start(): void {
    const { root } = this.app
    const notePress = ({ target }: Event) => {
      this.pressed = target instanceof Element ? findControl(target) : null
    }
    const forgetPress = () => {
      this.pressed = null
    }
    root.addEventListener('click', notePress, { capture: true })
    // A finger that begins to scroll ends its press this way.
    window.addEventListener('pointercancel', forgetPress)
    window.addEventListener('wheel', forgetPress, { passive: true })
    root.addEventListener('focusin', () => this.keepClear())
    window.addEventListener('scroll', () => this.keepClear(), { passive: true })
  }

  /** Call it whenever an error has been set. The one of a lost write comes without a message and has to be read. */
  noteError({ error, message }: Partial<AppState>): void {
    this.isOfRead = Boolean(error && message && isNoResponseMessage(error))
  }

  /** Call it whenever a message has been set. On the sign-in page it stands in the way of nothing and stays. */
  beginStay(): void {
    clearTimeout(this.departure)
    const { message, session } = this.app.state
    if (!message || !session.user) return
    const stay = SHORTEST_STAY_MS + READING_MS_PER_LETTER * message.length
    this.departure = setTimeout(() => this.stepBack(), stay)
  }

  /** Puts the present texts into a page that is not drawn anew. */
  show(): void {
    const { root, state } = this.app
    showLine(root, '[data-status-message]', state.message, renderMessage)
    showLine(root, '[data-status-error]', getShownError(state), renderError)
    root.querySelector('.status-lines')?.classList.toggle('is-expired', isSignInNeeded(state))
    this.keepClear()
  }

  /** Moves the lines below the control in use, and below what is wanted next, where they would cover it. */
  keepClear(): void {
    const { root } = this.app
    const lines = root.querySelector<HTMLElement>('.mobile-shell > .status-lines')
    if (!lines?.querySelector('p')) return
    lines.style.transform = ''
    const boxes = [...lines.querySelectorAll('p')].map(line => line.getBoundingClientRect())
    const top = Math.min(...boxes.map(box => box.top))
    const bottom = Math.max(...boxes.map(box => box.bottom))
    const control = (document.activeElement && findControl(document.activeElement)) ?? this.pressed
    const wanted = [...root.querySelectorAll(UNCOVERED)].map(element => element.getBoundingClientRect())
    let shift = 0
    for (const spared of [...(control ? [control] : []), ...wanted].sort((a, b) => a.top - b.top)) {
      const isCovered = spared.top < bottom + shift && spared.bottom > top + shift
      if (isCovered) shift = spared.bottom + GAP - top
    }
    const tabs = root.querySelector('.bottom-nav')?.getBoundingClientRect()
    // Of a text as long as the screen the lower end is in use.
    if (shift > 0 && bottom + shift < (tabs?.top ?? window.innerHeight))
      lines.style.transform = `translateY(${shift}px)`
  }

  private stepBack(): void {
    const { isBusy, isOnline, isSyncing } = this.app.state
    const isTouched = this.app.root.querySelector('[data-status-message]:is(:hover, :active)') !== null
    if (isBusy || isSyncing || isTouched || document.visibilityState === 'hidden') {
      this.beginStay()
    } else if (this.isOfRead && !isOnline) {
      // The page says by itself that the phone is offline.
      this.app.updateInBackground({ error: null, message: null })
    } else {
      this.app.setQuietly({ message: null })
      this.show()
    }
  }
}

function findControl(element: Element): DOMRect | null {
  // The lines' own button must not run away from the finger.
  if (element.closest('.status-lines')) return null
  const control = element.closest('a, button, input, label, select, summary, textarea')
  return control?.getBoundingClientRect() ?? null
}

/** An unchanged line stays untouched, or a screen reader would say it again. */
function showLine(
  root: HTMLElement,
  selector: string,
  text: string | null,
  render: typeof renderMessage,
): void {
  for (const line of root.querySelectorAll(selector)) {
    if (line.textContent?.trim() !== (text ?? '').trim()) setMarkup(line, render(text))
  }
}
