import { getUnacknowledgedStops } from '../../lib/diary/contact-stops'
import { COACH_DIARY_RESPONSE_DECISION_LABELS } from '../../lib/diary/diary-labels'
import { html, type Markup } from '../../lib/markup'
import type { AppState } from '../common/state'
import { renderCoachWords } from './results/coach-answers.view'

/** Before the day's work: what its athlete has to know before he goes on the mat. He confirms it among his messages. */
export function renderStandingStops(state: Pick<AppState, 'data' | 'queue' | 'session'>): Markup {
  return html`${getUnacknowledgedStops(state).map(
    ({ entry }) => html`<aside class="note lines is-risk" data-standing-stop="${entry.id}">
      <strong>${COACH_DIARY_RESPONSE_DECISION_LABELS.stop_contact_work}</strong>
      ${renderCoachWords(entry)}
      <button class="text-action" type="button" data-screen="messages" data-screen-part="[data-coach-decision=stop_contact_work]">Открыть сообщение</button>
    </aside>`,
  )}`
}
