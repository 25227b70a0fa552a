// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { drawMenuForm } from '../../../../tests/menu-form'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import { invalidateNutritionDraftConfirmations } from './draft-confirmations'
import { captureNutritionCoachDraft } from './draft-form'
import { createDefaultNutritionCoachDraft, createEmptyNutritionCoachItem } from './order-draft'

/** Everything is confirmed; the second dish comes from the catalog. */
function createDraft(): NutritionCoachDraft {
  const draft = createDefaultNutritionCoachDraft('order', 'anna', 'kitchen', '2026-03-05')
  const [first, ...others] = draft.meals
  const dish = { ...createEmptyNutritionCoachItem('typed'), allergensConfirmed: true, recipeConfirmed: true }
  const chosen = { ...dish, id: 'chosen', catalogRecipeVersionId: 'recipe-v2' }
  return {
    ...draft,
    allergensConfirmed: true,
    baseVersion: 3,
    kitchenRestrictionCodes: ['soy_free'],
    meals: first ? [{ ...first, items: [dish, chosen] }, ...others] : [],
    recipesConfirmed: true,
    restrictionNotes: 'Соус отдельно\n ',
    restrictionsConfirmed: true,
    sourceOrderId: 'order',
  }
}

it('reads a menu back as it was drawn', () => {
  const draft = createDraft()
  const form = drawMenuForm(draft)
  const captured = captureNutritionCoachDraft(form)
  expect(captured).toMatchObject({ ...draft, meals: [{ items: [{}, {}] }, {}, {}] })
  expect(captured?.meals[0]?.items).toMatchObject(draft.meals[0]?.items ?? [])
  form.removeAttribute('data-nutrition-athlete-id')
  expect(captureNutritionCoachDraft(form)).toBeNull()
})

const WHOLE = { restrictions: true, recipes: true, allergens: true }
const ALL = { ...WHOLE, typed: [true, true], chosen: [true, true], choice: 'recipe-v2' }
const NONE = {
  restrictions: false,
  recipes: false,
  allergens: false,
  typed: [false, false],
  chosen: [false, false],
}
const inDish = (id: string, field: string) =>
  `[data-nutrition-item-id="${id}"] [data-nutrition-item-field="${field}"]`

it.each<[string, string, object]>([
  ['a name', inDish('typed', 'name'), { recipes: false, allergens: false, typed: [false, false] }],
  ['grams', inDish('typed', 'portionGrams'), { recipes: false, typed: [false, true] }],
  ['allergens', inDish('typed', 'allergens'), { allergens: false, typed: [true, false] }],
  ['a note', inDish('typed', 'note'), { recipes: false, allergens: false, typed: [false, false] }],
  ['grams from the catalog', inDish('chosen', 'portionGrams'), { recipes: false }],
  ['a restriction', '[data-nutrition-kitchen-restriction]', NONE],
  ['the canteen', '[data-nutrition-canteen-select]', { ...NONE, choice: null }],
  ['the private notes', '[data-nutrition-restrictions]', { restrictions: false }],
  ['the time of a meal', '[data-nutrition-meal-field="serviceTime"]', { recipes: false }],
  ['a confirmation', '[data-nutrition-confirmation="recipes"]', {}],
])('whoever changes %s confirms anew what depends on it', (_name, selector, withdrawn) => {
  const form = drawMenuForm(createDraft())
  const target = form.querySelector(selector)
  const captured = captureNutritionCoachDraft(form)
  if (!captured || !target) throw new Error('the form is incomplete')
  const expected = { ...ALL, ...withdrawn }
  expect(describe(invalidateNutritionDraftConfirmations(captured, target))).toEqual(expected)
  const onPage = captureNutritionCoachDraft(form)
  expect(onPage && { ...describe(onPage), choice: expected.choice }).toEqual(expected)
})

function describe(draft: NutritionCoachDraft) {
  const [typed, chosen] = draft.meals[0]?.items ?? []
  return {
    restrictions: draft.restrictionsConfirmed,
    recipes: draft.recipesConfirmed,
    allergens: draft.allergensConfirmed,
    typed: [typed?.recipeConfirmed, typed?.allergensConfirmed],
    chosen: [chosen?.recipeConfirmed, chosen?.allergensConfirmed],
    choice: chosen?.catalogRecipeVersionId,
  }
}
