/** How long taps are ignored after the content under the finger has changed, in milliseconds. */
export const TAP_BLOCK_MS = 500

/**
 * Ignores taps on the element for half a second, because the user may have meant them for the previous
 * content.
 */
export function blockTapsBriefly(element: HTMLElement): void {
  element.style.pointerEvents = 'none'
  setTimeout(() => element.style.removeProperty('pointer-events'), TAP_BLOCK_MS)
}

/**
 * Scrolls the element to the top of the screen and focuses it, so that keyboards and screen readers continue
 * there. Ignores taps for half a second, because the second tap of a double tap would hit what is now under
 * the finger.
 */
export function scrollToAndFocus(
  element: HTMLElement | null | undefined,
  block: ScrollLogicalPosition = 'start',
): void {
  if (!element) return
  if (!element.matches('button, input, select, summary, textarea')) element.tabIndex = -1
  element.focus({ preventScroll: true })
  element.scrollIntoView({ block, behavior: 'instant' })
  const panel = element.closest<HTMLElement>('.screen-panel')
  if (panel) blockTapsBriefly(panel)
}

/**
 * Like `scrollToAndFocus`, but scrolls the element to the center of the screen, so that the text above it is visible
 * and no error message covers it. Also opens the collapsed section around the element.
 */
export function scrollToCenterAndFocus(element: HTMLElement | null | undefined): void {
  const section = element?.localName === 'summary' ? null : element?.closest('details')
  if (section) section.open = true
  scrollToAndFocus(element, 'center')
}
