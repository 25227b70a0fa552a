/*
 * Renders an option for each athlete, in the order of the data, and selects the one with the given
 * ID.
 */
import { html, type Markup } from '../../lib/markup'
import type { HasSnapshot } from '../../types/snapshot'

export function renderAthleteSelectOptions(state: HasSnapshot, selectedAthleteId: string | null): Markup {
  return html`${state.data.athletes.map(
    ({ athleteId, fullName }) =>
      html`<option value="${athleteId}" ${athleteId === selectedAthleteId && 'selected'}>${fullName}</option>`,
  )}`
}
