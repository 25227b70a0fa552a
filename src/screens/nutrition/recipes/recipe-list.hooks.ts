import { onEach, onFirst } from '../../../lib/hooks'
import { getLatestNutritionRecipeVersion } from '../../../lib/nutrition/recipes/recipe-editor'
import type { MobileApp } from '../../app/mobile-app'
import type { NutritionUiState } from '../nutrition-ui'
import { getShownRecipeCanteenId } from './shown-canteen'

export function bindRecipeListHooks(app: MobileApp, root: HTMLElement): void {
  const { recipeEditor, recipePortions, recipeWrites } = app.nutrition
  onFirst(root, 'data-nutrition-recipe-list', 'click', (_, event) => toggleRecipeSection(app, event))
  for (const action of ['verify', 'retire'] as const) {
    onEach(root, `data-nutrition-recipe-${action}`, 'click', button => {
      const { recipeId, versionId } = readVersion(button)
      if (recipeId && versionId) recipeWrites.transitionNutritionRecipe(action, recipeId, versionId)
    })
  }
  onEach(root, 'data-nutrition-recipe-revise', 'click', button => {
    const { recipeId, versionId } = readVersion(button)
    const canteenId = getShownRecipeCanteenId(app.state, app.nutrition.nutritionUi)
    if (canteenId && recipeId && versionId) recipeEditor.openNewVersion(canteenId, recipeId, versionId)
  })
  onEach<HTMLInputElement>(root, 'data-nutrition-recipe-portion', 'input', field => {
    const { recipeId, versionId } = readVersion(field)
    if (recipeId && versionId) recipePortions.rememberPortion(recipeId, versionId, field.value)
  })
  onEach(root, 'data-nutrition-recipe-calculate', 'click', button => {
    const { recipeId, versionId } = readVersion(button)
    const field = button
      .closest('[data-nutrition-recipe-version]')
      ?.querySelector<HTMLInputElement>('[data-nutrition-recipe-portion]')
    if (recipeId && versionId) {
      recipePortions.calculateNutritionRecipePortion(recipeId, versionId, field?.value ?? '')
    }
  })
}

function readVersion(control: HTMLElement): { recipeId: string | undefined; versionId: string | undefined } {
  const version = control.closest<HTMLElement>('[data-nutrition-recipe-version]')
  return {
    recipeId: version?.closest<HTMLElement>('[data-nutrition-recipe]')?.dataset['nutritionRecipe'],
    versionId: version?.dataset['nutritionRecipeVersion'],
  }
}

/** Opens or closes a recipe or one of its versions. */
function toggleRecipeSection(app: MobileApp, event: Event): void {
  const head = event.target instanceof Element ? event.target.closest('summary') : null
  const section = head?.parentElement
  if (!section) return
  event.preventDefault()
  app.nutrition.changeUi(chooseOpen(app, section))
  app.render()
}

function chooseOpen(app: MobileApp, { dataset }: HTMLElement): Partial<NutritionUiState> {
  const { nutritionRecipe: recipeId, nutritionRecipeVersion: versionId } = dataset
  const { catalogs, selectedRecipeId, selectedVersionId } = app.nutrition.nutritionUi
  if (versionId) return { selectedVersionId: versionId === selectedVersionId ? null : versionId }
  const canteenId = getShownRecipeCanteenId(app.state, app.nutrition.nutritionUi)
  const recipe = catalogs.get(canteenId ?? '')?.catalog.recipes.find(({ id }) => id === recipeId)
  if (!recipe || recipeId === selectedRecipeId) return { selectedRecipeId: null, selectedVersionId: null }
  return {
    selectedRecipeId: recipe.id,
    selectedVersionId: getLatestNutritionRecipeVersion(recipe)?.id ?? null,
  }
}
