import { TAP_BLOCK_MS } from '../../common/scroll-to'

/** After a meal was issued, taps at the same position are ignored until the user has paused for this time. */
const REPEATED_TAP_MS = 1_000
/**
 * After a meal was issued, taps at the same position are ignored for at most this time, even without a pause.
 * By then the next athlete is waiting.
 */
const MAX_REPEATED_TAP_MS = 2_000
const THUMB_WIDTH = 48

/**
 * Detects accidental taps on the buttons that mark a meal as issued, because this can't be undone. After a
 * meal was issued, its order collapses, and the next athlete's button may move under a thumb that taps again.
 * A refresh can also move a button under a finger.
 */
export class IssueTaps {
  private lastTap: Position | null = null
  private resetTimer: ReturnType<typeof setTimeout> | undefined
  /** The positions that buttons had before a recent render moved or removed them. */
  private formerButtons: readonly ButtonPosition[] = []

  /**
   * Returns false for a repeated tap, or if a render has just moved this button to where another one was. An
   * ignored repeated tap prolongs the pause that the user has to make. Always returns true for the keyboard,
   * which presses the focused button wherever it is.
   */
  acceptsTap({ clientX: x, clientY: y, currentTarget, detail }: MouseEvent): boolean {
    if (detail === 0) return true
    const { lastTap } = this
    if (lastTap && Math.hypot(x - lastTap.x, y - lastTap.y) < THUMB_WIDTH) {
      this.setLastTap({ x, y })
      return false
    }
    const name = currentTarget instanceof HTMLElement ? getButtonKey(currentTarget) : ''
    const isAt = ({ bottom, left, right, top }: DOMRect) => x >= left && x <= right && y >= top && y <= bottom
    return !this.formerButtons.some(([former, place]) => former !== name && isAt(place))
  }

  /**
   * Ignores further taps at this position for a moment. Call this when the response to the tap has arrived.
   */
  ignoreRepeatedTaps({ clientX: x, clientY: y }: Pick<MouseEvent, 'clientX' | 'clientY'>): void {
    this.setLastTap({ x, y })
    clearTimeout(this.resetTimer)
    this.resetTimer = setTimeout(() => {
      this.lastTap = null
    }, MAX_REPEATED_TAP_MS)
  }

  private setLastTap(lastTap: Position): void {
    this.lastTap = lastTap
    setTimeout(() => {
      if (this.lastTap === lastTap) this.lastTap = null
    }, REPEATED_TAP_MS)
  }

  /**
   * Remembers which buttons a render moves. Call this before the render, and the returned function after it.
   */
  trackMovedButtons(root: HTMLElement): () => void {
    const before = listButtonPositions(root)
    return () => {
      if (before.length === 0) return
      const now = new Map(listButtonPositions(root))
      const moved = before.filter(([name, { top }]) => Math.abs(top - (now.get(name)?.top ?? Infinity)) > 1)
      if (moved.length === 0) return
      const formerButtons = [...this.formerButtons, ...moved]
      this.formerButtons = formerButtons
      setTimeout(() => {
        if (this.formerButtons === formerButtons) this.formerButtons = []
      }, TAP_BLOCK_MS)
    }
  }
}

type Position = Pick<DOMRect, 'x' | 'y'>
type ButtonPosition = [name: string, place: DOMRect]

function listButtonPositions(root: HTMLElement): ButtonPosition[] {
  const buttons = [...root.querySelectorAll<HTMLElement>('[data-nutrition-issue]')]
  const shown = buttons.filter(button => !button.closest('details:not([open])'))
  return shown.map(button => [getButtonKey(button), button.getBoundingClientRect()])
}

function getButtonKey({ dataset }: HTMLElement): string {
  return `${dataset['nutritionOrder']} ${dataset['nutritionIssue']}`
}
