/*
 * Connects the controls of the recipe list to the actions. The markup holds the ids of the recipe
 * and version, and the handlers read them, the shown canteen and the selection at the moment of
 * the event, so nothing is remembered from the time of binding. Which sections are open is kept in
 * the UI state: a click on a heading changes the selection and renders again.
 */
import { onEach, onFirst } from '../../../lib/hooks'
import { getLatestNutritionRecipeVersion } from '../../../lib/nutrition/recipes/recipe-editor'
import type { MobileApp } from '../../app/mobile-app'
import type { NutritionUiState } from '../nutrition-ui'
import { getShownRecipeCanteenId } from './shown-canteen'

export function bindRecipeListHooks(app: MobileApp, root: HTMLElement): void {
  const { recipeEditor, recipePortions, recipeWrites } = app.nutrition
  // One handler on the list serves the headings of both recipes and versions, because it finds the
  // heading from the target of the click.
  onFirst(root, 'data-nutrition-recipe-list', 'click', (_, event) => toggleRecipeSection(app, event))
  // The action is also the end of the attribute name, as in `data-nutrition-recipe-verify`, so a
  // new action needs a button with the matching attribute.
  for (const action of ['verify', 'retire'] as const) {
    onVersionEvent(root, `data-nutrition-recipe-${action}`, 'click', (recipeId, versionId) =>
      recipeWrites.transitionNutritionRecipe(action, recipeId, versionId),
    )
  }
  onVersionEvent(root, 'data-nutrition-recipe-revise', 'click', (recipeId, versionId) => {
    const canteenId = getShownRecipeCanteenId(app.state, app.nutrition.nutritionUi)
    if (canteenId) recipeEditor.openNewVersion(canteenId, recipeId, versionId)
  })
  onVersionEvent(root, 'data-nutrition-recipe-portion', 'input', (recipeId, versionId, portion) =>
    recipePortions.setPortion(recipeId, versionId, portion),
  )
  onVersionEvent(root, 'data-nutrition-recipe-calculate', 'click', (recipeId, versionId, portion) =>
    recipePortions.calculateNutritionRecipePortion(recipeId, versionId, portion),
  )
}

/**
 * Binds the controls of each recipe version. `portion` is the input in the portion field of the same version.
 */
function onVersionEvent(
  root: HTMLElement,
  hook: string,
  event: 'click' | 'input',
  handler: (recipeId: string, versionId: string, portion: string) => void,
): void {
  onEach(root, hook, event, control => {
    // Searches outwards from the control for its version and then its recipe, so the markup must
    // keep versions nested inside recipes.
    const version = control.closest<HTMLElement>('[data-nutrition-recipe-version]')
    const recipeId = version?.closest<HTMLElement>('[data-nutrition-recipe]')?.dataset['nutritionRecipe']
    const versionId = version?.dataset['nutritionRecipeVersion']
    const field = version?.querySelector<HTMLInputElement>('[data-nutrition-recipe-portion]')
    // A version without a portion field passes an empty string, which the handlers for verifying,
    // retiring and revising ignore.
    if (recipeId && versionId) handler(recipeId, versionId, field?.value ?? '')
  })
}

/** Opens or closes a recipe or one of its versions. */
function toggleRecipeSection(app: MobileApp, event: Event): void {
  const head = event.target instanceof Element ? event.target.closest('summary') : null
  const section = head?.parentElement
  // Clicks outside a heading end here, before `preventDefault`, so fields and buttons in the list
  // keep their normal behaviour.
  if (!section) return
  // Stops the browser from toggling the section by itself, which leaves the state as the only
  // source of what is open.
  event.preventDefault()
  app.nutrition.changeUi(toggleSelection(app, section))
  app.render()
}

function toggleSelection(app: MobileApp, { dataset }: HTMLElement): Partial<NutritionUiState> {
  const { nutritionRecipe: recipeId, nutritionRecipeVersion: versionId } = dataset
  const { catalogs, selectedRecipeId, selectedVersionId } = app.nutrition.nutritionUi
  // Only the section of a version has this id, so it must be checked before the recipe. The recipe
  // stays selected when one of its versions is closed.
  if (versionId) return { selectedVersionId: versionId === selectedVersionId ? null : versionId }
  const canteenId = getShownRecipeCanteenId(app.state, app.nutrition.nutritionUi)
  const recipe = catalogs.get(canteenId ?? '')?.catalog.recipes.find(({ id }) => id === recipeId)
  // Closing a recipe clears its version too. A recipe that has left the catalog is handled in the
  // same way.
  if (!recipe || recipeId === selectedRecipeId) return { selectedRecipeId: null, selectedVersionId: null }
  // Opening a recipe also opens its latest version, or none if it has no versions.
  return {
    selectedRecipeId: recipe.id,
    selectedVersionId: getLatestNutritionRecipeVersion(recipe)?.id ?? null,
  }
}
