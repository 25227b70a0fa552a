/**
 * Runs `change` and then scrolls, so that `element` stays at the same position on the screen. Otherwise
 * content that appears above the element would move it away from the user's finger.
 */
export function keepInPlace(element: HTMLElement, change: () => void): void {
  const { top } = element.getBoundingClientRect()
  change()
  const shift = element.getBoundingClientRect().top - top
  if (shift !== 0) window.scrollBy({ top: shift, behavior: 'instant' })
}
