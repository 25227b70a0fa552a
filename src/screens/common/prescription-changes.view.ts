/*
 * Turns the snapshot's list of plan changes into cards that show old and new values, and lets an
 * athlete confirm them. The entry point filters by athlete, splits the changes into an open and a
 * collapsed group and draws both with the same card function. One check on role, version and
 * confirmation time decides both whether a card offers the confirm button and, with the ids
 * confirmed on this screen, whether it is collapsed. Nothing here changes state: the buttons only
 * carry the change id in data attributes.
 */
import { formatDate, formatDateTime } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { describePrescriptionChanges } from '../../lib/training/plans/prescription-changes'
import type { PrescriptionChange } from '../../types/training'
import { disableWhileBusy } from './busy-controls'
import type { AppState } from './state'

type ChangesState = Pick<AppState, 'confirmedMessageIds' | 'data' | 'isBusy' | 'session'>

/**
 * Renders the exercises that a coach has changed in a plan, for one athlete or for all. An athlete sees
 * changes that need no confirmation in a collapsed section.
 */
export function renderPrescriptionChanges(state: ChangesState, athleteId?: string | null): Markup | null {
  // The default covers a snapshot without the list, so the filter below doesn't fail on undefined.
  const { prescriptionChanges = [], prescriptionChangesUnavailable } = state.data
  // Null, undefined and an empty id all keep the changes of all athletes.
  const changes = prescriptionChanges.filter(change => !athleteId || change.athleteId === athleteId)
  const isUnavailable = prescriptionChangesUnavailable === true
  // A failed refresh still needs its warning, so the section disappears only if there is neither a
  // change nor a failure.
  if (changes.length === 0 && !isUnavailable) return null
  // For a coach this is false for each change, so nothing collapses. For an athlete, a change
  // confirmed a moment ago no longer needs confirmation, but its id in `confirmedMessageIds` keeps
  // the card from jumping into the collapsed group.
  const isCollapsed = (change: PrescriptionChange): boolean =>
    state.session.user?.role === 'athlete' &&
    !needsAcknowledgement(state, change) &&
    !state.confirmedMessageIds?.includes(change.id)
  const collapsedChanges = changes.filter(isCollapsed)
  return html`<section class="message-group" aria-label="Изменения задания тренером">
    <h3 class="section-head">Изменения задания</h3>
    ${
      isUnavailable &&
      html`<p class="note is-warning" role="status" data-prescription-unavailable>Не удалось обновить изменения задания. Сохранённые сведения могут быть неактуальны; подтверждение ознакомления временно недоступно. Остальные данные обновлены.</p>`
    }
    ${changes.filter(change => !isCollapsed(change)).map(change => renderChange(state, change, isUnavailable))}
    ${
      collapsedChanges.length > 0 &&
      html`<details data-keep="settled changes">
        <summary>Подтверждение не требуется: ${collapsedChanges.length}</summary>
        <div class="message-group">${collapsedChanges.map(change => renderChange(state, change, isUnavailable))}</div>
      </details>`
    }
    ${changes.length > 0 && html`<p class="muted">Изменение задания не переписывает уже записанные результаты выполнения.</p>`}
  </section>`
}

function renderChange(state: ChangesState, change: PrescriptionChange, isUnavailable: boolean): Markup {
  // With the confirm button present, the status text is only visually hidden and the open button
  // becomes secondary.
  const canAcknowledge = needsAcknowledgement(state, change)
  return html`<article class="card" data-prescription-change="${change.id}">
    <header class="card-head">
      <h4>${change.exerciseName} · <span>${formatDate(change.entryDate)}</span></h4>
      <p>${change.coachName} · <span>${formatDateTime(change.createdAt)}</span></p>
    </header>
    <dl class="rows">${describePrescriptionChanges(change.before, change.after).map(
      ({ label, before, after }) =>
        html`<div class="row"><dt>${label}</dt> <dd>${before} → ${after}</dd></div>`,
    )}</dl>
    <p class="muted ${canAcknowledge && 'visually-hidden'}">${describeStatus(change)}</p>
    <div class="actions">
      ${
        canAcknowledge &&
        html`<button
          class="primary-action"
          type="button"
          data-prescription-ack="${change.id}"
          ${disableWhileBusy(state.isBusy, isUnavailable)}
        >Ознакомился с изменением</button>`
      }
      <button
        class="${canAcknowledge ? 'secondary-action' : 'text-action'}"
        type="button"
        data-prescription-open="${change.id}"
      >Открыть день тренировки</button>
    </div>
  </article>`
}

function needsAcknowledgement(
  { session }: ChangesState,
  { acknowledgedAt, isCurrent }: PrescriptionChange,
): boolean {
  // The role is part of the rule, so a coach sees the waiting status as text and gets no confirm
  // button.
  return isCurrent && !acknowledgedAt && session.user?.role === 'athlete'
}

function describeStatus({ acknowledgedAt, isCurrent }: PrescriptionChange): string {
  // Checked first, so a replaced change shows this text even if the athlete had confirmed it.
  if (!isCurrent) return 'Есть более новая версия задания'
  return acknowledgedAt
    ? `Спортсмен ознакомился · ${formatDateTime(acknowledgedAt)}`
    : 'Ожидает ознакомления спортсмена'
}
