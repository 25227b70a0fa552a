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
  const held = findHeldLandmark(tops)
  const before = tops[held]
  if (before === undefined || before >= window.innerHeight) return () => {}
  return () => {
    const shift = (findLandmarkTops(root)[held] ?? before) - before
    if (shift !== 0 && Number.isFinite(shift)) window.scrollBy({ top: shift, behavior: 'instant' })
  }
}

/**
 * The first that begins in the upper half of the screen. Lower down it is the next thing to read: what is read now
 * belongs to the one before, and a save may add lines to the end of that.
 */
function findHeldLandmark(tops: readonly number[]): number {
  const next = tops.findIndex(top => top >= 0)
  if (next === -1) return tops.length - 1
  const isRead = (tops[next] ?? 0) < window.innerHeight / 2
  return isRead ? next : Math.max(0, next - 1)
}

function findLandmarkTops(root: HTMLElement): number[] {
  return [...root.querySelectorAll(LANDMARKS)].map(landmark => {
    const isShown = landmark.getClientRects().length > 0
    return isShown ? landmark.getBoundingClientRect().top : Infinity
  })
}
