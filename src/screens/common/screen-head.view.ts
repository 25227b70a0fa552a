import { html, type Markup } from '../../lib/markup'
import type { CoachAthlete } from '../../types/coach-review'

/** The head of the screens that a coach sees for the chosen athlete. */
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
