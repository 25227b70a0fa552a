import { html, setMarkup } from '../../src/lib/markup'
import { drawShell } from './shell'
import { type ScreenTime, timeRender } from './timing'

/** Each draws its screen in full, from the state to the page. A new screen joins with one line. */
const screens: Record<string, (root: HTMLElement) => void> = {
  'empty page': root => setMarkup(root, html`<main class="mobile-shell"></main>`),
  shell: drawShell('dashboard'),
}

export function timeScreens(): ScreenTime[] {
  const root = document.body.appendChild(document.createElement('div'))
  return Object.entries(screens).map(([name, draw]) => timeRender(name, root, () => draw(root)))
}

export { timeDemoScreens } from './demo-screens'
