import type { MobileApp } from '../app/mobile-app'
import { getScreenContextKey } from '../common/screen-context'

/** How long to wait after a resize event, because many of them follow each other while the keyboard opens. */
const RESIZE_DELAY_MS = 120
const MARGIN_PX = 8
/** Only the first line of a field must be visible, because the whole field may not fit above the keyboard. */
const FIRST_LINE_PX = 32

/** Keeps the diary field in use visible when the keyboard opens. */
export class DiaryViewport {
  private settlingTimer: ReturnType<typeof setTimeout> | undefined
  private pendingFrame = 0

  constructor(private readonly app: MobileApp) {}

  startAthleteDiaryViewportLifecycle(): void {
    const keepInView = () => this.keepFieldInView()
    window.addEventListener('resize', keepInView)
    window.visualViewport?.addEventListener('resize', keepInView)
  }

  private keepFieldInView(): void {
    clearTimeout(this.settlingTimer)
    cancelAnimationFrame(this.pendingFrame)
    const field = findFocusedDiaryField(this.app)
    if (!field || field.matches('[readonly]')) return
    const page = getScreenContextKey(this.app)
    this.settlingTimer = setTimeout(() => {
      this.pendingFrame = requestAnimationFrame(() => {
        const isStillThere =
          getScreenContextKey(this.app) === page && findFocusedDiaryField(this.app) === field
        if (isStillThere && !this.app.trainingPointerActive && !document.hidden) scrollIntoVisibleArea(field)
      })
    }, RESIZE_DELAY_MS)
  }
}

/**
 * Returns the field of a session diary that has the focus. Returns null if there is none, for coaches, and on
 * other screens than the results.
 */
export function findFocusedDiaryField({ root, state }: MobileApp): HTMLElement | null {
  if (state.session.user?.role !== 'athlete' || state.selectedScreen !== 'results') return null
  const field = document.activeElement
  return field instanceof HTMLElement &&
    root.contains(field) &&
    field.matches(':is(input, textarea, select):not(:disabled)') &&
    field.closest('[data-athlete-session-diary]')
    ? field
    : null
}

/** Scrolls the page only as far as necessary. Doesn't scroll if the user has zoomed in. */
function scrollIntoVisibleArea(field: HTMLElement): void {
  const page = document.documentElement
  const viewport = window.visualViewport
  if (viewport && Math.abs(viewport.scale - 1) > 0.01) return
  const viewportTop = viewport ? Math.max(0, viewport.pageTop - window.scrollY) : 0
  const viewportBottom = viewportTop + (viewport?.height ?? window.innerHeight)
  // The field must be above the tab bar and the keyboard. Some keyboards make the page smaller, so that the
  // tab bar moves up. Others cover the lower part of the page.
  const { scrollPaddingTop, scrollPaddingBottom } = getComputedStyle(page)
  const tabBarTop = page.clientHeight - parsePixels(scrollPaddingBottom)
  const bandTop = viewportTop + parsePixels(scrollPaddingTop) + MARGIN_PX
  const bandBottom = Math.min(viewportBottom, tabBarTop) - MARGIN_PX

  const { top, height } = field.getBoundingClientRect()
  const lineHeight = Math.min(height, FIRST_LINE_PX)
  if (lineHeight <= 0 || bandBottom - bandTop < lineHeight) return
  const shift = top < bandTop ? top - bandTop : Math.max(0, top + lineHeight - bandBottom)
  if (Math.abs(shift) > 1) window.scrollBy({ top: shift, behavior: 'instant' })
}

/** Returns 0 for "auto". */
function parsePixels(length: string): number {
  return Number.parseFloat(length) || 0
}
