/** A change of the page above an element moves it. What the finger is on must not go away under it. */
export function keepInPlace(element: HTMLElement, change: () => void): void {
  const { top } = element.getBoundingClientRect()
  change()
  const shift = element.getBoundingClientRect().top - top
  if (shift !== 0) window.scrollBy({ top: shift, behavior: 'instant' })
}
