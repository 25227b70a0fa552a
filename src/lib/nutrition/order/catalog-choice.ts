import type { NutritionCoachDraft, NutritionCoachDraftItem } from '../../../types/nutrition-draft'
import type {
  NutritionRecipe,
  NutritionRecipeCatalog,
  NutritionRecipeVersion,
} from '../../../types/nutrition-recipe'
import { compareNames } from '../../compare-text'
import { memoize } from '../../memoize'
import { NUTRITION_RECIPE_CALCULATION_VERSION } from '../nutrients'
import { getNutritionRecipeVerificationIssues } from '../recipes/recipe-rules'
import { getNutritionRestrictionWarnings, isKnownAllergen } from '../safety/restriction-warnings'
import { containsUnsafeNutritionText } from '../safety/unsafe-text'
import { invalidateMenuConfirmations, mapItems } from './draft-confirmations'

/** A recipe version that the coach can select for a dish. */
interface NutritionCatalogChoice {
  recipe: NutritionRecipe
  version: NutritionRecipeVersion
}

/**
 * True if the coach can select the recipe version for a dish. Checks a verified version again, because it may
 * have been verified by older rules.
 */
export const isNutritionRecipeVersionCurrentlySelectable = memoize(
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

/**
 * Returns the recipe versions that the coach can select, sorted by name, newer versions first. The result is
 * cached, because every dish of a menu lists them at every render.
 */
export const getVerifiedNutritionRecipeVersions = memoize(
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
 * Fills in a dish from the catalog, and marks its recipe and allergens as confirmed. If `choice` is null,
 * turns the dish into a manual entry, which keeps its texts and has to be confirmed. In both cases, the
 * menu's confirmations of recipes and allergens become invalid.
 */
export function chooseCatalogRecipe(
  draft: NutritionCoachDraft,
  itemId: string,
  choice: NutritionCatalogChoice | null,
): NutritionCoachDraft {
  const changes = choice ? getConfirmedFields(choice) : MANUAL_ENTRY
  return mapItems(invalidateMenuConfirmations(draft, ['allergens', 'recipes']), item =>
    item.id === itemId ? { ...item, ...changes } : item,
  )
}

/**
 * Confirms the dishes of a copied menu that the coach doesn't have to check again. Such a dish equals the
 * newest version of its recipe and causes no warning for the athlete. `hasHadMenus` is false if the athlete
 * has no earlier menus. The list of restrictions may then be incomplete.
 */
export function confirmUnchangedDishes(
  draft: NutritionCoachDraft,
  catalog: Pick<NutritionRecipeCatalog, 'recipes'>,
  hasHadMenus: boolean,
): NutritionCoachDraft {
  const { kitchenRestrictionCodes } = draft
  const hasNoRestrictions = hasHadMenus && kitchenRestrictionCodes.length === 0
  const choicesByVersionId = new Map(
    getVerifiedNutritionRecipeVersions(catalog).map(candidate => [candidate.version.id, candidate]),
  )
  const isUnchanged = (item: NutritionCoachDraftItem): boolean => {
    const choice = choicesByVersionId.get(item.catalogRecipeVersionId ?? '')
    if (!choice || choice.recipe.versions.some(({ version }) => version > choice.version.version))
      return false
    const { allergens, name } = choice.version
    return (
      Object.entries(getRecipeTexts(choice)).every(
        ([field, text]) => item[field as keyof typeof item] === text,
      ) &&
      getNutritionRestrictionWarnings(kitchenRestrictionCodes, name, allergens).length === 0 &&
      // Confirms a dish with an allergen that is unknown to the warnings only if the athlete has no
      // restrictions.
      (hasNoRestrictions || allergens.every(isKnownAllergen))
    )
  }
  return mapItems(draft, item => (isUnchanged(item) ? { ...item, ...CONFIRMED } : item))
}

const CONFIRMED = { allergensConfirmed: true, recipeConfirmed: true }

const MANUAL_ENTRY: Partial<NutritionCoachDraftItem> = {
  allergensConfirmed: false,
  catalogRecipeSnapshot: null,
  catalogRecipeVersionId: null,
  recipeConfirmed: false,
}

function getConfirmedFields(choice: NutritionCatalogChoice): Partial<NutritionCoachDraftItem> {
  const { id: catalogRecipeVersionId } = choice.version
  return { ...CONFIRMED, ...getRecipeTexts(choice), catalogRecipeSnapshot: null, catalogRecipeVersionId }
}

function getRecipeTexts({ recipe, version }: NutritionCatalogChoice) {
  return {
    allergens: version.allergens.join(', '),
    name: version.name,
    recipeReference: `catalog:${recipe.id}`,
    recipeVersion: `v${version.version}`,
  } satisfies Partial<NutritionCoachDraftItem>
}
