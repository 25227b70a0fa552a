/*
 * Follows an example dish from the catalog into a draft, through the validation for saving, and up
 * to the confirmations that end its warning. The remaining tests cover the limits for IDs and
 * portions.
 */
import { expect, it } from 'vitest'
import { addExample } from './draft-edits'
import { validateNutritionCoachDraftForSave } from './draft-validation'
import {
  createDefaultNutritionCoachDraft,
  createEmptyNutritionCoachItem,
  toNutritionDraftItem,
} from './order-draft'
import {
  createZelmorNutritionMenuItem,
  describeUncheckedExample,
  ZELMOR_TREVOSSA_DISH_EXAMPLES,
} from './zelmor-catalog'

const [first] = ZELMOR_TREVOSSA_DISH_EXAMPLES
if (!first) throw new Error('there is no example')

it('each example can be added to a menu without being confirmed, and the menu can be saved', () => {
  expect(ZELMOR_TREVOSSA_DISH_EXAMPLES).toHaveLength(18)
  const draft = createDefaultNutritionCoachDraft('k', 'anna', 'kitchen', '2026-03-11')
  const [breakfast] = draft.meals
  if (!breakfast) throw new Error('the menu has no meal')
  // Leaves out the empty lunch and dinner, so that the validation depends only on the example.
  const menu = { ...draft, meals: [breakfast] }
  for (const { id, name } of ZELMOR_TREVOSSA_DISH_EXAMPLES) {
    const edited = addExample(menu, breakfast.id, id)
    if (edited === null || typeof edited === 'string') throw new Error(`${name}: ${edited}`)
    // The list must have exactly one dish, so the example has to take the place of the empty dish
    // in the default breakfast, not follow it.
    expect(edited.meals[0]?.items, name).toMatchObject([
      { name, allergensConfirmed: false, recipeConfirmed: false },
    ])
    expect(validateNutritionCoachDraftForSave(edited), name).toBeNull()
  }
})

it('a dish from an example has no note for the athlete', () => {
  const soup = createZelmorNutritionMenuItem('zelmor-red-lentil-soup', 'item-1')
  expect(soup).toMatchObject({
    allergens: [],
    note: null,
    recipeVersion: 'Пример меню Zelmor · 2026-09-08',
  })
})

it('warns the coach about a dish from an example until its recipe and allergens are confirmed', () => {
  const dish = toNutritionDraftItem(createZelmorNutritionMenuItem('zelmor-red-lentil-soup', 'item-1'))
  // The recipe alone is confirmed here, which must not end the warning.
  expect(describeUncheckedExample({ ...dish, recipeConfirmed: true })).toMatch(
    /^Предварительный пример Zelmor\..+ Аллергены не указаны — это не означает их отсутствие\./,
  )
  // No example has the new name, so its notes are lost, but `recipeVersion` still marks the dish
  // and the general warning stays.
  expect(describeUncheckedExample({ ...dish, name: 'Суп' })).toMatch(/^Предварительный пример/)
  const checked = { ...dish, allergensConfirmed: true, recipeConfirmed: true }
  // The second dish is empty and doesn't come from an example, so there is nothing to warn about.
  expect([checked, createEmptyNutritionCoachItem()].map(describeUncheckedExample)).toEqual([null, null])
})

const WRONG_PORTION = 'Укажите порцию от 1 до 5000 г с точностью до 0,01 г.'

it.each([
  ['none', '-', 1, 'Пример блюда Zelmor не найден.'],
  [first.id, '-item', 1, 'Некорректный идентификатор блюда.'],
  [first.id, 'i'.repeat(101), 1, 'Некорректный идентификатор блюда.'],
  [first.id, 'item', 0.5, WRONG_PORTION],
  [first.id, 'item', 5000.01, WRONG_PORTION],
  [first.id, 'item', 100.005, WRONG_PORTION],
])('rejects the example %j with the ID %j and %s g', (exampleId, itemId, grams, message) => {
  expect(() => createZelmorNutritionMenuItem(exampleId, itemId, grams)).toThrow(message)
})

it.each([1, 5000, 100.25])('accepts a portion of %s g', grams => {
  expect(createZelmorNutritionMenuItem(first.id, 'item', grams).portionGrams).toBe(grams)
})
