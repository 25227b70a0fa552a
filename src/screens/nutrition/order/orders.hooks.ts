import { onEach, onSubmit } from '../../../lib/hooks'
import { isNutritionWeekDraftKey } from '../../../lib/nutrition/week/week'
import type { MobileApp } from '../../app/mobile-app'
import { leadTo } from '../../common/scroll-to'
import { showNutritionDraftChange } from './draft-form-marks'

export function bindOrderHooks(app: MobileApp, root: HTMLElement): void {
  const { conflicts, drafts, orders, week } = app.nutrition
  bindDraftForms(app, root)
  onSubmit(root, 'data-nutrition-draft-form', form => {
    if (isNutritionWeekDraftKey(form.dataset['nutritionDraftForm'] ?? '')) week.saves.saveNutritionWeek()
    else orders.saveNutritionOrderDraft(form)
  })
  onEach(root, 'data-nutrition-send', 'click', ({ dataset }) => {
    const version = Number(dataset['nutritionVersion'])
    if (dataset['nutritionSend'] && version > 0) orders.sendNutritionOrder(dataset['nutritionSend'], version)
  })
  onValue(root, 'data-nutrition-edit', orderId => {
    orders.editNutritionOrder(orderId)
    const forms = [...app.root.querySelectorAll<HTMLElement>('[data-nutrition-draft-form]')]
    leadTo(forms.find(({ dataset }) => dataset['nutritionDraftForm'] === orderId))
  })
  onValue(root, 'data-nutrition-cancel-edit', key => orders.cancelNutritionEdit(key))
  onValue(root, 'data-nutrition-reload-edit', orderId => conflicts.startNutritionEditAfresh(orderId))
  onValue(root, 'data-nutrition-continue-edit', orderId => conflicts.continueNutritionEdit(orderId))
  onValue(root, 'data-nutrition-refresh-conflict', key => conflicts.refreshNutritionDraftConflict(key))

  onDraftPart(root, 'data-nutrition-add-item', (form, mealId) => drafts.addNutritionDraftItem(form, mealId))
  onDraftPart(root, 'data-nutrition-remove-item', (form, itemId, { dataset }) => {
    const { nutritionMeal: mealId } = dataset
    if (mealId) drafts.removeNutritionDraftItem(form, mealId, itemId)
  })
  onDraftPart(root, 'data-nutrition-remove-meal', (form, mealId) =>
    drafts.removeNutritionDraftMeal(form, mealId),
  )
  onDraftPart(root, 'data-nutrition-zelmor-add', (form, mealId, button) => {
    const picker = button.closest('[data-nutrition-zelmor-picker]')
    drafts.addNutritionExampleDish(form, mealId, picker?.querySelector('select')?.value ?? '')
  })
  bindNewMeal(app, root)
}

/** Nothing on this road draws the page: whoever types keeps the field, the caret and the blank just typed. */
function bindDraftForms(app: MobileApp, root: HTMLElement): void {
  const keep = (form: HTMLElement, { target }: Event): void => {
    if (!(target instanceof Element)) return
    const draft = app.nutrition.drafts.rememberNutritionDraft(form, target)
    if (draft) showNutritionDraftChange(app, form, draft, target)
  }
  onEach(root, 'data-nutrition-draft-form', 'input', keep)
  onEach(root, 'data-nutrition-draft-form', 'change', keep)
}

/** Enter in one of its fields adds the meal; the form around them would save the whole menu. */
function bindNewMeal(app: MobileApp, root: HTMLElement): void {
  onEach(root, 'data-nutrition-add-meal', 'click', button => {
    const form = findForm(button)
    if (form) app.nutrition.drafts.addNutritionDraftMeal(form)
  })
  for (const hook of ['data-nutrition-new-meal-label', 'data-nutrition-new-meal-time']) {
    onEach(root, hook, 'keydown', (field, event) => {
      if (!(event instanceof KeyboardEvent) || event.key !== 'Enter') return
      event.preventDefault()
      findForm(field)?.querySelector<HTMLElement>('[data-nutrition-add-meal]')?.click()
    })
  }
}

/** For a button that says what it is about in its hook. */
function onValue(
  root: HTMLElement,
  hook: string,
  handler: (value: string, button: HTMLElement) => void,
): void {
  onEach(root, hook, 'click', button => {
    const value = button.getAttribute(hook)
    if (value) handler(value, button)
  })
}

function onDraftPart(
  root: HTMLElement,
  hook: string,
  handler: (form: HTMLElement, value: string, button: HTMLElement) => void,
): void {
  onValue(root, hook, (value, button) => {
    const form = findForm(button)
    if (form) handler(form, value, button)
  })
}

function findForm(control: HTMLElement): HTMLElement | null {
  return control.closest<HTMLElement>('[data-nutrition-draft-form]')
}
