import { html, type Markup } from '../../lib/markup'
import type { CoachAthlete } from '../../types/coach-review'
import type { HasSnapshot } from '../../types/snapshot'
import { renderAthleteSelectOptions } from './athlete-select.view'

/** Names the athlete that a coach's screen is about. The select lies over the whole card unseen. */
export function renderCoachAthleteSwitchHeader(state: HasSnapshot, athlete: CoachAthlete): Markup {
  return html`<section class="athlete-switch" aria-label="Выбор спортсмена">
    <span class="kicker">Спортсмен</span>
    <h2>${athlete.fullName}</h2>
    <span aria-hidden="true">Сменить ⌄</span>
    <select aria-label="Выбрать спортсмена" data-athlete-select>
      ${renderAthleteSelectOptions(state, athlete.athleteId)}
    </select>
  </section>`
}
