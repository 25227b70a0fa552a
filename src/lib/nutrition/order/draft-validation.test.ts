/*
 * Checks which menus can be saved and which message a rejected one gets. One valid menu is the
 * base, and the cases override parts of it. The patterns match only a piece of the message, which
 * is enough to tell which check answered first.
 */
import { expect, it } from 'vitest'
import type { NutritionCoachDraftItem, NutritionCoachDraftMeal } from '../../../types/nutrition-draft'
import { validateNutritionCoachDraftForSave } from './draft-validation'
import { createDefaultNutritionCoachDraft, createEmptyNutritionCoachItem } from './order-draft'

/**
 * The decimal comma and the empty entry between two commas are part of the valid base, so both
 * have to be accepted.
 */
const dish: NutritionCoachDraftItem = {
  ...createEmptyNutritionCoachItem('item-1'),
  allergens: 'орехи, , мёд',
  name: 'Гречка',
  portionGrams: '150,5',
  recipeReference: 'Сборник',
  recipeVersion: '2',
}
const blank = createDefaultNutritionCoachDraft('new', 'athlete', 'canteen', '2026-03-11')
const meal = { ...blank.meals[1], items: [dish] } as NutritionCoachDraftMeal
/**
 * Both restrictions apply in the cases that don't replace them. That is why wheat porridge and
 * fish are rejected below, while the base dish passes.
 */
const draft = { ...blank, kitchenRestrictionCodes: ['gluten_free', 'fish_free'], meals: [meal] }
/**
 * The merge is shallow: an `items` in the change replaces all dishes of the meal.
 */
const withMeal = (change: object) => ({ meals: [{ ...meal, ...change }] })
const withDish = (change: object) => withMeal({ items: [{ ...dish, ...change }] })
const withPortion = (portionGrams: string) => withDish({ portionGrams })

// 1 and 5000 are the ends of the allowed range and belong to it.
it.each([
  ['a portion of 150.5 g', {}],
  ['a portion of 1 g', withPortion('1')],
  ['a portion of 5000 g', withPortion('5000')],
])('accepts a menu with %s', (_name, change) => {
  expect(validateNutritionCoachDraftForSave({ ...draft, ...change })).toBeNull()
})

// Some rows are wrong in two ways to fix the order of the checks. The second meal with a repeated
// ID also has no dishes, yet the ID is reported. The meal with a forbidden label holds an empty
// dish object, yet the label is reported.
it.each<[string, object, RegExp]>([
  [
    'a newer version on the server, whatever else is wrong',
    { hasVersionConflict: true, meals: [] },
    /устаревшей версии/,
  ],
  ['no canteen', { canteenId: '' }, /столовую/],
  ['a date that does not exist', { serviceDate: '2026-02-30' }, /дату/],
  ['an unknown restriction', { kitchenRestrictionCodes: ['halal'] }, /неподдерживаемое/],
  ['a repeated restriction', { kitchenRestrictionCodes: ['soy_free', 'soy_free'] }, /повторяющееся/],
  ['31 notes', { restrictionNotes: 'а\n'.repeat(31) }, /не более 30, каждая — до 500/],
  ['an unsafe note', { restrictionNotes: 'Сауна' }, /^Текст .*небезопасное/],
  [
    'a harmless note that contains the words of an unsafe one',
    withDish({ note: 'Исключить молоко, чай на воде' }),
    /^Текст/,
  ],
  ['no meals', { meals: [] }, /от 1 до 12/],
  [
    'two meals with the same ID',
    { meals: [meal, { ...meal, items: [] }] },
    /У каждого приёма .* идентификатор/,
  ],
  ['a meal at 24:00', withMeal({ serviceTime: '24:00' }), /название, время/],
  [
    'a forbidden ingredient in the name of a meal',
    withMeal({ label: 'Рыбный день', items: [{}] }),
    /Название приёма/,
  ],
  [
    'two dishes with the same ID in different meals',
    { meals: [meal, { ...meal, id: 'meal-2' }] },
    /во всём рационе/,
  ],
  ['a portion of 0 g', withPortion('0'), /порцию/],
  ['no portion', withPortion(''), /порцию/],
  ['a portion above 5000 g', withPortion('5000.5'), /порцию/],
  ['a portion with its unit', withPortion('12 г'), /порцию/],
  ['no version of a recipe', withDish({ recipeVersion: ' ' }), /источник и версию/],
  ['a note of 501 characters', withDish({ note: 'а'.repeat(501) }), /не длиннее 500/],
  ['31 allergens', withDish({ allergens: 'а,'.repeat(31) }), /не более 30 аллергенов/],
  [
    'a forbidden ingredient in the name of a dish',
    withDish({ name: 'Пшеничная каша' }),
    /^Блюдо конфликтует/,
  ],
  ['a forbidden allergen', withDish({ allergens: 'мёд, рыба' }), /Блюдо конфликтует/],
])('rejects a menu with %s', (_name, change, error) => {
  // An accepted menu gives null, which `toMatch` doesn't take, so the test fails then as well.
  expect(validateNutritionCoachDraftForSave({ ...draft, ...change })).toMatch(error)
})
