import { REACTION_MS } from '../../common/scroll-to'

const IMPATIENCE_MS = 1_000
/** After the answer to a hand-out, however often the thumb taps: the next athlete waits by then. */
const LONGEST_IMPATIENCE_MS = 2_000
const THUMB_WIDTH = 48

/**
 * Nobody can take back a meal that was handed out to the wrong athlete: a tap counts only for the button that the cook
 * was looking at. The order of an athlete who was served folds, and the next one's button may come to where it was
 * pressed: a thumb that taps again there, since nothing seemed to happen, means neither the next athlete nor that a new
 * restriction was read. A refresh, too, may bring a button to the place of another one that a finger was on its way to.
 */
export class IssueTaps {
  private thumb: Place | null = null
  private calm: ReturnType<typeof setTimeout> | undefined
  /** Where buttons stood that a draw has taken away or moved, a moment ago. */
  private left: readonly Button[] = []

  /** Keyboards press what they have reached, wherever it stands. */
  isButtonMeant({ clientX: x, clientY: y, currentTarget, detail }: MouseEvent): boolean {
    if (detail === 0) return true
    const { thumb } = this
    if (thumb && Math.hypot(x - thumb.x, y - thumb.y) < THUMB_WIDTH) {
      this.expect({ x, y })
      return false
    }
    const name = currentTarget instanceof HTMLElement ? nameButton(currentTarget) : ''
    const isAt = ({ bottom, left, right, top }: DOMRect) => x >= left && x <= right && y >= top && y <= bottom
    return !this.left.some(([former, place]) => former !== name && isAt(place))
  }

  /** Call it once the tap has had its answer. */
  note({ clientX: x, clientY: y }: Pick<MouseEvent, 'clientX' | 'clientY'>): void {
    this.expect({ x, y })
    clearTimeout(this.calm)
    this.calm = setTimeout(() => {
      this.thumb = null
    }, LONGEST_IMPATIENCE_MS)
  }

  private expect(thumb: Place): void {
    this.thumb = thumb
    setTimeout(() => {
      if (this.thumb === thumb) this.thumb = null
    }, IMPATIENCE_MS)
  }

  /** Call it before the page is drawn anew, and the result after. */
  followButtons(root: HTMLElement): () => void {
    const before = readPlaces(root)
    return () => {
      if (before.length === 0) return
      const now = new Map(readPlaces(root))
      const moved = before.filter(([name, { top }]) => Math.abs(top - (now.get(name)?.top ?? Infinity)) > 1)
      if (moved.length === 0) return
      const left = [...this.left, ...moved]
      this.left = left
      setTimeout(() => {
        if (this.left === left) this.left = []
      }, REACTION_MS)
    }
  }
}

type Place = Pick<DOMRect, 'x' | 'y'>
type Button = [name: string, place: DOMRect]

function readPlaces(root: HTMLElement): Button[] {
  const buttons = [...root.querySelectorAll<HTMLElement>('[data-nutrition-issue]')]
  const shown = buttons.filter(button => !button.closest('details:not([open])'))
  return shown.map(button => [nameButton(button), button.getBoundingClientRect()])
}

function nameButton({ dataset }: HTMLElement): string {
  return `${dataset['nutritionOrder']} ${dataset['nutritionIssue']}`
}
