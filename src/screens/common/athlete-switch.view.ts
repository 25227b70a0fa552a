import { html, type Markup } from '../../lib/markup'
import type { CoachAthlete } from '../../types/coach-review'
import type { HasSnapshot } from '../../types/snapshot'
import { renderAthleteSelectOptions } from './athlete-select.view'

/**
 * Renders the name of the selected athlete as the title of a coach's screen. An invisible select covers the
 * title, so that a tap opens the list of athletes. Set `isScreenNamed` if the screen shows its own name above
 * the title, instead of the word "Спортсмен" (athlete).
 */
export function renderCoachAthleteSwitchHeader(
  state: HasSnapshot,
  athlete: CoachAthlete,
  { isScreenNamed = false } = {},
): Markup {
  return html`<section class="athlete-switch" aria-label="Выбор спортсмена">
    <span class="${isScreenNamed ? 'visually-hidden' : 'kicker'}">Спортсмен</span>
    <h2>${athlete.fullName}</h2>
    <span class="visually-hidden">Сменить ⌄</span>
    <select aria-label="Выбрать спортсмена" data-athlete-select>
      ${renderAthleteSelectOptions(state, athlete.athleteId)}
    </select>
  </section>`
}
