/*
 * Renders what the coach wrote for an athlete: a plain note about the day, or cards that answer
 * the reports of a session. Stored entries are narrowed to the blocks of the session, parsed, and
 * cut to a few before each becomes a card. Notes and cards share one function for text, author and
 * time, which the analytics card of the day uses as well. Nothing here changes state; a card only
 * offers a button that carries the id of its entry.
 */
import { formatDateTime } from '../../../lib/dates'
import {
  getCoachDiaryDisplayText,
  isCoachDiaryResponseAcknowledged,
  parseCoachDiaryResponse,
} from '../../../lib/diary/coach-diary-response'
import { COACH_DIARY_RESPONSE_DECISION_LABELS } from '../../../lib/diary/diary-labels'
import { html, type Markup } from '../../../lib/markup'
import { getCoachDiaryEntriesForPlan } from '../../../lib/training/training-records'
import type { CoachDiaryResponse } from '../../../types/diary'
import type { AssignedPlan, AssignedSession, CoachDiaryEntry } from '../../../types/training'
import { disableWhileBusy } from '../../common/busy-controls'
import type { AppState } from '../../common/state'

const MAX_SHOWN_RESPONSES = 3

type State = Pick<AppState, 'data' | 'isBusy' | 'queue'>

export function renderAthleteCoachDayNote(entry: CoachDiaryEntry | null): Markup | null {
  if (!entry) return null
  return html`<aside class="note">
    <strong>Комментарий тренера</strong>
    ${renderCoachEntryText(entry)}
  </aside>`
}

/** Renders the coach's latest responses to the reports of one session, newest first. */
export function renderAthleteCoachResponsesForSession(
  state: State,
  plan: AssignedPlan,
  session: AssignedSession,
): Markup | null {
  // Nothing is sorted here, so the order is that of the selector. An entry matches if it shares at
  // least one block with the session. The limit comes last, so plain notes take up no places: of
  // five matching entries with two plain notes, all three responses are shown.
  const responses = getCoachDiaryEntriesForPlan(state, plan.id)
    .filter(entry => session.blocks.some(({ id }) => entry.assignedBlockIds.includes(id)))
    .flatMap(entry => {
      // Entries whose notes don't parse as a response are dropped, since a card needs a decision
      // for its heading.
      const response = parseCoachDiaryResponse(entry.notes)
      return response ? { entry, response } : []
    })
    .slice(0, MAX_SHOWN_RESPONSES)
  if (responses.length === 0) return null
  return html`<div class="stack" role="group" aria-label="Ответы тренера">${responses.map(
    ({ entry, response }) => renderCoachResponse(state, entry, response),
  )}</div>`
}

/** Renders the text of a coach entry, with its author and time. */
export function renderCoachEntryText(entry: CoachDiaryEntry): Markup {
  // Notes may hold a serialized response, so they must go through the display function and not be
  // shown raw.
  return html`<p class="quote">${getCoachDiaryDisplayText(entry.notes)}</p>
    <small>${entry.coachName} · <time>${formatDateTime(entry.updatedAt)}</time></small>`
}

function renderCoachResponse(state: State, entry: CoachDiaryEntry, { decision }: CoachDiaryResponse): Markup {
  // Decides both the chip and the button: once the athlete has acknowledged the entry, the button
  // is gone and can't be pressed twice.
  const isAcknowledged = isCoachDiaryResponseAcknowledged(state, entry)
  return html`<article class="note coach-answer">
    <header class="card-head">
      <p class="kicker">Решение тренера</p>
      <h4>${COACH_DIARY_RESPONSE_DECISION_LABELS[decision]}</h4>
      ${
        isAcknowledged
          ? html`<span class="chip is-acknowledged">Ознакомился</span>`
          : html`<span class="chip is-unread">Новый ответ</span>`
      }
    </header>
    ${renderCoachEntryText(entry)}
    <small>Назначенный план не изменён автоматически.</small>
    ${
      !isAcknowledged &&
      html`<button class="primary-action" type="button" data-ack-coach-response="${entry.id}" ${disableWhileBusy(state.isBusy)}>Ознакомился</button>`
    }
  </article>`
}
