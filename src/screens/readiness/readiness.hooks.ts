import { normalizeDateValue, todayValue } from '../../lib/dates'
import { readString } from '../../lib/forms'
import { onDateSelected, onEach, onFirst, onSubmit } from '../../lib/hooks'
import { getReadinessDraftScope } from '../../lib/readiness/draft-scope'
import { bindFormDraft } from '../../storage/form-draft-binding'
import type { MobileApp } from '../app/mobile-app'
import { chooseReadinessDate } from '../common/readiness-date'
import { leadTo } from '../common/scroll-to'

/** The questionnaire of the morning; a day that has yet to be read has none. */
export function bindReadinessHooks(app: MobileApp, root: HTMLElement): void {
  const form = root.querySelector<HTMLFormElement>('[data-readiness-form]')
  if (form) bindDraft(app, form)
  onSubmit(root, 'data-readiness-form', submitted => app.readiness.submitReadiness(submitted))
  onFirst(root, 'data-readiness-edit', 'click', () => {
    app.update({ message: null, readinessEditMode: true })
    leadTo(app.root.querySelector<HTMLElement>('[data-readiness-form] summary'))
  })
  onFirst(root, 'data-readiness-today', 'click', () => openDay(app, todayValue()))
  onDateSelected(root, 'data-readiness-date', date => openDay(app, date))
  onFirst(root, 'data-readiness-unsent', 'click', button =>
    openDay(app, button.dataset['readinessUnsent'] ?? ''),
  )
  onEach(root, 'data-readiness-watch-field', 'input', field => showTyped(root, field))
}

/** What was typed comes back first. A figure that was left empty stays with what the watch has measured since. */
function bindDraft(app: MobileApp, form: HTMLFormElement): void {
  const scope = getReadinessDraftScope(app.state.session, readString(form, 'entryDate'))
  if (scope) bindFormDraft(form, scope)
  for (const field of form.querySelectorAll<HTMLInputElement>('[data-readiness-watch-field]')) {
    if (field.value.trim() !== '') continue
    field.value = field.defaultValue
    // The tick was for what the form held then.
    const confirmation = form.querySelector<HTMLInputElement>('[name="confirmWatch"]')
    if (confirmation) confirmation.checked = false
  }
  // Whether the day is locked, and which figures are the watch's, hung on the draft.
  form.addEventListener('kaldrin-draft-discarded', () => app.render())
}

/** A day that has not come yet, like half a date, changes nothing. */
function openDay(app: MobileApp, date: string): void {
  const day = normalizeDateValue(date)
  if (!day || day > todayValue()) return
  app.update({ ...chooseReadinessDate(day), readinessEditMode: false })
  app.readiness.readShownDay()
}

/** Says at the first key that the figure is the athlete's own, and asks for no word on a watch that has none left. */
function showTyped(root: HTMLElement, field: HTMLElement): void {
  const marks = [
    [field.closest('label')?.querySelector('[data-readiness-field-source]'), 'вручную'],
    [root.querySelector('[data-readiness-watch-status]'), 'Часы: часть значений изменена вручную'],
  ] as const
  for (const [mark, text] of marks) {
    if (!mark) continue
    mark.textContent = text
    mark.classList.add('is-manual')
  }
  const isWatchLeft = root.querySelector('[data-readiness-field-source]:not(.is-manual)') !== null
  if (!isWatchLeft) root.querySelector('[name="confirmWatch"]')?.closest('label')?.remove()
}
