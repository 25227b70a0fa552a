/** From the top of a screen down: what comes before the first of them grows and shrinks with every read. */
const LANDMARKS =
  '[data-execution-date-filter], [data-execution-plan-group], [data-execution-session], [data-execution-session] .plan-block'

/**
 * Whoever reads or taps in the lower part of a screen keeps it under the finger when a render changes the cards
 * above. Call it before the page is drawn anew, and the result after.
 */
export function holdReadingPlace(root: HTMLElement): () => void {
  if (window.scrollY === 0) return () => {}
  const tops = findLandmarkTops(root)
  // What is read belongs to the part that began last: whatever a save adds to its end pushes only the next away.
  let held = 0
  for (const [index, top] of tops.entries()) if (top < window.innerHeight / 2) held = index
  const before = tops[held]
  if (before === undefined || before >= window.innerHeight) return () => {}
  return () => {
    const shift = (findLandmarkTops(root)[held] ?? before) - before
    if (shift !== 0 && Number.isFinite(shift)) window.scrollBy({ top: shift, behavior: 'instant' })
  }
}

function findLandmarkTops(root: HTMLElement): number[] {
  return [...root.querySelectorAll(LANDMARKS)].map(landmark => {
    const isShown = landmark.getClientRects().length > 0
    return isShown ? landmark.getBoundingClientRect().top : Infinity
  })
}
