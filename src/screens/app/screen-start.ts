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

/** With large text the tabs are wider than the phone. */
export function showOpenTab(root: HTMLElement): void {
  const bar = root.querySelector('.bottom-nav')
  const tab = bar?.querySelector('[aria-current="page"]')
  if (!bar || !tab || bar.scrollWidth <= bar.clientWidth) return
  const { left, width } = tab.getBoundingClientRect()
  const middle = bar.getBoundingClientRect().left + bar.clientWidth / 2
  bar.scrollLeft += left + width / 2 - middle
}

function findScreenStart(root: HTMLElement): HTMLElement | null {
  const panel = root.querySelector<HTMLElement>('.screen-panel')
  return panel?.querySelector<HTMLElement>('h2') ?? panel
}
