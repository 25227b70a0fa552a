// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { drawMenuForm } from '../../../../tests/menu-form'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import { invalidateNutritionDraftConfirmations } from './draft-confirmations'
import { captureNutritionCoachDraft } from './draft-form'
import { createDefaultNutritionCoachDraft, createEmptyNutritionCoachItem } from './order-draft'

/** Returns a menu in which everything is confirmed. The second dish comes from the catalog. */
function createDraft(): NutritionCoachDraft {
  const draft = createDefaultNutritionCoachDraft('order', 'anna', 'kitchen', '2026-03-05')
  // Only the first meal gets the two dishes. The other meals keep the items that a new menu gives
  // them.
  const [first, ...others] = draft.meals
  const dish = { ...createEmptyNutritionCoachItem('manual'), allergensConfirmed: true, recipeConfirmed: true }
  const fromCatalog = { ...dish, id: 'fromCatalog', catalogRecipeVersionId: 'recipe-v2' }
  // The line break and space at the end of the notes survive the comparison below only if the
  // notes are read without trimming.
  return {
    ...draft,
    allergensConfirmed: true,
    baseVersion: 3,
    kitchenRestrictionCodes: ['soy_free'],
    meals: first ? [{ ...first, items: [dish, fromCatalog] }, ...others] : [],
    recipesConfirmed: true,
    restrictionNotes: 'Соус отдельно\n ',
    restrictionsConfirmed: true,
    sourceOrderId: 'order',
  }
}

it('reads the same menu from the form that was rendered for it', () => {
  const draft = createDraft()
  const form = drawMenuForm(draft)
  const captured = captureNutritionCoachDraft(form)
  // `toMatchObject` requires arrays of equal length, so the empty objects check that there are
  // three meals and two dishes in the first one. The contents of those dishes are compared in the
  // next step.
  expect(captured).toMatchObject({ ...draft, meals: [{ items: [{}, {}] }, {}, {}] })
  expect(captured?.meals[0]?.items).toMatchObject(draft.meals[0]?.items ?? [])
})

it('returns null for a form without the ID of the athlete', () => {
  const form = drawMenuForm(createDraft())
  // One missing attribute is enough, even though the rest of the form is complete.
  form.removeAttribute('data-nutrition-athlete-id')
  expect(captureNutritionCoachDraft(form)).toBeNull()
})

const MENU_CONFIRMATIONS = { restrictions: true, recipes: true, allergens: true }
/** For both dishes: whether the recipe and the allergens are confirmed. */
const ALL = {
  ...MENU_CONFIRMATIONS,
  manual: [true, true],
  fromCatalog: [true, true],
  selectedVersionId: 'recipe-v2',
}
/**
 * Has no `selectedVersionId`, so the value from `ALL` stays when this is spread over it. A changed
 * restriction therefore keeps the selected recipe, while the row for the canteen sets it to null
 * itself.
 */
const NONE = {
  restrictions: false,
  recipes: false,
  allergens: false,
  manual: [false, false],
  fromCatalog: [false, false],
}
/**
 * The ID of the dish is needed because both dishes have fields with the same names.
 */
const inDish = (id: string, field: string) =>
  `[data-nutrition-item-id="${id}"] [data-nutrition-item-field="${field}"]`

// The last column lists only what differs from `ALL`. Changing the portion of the manual dish
// gives `[false, true]`: its recipe has to be confirmed again, its allergens don't. For the dish
// from the catalog, the portion resets only the recipe confirmation of the menu.
it.each<[string, string, object]>([
  [
    'the name of a dish',
    inDish('manual', 'name'),
    { recipes: false, allergens: false, manual: [false, false] },
  ],
  ['a portion', inDish('manual', 'portionGrams'), { recipes: false, manual: [false, true] }],
  ['allergens', inDish('manual', 'allergens'), { allergens: false, manual: [true, false] }],
  [
    'the note of a dish',
    inDish('manual', 'note'),
    { recipes: false, allergens: false, manual: [false, false] },
  ],
  ['the portion of a dish from the catalog', inDish('fromCatalog', 'portionGrams'), { recipes: false }],
  ['a restriction', '[data-nutrition-kitchen-restriction]', NONE],
  ['the canteen', '[data-nutrition-canteen-select]', { ...NONE, selectedVersionId: null }],
  ['the private notes', '[data-nutrition-restrictions]', { restrictions: false }],
  ['the time of a meal', '[data-nutrition-meal-field="serviceTime"]', { recipes: false }],
  ['a confirmation', '[data-nutrition-confirmation="recipes"]', {}],
])('a change of %s invalidates only the confirmations that depend on it', (_name, selector, invalidated) => {
  const form = drawMenuForm(createDraft())
  const target = form.querySelector(selector)
  // Has to be read before the invalidation, which unticks checkboxes in this form.
  const captured = captureNutritionCoachDraft(form)
  if (!captured || !target) throw new Error('the form is incomplete')
  const expected = { ...ALL, ...invalidated }
  expect(getConfirmations(invalidateNutritionDraftConfirmations(captured, target))).toEqual(expected)
  // In the form, only the checkboxes change. The selected recipe stays until the next render.
  const draftFromForm = captureNutritionCoachDraft(form)
  // The version ID is replaced by the expected one, so this compares only the confirmations.
  // Otherwise the row for the canteen would fail, as the form still holds `recipe-v2`. If the form
  // could no longer be read, null would fail the comparison.
  expect(
    draftFromForm && { ...getConfirmations(draftFromForm), selectedVersionId: expected.selectedVersionId },
  ).toEqual(expected)
})

/**
 * Brings a draft into the shape of `ALL`. The dishes are taken by position, and in each pair the
 * recipe comes before the allergens.
 */
function getConfirmations(draft: NutritionCoachDraft) {
  const [manual, fromCatalog] = draft.meals[0]?.items ?? []
  return {
    restrictions: draft.restrictionsConfirmed,
    recipes: draft.recipesConfirmed,
    allergens: draft.allergensConfirmed,
    manual: [manual?.recipeConfirmed, manual?.allergensConfirmed],
    fromCatalog: [fromCatalog?.recipeConfirmed, fromCatalog?.allergensConfirmed],
    selectedVersionId: fromCatalog?.catalogRecipeVersionId,
  }
}
