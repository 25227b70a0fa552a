/*
 * Decides whether a value from outside the type system has the shape of unsaved recipe input. The
 * outer check takes the record apart: the editor goes through a table with one check for each
 * field, and the intent goes through the check that stored weeks use too. Amounts and yields are
 * checked as text, not as numbers.
 */
import { isOneOf, isRecord } from '../../lib/guards'
import { createRecordByNutrient, NUTRITION_RECIPE_NUTRIENT_KEYS } from '../../lib/nutrition/nutrients'
import { isNutritionRecipeSourceType } from '../../lib/nutrition/vocabulary'
import type { NutritionMutationIntent } from '../../types/nutrition'
import type { NutritionRecipeEditor, NutritionRecipeIngredientEditor } from '../../types/nutrition-recipe'
import { areBooleans, hasFields, isListOf, isText } from '../valid-fields'
import { isIntentOrNull } from './week-shapes'

/** The form name under which the input of the recipe editor is stored. */
export const RECIPE_FORM = 'recipe'

const isEditor = hasFields<NutritionRecipeEditor>({
  canteenId: isText,
  mode: mode => isOneOf(['create', 'revise'], mode),
  recipeId: id => id === null || isText(id),
  expectedVersion: Number.isInteger,
  name: isText,
  yieldGrams: isText,
  allergens: isText,
  // The arrow function passes on the field's value alone. areBooleans tests several arguments at
  // once, so a further argument from the caller would be tested too.
  allergensConfirmed: box => areBooleans(box),
  ingredients: isListOf(
    hasFields<NutritionRecipeIngredientEditor>({
      allergens: isText,
      amountGrams: isText,
      id: isText,
      name: isText,
    }),
  ),
  nutrientsPer100g: hasFields(createRecordByNutrient(() => isText)),
  sourceName: isText,
  sourceReference: isText,
  sourceType: isNutritionRecipeSourceType,
  checkedAt: isText,
  evidenceIngredients: box => areBooleans(box),
  evidenceAllergens: box => areBooleans(box),
  evidenceNutrientKeys: isListOf(key => isOneOf(NUTRITION_RECIPE_NUTRIENT_KEYS, key)),
})

/** The unsaved input of the recipe editor, and the idempotency key with which it was last sent. */
export interface UnsavedRecipe {
  editor: NutritionRecipeEditor
  mutationIntent: NutritionMutationIntent | null
}

export function isUnsavedRecipe(value: unknown): value is UnsavedRecipe {
  // isRecord must come first, because reading a property of null would throw. A record without
  // mutationIntent is rejected: the intent has to be null or complete.
  return isRecord(value) && isEditor(value.editor) && isIntentOrNull(value.mutationIntent)
}
