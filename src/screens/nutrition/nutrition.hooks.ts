/*
 * Connects the controls found under one root element to the actions of the app. The section switch
 * and the date controls are bound directly, and the remaining controls by one binder for each
 * area. After that, the calls at the end center the selected day and request data for what is on
 * the screen.
 */
import { todayValue } from '../../lib/dates'
import { onDateSelected, onEach } from '../../lib/hooks'
import type { MobileApp } from '../app/mobile-app'
import { bindCanteenHooks } from './canteens/canteens.hooks'
import { bindMealStatusHooks } from './day/meal-status.hooks'
import { bindCatalogChoiceHooks } from './order/catalog-choice.hooks'
import { bindOrderHooks } from './order/orders.hooks'
import { bindPersonalWeekHooks } from './plan-week/personal-week.hooks'
import { bindRecipeHooks } from './recipes/recipes.hooks'
import { bindTargetHooks } from './targets/targets.hooks'
import { bindWeekHooks } from './week/week.hooks'

const BINDERS = [
  bindCatalogChoiceHooks,
  bindOrderHooks,
  bindMealStatusHooks,
  bindTargetHooks,
  bindCanteenHooks,
  bindRecipeHooks,
  bindWeekHooks,
  bindPersonalWeekHooks,
]

/**
 * Binds the controls of the nutrition screen. Also centers the selected day, and loads the restrictions and
 * recipes for the menus on the screen.
 */
export function bindNutritionHooks(app: MobileApp, root: HTMLElement): void {
  // A button without a value for its section passes an empty string, so the action always receives
  // a string.
  onEach(root, 'data-nutrition-view', 'click', ({ dataset }) =>
    app.nutrition.sections.switchSection(dataset['nutritionView'] ?? ''),
  )
  onDateSelected(root, 'data-nutrition-date', date => app.dayChoice.updateSelectedDayDate(date, 'nutrition'))
  onEach(root, 'data-nutrition-today', 'click', () =>
    app.dayChoice.updateSelectedDayDate(todayValue(), 'nutrition'),
  )
  // Each binder gets the same app and root, so a new group of controls needs only one more entry
  // in the list.
  for (const bind of BINDERS) bind(app, root)
  app.nutrition.sections.centerSelectedDay()
  app.nutrition.restrictions.loadForScreen()
  app.nutrition.menuRecipes.loadForScreen()
}
