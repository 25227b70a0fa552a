/*
 * Checks recipes of unknown shape and returns the paths of the problems instead of throwing.
 * Validation covers the form of each field; verification runs it first and then adds what is
 * missing for approval, such as confirmed allergens and evidence from the source. Small validators
 * return lists of issues that are joined in a fixed order. That order and the paths are a contract
 * with the recipe editor, which shows a message for the first issue only.
 */
import type { NutritionNutrientKey } from '../../../types/nutrition'
import { isOneOf, isRecord } from '../../guards'
import { NUTRITION_RECIPE_NUTRIENT_KEYS, NUTRITION_RECIPE_NUTRIENT_MAXIMUMS } from '../nutrients'
import {
  hasLocalMaximumDecimals,
  isLocalAmount,
  isLocalBoundedText,
  isLocalRecipeTextList,
  isStrictIsoTimestamp,
  normalizeLocalComparableText,
} from '../type-guards'
import { isNutritionRecipeSourceType } from '../vocabulary'

export const MAX_RECIPE_INGREDIENTS = 100
/**
 * Applies to each list separately: the declaration of the dish and the allergens of each
 * ingredient.
 */
const MAX_ALLERGENS = 30
/**
 * Also limits the names of ingredients and of the source.
 */
export const MAX_RECIPE_NAME_LENGTH = 160
export const MAX_RECIPE_REFERENCE_LENGTH = 500
/**
 * Inclusive upper limit for both the yield and the amount of a single ingredient.
 */
export const MAX_RECIPE_GRAMS = 100_000

/**
 * Returns the paths of the invalid fields, for example `ingredients.0.name`. Returns an empty list for a
 * valid recipe.
 */
export function validateNutritionRecipeDraft(input: unknown): string[] {
  if (!isRecord(input)) return ['shape']
  return [
    ...issueUnless(isLocalBoundedText(input.name, 1, MAX_RECIPE_NAME_LENGTH), 'name'),
    ...issueUnless(isGrams(input.yieldGrams, 1), 'yieldGrams'),
    ...validateIngredients(input.ingredients),
    ...issueUnless(isLocalRecipeTextList(input.allergens, MAX_ALLERGENS), 'allergens'),
    ...issueUnless(typeof input.allergensConfirmed === 'boolean', 'allergensConfirmed'),
    ...validateNutrients(input.nutrientsPer100g),
    ...validateProvenance(input.provenance),
  ]
}

/**
 * Returns everything that prevents a coach from verifying the recipe: invalid fields, undeclared allergens,
 * and ingredients, allergens or nutrients without evidence in the source.
 */
export function getNutritionRecipeVerificationIssues(input: unknown): string[] {
  const issues = validateNutritionRecipeDraft(input)
  // A value that isn't a record has already been reported as `shape`; there are no fields to look
  // at.
  if (!isRecord(input)) return issues
  // Broken or missing nested records are replaced by empty ones, so the checks below report
  // missing evidence instead of throwing.
  const provenance = isRecord(input.provenance) ? input.provenance : {}
  const evidence = isRecord(provenance.evidenceScope) ? provenance.evidenceScope : {}
  const nutrients = isRecord(input.nutrientsPer100g) ? input.nutrientsPer100g : {}
  const provenKeys: unknown[] = Array.isArray(evidence.nutrientKeys) ? evidence.nutrientKeys : []
  // A known value of 0 needs evidence like any other number; an unknown nutrient (null) doesn't.
  const isUnproven = (key: NutritionNutrientKey): boolean =>
    nutrients[key] !== null && nutrients[key] !== undefined && !provenKeys.includes(key)
  // A path can occur twice: if `allergensConfirmed` isn't a boolean, validation and verification
  // both report it. Test for an empty list rather than count the issues.
  return [
    ...issues,
    ...issueUnless(input.allergensConfirmed === true, 'allergensConfirmed'),
    ...issueUnless(evidence.ingredients === true, 'evidenceScope.ingredients'),
    ...issueUnless(evidence.allergens === true, 'evidenceScope.allergens'),
    ...issueUnless(findUndeclaredAllergens(input).length === 0, 'allergens'),
    ...NUTRITION_RECIPE_NUTRIENT_KEYS.filter(isUnproven).map(key => `evidenceScope.nutrientKeys.${key}`),
  ]
}

/** Returns the allergens of the ingredients that the recipe itself doesn't declare, each of them once. */
export function findUndeclaredAllergens({
  allergens,
  ingredients,
}: Partial<Record<'allergens' | 'ingredients', unknown>>): string[] {
  const declared = new Set(readTexts(allergens).map(normalizeLocalComparableText))
  const contained = Array.isArray(ingredients) ? ingredients.filter(isRecord) : []
  // The filter adds each name to the set of declared ones as it goes, so a later ingredient with
  // the same allergen is skipped. If the recipe declares "яйца" and two ingredients contain
  // "молоко", the result is "молоко" once, in the spelling of the first ingredient.
  return contained
    .flatMap(ingredient => readTexts(ingredient.allergens))
    .filter(text => {
      const isNew = !declared.has(normalizeLocalComparableText(text))
      declared.add(normalizeLocalComparableText(text))
      return isNew
    })
}

/**
 * Ignores anything that isn't a text, because verification also calls this for recipes that failed
 * validation.
 */
function readTexts(list: unknown): string[] {
  return Array.isArray(list) ? list.filter(text => typeof text === 'string').map(text => text.trim()) : []
}

function validateIngredients(ingredients: unknown): string[] {
  if (!Array.isArray(ingredients) || ingredients.length < 1 || ingredients.length > MAX_RECIPE_INGREDIENTS) {
    return ['ingredients']
  }
  // Collects the ids seen so far. Only a repetition is reported, not the first ingredient with
  // that id.
  const ids = new Set<unknown>()
  return ingredients.flatMap((ingredient: unknown, index) => {
    const path = `ingredients.${index}`
    if (!isRecord(ingredient)) return [path]
    const { allergens, amountGrams, id, name } = ingredient
    const isNew = !ids.has(id)
    ids.add(id)
    return [
      ...issueUnless(isLocalBoundedText(id, 1, 100) && isNew, `${path}.id`),
      ...issueUnless(isLocalBoundedText(name, 1, MAX_RECIPE_NAME_LENGTH), `${path}.name`),
      ...issueUnless(isGrams(amountGrams, 0.01), `${path}.amountGrams`),
      ...issueUnless(isLocalRecipeTextList(allergens, MAX_ALLERGENS), `${path}.allergens`),
    ]
  })
}

/**
 * Every known nutrient key must be present: null stands for an unknown value, while a missing key
 * is an issue. Keys outside the list are not reported.
 */
function validateNutrients(nutrients: unknown): string[] {
  if (!isRecord(nutrients)) return ['nutrientsPer100g']
  return NUTRITION_RECIPE_NUTRIENT_KEYS.flatMap(key => {
    const value = nutrients[key]
    const isValid =
      value === null ||
      (isLocalAmount(value, 0, NUTRITION_RECIPE_NUTRIENT_MAXIMUMS[key]) && hasLocalMaximumDecimals(value, 3))
    return issueUnless(isValid, `nutrientsPer100g.${key}`)
  })
}

function validateProvenance(provenance: unknown): string[] {
  if (!isRecord(provenance)) return ['provenance']
  const { checkedAt, evidenceScope, sourceName, sourceReference, sourceType } = provenance
  // A source without a reference must have null here; an empty text is too short. The editor
  // converts a blank field accordingly.
  return [
    ...issueUnless(isNutritionRecipeSourceType(sourceType), 'provenance.sourceType'),
    ...issueUnless(isLocalBoundedText(sourceName, 1, MAX_RECIPE_NAME_LENGTH), 'provenance.sourceName'),
    ...issueUnless(
      sourceReference === null || isLocalBoundedText(sourceReference, 1, MAX_RECIPE_REFERENCE_LENGTH),
      'provenance.sourceReference',
    ),
    ...issueUnless(isStrictIsoTimestamp(checkedAt), 'provenance.checkedAt'),
    ...issueUnless(isEvidenceScope(evidenceScope), 'provenance.evidenceScope'),
  ]
}

/**
 * The nutrient keys must be known and free of repetitions; a repeated key makes the set smaller
 * than the list.
 */
function isEvidenceScope(scope: unknown): boolean {
  if (!isRecord(scope) || !Array.isArray(scope.nutrientKeys)) return false
  return (
    typeof scope.ingredients === 'boolean' &&
    typeof scope.allergens === 'boolean' &&
    scope.nutrientKeys.every(key => isOneOf(NUTRITION_RECIPE_NUTRIENT_KEYS, key)) &&
    new Set(scope.nutrientKeys).size === scope.nutrientKeys.length
  )
}

/**
 * Allows at most two decimals, so 10.125 is rejected and 10.12 accepted. The minimum differs: 1 g
 * for a yield, 0.01 g for an ingredient.
 */
function isGrams(value: unknown, min: number): boolean {
  return isLocalAmount(value, min, MAX_RECIPE_GRAMS) && hasLocalMaximumDecimals(value, 2)
}

/**
 * Returns a list so that callers can spread it: a passed check adds nothing to the result.
 */
function issueUnless(isValid: boolean, issue: string): string[] {
  return isValid ? [] : [issue]
}
