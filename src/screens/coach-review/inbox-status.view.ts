/*
 * Renders the status of a report as a coloured chip, for the list and the open report alike.
 */
import { type CoachDiaryInboxStatus, formatCoachDiaryInboxStatus } from '../../lib/coach-review/inbox'
import { html, type Markup } from '../../lib/markup'

/**
 * `Record` makes a new status fail type checking until it has a tone.
 */
const TONES: Record<CoachDiaryInboxStatus, string> = {
  needs_response: 'is-risk',
  response_queued: 'is-watch',
  responded: 'is-watch',
  acknowledged: 'is-good',
  informational: 'is-quiet',
}

export function renderCoachDiaryInboxStatus(status: CoachDiaryInboxStatus): Markup {
  return html`<span class="chip ${TONES[status]}">${formatCoachDiaryInboxStatus(status)}</span>`
}
