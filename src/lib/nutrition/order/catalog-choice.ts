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
import { getNutritionRestrictionWarnings, isKnownAllergen } from '../safety/restriction-warnings'
import { containsUnsafeNutritionText } from '../safety/unsafe-text'
import { changeItems, withdrawOfMenu } from './draft-confirmations'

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
  return changeItems(withdrawOfMenu(draft, ['allergens', 'recipes']), item =>
    item.id === itemId ? { ...item, ...changes } : item,
  )
}

/**
 * A copied dish is confirmed like one that the coach has just chosen, if there is nothing new to look at: the catalog has
 * it word for word, nobody has written another version since, and nothing in it warns for this athlete. Who may not have
 * everything, or has had no menu yet, gets nothing unseen that declares what no list knows.
 */
export function confirmUnchangedDishes(
  draft: NutritionCoachDraft,
  catalog: Pick<NutritionRecipeCatalog, 'recipes'>,
  hasHadMenus: boolean,
): NutritionCoachDraft {
  const { kitchenRestrictionCodes } = draft
  const mayHaveAll = hasHadMenus && kitchenRestrictionCodes.length === 0
  const choices = new Map(getVerifiedNutritionRecipeVersions(catalog).map(one => [one.version.id, one]))
  const needsNoLook = (item: NutritionCoachDraftItem): boolean => {
    const choice = choices.get(item.catalogRecipeVersionId ?? '')
    if (!choice || choice.recipe.versions.some(({ version }) => version > choice.version.version))
      return false
    const { allergens, name } = choice.version
    return (
      Object.entries(describeTexts(choice)).every(
        ([field, text]) => item[field as keyof typeof item] === text,
      ) &&
      getNutritionRestrictionWarnings(kitchenRestrictionCodes, name, allergens).length === 0 &&
      (mayHaveAll || allergens.every(isKnownAllergen))
    )
  }
  return changeItems(draft, item => (needsNoLook(item) ? { ...item, ...CONFIRMED } : item))
}

const CONFIRMED = { allergensConfirmed: true, recipeConfirmed: true }

const TYPED_BY_HAND: Partial<NutritionCoachDraftItem> = {
  allergensConfirmed: false,
  catalogRecipeSnapshot: null,
  catalogRecipeVersionId: null,
  recipeConfirmed: false,
}

function describeChoice(choice: NutritionCatalogChoice): Partial<NutritionCoachDraftItem> {
  const { id: catalogRecipeVersionId } = choice.version
  return { ...CONFIRMED, ...describeTexts(choice), catalogRecipeSnapshot: null, catalogRecipeVersionId }
}

function describeTexts({ recipe, version }: NutritionCatalogChoice) {
  return {
    allergens: version.allergens.join(', '),
    name: version.name,
    recipeReference: `catalog:${recipe.id}`,
    recipeVersion: `v${version.version}`,
  } satisfies Partial<NutritionCoachDraftItem>
}
