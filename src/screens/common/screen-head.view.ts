import { html, type Markup } from '../../lib/markup'
import type { CoachAthlete } from '../../types/coach-review'

/**
 * Renders the title of a screen and the detail below it. If a coach hasn't selected an athlete, says this
 * instead of the detail. `isDetailRepeated` hides a detail that the screen also shows elsewhere.
 */
export function renderCoachContextScreenHead(
  isCoachView: boolean,
  title: string,
  athlete: CoachAthlete | null,
  detail: Markup | string,
  isDetailRepeated = false,
): Markup {
  return html`<header class="screen-head${isCoachView && ' coach-context-screen-head'}">
    <h2>${title}</h2>
    <p class="${isDetailRepeated && 'visually-hidden'}">${isCoachView && !athlete ? 'Спортсмен не выбран' : detail}</p>
  </header>`
}
