import type { MobileApp } from '../app/mobile-app'
import { describePage } from '../common/page-context'

/** Resize events come in bursts while a keyboard slides in. */
const SETTLING_MS = 120
const MARGIN_PX = 8
/** What must be seen of a tall field: its first line. */
const FIRST_LINE_PX = 32

/** Keeps the field that an athlete fills in visible when the keyboard takes its part of the page. */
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
    const page = describePage(this.app)
    this.settlingTimer = setTimeout(() => {
      this.pendingFrame = requestAnimationFrame(() => {
        const isStillThere = describePage(this.app) === page && findFocusedDiaryField(this.app) === field
        if (isStillThere && !this.app.trainingPointerActive && !document.hidden) scrollIntoBand(field)
      })
    }, SETTLING_MS)
  }
}

/** The field of a session diary that the athlete is in, if any. */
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

/** Moves the page just as far as needed, or not at all: a user who has zoomed in has chosen the view. */
function scrollIntoBand(field: HTMLElement): void {
  const page = document.documentElement
  const viewport = window.visualViewport
  if (viewport && Math.abs(viewport.scale - 1) > 0.01) return
  const viewportTop = viewport ? Math.max(0, viewport.pageTop - window.scrollY) : 0
  const viewportBottom = viewportTop + (viewport?.height ?? window.innerHeight)
  // The tab bar stands at the bottom of the page's own area, which a keyboard may shrink or merely cover.
  const { scrollPaddingTop, scrollPaddingBottom } = getComputedStyle(page)
  const tabBarTop = page.clientHeight - readPixels(scrollPaddingBottom)
  const bandTop = viewportTop + readPixels(scrollPaddingTop) + MARGIN_PX
  const bandBottom = Math.min(viewportBottom, tabBarTop) - MARGIN_PX

  const { top, height } = field.getBoundingClientRect()
  const lineHeight = Math.min(height, FIRST_LINE_PX)
  if (lineHeight <= 0 || bandBottom - bandTop < lineHeight) return
  const shift = top < bandTop ? top - bandTop : Math.max(0, top + lineHeight - bandBottom)
  if (Math.abs(shift) > 1) window.scrollBy({ top: shift, behavior: 'instant' })
}

/** 0 for "auto". */
function readPixels(length: string): number {
  return Number.parseFloat(length) || 0
}
