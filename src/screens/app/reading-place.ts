/** From the top of a screen down: what comes before the first of them grows and shrinks with every read. */
const LANDMARKS = '[data-execution-date-filter], [data-execution-plan-group], [data-execution-session]'

/**
 * Whoever reads or taps in the lower part of a screen keeps it under the finger when a render changes the cards
 * above. Call it before the page is drawn anew, and the result after.
 */
export function holdReadingPlace(root: HTMLElement): () => void {
  if (window.scrollY === 0) return () => {}
  const tops = findLandmarkTops(root)
  const index = tops.findIndex(top => top >= 0)
  const held = index === -1 ? tops.length - 1 : index
  const before = tops[held]
  if (before === undefined || before >= window.innerHeight) return () => {}
  return () => {
    const after = findLandmarkTops(root)[held]
    if (after !== undefined && after !== before) window.scrollBy({ top: after - before, behavior: 'instant' })
  }
}

function findLandmarkTops(root: HTMLElement): number[] {
  return [...root.querySelectorAll(LANDMARKS)].map(landmark => landmark.getBoundingClientRect().top)
}
