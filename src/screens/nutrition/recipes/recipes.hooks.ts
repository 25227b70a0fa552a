/*
 * Connects the recipe screen's elements, which are found by their data attributes, to the
 * nutrition actions of the app. Handlers take their arguments from the element's value, dataset or
 * form and pass them on, so no state is kept here. The list of recipes has its own hooks, which
 * are bound last.
 */
import { onEach, onFirst, onSubmit } from '../../../lib/hooks'
import type { MobileApp } from '../../app/mobile-app'
import { bindRecipeListHooks } from './recipe-list.hooks'

export function bindRecipeHooks(app: MobileApp, root: HTMLElement): void {
  const { recipeEditor, recipes } = app.nutrition
  onFirst<HTMLSelectElement>(root, 'data-nutrition-recipe-canteen', 'change', ({ value }) =>
    recipeEditor.changeCanteen(value),
  )
  onFirst(root, 'data-nutrition-recipes-refresh', 'click', ({ dataset }) =>
    recipes.refreshNutritionRecipeCatalog(dataset['nutritionRecipesRefresh'] ?? ''),
  )
  onFirst(root, 'data-nutrition-recipe-new', 'click', ({ dataset }) =>
    recipeEditor.openNewRecipe(dataset['nutritionRecipeNew'] ?? ''),
  )
  bindEditorHooks(app, root)
  bindRecipeListHooks(app, root)
}

function bindEditorHooks({ nutrition }: MobileApp, root: HTMLElement): void {
  const { recipeEditor } = nutrition
  onSubmit(root, 'data-nutrition-recipe-editor', form => recipeEditor.submitNutritionRecipeEditor(form))
  // A target that isn't an element is passed as null, so `captureInput` has to accept input
  // without a known field.
  onFirst(root, 'data-nutrition-recipe-editor', 'input', (form, { target }) =>
    recipeEditor.captureInput(form, target instanceof Element ? target : null),
  )
  onFirst(root, 'data-nutrition-recipe-editor-cancel', 'click', () => recipeEditor.closeEditor())
  onFirst(root, 'data-nutrition-recipe-continue', 'click', () => recipeEditor.rebaseOnNewestVersion())
  onFirst<HTMLButtonElement>(root, 'data-nutrition-recipe-add-ingredient', 'click', ({ form }) => {
    if (form) recipeEditor.addIngredient(form)
  })
  // Without a form or an ingredient ID the click does nothing, so no removal starts with an
  // incomplete target.
  onEach<HTMLButtonElement>(root, 'data-nutrition-recipe-remove-ingredient', 'click', ({ dataset, form }) => {
    const ingredientId = dataset['nutritionRecipeRemoveIngredient']
    if (form && ingredientId) recipeEditor.removeIngredient(form, ingredientId)
  })
}
