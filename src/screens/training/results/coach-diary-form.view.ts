/*
 * Renders an empty comment form for one plan day, with the time of the coach's latest entry as a
 * reminder above it.
 */
import { formatDateTime } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import type { CoachDiaryEntry } from '../../../types/training'
import type { ExecutionPlanGroup } from '../../../types/training-day'
import { disableWhileBusy, renderSaveLabel } from '../../common/busy-controls'

/**
 * Renders the form for a coach's comment on a whole day. `entries` are the coach's entries about this day,
 * newest first.
 */
export function renderCoachDiaryForm(
  { plan }: Pick<ExecutionPlanGroup, 'plan'>,
  [latest]: readonly CoachDiaryEntry[],
): Markup {
  // The plan and athlete ids travel in hidden fields. The date is `readonly` and not disabled,
  // because disabled fields are left out of the form data. There is no `scope` field, so
  // `readEntry` treats the comment as one about the whole day.
  return html`<form class="card" data-coach-diary-form>
    <input type="hidden" name="athleteId" value="${plan.athleteId}">
    <input type="hidden" name="assignedPlanId" value="${plan.id}">
    <header class="card-head">
      <h4>Запись тренера за день</h4>
      <p>${latest ? `Последняя: ${formatDateTime(latest.updatedAt)}` : 'Общий комментарий к дню'}</p>
    </header>
    <label class="is-inline">Дата записи<input type="date" name="entryDate" value="${plan.day.dayDate}" readonly></label>
    <label>Комментарий<textarea name="notes" rows="3" placeholder="Наблюдение, решение или рекомендация на этот день"></textarea></label>
    <button class="primary-action" ${disableWhileBusy()}>${renderSaveLabel('coach-diary', 'Сохранить запись')}</button>
  </form>`
}
