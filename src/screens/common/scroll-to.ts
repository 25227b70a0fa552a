/** How long taps are ignored after the content under the finger has changed, in milliseconds. */
export const REACTION_MS = 500

/**
 * Ignores taps on the element for half a second, because the user may have meant them for the previous
 * content.
 */
export function letBeSeen(element: HTMLElement): void {
  element.style.pointerEvents = 'none'
  setTimeout(() => element.style.removeProperty('pointer-events'), REACTION_MS)
}

/**
 * Scrolls the element to the top of the screen and focuses it, so that keyboards and screen readers continue
 * there. Ignores taps for half a second, because the second tap of a double tap would hit what is now under
 * the finger.
 */
export function leadTo(place: HTMLElement | null | undefined, block: ScrollLogicalPosition = 'start'): void {
  if (!place) return
  if (!place.matches('button, input, select, summary, textarea')) place.tabIndex = -1
  place.focus({ preventScroll: true })
  place.scrollIntoView({ block, behavior: 'instant' })
  const panel = place.closest<HTMLElement>('.screen-panel')
  if (panel) letBeSeen(panel)
}

/**
 * Like `leadTo`, but scrolls the element to the center of the screen, so that the text above it is visible
 * and no error message covers it. Also opens the collapsed section around the element.
 */
export function leadIntoMiddle(place: HTMLElement | null | undefined): void {
  const section = place?.localName === 'summary' ? null : place?.closest('details')
  if (section) section.open = true
  leadTo(place, 'center')
}
