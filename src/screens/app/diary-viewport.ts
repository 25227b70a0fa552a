import type { MobileApp } from './mobile-app'
import { readRenderContexts } from './render-memory'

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
    const context = this.readContext()
    this.settlingTimer = setTimeout(() => {
      this.pendingFrame = requestAnimationFrame(() => {
        const isStillThere = this.readContext() === context && findFocusedDiaryField(this.app) === field
        if (isStillThere && !this.app.trainingPointerActive && !document.hidden) scrollIntoBand(field)
      })
    }, SETTLING_MS)
  }

  private readContext(): string {
    return readRenderContexts(this.app, this.app.getPlansUi()).athleteDiary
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

/** Moves the page just as far as needed, or not at all: the user may have scrolled on purpose. */
function scrollIntoBand(field: HTMLElement): void {
  const viewport = window.visualViewport
  if (viewport && Math.abs(viewport.scale - 1) > 0.01) return
  const header = Number.parseFloat(getComputedStyle(document.documentElement).scrollPaddingTop) || 0
  const viewportTop = viewport ? Math.max(0, viewport.pageTop - window.scrollY) : 0
  const bandTop = viewportTop + header + MARGIN_PX
  const bandBottom = viewportTop + (viewport?.height ?? window.innerHeight) - MARGIN_PX

  const { top, height } = field.getBoundingClientRect()
  const lineHeight = Math.min(height, FIRST_LINE_PX)
  if (lineHeight <= 0 || bandBottom - bandTop < lineHeight) return
  const shift = top < bandTop ? top - bandTop : Math.max(0, top + lineHeight - bandBottom)
  if (Math.abs(shift) > 1) window.scrollBy({ top: shift, behavior: 'instant' })
}
