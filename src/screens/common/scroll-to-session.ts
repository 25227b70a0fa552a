import type { MobileApp } from '../app/mobile-app'

/** Scrolls to the open training session on the next frame, or to the top of the page if none is open. */
export function scrollToOpenSession({ root }: MobileApp): void {
  requestAnimationFrame(() => {
    const card = root.querySelector('[data-execution-session-key][open]')
    if (card) card.scrollIntoView({ block: 'start', behavior: 'instant' })
    else window.scrollTo(0, 0)
  })
}
