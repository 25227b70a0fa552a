/*
 * Ties the markup of the canteen forms to `app.nutrition`: submits and the two invitation buttons
 * go to `canteens`, typed input goes to `unsavedForms`.
 */
import { onFirst, onSubmit } from '../../../lib/hooks'
import type { MobileApp } from '../../app/mobile-app'
import { FORM_CHANGE_EVENTS } from '../../common/element-state'

const TYPED_FORMS = '[data-nutrition-canteen-form], [data-nutrition-invitation-form]'

/** Binds the forms for canteens and their staff, and restores unsaved input of the forms. */
export function bindCanteenHooks(app: MobileApp, root: HTMLElement): void {
  const { canteens, unsavedForms } = app.nutrition
  onSubmit(root, 'data-nutrition-canteen-form', form => canteens.createNutritionCanteen(form))
  onSubmit(root, 'data-nutrition-invitation-form', form => canteens.createNutritionCanteenInvitation(form))
  // The listeners sit on the forms that exist at this moment, so a form rendered later needs
  // another call. Stored input is put back before the listeners are attached.
  for (const form of root.querySelectorAll<HTMLFormElement>(TYPED_FORMS)) {
    unsavedForms.restoreForm(form)
    for (const event of FORM_CHANGE_EVENTS) form.addEventListener(event, () => unsavedForms.saveForm(form))
  }
  onFirst(root, 'data-copy-nutrition-invitation', 'click', () => canteens.copyNutritionInvitation())
  onFirst(root, 'data-hide-nutrition-invitation', 'click', () => canteens.hideNutritionInvitation())
}
