import type { NutritionCanteenOrderView, NutritionMeal, NutritionMenuItem } from '../../../types/nutrition'
import type { NutritionRecipeCatalog, NutritionRecipeVersion } from '../../../types/nutrition-recipe'
import { memoize } from '../../memoize'
import { normalizeLocalComparableText } from '../type-guards'

/**
 * Finds allergens that a menu doesn't declare yet. A menu keeps the recipe versions with which it was
 * written, but the canteen may already cook by a newer version.
 */

type Catalog = Pick<NutritionRecipeCatalog, 'recipes'>
type Dish = Pick<NutritionMenuItem, 'allergens' | 'recipeReference' | 'recipeVersion'>

/**
 * Returns the allergens that the newest verified version of the recipe has and the dish doesn't declare, each
 * with a remark for the user: "рыба (новая версия рецептуры)" (fish, new version of the recipe).
 */
export function listNewAllergens(
  catalog: Catalog | undefined,
  { allergens, recipeReference, recipeVersion }: Dish,
): string[] {
  const newest = catalog && findNewestVersions(catalog).get(recipeReference)
  if (!newest || Number(recipeVersion.slice(1)) >= newest.version) return []
  const declared = allergens.map(normalizeLocalComparableText)
  return newest.allergens
    .filter(allergen => !declared.includes(normalizeLocalComparableText(allergen)))
    .map(allergen => `${allergen} (новая версия рецептуры)`)
}

/**
 * Returns the meals with the allergens of newer recipe versions added to their dishes. Use the result only
 * for display and warnings, and never save it.
 */
export function withNewAllergens<Meal extends Pick<NutritionMeal, 'items'>>(
  catalog: Catalog | undefined,
  meals: readonly Meal[],
): Meal[] {
  return meals.map(meal => ({
    ...meal,
    items: meal.items.map(dish => ({
      ...dish,
      allergens: [...dish.allergens, ...listNewAllergens(catalog, dish)],
    })),
  }))
}

/** Like `withNewAllergens`, for a whole order. The result is cached for each catalog and order. */
export const withNewAllergensInOrder = memoize((catalog: Catalog) =>
  memoize(
    (order: NutritionCanteenOrderView): NutritionCanteenOrderView => ({
      ...order,
      meals: withNewAllergens(catalog, order.meals),
    }),
  ),
)

/**
 * Returns the newest verified version of each recipe. The keys are the values of `recipeReference` in the
 * dishes.
 */
const findNewestVersions = memoize(({ recipes }: Catalog): ReadonlyMap<string, NutritionRecipeVersion> => {
  const verified = recipes.flatMap(({ versions }) => versions.filter(({ status }) => status === 'verified'))
  const sorted = verified.sort((left, right) => left.version - right.version)
  return new Map(sorted.map(version => [`catalog:${version.recipeId}`, version]))
})
