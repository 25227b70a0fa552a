import { centreInStrip } from '../common/center-in-strip'

/** After a change of tab, keyboards and screen readers go on where the new screen begins. */
export function focusScreenStart(root: HTMLElement): void {
  const start = findScreenStart(root)
  if (!start) return
  start.tabIndex = -1
  start.focus({ preventScroll: true })
}

/** The first reads draw the page anew at once. Call it before that, and the result after. */
export function holdScreenStart(root: HTMLElement): () => void {
  const isHeld = document.activeElement === findScreenStart(root)
  return () => {
    if (isHeld) focusScreenStart(root)
  }
}

/**
 * For a panel that is drawn anew at a press inside it: the pressed control goes on where there is one again, else the
 * new view is read from its start.
 */
export function holdFocusIn(panel: HTMLElement): () => void {
  const pressed = document.activeElement
  if (!pressed || pressed === panel || !panel.contains(pressed)) return () => {}
  const hook = [...pressed.attributes].find(({ name }) => name.startsWith('data-watch'))
  return () => {
    const candidates = hook ? [...panel.querySelectorAll<HTMLElement>(`[${hook.name}]`)] : []
    const same = candidates.find(control => control.getAttribute(hook?.name ?? '') === hook?.value)
    if (same) same.focus({ preventScroll: true })
    else if (panel.parentElement) focusScreenStart(panel.parentElement)
  }
}

/** With large text the tabs are wider than the phone. */
export function showOpenTab(root: HTMLElement): void {
  const bar = root.querySelector('.bottom-nav')
  const tab = bar?.querySelector('[aria-current="page"]')
  if (bar && tab) centreInStrip(bar, tab)
}

function findScreenStart(root: HTMLElement): HTMLElement | null {
  const panel = root.querySelector<HTMLElement>('.screen-panel')
  const heading =
    panel?.querySelector<HTMLElement>('.screen-head h2') ?? panel?.querySelector<HTMLElement>('h2')
  return heading ?? panel?.querySelector<HTMLElement>('h3') ?? panel
}
