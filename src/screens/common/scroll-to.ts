/** Between seeing what has come to a place and touching it. */
export const REACTION_MS = 500

/** Takes no press for a moment: the one that is on its way was meant for what stood there before. */
export function letBeSeen(element: HTMLElement): void {
  element.style.pointerEvents = 'none'
  setTimeout(() => element.style.removeProperty('pointer-events'), REACTION_MS)
}

/**
 * After a press that asks for something lower or higher on the page: that is what the eye finds at the top of the
 * screen, and where keyboards and screen readers go on. The page has moved: a second tap of the same finger would hit
 * whatever has come there.
 */
export function leadTo(place: HTMLElement | null | undefined, block: ScrollLogicalPosition = 'start'): void {
  if (!place) return
  if (!place.matches('button, input, select, summary, textarea')) place.tabIndex = -1
  place.focus({ preventScroll: true })
  place.scrollIntoView({ block, behavior: 'instant' })
  const panel = place.closest<HTMLElement>('.screen-panel')
  if (panel) letBeSeen(panel)
}

/** For what has to be read together with what stands above it, clear of a line that refuses. */
export function leadIntoMiddle(place: HTMLElement | null | undefined): void {
  const section = place?.localName === 'summary' ? null : place?.closest('details')
  if (section) section.open = true
  leadTo(place, 'center')
}
