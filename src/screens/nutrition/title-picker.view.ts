/*
 * Builds a label that shows plain text while a select on top of it takes the input. The athlete
 * variant looks up the name for the given id, prepares the options and hands both to the general
 * picker.
 */
import { html, type Markup } from '../../lib/markup'
import type { HasSnapshot } from '../../types/snapshot'
import { renderAthleteSelectOptions } from '../common/athlete-select.view'

/** Renders the name of the selected option, covered by an invisible select. `attributes` are those of the select. */
export function renderTitlePicker(label: string, name: string, attributes: Markup, options: Markup): Markup {
  // The visible name is hidden from screen readers, because the select already announces its
  // selected option.
  return html`<label class="picker is-title"><span class="visually-hidden">${label}</span> <span aria-hidden="true">${name}</span> <select ${attributes}>${options}</select></label>`
}

export function renderNutritionAthletePicker(
  state: HasSnapshot,
  athleteId: string,
  attributes: Markup,
): Markup {
  const athlete = state.data.athletes.find(candidate => candidate.athleteId === athleteId)
  const name = athlete?.fullName ?? 'Спортсмен сейчас недоступен'
  // An id without a known athlete gets its own selected option. Without it the browser would show
  // the first athlete as selected, although the state holds another id.
  const options = html`${!athlete && html`<option value="${athleteId}" selected>${name}</option>`}
    ${renderAthleteSelectOptions(state, athleteId)}`
  return renderTitlePicker('Спортсмен', name, attributes, options)
}
