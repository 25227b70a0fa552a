import { CONTROLS, getLastUsedControl, getVisibleTop, isAfter } from './focus-position'

/**
 * The elements that can be the scroll anchor (see `captureScrollAnchor`). The cards above them change their
 * height when new data arrives.
 */
const LANDMARKS =
  '[data-execution-date-filter], [data-execution-plan-group], [data-execution-session], [data-execution-session] .plan-block, [data-execution-form], [data-readiness-form]'
/**
 * The attributes that identify the rows of lists, which can be scroll anchors too. An index can't identify
 * rows, because a render can change their order and number.
 */
const ROW_ATTRIBUTES = [
  'data-athlete-coach-message',
  'data-coach-priority-athlete',
  'data-coach-inbox-signal',
  'data-nutrition-item-id',
  'data-nutrition-canteen-order',
  'data-nutrition-recipe',
]

/** How many pixels at the top of the screen the status lines can cover. */
const STATUS_LINES_BOTTOM = 72

interface Landmark {
  element: Element
  /** The value of the attribute that identifies a row. For other elements, their index. */
  name: string | number
  top: number
  height: number
}

/**
 * Keeps the scroll anchor, the element that the user is reading or tapping, in its place during a render.
 * Call this before the render, and the returned function after it: it scrolls if the cards above have changed
 * their height.
 */
export function captureScrollAnchor(root: HTMLElement): () => void {
  if (window.scrollY === 0) return () => {}
  const usedControl = findVisibleUsedControl()
  const landmarks = findLandmarks(root)
  const anchor = findAnchor(
    usedControl ? landmarks.filter(({ element }) => !isAfter(element, usedControl)) : landmarks,
  )
  if (!anchor || anchor.top >= window.innerHeight) return () => {}
  return () => {
    const current = findLandmarks(root).find(({ name }) => name === anchor.name) ?? anchor
    // If the anchor was collapsed and would end above the visible area, scrolls to its start. Otherwise the
    // user would be in the middle of the next element.
    const isCollapsed =
      current.height < anchor.height / 2 &&
      anchor.top < 0 &&
      anchor.top + current.height < STATUS_LINES_BOTTOM
    const shift = current.top - (isCollapsed ? 0 : anchor.top)
    if (shift !== 0 && Number.isFinite(shift)) window.scrollBy({ top: shift, behavior: 'instant' })
  }
}

function findVisibleUsedControl(): Element | null {
  const control = getLastUsedControl()
  if (!control?.matches(CONTROLS) || !control.closest('.screen-panel')) return null
  return getVisibleTop(control) === null ? null : control
}

/**
 * Returns the first element that begins on the screen. If it begins in the lower half, returns the element
 * before it, because the user is still reading that one and a save may add lines to its end.
 */
function findAnchor(landmarks: readonly Landmark[]): Landmark | undefined {
  const next = landmarks.findIndex(({ top }) => top >= 0)
  if (next === -1) return landmarks.at(-1)
  const isInUpperHalf = (landmarks[next]?.top ?? 0) < window.innerHeight / 2
  return landmarks[isInUpperHalf ? next : Math.max(0, next - 1)]
}

function findLandmarks(root: HTMLElement): Landmark[] {
  const landmarks = root.querySelectorAll([LANDMARKS, ...ROW_ATTRIBUTES.map(name => `[${name}]`)].join())
  return [...landmarks].map((element, index) => {
    const isVisible = element.getClientRects().length > 0
    const { height, top } = element.getBoundingClientRect()
    const [name = index] = ROW_ATTRIBUTES.flatMap<string | number>(row => element.getAttribute(row) ?? [])
    return { element, name, top: isVisible ? top : Infinity, height }
  })
}
