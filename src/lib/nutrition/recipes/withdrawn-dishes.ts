import type { NutritionOrderVersion } from '../../../types/nutrition'
import type { NutritionRecipeCatalog } from '../../../types/nutrition-recipe'
import { remember } from '../../remember'

/**
 * The dishes for which no kitchen can accept a menu any more: the version of the recipe that they name was withdrawn.
 * A menu that was accepted before stays as it is.
 */
export function listWithdrawnDishes(
  catalog: Pick<NutritionRecipeCatalog, 'recipes'> | undefined,
  { menu, status }: Pick<NutritionOrderVersion, 'menu' | 'status'>,
): string[] {
  if (!catalog || (status !== 'draft' && status !== 'sent')) return []
  const withdrawn = getWithdrawnVersions(catalog)
  const dishes = menu.meals.flatMap(({ items }) => items)
  const names = dishes
    .filter(({ catalogRecipeVersionId: id }) => id && withdrawn.has(id))
    .map(({ name }) => name)
  return [...new Set(names)]
}

const getWithdrawnVersions = remember(
  ({ recipes }: Pick<NutritionRecipeCatalog, 'recipes'>): ReadonlySet<string> =>
    new Set(
      recipes.flatMap(({ versions }) =>
        versions.filter(({ status }) => status === 'retired').map(({ id }) => id),
      ),
    ),
)
