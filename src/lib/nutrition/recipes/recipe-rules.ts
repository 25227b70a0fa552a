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
} from '../shapes'
import { isNutritionRecipeSourceType } from '../vocabulary'

export const MOST_RECIPE_INGREDIENTS = 100
const MOST_ALLERGENS = 30
export const LONGEST_RECIPE_NAME = 160
export const LONGEST_RECIPE_REFERENCE = 500
export const HEAVIEST_RECIPE_GRAMS = 100_000

/** Names what is wrong with the content of a recipe; nothing when it may be kept. */
export function validateNutritionRecipeDraft(input: unknown): string[] {
  if (!isRecord(input)) return ['shape']
  return [
    ...unless(isLocalBoundedText(input.name, 1, LONGEST_RECIPE_NAME), 'name'),
    ...unless(isGrams(input.yieldGrams, 1), 'yieldGrams'),
    ...validateIngredients(input.ingredients),
    ...unless(isLocalRecipeTextList(input.allergens, MOST_ALLERGENS), 'allergens'),
    ...unless(typeof input.allergensConfirmed === 'boolean', 'allergensConfirmed'),
    ...validateNutrients(input.nutrientsPer100g),
    ...validateProvenance(input.provenance),
  ]
}

/** The same, and what a coach could not vouch for: everything that the recipe says needs a source that proves it. */
export function getNutritionRecipeVerificationIssues(input: unknown): string[] {
  const issues = validateNutritionRecipeDraft(input)
  if (!isRecord(input)) return issues
  const provenance = isRecord(input.provenance) ? input.provenance : {}
  const evidence = isRecord(provenance.evidenceScope) ? provenance.evidenceScope : {}
  const nutrients = isRecord(input.nutrientsPer100g) ? input.nutrientsPer100g : {}
  const proven: unknown[] = Array.isArray(evidence.nutrientKeys) ? evidence.nutrientKeys : []
  const isUnproven = (key: NutritionNutrientKey): boolean =>
    nutrients[key] !== null && nutrients[key] !== undefined && !proven.includes(key)
  return [
    ...issues,
    ...unless(input.allergensConfirmed === true, 'allergensConfirmed'),
    ...unless(evidence.ingredients === true, 'evidenceScope.ingredients'),
    ...unless(evidence.allergens === true, 'evidenceScope.allergens'),
    ...unless(findUndeclaredAllergens(input).length === 0, 'allergens'),
    ...NUTRITION_RECIPE_NUTRIENT_KEYS.filter(isUnproven).map(key => `evidenceScope.nutrientKeys.${key}`),
  ]
}

/** What an ingredient contains and the dish does not name, each once, in the words of the ingredient. */
export function findUndeclaredAllergens({
  allergens,
  ingredients,
}: Partial<Record<'allergens' | 'ingredients', unknown>>): string[] {
  const declared = new Set(readTexts(allergens).map(normalizeLocalComparableText))
  const contained = Array.isArray(ingredients) ? ingredients.filter(isRecord) : []
  return contained
    .flatMap(ingredient => readTexts(ingredient.allergens))
    .filter(text => {
      const isNew = !declared.has(normalizeLocalComparableText(text))
      declared.add(normalizeLocalComparableText(text))
      return isNew
    })
}

function readTexts(list: unknown): string[] {
  return Array.isArray(list) ? list.filter(text => typeof text === 'string').map(text => text.trim()) : []
}

function validateIngredients(ingredients: unknown): string[] {
  if (!Array.isArray(ingredients) || ingredients.length < 1 || ingredients.length > MOST_RECIPE_INGREDIENTS) {
    return ['ingredients']
  }
  const ids = new Set<unknown>()
  return ingredients.flatMap((ingredient: unknown, index) => {
    const code = `ingredients.${index}`
    if (!isRecord(ingredient)) return [code]
    const { allergens, amountGrams, id, name } = ingredient
    const isNew = !ids.has(id)
    ids.add(id)
    return [
      ...unless(isLocalBoundedText(id, 1, 100) && isNew, `${code}.id`),
      ...unless(isLocalBoundedText(name, 1, LONGEST_RECIPE_NAME), `${code}.name`),
      ...unless(isGrams(amountGrams, 0.01), `${code}.amountGrams`),
      ...unless(isLocalRecipeTextList(allergens, MOST_ALLERGENS), `${code}.allergens`),
    ]
  })
}

function validateNutrients(nutrients: unknown): string[] {
  if (!isRecord(nutrients)) return ['nutrientsPer100g']
  return NUTRITION_RECIPE_NUTRIENT_KEYS.flatMap(key => {
    const value = nutrients[key]
    const isSound =
      value === null ||
      (isLocalAmount(value, 0, NUTRITION_RECIPE_NUTRIENT_MAXIMUMS[key]) && hasLocalMaximumDecimals(value, 3))
    return unless(isSound, `nutrientsPer100g.${key}`)
  })
}

function validateProvenance(provenance: unknown): string[] {
  if (!isRecord(provenance)) return ['provenance']
  const { checkedAt, evidenceScope, sourceName, sourceReference, sourceType } = provenance
  return [
    ...unless(isNutritionRecipeSourceType(sourceType), 'provenance.sourceType'),
    ...unless(isLocalBoundedText(sourceName, 1, LONGEST_RECIPE_NAME), 'provenance.sourceName'),
    ...unless(
      sourceReference === null || isLocalBoundedText(sourceReference, 1, LONGEST_RECIPE_REFERENCE),
      'provenance.sourceReference',
    ),
    ...unless(isStrictIsoTimestamp(checkedAt), 'provenance.checkedAt'),
    ...unless(isEvidenceScope(evidenceScope), 'provenance.evidenceScope'),
  ]
}

function isEvidenceScope(scope: unknown): boolean {
  if (!isRecord(scope) || !Array.isArray(scope.nutrientKeys)) return false
  return (
    typeof scope.ingredients === 'boolean' &&
    typeof scope.allergens === 'boolean' &&
    scope.nutrientKeys.every(key => isOneOf(NUTRITION_RECIPE_NUTRIENT_KEYS, key)) &&
    new Set(scope.nutrientKeys).size === scope.nutrientKeys.length
  )
}

function isGrams(value: unknown, least: number): boolean {
  return isLocalAmount(value, least, HEAVIEST_RECIPE_GRAMS) && hasLocalMaximumDecimals(value, 2)
}

function unless(isSound: boolean, code: string): string[] {
  return isSound ? [] : [code]
}
