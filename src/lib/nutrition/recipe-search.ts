import type { NutritionRecipe, NutritionRecipeCatalog } from '../../types/nutrition-recipe'
import { getLatestNutritionRecipeVersion } from './recipe-editor'

/** The recipes whose dish has every typed word in its name, in the order of the catalog. */
export function findNutritionRecipes(
  { recipes }: Pick<NutritionRecipeCatalog, 'recipes'>,
  search: string,
): NutritionRecipe[] {
  const words = toSearchText(search).split(/\s+/).filter(Boolean)
  if (words.length === 0) return recipes
  return recipes.filter(recipe => {
    const name = toSearchText(getLatestNutritionRecipeVersion(recipe)?.name ?? '')
    return words.every(word => name.includes(word))
  })
}

/** Few people type "ё". */
function toSearchText(text: string): string {
  return text.toLocaleLowerCase('ru').replaceAll('ё', 'е')
}
