import { normalizeDateValue, todayValue } from '../../lib/dates'
import { readString } from '../../lib/forms'
import { onDateSelected, onEach, onFirst, onSubmit } from '../../lib/hooks'
import { getReadinessDraftScope } from '../../lib/readiness/draft-scope'
import { bindFormDraft } from '../../storage/form-draft-binding'
import type { MobileApp } from '../app/mobile-app'
import { bindAnswerScales } from '../common/answer-scale'
import { buildReadinessDatePatch } from '../common/readiness-date'
import { scrollToAndFocus } from '../common/scroll-to'

/**
 * Binds the readiness form and the selection of its day. There is no form while the day is not loaded yet.
 */
export function bindReadinessHooks(app: MobileApp, root: HTMLElement): void {
  const form = root.querySelector<HTMLFormElement>('[data-readiness-form]')
  if (form) {
    bindDraft(app, form)
    bindAnswerScales(form)
  }
  onSubmit(root, 'data-readiness-form', submitted => app.readiness.submitReadiness(submitted))
  onFirst(root, 'data-readiness-edit', 'click', () => {
    app.update({ message: null, readinessEditMode: true })
    scrollToAndFocus(app.root.querySelector<HTMLElement>('[data-readiness-form] summary'))
  })
  onFirst(root, 'data-readiness-today', 'click', () => openDay(app, todayValue()))
  onDateSelected(root, 'data-readiness-date', date => openDay(app, date))
  onFirst(root, 'data-readiness-unsent', 'click', button =>
    openDay(app, button.dataset['readinessUnsent'] ?? ''),
  )
  onEach(root, 'data-readiness-watch-field', 'input', field => markAsManual(root, field))
}

/**
 * Restores the draft of the form. A watch value that is empty in the draft gets the current value of the
 * watch.
 */
function bindDraft(app: MobileApp, form: HTMLFormElement): void {
  const scope = getReadinessDraftScope(app.state.session, readString(form, 'entryDate'))
  if (scope) bindFormDraft(form, scope)
  for (const field of form.querySelectorAll<HTMLInputElement>('[data-readiness-watch-field]')) {
    if (field.value.trim() !== '') continue
    field.value = field.defaultValue
    // Unchecks the confirmation, because the athlete gave it for other values.
    const confirmation = form.querySelector<HTMLInputElement>('[name="confirmWatch"]')
    if (confirmation) confirmation.checked = false
  }
  // Renders again, because the draft also determines whether the form is read-only and which values come from
  // the watch.
  form.addEventListener('kaldrin-draft-discarded', () => app.render())
}

/** Opens a day on the readiness screen. Ignores incomplete dates and days in the future. */
function openDay(app: MobileApp, date: string): void {
  const day = normalizeDateValue(date)
  if (!day || day > todayValue()) return
  app.update({ ...buildReadinessDatePatch(day), readinessEditMode: false })
  app.readiness.fetchShownDay()
}

/**
 * Marks a watch value as entered by hand when the athlete changes it. Removes the checkbox that confirms the
 * watch values if there are none left.
 */
function markAsManual(root: HTMLElement, field: HTMLElement): void {
  const labels = [
    [field.closest('label')?.querySelector('[data-readiness-field-source]'), 'вручную'],
    [root.querySelector('[data-readiness-watch-status]'), 'Часы: часть значений изменена вручную'],
  ] as const
  for (const [label, text] of labels) {
    if (!label) continue
    label.textContent = text
    label.classList.add('is-manual')
  }
  const hasWatchValues = root.querySelector('[data-readiness-field-source]:not(.is-manual)') !== null
  if (!hasWatchValues) root.querySelector('[name="confirmWatch"]')?.closest('label')?.remove()
}
