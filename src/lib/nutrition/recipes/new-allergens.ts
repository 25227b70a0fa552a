import type { NutritionCanteenOrderView, NutritionMeal, NutritionMenuItem } from '../../../types/nutrition'
import type { NutritionRecipeCatalog, NutritionRecipeVersion } from '../../../types/nutrition-recipe'
import { remember } from '../../remember'
import { normalizeLocalComparableText } from '../shapes'

/** A menu keeps the version that it was made with; the kitchen may cook by the next one. */

type Catalog = Pick<NutritionRecipeCatalog, 'recipes'>
type Dish = Pick<NutritionMenuItem, 'allergens' | 'recipeReference' | 'recipeVersion'>

/** The allergens that the newest verified version of a dish's recipe has added, in words for a list of allergens. */
export function listNewAllergens(
  catalog: Catalog | undefined,
  { allergens, recipeReference, recipeVersion }: Dish,
): string[] {
  const newest = catalog && findNewestVersions(catalog).get(recipeReference)
  if (!newest || Number(recipeVersion.slice(1)) >= newest.version) return []
  const known = allergens.map(normalizeLocalComparableText)
  return newest.allergens
    .filter(allergen => !known.includes(normalizeLocalComparableText(allergen)))
    .map(allergen => `${allergen} (новая версия рецептуры)`)
}

/** Meals to read: whoever looks through their allergens finds the new ones too. Never to be saved. */
export function nameNewAllergens<Meal extends Pick<NutritionMeal, 'items'>>(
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

/** An order stays the same object until it or the catalog changes: what was found out about it is remembered with it. */
export const nameNewAllergensOfOrders = remember((catalog: Catalog) =>
  remember(
    (order: NutritionCanteenOrderView): NutritionCanteenOrderView => ({
      ...order,
      meals: nameNewAllergens(catalog, order.meals),
    }),
  ),
)

/** By the name that a dish has for its recipe. */
const findNewestVersions = remember(({ recipes }: Catalog): ReadonlyMap<string, NutritionRecipeVersion> => {
  const verified = recipes.flatMap(({ versions }) => versions.filter(({ status }) => status === 'verified'))
  const sorted = verified.sort((left, right) => left.version - right.version)
  return new Map(sorted.map(version => [`catalog:${version.recipeId}`, version]))
})
