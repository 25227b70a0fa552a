import type { NutritionCoachDraft, NutritionCoachDraftItem } from '../../../types/nutrition-draft'
import type {
  NutritionRecipe,
  NutritionRecipeCatalog,
  NutritionRecipeVersion,
} from '../../../types/nutrition-recipe'
import { compareNames } from '../../compare-text'
import { remember } from '../../remember'
import { NUTRITION_RECIPE_CALCULATION_VERSION } from '../nutrients'
import { getNutritionRecipeVerificationIssues } from '../recipes/recipe-rules'
import { containsUnsafeNutritionText } from '../safety/unsafe-text'
import { withdrawOfMenu } from './draft-confirmations'

/** A version of a recipe that a dish may be taken from. */
interface NutritionCatalogChoice {
  recipe: NutritionRecipe
  version: NutritionRecipeVersion
}

/** The rules of today decide, also about a version that was verified under older ones. */
export const isNutritionRecipeVersionCurrentlySelectable = remember(
  (version: NutritionRecipeVersion): boolean => {
    const { calculationVersion, status, verifiedAt, verifiedByActorId, verifiedByRole } = version
    return (
      status === 'verified' &&
      calculationVersion === NUTRITION_RECIPE_CALCULATION_VERSION &&
      Boolean(verifiedAt && verifiedByActorId) &&
      (verifiedByRole === 'coach' || verifiedByRole === 'admin') &&
      getNutritionRecipeVerificationIssues(version).length === 0 &&
      !containsUnsafeNutritionText(version)
    )
  },
)

/** By name, the newer version first. Every dish of a menu offers them at every render. */
export const getVerifiedNutritionRecipeVersions = remember(
  ({ recipes }: Pick<NutritionRecipeCatalog, 'recipes'>): readonly NutritionCatalogChoice[] =>
    recipes
      .flatMap(recipe => recipe.versions.map(version => ({ recipe, version })))
      .filter(({ version }) => isNutritionRecipeVersionCurrentlySelectable(version))
      .sort(
        (left, right) =>
          compareNames(left.version.name, right.version.name) || right.version.version - left.version.version,
      ),
)

/**
 * Takes a dish from the catalog, or without a choice gives it back to the coach: its texts stay and are confirmed
 * anew. Grams and note are the coach's own either way.
 */
export function chooseCatalogRecipe(
  draft: NutritionCoachDraft,
  itemId: string,
  choice: NutritionCatalogChoice | null,
): NutritionCoachDraft {
  const changes = choice ? describeChoice(choice) : TYPED_BY_HAND
  return {
    ...withdrawOfMenu(draft, ['allergens', 'recipes']),
    meals: draft.meals.map(meal => ({
      ...meal,
      items: meal.items.map(item => (item.id === itemId ? { ...item, ...changes } : item)),
    })),
  }
}

const TYPED_BY_HAND: Partial<NutritionCoachDraftItem> = {
  allergensConfirmed: false,
  catalogRecipeSnapshot: null,
  catalogRecipeVersionId: null,
  recipeConfirmed: false,
}

function describeChoice({ recipe, version }: NutritionCatalogChoice): Partial<NutritionCoachDraftItem> {
  return {
    allergens: version.allergens.join(', '),
    allergensConfirmed: true,
    catalogRecipeSnapshot: null,
    catalogRecipeVersionId: version.id,
    name: version.name,
    recipeConfirmed: true,
    recipeReference: `catalog:${recipe.id}`,
    recipeVersion: `v${version.version}`,
  }
}
