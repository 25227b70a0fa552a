/** Scrolls a horizontal strip until the item is in its center. Doesn't scroll the page. */
export function centerInStrip(strip: Element, item: Element): void {
  if (strip.scrollWidth <= strip.clientWidth) return
  const { left, width } = item.getBoundingClientRect()
  const middle = strip.getBoundingClientRect().left + strip.clientWidth / 2
  strip.scrollLeft += left + width / 2 - middle
}
