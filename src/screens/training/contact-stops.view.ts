import type { AthleteCoachMessageItem } from '../../lib/diary/coach-messages'
import { COACH_DIARY_RESPONSE_DECISION_LABELS } from '../../lib/diary/diary-labels'
import { html, type Markup } from '../../lib/markup'
import { renderCoachEntryText } from './results/coach-responses.view'

/**
 * Renders contact stops: a coach's orders to stop contact training. A stop that the athlete has not
 * acknowledged has a button that opens the messages, where the athlete can acknowledge it. A coach gets no
 * buttons.
 */
export function renderContactStops(
  stops: readonly AthleteCoachMessageItem[],
  { isForCoach = false } = {},
): Markup {
  return html`${stops.map(
    ({ entry, unread }) => html`<aside class="note lines is-risk" data-standing-stop="${entry.id}">
      <strong>${COACH_DIARY_RESPONSE_DECISION_LABELS.stop_contact_work}</strong>
      ${renderCoachEntryText(entry)}
      ${unread && !isForCoach && html`<button class="text-action" type="button" data-screen="messages" data-screen-part="[data-coach-decision=stop_contact_work]">Открыть сообщение</button>`}
    </aside>`,
  )}`
}
