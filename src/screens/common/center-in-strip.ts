/** Scrolls a strip sideways until an item of it stands in its middle; the page stays where it is. */
export function centreInStrip(strip: Element, item: Element): void {
  if (strip.scrollWidth <= strip.clientWidth) return
  const { left, width } = item.getBoundingClientRect()
  const middle = strip.getBoundingClientRect().left + strip.clientWidth / 2
  strip.scrollLeft += left + width / 2 - middle
}
