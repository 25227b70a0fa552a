import { html, setMarkup } from '../../src/lib/markup'
import { drawShell } from './shell'
import { medianTimes } from './timing'

/** Each draws its screen in full, from the state to the page. A new screen joins with one line. */
const screens: Record<string, (root: HTMLElement) => void> = {
  'empty page': root => setMarkup(root, html`<main class="mobile-shell"></main>`),
  shell: drawShell('dashboard'),
}

export interface ScreenTime {
  name: string
  render: number
  floor: number
}

/** Times every screen against what the browser itself needs to put the same finished markup into the page. */
export function timeScreens(): ScreenTime[] {
  const root = document.body.appendChild(document.createElement('div'))
  return Object.entries(screens).map(([name, draw]) => {
    draw(root)
    const finished = root.innerHTML
    const [render = 0, floor = 0] = medianTimes(
      () => draw(root),
      () => {
        root.innerHTML = finished
      },
    )
    return { name, render, floor }
  })
}
