import { centerInStrip } from '../common/center-in-strip'

/** Focuses the heading of the screen, so that keyboards and screen readers continue there. */
export function focusScreenStart(root: HTMLElement): void {
  const start = findScreenStart(root)
  if (!start) return
  start.tabIndex = -1
  start.focus({ preventScroll: true })
}

/**
 * Keeps the focus on the heading of the screen during a render. Call this before the render, and the returned
 * function after it. This is needed right after a change of tab, when the first responses render the screen
 * again.
 */
export function captureScreenStartFocus(root: HTMLElement): () => void {
  const hadFocus = document.activeElement === findScreenStart(root)
  return () => {
    if (hadFocus) focusScreenStart(root)
  }
}

/**
 * Keeps the focus on the pressed control while a panel is rendered. Call this before the render, and the
 * returned function after it. If the control no longer exists, focuses the heading of the screen.
 */
export function capturePanelFocus(panel: HTMLElement): () => void {
  const pressed = document.activeElement
  if (!pressed || pressed === panel || !panel.contains(pressed)) return () => {}
  const dataAttribute = [...pressed.attributes].find(({ name }) => name.startsWith('data-watch'))
  return () => {
    const candidates = dataAttribute
      ? [...panel.querySelectorAll<HTMLElement>(`[${dataAttribute.name}]`)]
      : []
    const same = candidates.find(
      control => control.getAttribute(dataAttribute?.name ?? '') === dataAttribute?.value,
    )
    if (same) same.focus({ preventScroll: true })
    else if (panel.parentElement) focusScreenStart(panel.parentElement)
  }
}

/** Scrolls the tab bar to the open tab. With very large text, its label may not fit on the screen. */
export function scrollToOpenTab(root: HTMLElement): void {
  const bar = root.querySelector('.bottom-nav')
  const tab = bar?.querySelector('[aria-current="page"]')
  if (bar && tab) centerInStrip(bar, tab)
}

function findScreenStart(root: HTMLElement): HTMLElement | null {
  const panel = root.querySelector<HTMLElement>('.screen-panel')
  const heading =
    panel?.querySelector<HTMLElement>('.screen-head h2') ?? panel?.querySelector<HTMLElement>('h2')
  return heading ?? panel?.querySelector<HTMLElement>('h3') ?? panel
}
