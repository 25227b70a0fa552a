/*
 * Connects the buttons and fields of the menu forms, found by their data attributes, with the
 * methods of `app.nutrition`. Listeners belong to elements, so newly rendered markup has to be
 * bound again: `renderMealInPlace` calls `bindOrderHooks` with just the element of its meal.
 * `onClickWithValue` drops clicks without a value, and `onClickInForm` builds on it and also drops
 * clicks outside a draft form.
 */
import { onEach, onSubmit } from '../../../lib/hooks'
import { isNutritionWeekDraftKey } from '../../../lib/nutrition/week/week'
import type { MobileApp } from '../../app/mobile-app'
import { scrollToAndFocus } from '../../common/scroll-to'
import { updateDraftForm } from './update-draft-form'

export function bindOrderHooks(app: MobileApp, root: HTMLElement): void {
  const { conflicts, drafts, orders, week } = app.nutrition
  bindDraftForms(app, root)
  onSubmit(root, 'data-nutrition-draft-form', form => {
    if (isNutritionWeekDraftKey(form.dataset['nutritionDraftForm'] ?? '')) week.saves.saveNutritionWeek()
    else orders.saveNutritionOrderDraft(form)
  })
  onEach(root, 'data-nutrition-send', 'click', ({ dataset }) => {
    const version = Number(dataset['nutritionVersion'])
    // A missing version becomes NaN and an empty one becomes 0. Both fail the comparison, so
    // nothing is sent without a real version number.
    if (dataset['nutritionSend'] && version > 0) orders.sendNutritionOrder(dataset['nutritionSend'], version)
  })
  onClickWithValue(root, 'data-nutrition-edit', orderId => {
    orders.editNutritionOrder(orderId)
    // Searches only after the edit call, because that call stores the draft that the form is
    // rendered from. It searches `app.root`, because `root` can be a single meal. Comparing the
    // ids in code avoids escaping them for a selector.
    const forms = [...app.root.querySelectorAll<HTMLElement>('[data-nutrition-draft-form]')]
    scrollToAndFocus(forms.find(({ dataset }) => dataset['nutritionDraftForm'] === orderId))
  })
  onClickWithValue(root, 'data-nutrition-cancel-edit', key => orders.cancelNutritionEdit(key))
  onClickWithValue(root, 'data-nutrition-reload-edit', orderId =>
    conflicts.replaceDraftWithServerVersion(orderId),
  )
  onClickWithValue(root, 'data-nutrition-continue-edit', orderId => conflicts.rebaseDraft(orderId))
  onClickWithValue(root, 'data-nutrition-refresh-conflict', key =>
    conflicts.refreshNutritionDraftConflict(key),
  )

  onClickInForm(root, 'data-nutrition-add-item', (form, mealId) => drafts.addNutritionDraftItem(form, mealId))
  // Removing a dish needs two ids: the dish comes from the hook attribute, the meal from a second
  // attribute on the same button.
  onClickInForm(root, 'data-nutrition-remove-item', (form, itemId, { dataset }) => {
    const { nutritionMeal: mealId } = dataset
    if (mealId) drafts.removeNutritionDraftItem(form, mealId, itemId)
  })
  onClickInForm(root, 'data-nutrition-remove-meal', (form, mealId) =>
    drafts.removeNutritionDraftMeal(form, mealId),
  )
  onClickInForm(root, 'data-nutrition-zelmor-add', (form, mealId, button) => {
    const picker = button.closest('[data-nutrition-zelmor-picker]')
    // Without a picker or a select, the choice is passed on as an empty string.
    drafts.addNutritionExampleDish(form, mealId, picker?.querySelector('select')?.value ?? '')
  })
  bindNewMeal(app, root)
}

/**
 * Saves the draft at every keystroke without rendering, so that the field keeps the focus and the cursor
 * position.
 */
function bindDraftForms(app: MobileApp, root: HTMLElement): void {
  const keep = (form: HTMLElement, { target }: Event): void => {
    if (!(target instanceof Element)) return
    // Must run before the update below, which displays the values of the returned draft. Without a
    // draft, the form stays as it is.
    const draft = app.nutrition.drafts.rememberNutritionDraft(form, target)
    if (draft) updateDraftForm(app, form, draft, target)
  }
  onEach(root, 'data-nutrition-draft-form', 'input', keep)
  // Checkboxes and selects fire both events for one change, so `keep` can run twice and must give
  // the same result each time.
  onEach(root, 'data-nutrition-draft-form', 'change', keep)
}

/** Binds the fields for a new meal. Enter adds the meal instead of submitting the form. */
function bindNewMeal(app: MobileApp, root: HTMLElement): void {
  onEach(root, 'data-nutrition-add-meal', 'click', button => {
    const form = findDraftForm(button)
    if (form) app.nutrition.drafts.addNutritionDraftMeal(form)
  })
  for (const hook of ['data-nutrition-new-meal-label', 'data-nutrition-new-meal-time']) {
    onEach(root, hook, 'keydown', (field, event) => {
      if (!(event instanceof KeyboardEvent) || event.key !== 'Enter') return
      event.preventDefault()
      // Clicks the button instead of calling the method, so Enter and a tap take the same path.
      findDraftForm(field)?.querySelector<HTMLElement>('[data-nutrition-add-meal]')?.click()
    })
  }
}

/** Calls the handler with the value of the button's data attribute, unless it is empty. */
function onClickWithValue(
  root: HTMLElement,
  hook: string,
  handler: (value: string, button: HTMLElement) => void,
): void {
  onEach(root, hook, 'click', button => {
    // Reads the attribute by its full name, so the same string serves for finding the button and
    // for reading its value.
    const value = button.getAttribute(hook)
    if (value) handler(value, button)
  })
}

function onClickInForm(
  root: HTMLElement,
  hook: string,
  handler: (form: HTMLElement, value: string, button: HTMLElement) => void,
): void {
  onClickWithValue(root, hook, (value, button) => {
    const form = findDraftForm(button)
    if (form) handler(form, value, button)
  })
}

function findDraftForm(control: HTMLElement): HTMLElement | null {
  return control.closest<HTMLElement>('[data-nutrition-draft-form]')
}
