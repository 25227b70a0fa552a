const IMPATIENCE_MS = 1_000
const THUMB_WIDTH = 48
/** Between seeing where a button is and touching it. */
const REACTION_MS = 500

/**
 * Nobody can take back a meal that was handed out to the wrong athlete: a tap counts only for the button that the cook
 * was looking at. The order of an athlete who was served folds, and the next one's button may come to where it was
 * pressed: a thumb that taps again there, since nothing seemed to happen, means neither the next athlete nor that a new
 * restriction was read. What a refresh has just moved comes under a finger that was on its way to something else.
 */
export class IssueTaps {
  private thumb: { x: number; y: number } | null = null
  private moved: readonly string[] = []

  /** Keyboards press what they have reached, wherever it stands. */
  isMeant({ clientX: x, clientY: y, currentTarget, detail }: MouseEvent): boolean {
    if (detail === 0) return true
    const { thumb } = this
    if (thumb && Math.hypot(x - thumb.x, y - thumb.y) < THUMB_WIDTH) {
      this.note({ clientX: x, clientY: y })
      return false
    }
    return !(currentTarget instanceof HTMLElement && this.moved.includes(nameButton(currentTarget)))
  }

  /** Call it once the tap has had its answer. */
  note({ clientX: x, clientY: y }: Pick<MouseEvent, 'clientX' | 'clientY'>): void {
    const thumb = { x, y }
    this.thumb = thumb
    setTimeout(() => {
      if (this.thumb === thumb) this.thumb = null
    }, IMPATIENCE_MS)
  }

  /** Call it before the page is drawn anew, and the result after. */
  followButtons(root: HTMLElement): () => void {
    const before = readPlaces(root)
    return () => {
      if (before.size === 0) return
      const places = [...readPlaces(root)]
      const shifted = places.filter(([name, top]) => Math.abs(top - (before.get(name) ?? Infinity)) > 1)
      if (shifted.length === 0) return
      const moved = [...this.moved, ...shifted.map(([name]) => name)]
      this.moved = moved
      setTimeout(() => {
        if (this.moved === moved) this.moved = []
      }, REACTION_MS)
    }
  }
}

function readPlaces(root: HTMLElement): Map<string, number> {
  const buttons = [...root.querySelectorAll<HTMLElement>('[data-nutrition-issue]')]
  const shown = buttons.filter(button => !button.closest('details:not([open])'))
  return new Map(shown.map(button => [nameButton(button), button.getBoundingClientRect().top]))
}

function nameButton({ dataset }: HTMLElement): string {
  return `${dataset['nutritionOrder']} ${dataset['nutritionIssue']}`
}
