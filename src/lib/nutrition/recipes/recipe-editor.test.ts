// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { createRecipeCatalog, createRecipeVersion } from '../../../../tests/recipes'
import type { NutritionRecipeEditor } from '../../../types/nutrition-recipe'
import { createNutritionRecipeEditorFromVersion, nutritionRecipeEditorToDraft } from './recipe-editor'

/**
 * Opens an older version of a recipe whose catalog also has version 4. The content and the
 * expected version of the editor thus come from different versions, which the tests below rely on.
 */
function openEditor(): NutritionRecipeEditor {
  const version = createRecipeVersion()
  const [recipe] = createRecipeCatalog(createRecipeVersion({ id: 'newest', version: 4 }), version).recipes
  // Narrows the type, because a destructured array element may be undefined, and stops the test
  // early if the catalog is empty.
  if (!recipe) throw new Error('no recipe')
  return createNutritionRecipeEditorFromVersion(recipe, version)
}

// The server has to see version 4 as the predecessor even though the text comes from the older
// version.
it('a change of an old recipe version becomes the successor of the newest version', () => {
  expect(openEditor()).toMatchObject({ expectedVersion: 4, mode: 'revise', recipeId: 'buckwheat' })
})

it('the editor returns an unchanged recipe version with the same content and in a fixed order of fields', () => {
  const { allergens, allergensConfirmed, ingredients, name, nutrientsPer100g, provenance, yieldGrams } =
    createRecipeVersion()
  const result = nutritionRecipeEditorToDraft(openEditor())
  // The allergens of the ingredients are trimmed in the expected value because they pass through a
  // comma-separated text field, which doesn't keep the spaces around a name.
  expect(result).toEqual({
    ok: true,
    draft: {
      allergens,
      allergensConfirmed,
      ingredients: ingredients.map(item => ({ ...item, allergens: item.allergens.map(text => text.trim()) })),
      name,
      nutrientsPer100g,
      provenance,
      yieldGrams,
    },
  })
  // `toEqual` ignores the order of keys, so the order is compared separately as a joined text. It
  // matters because the idempotency key of a repeated request depends on the JSON text. If the
  // result is an error, the left side is false and the expectation fails.
  expect(result.ok && Object.keys(result.draft).join()).toBe(
    'allergens,allergensConfirmed,ingredients,name,nutrientsPer100g,provenance,yieldGrams',
  )
})

/**
 * The amount is the lower limit of 0.01 g, written with a decimal comma, so each use of this row
 * also covers the reading of Russian number input.
 */
const ROW = { allergens: '', amountGrams: '0,01', id: 'rice', name: 'Рис' }
/**
 * Replaces the whole list of ingredients with this single row, so a failing case can't be caused
 * by another ingredient.
 */
const withRow = (change: Partial<typeof ROW>) => ({ ingredients: [{ ...ROW, ...change }] })

it('accepts the smallest ingredient and the largest yield', () => {
  // Both limits are inclusive: 0.01 g for an ingredient and 100000 g for the yield.
  const change = { yieldGrams: '100000', ...withRow({}) }
  expect(nutritionRecipeEditorToDraft({ ...openEditor(), ...change }).ok).toBe(true)
})

// Each case changes one part of an otherwise valid editor, because the result names just the first
// issue. The unsafe text in particular is reached only when all fields are valid.
it.each<[string, Partial<NutritionRecipeEditor>, string]>([
  ['a name that contains only spaces', { name: '  ' }, 'Укажите название блюда'],
  ['a yield below 1 g', { yieldGrams: '0.99' }, 'Выход блюда должен быть'],
  ['a yield with an exponent', { yieldGrams: '1e3' }, 'Выход блюда должен быть'],
  ['no ingredients', { ingredients: [] }, 'Добавьте от 1 до 100 ингредиентов'],
  ['an ingredient without an amount', withRow({ amountGrams: '' }), 'Для каждого ингредиента укажите'],
  ['a repeated allergen', withRow({ allergens: 'соя,, соя' }), 'В одном ингредиенте допускается'],
  ['an allergen of 101 characters', { allergens: 'я'.repeat(101) }, 'В декларации блюда допускается'],
  [
    'a date that does not exist',
    { checkedAt: '2026-02-30T10:00' },
    'Укажите дату и время проверки источника.',
  ],
  ['no name of the source', { sourceName: '' }, 'Укажите название источника данных'],
  ['an unsafe text', { name: 'Каша для сгонки 3 кг' }, 'Текст рецептуры содержит небезопасное'],
])('rejects a recipe with %s', (_case, change, error) => {
  const result = nutritionRecipeEditorToDraft({ ...openEditor(), ...change })
  expect(result).toEqual({ ok: false, error: expect.stringContaining(error) })
})

// An empty field and a zero must stay different: the first means that the value is unknown, the
// second that the dish contains none. The text 1.2345 fails because nutrients may have at most
// three decimals.
it('reads an empty nutrient as unknown, and names a nutrient with too many decimals in the error', () => {
  const read = (fatG: string) => {
    const editor = openEditor()
    return nutritionRecipeEditorToDraft({ ...editor, nutrientsPer100g: { ...editor.nutrientsPer100g, fatG } })
  }
  expect(read('')).toMatchObject({ draft: { nutrientsPer100g: { fatG: null } } })
  expect(read('0')).toMatchObject({ draft: { nutrientsPer100g: { fatG: 0 } } })
  expect(read('1.2345')).toMatchObject({ error: expect.stringMatching(/^Жиры, г: укажите неотрицательное/) })
})
