/** Between seeing what has come to a place and touching it. */
const REACTION_MS = 500

/** Takes no press for a moment: the one that is on its way was meant for what stood there before. */
export function letBeSeen(element: HTMLElement): void {
  element.style.pointerEvents = 'none'
  setTimeout(() => element.style.removeProperty('pointer-events'), REACTION_MS)
}

/**
 * After a press that asks for something lower or higher on the page: that is what the eye finds at the top of the
 * screen, and where keyboards and screen readers go on.
 */
export function leadTo(place: HTMLElement | null | undefined): void {
  if (!place) return
  if (place.localName !== 'summary') place.tabIndex = -1
  place.focus({ preventScroll: true })
  place.scrollIntoView({ block: 'start', behavior: 'instant' })
  letPanelBeSeen(place)
}

/** To a control that a refusal is about: what explains it stands above, clear of the line that refuses. */
export function leadToControl(control: HTMLElement | null | undefined): void {
  if (!control) return
  const section = control.localName === 'summary' ? null : control.closest('details')
  if (section) section.open = true
  control.focus({ preventScroll: true })
  control.scrollIntoView({ block: 'center', behavior: 'instant' })
  letPanelBeSeen(control)
}

/** The page has moved: a second tap of the same finger would hit whatever has come there. */
function letPanelBeSeen(place: HTMLElement): void {
  const panel = place.closest<HTMLElement>('.screen-panel')
  if (panel) letBeSeen(panel)
}
