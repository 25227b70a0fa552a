import { getUnacknowledgedContactStops } from '../../lib/diary/contact-stops'
import { COACH_DIARY_RESPONSE_DECISION_LABELS } from '../../lib/diary/diary-labels'
import { html, type Markup } from '../../lib/markup'
import type { AppState } from '../common/state'
import { renderCoachEntryText } from './results/coach-responses.view'

/**
 * Renders the contact stops that the athlete has not acknowledged yet. A contact stop is a coach's order to
 * stop contact training. Each has a button that opens the messages, where the athlete can acknowledge it.
 */
export function renderUnacknowledgedStops(state: Pick<AppState, 'data' | 'queue' | 'session'>): Markup {
  return html`${getUnacknowledgedContactStops(state).map(
    ({ entry }) => html`<aside class="note lines is-risk" data-standing-stop="${entry.id}">
      <strong>${COACH_DIARY_RESPONSE_DECISION_LABELS.stop_contact_work}</strong>
      ${renderCoachEntryText(entry)}
      <button class="text-action" type="button" data-screen="messages" data-screen-part="[data-coach-decision=stop_contact_work]">Открыть сообщение</button>
    </aside>`,
  )}`
}
