import { html, type Markup } from '../../lib/markup'
import type { CoachAthlete } from '../../types/coach-review'

/** Renders the title of a screen. Coaches see there if no athlete is selected. */
export function renderCoachContextScreenHead(
  isCoachView: boolean,
  title: string,
  athlete: CoachAthlete | null,
  detail: Markup | string,
): Markup {
  return html`<header class="screen-head${isCoachView && ' coach-context-screen-head'}">
    <h2>${title}</h2>
    <p>${isCoachView && !athlete ? 'Спортсмен не выбран' : detail}</p>
  </header>`
}
