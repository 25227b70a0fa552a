import { CONTROLS, getControlInUse, isBehind, readTopInSight } from './focus-position'

/** From the top of a screen down: what comes before the first of them grows and shrinks with every read. */
const LANDMARKS =
  '[data-execution-date-filter], [data-execution-plan-group], [data-execution-session], [data-execution-session] .plan-block, [data-execution-form], [data-readiness-form]'
/** Rows that may change their order or their number: each has its name in one of these. */
const ROW_NAMES = [
  'data-athlete-coach-message',
  'data-coach-priority-athlete',
  'data-coach-inbox-signal',
  'data-nutrition-item-id',
  'data-nutrition-canteen-order',
  'data-nutrition-recipe',
]

/** How far they reach down from the top of the screen. */
const STATUS_LINES = 72

interface Landmark {
  element: Element
  /** A named row is found again by its name, any other landmark by its place. */
  name: string | number
  top: number
  height: number
}

/**
 * Whoever reads or taps in the lower part of a screen keeps it under the finger when a render changes the cards
 * above. What a press brings about comes below the pressed control, and pushes only the rest away. Call it before the
 * page is drawn anew, and the result after.
 */
export function holdReadingPlace(root: HTMLElement): () => void {
  if (window.scrollY === 0) return () => {}
  const pressed = findShownControl()
  const landmarks = findLandmarks(root)
  const held = findHeldLandmark(
    pressed ? landmarks.filter(({ element }) => !isBehind(element, pressed)) : landmarks,
  )
  if (!held || held.top >= window.innerHeight) return () => {}
  return () => {
    const now = findLandmarks(root).find(({ name }) => name === held.name) ?? held
    // What has folded out of sight, or below the status lines, would leave its reader in the midst of the next.
    const isFolded = now.height < held.height / 2 && held.top < 0 && held.top + now.height < STATUS_LINES
    const shift = now.top - (isFolded ? 0 : held.top)
    if (shift !== 0 && Number.isFinite(shift)) window.scrollBy({ top: shift, behavior: 'instant' })
  }
}

function findShownControl(): Element | null {
  const control = getControlInUse()
  if (!control?.matches(CONTROLS) || !control.closest('.screen-panel')) return null
  return readTopInSight(control) === null ? null : control
}

/**
 * The first that begins in the upper half of the screen. Lower down it is the next thing to read: what is read now
 * belongs to the one before, and a save may add lines to the end of that.
 */
function findHeldLandmark(landmarks: readonly Landmark[]): Landmark | undefined {
  const next = landmarks.findIndex(({ top }) => top >= 0)
  if (next === -1) return landmarks.at(-1)
  const isRead = (landmarks[next]?.top ?? 0) < window.innerHeight / 2
  return landmarks[isRead ? next : Math.max(0, next - 1)]
}

function findLandmarks(root: HTMLElement): Landmark[] {
  const landmarks = root.querySelectorAll([LANDMARKS, ...ROW_NAMES.map(name => `[${name}]`)].join())
  return [...landmarks].map((element, place) => {
    const isShown = element.getClientRects().length > 0
    const { height, top } = element.getBoundingClientRect()
    const [name = place] = ROW_NAMES.flatMap<string | number>(row => element.getAttribute(row) ?? [])
    return { element, name, top: isShown ? top : Infinity, height }
  })
}
