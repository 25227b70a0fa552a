/*
 * Connects the daily target forms and their buttons to the actions that save, publish and cancel.
 * Each change to a form stores its input as unsaved, and then updates the notice about a newer
 * version, the collapsed sections around the form and the publish button. Input that was stored
 * earlier is put back last, once the listeners are bound.
 */
import { onEach, onSubmit } from '../../../lib/hooks'
import type { MobileApp } from '../../app/mobile-app'
import { FORM_CHANGE_EVENTS, hasFormChanges } from '../../common/element-state'

const FORM = 'data-nutrition-daily-target-form'

/** Binds the form and the buttons of a daily target, and restores unsaved input of the form. */
export function bindTargetHooks(app: MobileApp, root: HTMLElement): void {
  onSubmit(root, FORM, form => app.nutrition.targets.saveNutritionDailyTarget(form))
  const keep = (form: HTMLFormElement): void => {
    app.nutrition.unsavedForms.saveForm(form)
    updateUnsavedState(form)
  }
  for (const event of FORM_CHANGE_EVENTS) onEach<HTMLFormElement>(root, FORM, event, keep)
  onEach<HTMLButtonElement>(root, 'data-nutrition-daily-target-reset', 'click', ({ form }) => {
    if (!form) return
    // Puts back the values that the form was rendered with. This fires no `input` or `change`
    // event, so `keep` is called directly to store the result and update the notice.
    form.reset()
    keep(form)
  })
  onEach(root, 'data-nutrition-daily-target-action', 'click', ({ dataset }) => {
    const {
      nutritionDailyTargetAction: action,
      nutritionDailyTargetExpectedVersion: expectedVersion = '0',
      nutritionDailyTargetId: targetId,
      nutritionDailyTargetVersionId: versionId,
    } = dataset
    // The expected version isn't checked here. If it is missing it becomes 0, which
    // `transitionNutritionDailyTarget` refuses, because versions start at 1.
    if ((action !== 'publish' && action !== 'cancel') || !targetId || !versionId) return
    app.nutrition.targets.transitionNutritionDailyTarget(action, targetId, versionId, Number(expectedVersion))
  })
  for (const form of root.querySelectorAll<HTMLFormElement>(`[${FORM}]`)) {
    app.nutrition.unsavedForms.restoreForm(form)
  }
}

function updateUnsavedState(form: HTMLFormElement): void {
  const isChanged = hasFormChanges(form)
  const { keepVersion, nutritionDailyTargetExpectedVersion: version } = form.dataset
  const outdated = form.querySelector<HTMLElement>('[data-nutrition-daily-target-outdated]')
  if (outdated) outdated.hidden = !isChanged || keepVersion === version
  if (isChanged) openSections(form)
  updatePublishButton(form, isChanged)
}

/** Opens the collapsed target and its collapsed form, so that the coach sees the unsaved changes. */
function openSections(form: HTMLFormElement): void {
  let section = form.closest('details')
  while (section) {
    section.open = true
    // Continues from the parent, because `closest` also matches the element itself and the loop
    // would never end.
    section = section.parentElement?.closest('details') ?? null
  }
}

/**
 * Disables the button that publishes the target while the form has unsaved changes, because only the saved
 * draft is published.
 */
function updatePublishButton(form: HTMLFormElement, isChanged: boolean): void {
  const card = form.closest('[data-nutrition-daily-target-card]')
  const publish = card?.querySelector<HTMLButtonElement>('[data-nutrition-daily-target-action=publish]')
  const reason = card?.querySelector<HTMLElement>('[data-nutrition-daily-target-unsaved]')
  if (!publish || !reason) return
  publish.disabled = isChanged
  reason.hidden = !isChanged
  // Matches only a direct child of the fieldset, which is the save button. The reset button is
  // nested in the notice.
  const save = form.querySelector('fieldset > button')
  save?.classList.toggle('primary-action', isChanged)
  save?.classList.toggle('secondary-action', !isChanged)
}
