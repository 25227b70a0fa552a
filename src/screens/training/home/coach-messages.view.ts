/*
 * Builds the markup for what an athlete hears from the coach: diary messages, prescription changes
 * and notices about cancelled or restored sessions. The screen derives its lists and counts from
 * the state at each render, then places new messages first, changes and notices next, and older
 * messages last. The buttons hold ids and dates in data attributes and no listeners, so renaming
 * an attribute also means changing the code that binds it.
 */
import { readinessLocale } from '../../../lib/copy-language'
import { formatDate, formatDateTime, todayValue } from '../../../lib/dates'
import { getAthleteMessagePlanContextLabel } from '../../../lib/diary/athlete-session-diary'
import { getCoachDiaryDisplayText } from '../../../lib/diary/coach-diary-response'
import {
  type AthleteCoachMessageItem,
  getAthleteCoachMessageItems,
  getAthleteUnreadCoachMessageCount,
} from '../../../lib/diary/coach-messages'
import { COACH_DIARY_RESPONSE_DECISION_LABELS } from '../../../lib/diary/diary-labels'
import { html, type Markup } from '../../../lib/markup'
import { isDayLoaded } from '../../../lib/training/day-coverage'
import {
  getSessionStatusNotices,
  type SessionStatusNotice,
} from '../../../lib/training/plans/session-cancellation'
import { sessionCancellationCopy } from '../../../lib/training/plans/session-cancellation.copy'
import { compareNewestFirst } from '../../../lib/training/training-records'
import { disableWhileBusy } from '../../common/busy-controls'
import { type LoadingState, renderEmptyOrNotLoaded } from '../../common/not-loaded.view'
import { renderPrescriptionChanges } from '../../common/prescription-changes.view'
import type { AppState } from '../../common/state'

type MessagesScreenState = Pick<AppState, 'confirmedMessageIds' | 'data' | 'isBusy' | 'queue' | 'session'> &
  LoadingState

/** Renders all messages of the coach. Responses that the athlete has not acknowledged come first. */
export function renderAthleteCoachMessagesScreen(state: MessagesScreenState): Markup {
  // The list of changes may be absent from the data. The default lets the counts below use its
  // length.
  const { assignedPlanHistory, assignedPlans, prescriptionChanges = [] } = state.data
  const items = getAthleteCoachMessageItems(state)
  // The same test selects the leading cards and, negated, the older ones, so a message appears
  // exactly once. Without `confirmedMessageIds` only unread messages lead.
  const isLeading = ({ entry, unread }: AthleteCoachMessageItem) =>
    unread || state.confirmedMessageIds?.includes(entry.id)
  // Messages that were just acknowledged stay at their position among the new ones.
  const leading = items.filter(isLeading).sort((left, right) => compareNewestFirst(left.entry, right.entry))
  // Past plans are searched together with the current ones, so a notice isn't lost because its
  // plan has moved to the history.
  const notices = getSessionStatusNotices(
    [...assignedPlans, ...assignedPlanHistory],
    state.session.user?.athleteId,
  )
  const unreadCount = getAthleteUnreadCoachMessageCount(state)
  // Comments without a response count towards the total but not as decisions. With three messages,
  // two of them with a response, one prescription change and one notice, the summary shows 2
  // decisions and 5 messages.
  const answerCount = items.filter(item => item.response).length
  const changeCount = prescriptionChanges.length + notices.length
  // Today's diary coverage stands for the whole list here. It decides how a zero is shown and is
  // passed on for the text of an empty list.
  const isLoaded = isDayLoaded(state, state.session.user?.athleteId, todayValue(), 'diary')
  // A zero is only meaningful once the diary is loaded: before that it becomes "-", afterwards 0.
  // A count of 3 is shown as 3 in both cases, because those messages are already there.
  const format = (count: number) => (count > 0 || isLoaded ? count : '-')
  return html`
    <header class="screen-head">
      <h2>Сообщения тренера</h2>
      <p class="visually-hidden">Ответы и комментарии привязаны к конкретному дню и тренировке.</p>
    </header>
    <section class="chip-line muted" aria-label="Сводка сообщений">
      <div class="${unreadCount > 0 && 'has-unread'}"><strong>${format(unreadCount)}</strong> <span>новых ответов и изменений</span></div>
      <div><strong>${format(answerCount)}</strong> <span>решений тренера</span></div>
      <div><strong>${format(items.length + changeCount)}</strong> <span>всего сообщений</span></div>
    </section>
    <section class="message-group" aria-label="Сообщения тренера">
      ${leading.map(renderAthleteCoachMessageCard)}
      ${renderPrescriptionChanges(state)}
      ${renderSessionStatusNotices(notices)}
      ${
        leading.length < items.length &&
        html`<div class="card rows">${items.filter(item => !isLeading(item)).map(renderAthleteCoachMessageCard)}</div>`
      }
      ${
        items.length + changeCount === 0 &&
        renderEmptyOrNotLoaded(
          state,
          isLoaded,
          'Сообщений пока нет',
          'Когда тренер ответит на отчёт или оставит комментарий, он появится здесь.',
        )
      }
    </section>`
}

/**
 * Renders one message as a card. An unread one gets a button to acknowledge it, beside the button
 * that opens the training; afterwards only the latter remains. `describeState` supplies both the
 * chip text and the class that the card and the chip share.
 */
export function renderAthleteCoachMessageCard(item: AthleteCoachMessageItem): Markup {
  const { entry, plan, response, sessionLabel, unread } = item
  const { label, state } = describeState(item)
  const planLabel = getAthleteMessagePlanContextLabel(plan?.day.label)
  // If the plan label equals the card's title, its row is hidden visually to avoid showing the
  // name twice. Without a response the whole list is hidden, since that row is its only content.
  // With a response the list stays visible for the decision.
  const isPlanNamed = planLabel === sessionLabel
  // Hides the date of the training if the message was written on the same day.
  const isDateRepeated = todayValue(new Date(entry.updatedAt)) === entry.entryDate
  // A message without a plan gets no button, as there is no training to open. The button is less
  // prominent once the message is read. It passes the entry id as well as the date, because the
  // click handler needs the id to find the session to expand.
  const openPlan =
    plan &&
    html`<button
      class="${unread ? 'secondary-action' : 'text-action'}"
      type="button"
      data-athlete-coach-message-open-date="${entry.entryDate}"
      data-athlete-coach-message-entry="${entry.id}"
    >Открыть тренировку</button>`
  return html`<article
    class="card lines message ${state}"
    data-athlete-coach-message="${entry.id}"
    data-coach-diary-entry-id="${entry.id}"
    data-coach-decision="${response?.decision}"
  >
    <header class="card-head">
      <p class="kicker ${isDateRepeated && 'visually-hidden'}">${formatDate(entry.entryDate)}</p>
      <h3>${sessionLabel}</h3>
      <span class="chip ${state}">${label}</span>
    </header>
    <dl class="${isPlanNamed && !response && 'visually-hidden'}">
      <div class="${isPlanNamed && 'visually-hidden'}"><dt class="kicker">План</dt> <dd>${planLabel}</dd></div>
      ${
        response &&
        html`<div><dt class="kicker">Решение тренера</dt> <dd><strong>${COACH_DIARY_RESPONSE_DECISION_LABELS[response.decision]}</strong></dd></div>`
      }
    </dl>
    <p class="quote">${getCoachDiaryDisplayText(entry.notes)}</p>
    <p class="muted">${entry.coachName} · <span>${formatDateTime(entry.updatedAt)}</span></p>
    ${
      unread
        ? html`<div class="actions">
            ${openPlan}
            <button class="primary-action" type="button" data-ack-coach-response="${entry.id}" ${disableWhileBusy()}>Ознакомился</button>
          </div>`
        : openPlan
    }
  </article>`
}

/** Renders a notice for each session that was cancelled or restored. */
export function renderSessionStatusNotices(notices: readonly SessionStatusNotice[]): Markup | null {
  // Returns null for an empty list, so that no heading appears without notices below it.
  if (notices.length === 0) return null
  const copy = sessionCancellationCopy[readinessLocale()]
  // A status other than `cancelled` is labelled as restored, so the list must contain only
  // sessions whose status was changed. An empty author falls back to the general word for the
  // coach, and a missing time drops its separator too. The button carries no entry id, so it opens
  // the day without expanding a session.
  return html`<section class="message-group" aria-label="${copy.changes}">
    <h3 class="section-head">${copy.changes}</h3>
    ${notices.map(({ plan, session }) => {
      const { cancellationReason, statusChangedAt, statusChangedBy } = session
      const changedAt = statusChangedAt ? ` · ${formatDateTime(statusChangedAt)}` : ''
      return html`<article class="card" data-session-status-notice="${session.id}">
        <header class="card-head">
          <h4>${session.status === 'cancelled' ? copy.cancelled : copy.restored} · ${session.name}</h4>
          <p>${formatDate(plan.day.dayDate)} · ${statusChangedBy || copy.coach}${changedAt}</p>
        </header>
        ${cancellationReason && html`<p class="quote">${cancellationReason}</p>`}
        <small>${copy.current}</small>
        <button class="text-action" type="button" data-athlete-coach-message-open-date="${plan.day.dayDate}">${copy.openDay}</button>
      </article>`
    })}
  </section>`
}

/**
 * Returns the chip text and the CSS class for a message. The response is checked first: a plain
 * comment stays `is-comment` even while it is unread, and only a message with a response changes
 * from `is-unread` to `is-acknowledged`.
 */
function describeState({ response, unread }: AthleteCoachMessageItem): { label: string; state: string } {
  if (!response) return { label: 'Комментарий', state: 'is-comment' }
  return unread
    ? { label: 'Новый ответ', state: 'is-unread' }
    : { label: 'Ознакомился', state: 'is-acknowledged' }
}
