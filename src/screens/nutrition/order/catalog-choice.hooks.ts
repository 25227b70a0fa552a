import { onEach } from '../../../lib/hooks'
import type { MobileApp } from '../../app/mobile-app'

/**
 * Binds the lists of recipes and canteens, which change several fields of the draft. Stops their events,
 * because the handler of the form would save the old fields again.
 */
export function bindCatalogChoiceHooks(app: MobileApp, root: HTMLElement): void {
  onEach<HTMLSelectElement>(root, 'data-nutrition-catalog-recipe', 'change', (select, event) => {
    event.stopPropagation()
    app.nutrition.drafts.applyNutritionCatalogSelection(select)
  })
  onEach(root, 'data-nutrition-canteen-select', 'change', (select, event) => {
    event.stopPropagation()
    app.nutrition.drafts.changeNutritionDraftCanteen(select)
  })
  onEach(root, 'data-nutrition-recipe-load-for-canteen', 'click', ({ dataset }) => {
    const canteenId = dataset['nutritionRecipeLoadForCanteen']
    if (canteenId) app.nutrition.drafts.loadRecipesForMenu(canteenId)
  })
}
