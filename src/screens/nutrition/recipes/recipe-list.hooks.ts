import { onEach } from '../../../lib/hooks'
import { setMarkup } from '../../../lib/markup'
import { getLatestNutritionRecipeVersion } from '../../../lib/nutrition/recipe-editor'
import type { MobileApp } from '../../app/mobile-app'
import type { NutritionRecipeUiState } from '../nutrition-ui'
import { renderNutritionRecipeList } from './recipes.view'
import { getShownRecipeCanteenId } from './shown-canteen'

/** The actions inside an open version. */
export function bindRecipeListHooks(app: MobileApp, root: HTMLElement): void {
  const { recipeEditor, recipePortions, recipeWrites } = app.nutrition
  for (const action of ['verify', 'retire'] as const) {
    onEach(root, `data-nutrition-recipe-${action}`, 'click', button => {
      const { recipeId, versionId } = readVersion(button)
      if (recipeId && versionId) recipeWrites.transitionNutritionRecipe(action, recipeId, versionId)
    })
  }
  onEach(root, 'data-nutrition-recipe-revise', 'click', button => {
    const { recipeId, versionId } = readVersion(button)
    const canteenId = getShownRecipeCanteenId(app.state, app.nutrition.nutritionRecipeUi)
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

/** Opens or closes a recipe or one of its versions, and leaves the head that was pressed under the finger. */
export function toggleRecipeSection(app: MobileApp, event: Event): void {
  const head = event.target instanceof Element ? event.target.closest('summary') : null
  const section = head?.parentElement
  if (!section) return
  event.preventDefault()
  const { top } = section.getBoundingClientRect()
  app.nutrition.changeUi(chooseOpen(app, section))
  showRecipeList(app)
  const name = section.matches('[data-nutrition-recipe]')
    ? 'data-nutrition-recipe'
    : 'data-nutrition-recipe-version'
  const drawn = app.root.querySelector<HTMLElement>(
    `[${name}="${CSS.escape(section.getAttribute(name) ?? '')}"]`,
  )
  drawn?.querySelector('summary')?.focus({ preventScroll: true })
  if (drawn) window.scrollBy({ top: drawn.getBoundingClientRect().top - top, behavior: 'instant' })
}

function chooseOpen(app: MobileApp, { dataset }: HTMLElement): Partial<NutritionRecipeUiState> {
  const { nutritionRecipe: recipeId, nutritionRecipeVersion: versionId } = dataset
  const { selectedRecipeId, selectedVersionId } = app.nutrition.nutritionRecipeUi
  if (versionId) return { selectedVersionId: versionId === selectedVersionId ? null : versionId }
  const recipe = findCatalog(app)?.recipes.find(({ id }) => id === recipeId)
  if (!recipe || recipeId === selectedRecipeId) return { selectedRecipeId: null, selectedVersionId: null }
  return {
    selectedRecipeId: recipe.id,
    selectedVersionId: getLatestNutritionRecipeVersion(recipe)?.id ?? null,
  }
}

/** Without a full render: the field that is searched with keeps its caret, and hundreds of recipes open at once. */
export function showRecipeList(app: MobileApp): void {
  const list = app.root.querySelector<HTMLElement>('[data-nutrition-recipe-list]')
  const catalog = findCatalog(app)
  if (!list || !catalog) return
  const { nutritionRecipeUi } = app.nutrition
  list.classList.toggle('is-searched', nutritionRecipeUi.recipeSearch !== '')
  setMarkup(list, renderNutritionRecipeList(app.state, nutritionRecipeUi, catalog))
  bindRecipeListHooks(app, list)
}

function findCatalog({ nutrition, state }: MobileApp) {
  const canteenId = getShownRecipeCanteenId(state, nutrition.nutritionRecipeUi)
  return nutrition.nutritionRecipeUi.catalogs.get(canteenId ?? '')?.catalog
}
