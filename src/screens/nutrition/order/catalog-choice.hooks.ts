import { onEach } from '../../../lib/hooks'
import type { MobileApp } from '../../app/mobile-app'

/** These choices change more than their own field: the form around them, which keeps what is typed, is not told. */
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
    if (canteenId) app.nutrition.drafts.loadCatalogOfMenu(canteenId)
  })
}
