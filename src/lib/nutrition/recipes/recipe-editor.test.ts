// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { createRecipeCatalog, createRecipeVersion } from '../../../../tests/recipes'
import type { NutritionRecipeEditor } from '../../../types/nutrition-recipe'
import { createNutritionRecipeEditorFromVersion, nutritionRecipeEditorToDraft } from './recipe-editor'

function openEditor(): NutritionRecipeEditor {
  const version = createRecipeVersion()
  const [recipe] = createRecipeCatalog(createRecipeVersion({ id: 'newest', version: 4 }), version).recipes
  if (!recipe) throw new Error('no recipe')
  return createNutritionRecipeEditorFromVersion(recipe, version)
}

it('a version comes back from the editor as it was, in the order by which a repeat is known', () => {
  const { allergens, allergensConfirmed, ingredients, name, nutrientsPer100g, provenance, yieldGrams } =
    createRecipeVersion()
  const reading = nutritionRecipeEditorToDraft(openEditor())
  expect(openEditor()).toMatchObject({ expectedVersion: 4, mode: 'revise', recipeId: 'buckwheat' })
  expect(reading).toEqual({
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
  expect(reading.ok && Object.keys(reading.draft).join()).toBe(
    'allergens,allergensConfirmed,ingredients,name,nutrientsPer100g,provenance,yieldGrams',
  )
})

const ROW = { allergens: '', amountGrams: '0,01', id: 'rice', name: 'Рис' }
const withRow = (change: Partial<typeof ROW>) => ({ ingredients: [{ ...ROW, ...change }] })

it.each<[string, Partial<NutritionRecipeEditor>, string | null]>([
  ['the least and the most', { yieldGrams: '100000', ...withRow({}) }, null],
  ['a name of spaces', { name: '  ' }, 'Укажите название блюда'],
  ['a yield below a gram', { yieldGrams: '0.99' }, 'Выход блюда должен быть'],
  ['a yield that is no number', { yieldGrams: '1e3' }, 'Выход блюда должен быть'],
  ['no ingredient', { ingredients: [] }, 'Добавьте от 1 до 100 ингредиентов'],
  ['an ingredient without grams', withRow({ amountGrams: '' }), 'Для каждого ингредиента укажите'],
  ['an allergen named twice', withRow({ allergens: 'соя,, соя' }), 'В одном ингредиенте допускается'],
  ['a long allergen', { allergens: 'я'.repeat(101) }, 'В декларации блюда допускается'],
  ['an unreadable moment', { checkedAt: '2026-02-30T10:00' }, 'Укажите дату и время проверки источника.'],
  ['no source', { sourceName: '' }, 'Укажите название источника данных'],
  ['a dangerous promise', { name: 'Каша для сгонки 3 кг' }, 'Текст рецептуры содержит небезопасное'],
])('%s', (_case, change, error) => {
  const reading = nutritionRecipeEditorToDraft({ ...openEditor(), ...change })
  if (error === null) expect(reading.ok).toBe(true)
  else expect(reading).toEqual({ ok: false, error: expect.stringContaining(error) })
})

it('an empty nutrient is unknown, and a wrong one is named', () => {
  const read = (fatG: string) => {
    const editor = openEditor()
    return nutritionRecipeEditorToDraft({ ...editor, nutrientsPer100g: { ...editor.nutrientsPer100g, fatG } })
  }
  expect(read('')).toMatchObject({ draft: { nutrientsPer100g: { fatG: null } } })
  expect(read('0')).toMatchObject({ draft: { nutrientsPer100g: { fatG: 0 } } })
  expect(read('1.2345')).toMatchObject({ error: expect.stringMatching(/^Жиры, г: укажите неотрицательное/) })
})
