/*
 * Fills the nutrition screen with a long recipe catalog for one canteen and opens a recipe in it.
 * The state gets the day and the facility first, then the catalog and the selection, all before
 * the first render.
 */
import { todayValue } from '../../src/lib/dates'
import type { NutritionRecipe } from '../../src/types/nutrition-recipe'
import { createRecipeCatalog, createRecipeVersion } from '../recipes'
import { createAppRenderer } from './shell'

const RECIPE_COUNT = 300

/** Returns a function that renders a catalog of 300 recipes. One recipe is open. */
export function createRecipesRenderer(): (root: HTMLElement) => void {
  return createAppRenderer('nutrition', app => {
    const date = todayValue()
    const facilities = [{ id: 'kitchen', name: 'Столовая базы «Олимп»' }]
    const recipes = Array.from({ length: RECIPE_COUNT }, (_, index) => createRecipe(`recipe-${index}`))
    const savedAt = new Date().toISOString()
    app.setQuietly({
      data: {
        ...app.state.data,
        nutrition: { role: 'coach', date, facilities, dailyTargets: [], orders: [] },
      },
      selectedDayDate: date,
    })
    // The selected ids must exist in the generated catalog: `recipe-7` is the eighth recipe, and
    // `recipe-7-v2` is its second version.
    app.nutrition.changeUi({
      catalogs: new Map([
        ['kitchen', { catalog: { ...createRecipeCatalog(), recipes }, savedAt, source: 'network' }],
      ]),
      section: 'recipes',
      selectedRecipeId: 'recipe-7',
      selectedVersionId: 'recipe-7-v2',
    })
  })
}

/**
 * Each version refers back to its recipe through `recipeId`, and the version number is part of its
 * id.
 */
function createRecipe(id: string): NutritionRecipe {
  const versions = [1, 2].map(version =>
    createRecipeVersion({ id: `${id}-v${version}`, recipeId: id, name: `Гречка с грибами ${id}`, version }),
  )
  return { id, canteenId: 'kitchen', versions, createdAt: '2026-03-01T08:00:00.000Z' }
}
