import type { NutritionOrderVersion } from '../../../types/nutrition'
import type { NutritionRecipeCatalog } from '../../../types/nutrition-recipe'
import { memoize } from '../../memoize'

/**
 * Returns the names of the dishes whose recipe version was retired. The canteen can't accept a menu with such
 * a dish. Returns an empty list for a menu that was accepted before, because it stays valid.
 */
export function listDishesWithRetiredRecipe(
  catalog: Pick<NutritionRecipeCatalog, 'recipes'> | undefined,
  { menu, status }: Pick<NutritionOrderVersion, 'menu' | 'status'>,
): string[] {
  if (!catalog || (status !== 'draft' && status !== 'sent')) return []
  const retiredVersionIds = getRetiredVersionIds(catalog)
  const dishes = menu.meals.flatMap(({ items }) => items)
  const names = dishes
    .filter(({ catalogRecipeVersionId: id }) => id && retiredVersionIds.has(id))
    .map(({ name }) => name)
  return [...new Set(names)]
}

const getRetiredVersionIds = memoize(
  ({ recipes }: Pick<NutritionRecipeCatalog, 'recipes'>): ReadonlySet<string> =>
    new Set(
      recipes.flatMap(({ versions }) =>
        versions.filter(({ status }) => status === 'retired').map(({ id }) => id),
      ),
    ),
)
