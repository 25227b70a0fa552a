import type { MobileApp } from '../app/mobile-app'

/** For whoever was led to one session of a day: its card, or the top of the screen when none is open. */
export function scrollToOpenSession({ root }: MobileApp): void {
  requestAnimationFrame(() => {
    const card = root.querySelector('[data-execution-session-key][open]')
    if (card) card.scrollIntoView({ block: 'start', behavior: 'instant' })
    else window.scrollTo(0, 0)
  })
}
