/*
 * Lets the user switch athletes by tapping the name in the title, and still shows a usable picker
 * if the current athlete isn't in the snapshot.
 */
import { html, type Markup } from '../../lib/markup'
import type { HasSnapshot } from '../../types/snapshot'
import { renderAthleteSelectOptions } from '../common/athlete-select.view'

/** Renders the athlete's name, covered by an invisible select. `attributes` are those of the select. */
export function renderNutritionAthletePicker(
  state: HasSnapshot,
  athleteId: string,
  attributes: Markup,
): Markup {
  const athlete = state.data.athletes.find(candidate => candidate.athleteId === athleteId)
  const missing = 'Спортсмен сейчас недоступен'
  // An unknown athlete gets a selected option of its own. Otherwise the browser could show another
  // athlete as the current one.
  return html`<label class="picker is-title"><span class="visually-hidden">Спортсмен</span> <span aria-hidden="true">${athlete?.fullName ?? missing}</span> <select ${attributes}>
    ${!athlete && html`<option value="${athleteId}" selected>${missing}</option>`}
    ${renderAthleteSelectOptions(state, athleteId)}
  </select></label>`
}
