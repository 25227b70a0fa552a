/*
 * Copies a catalog dish into a draft, clears its confirmations and checks whether
 * `confirmUnchangedDishes` restores them, depending on allergens, restriction codes and earlier
 * menus.
 */
import { expect, it } from 'vitest'
import { createRecipeCatalog, createRecipeVersion } from '../../../../tests/recipes'
import {
  chooseCatalogRecipe,
  confirmUnchangedDishes,
  getVerifiedNutritionRecipeVersions,
} from './catalog-choice'
import { invalidateAllConfirmations } from './draft-confirmations'
import { createDefaultNutritionCoachDraft } from './order-draft'

const draft = createDefaultNutritionCoachDraft('new', 'anna', 'kitchen', '2026-03-11')

// The same allergen can give different results: горчица is accepted without codes if the athlete
// has had menus, but not without earlier menus, because the empty list of codes may then be
// incomplete.
it.each<[string, string[], string[], boolean, boolean]>([
  ['an allergen that the athlete may eat', ['рыба и рыбные продукты'], ['soy_free'], true, true],
  ['an allergen in no word list', ['горчица'], ['soy_free'], true, false],
  ['a known and an unknown allergen in one text', ['молоко/горчица'], ['soy_free'], true, false],
  ['egg white, which only the word list for meat contains', ['куриный белок'], ['egg_free'], true, false],
  ['an unknown allergen', ['горчица'], [], true, true],
  ['an unknown allergen', ['горчица'], [], false, false],
  ['a known allergen', ['рыба'], [], false, true],
])(
  'a copied dish with %s (%j, restrictions %j, earlier menus: %s) is confirmed: %s',
  (_name, allergens, codes, hasHadMenus, isConfirmed) => {
    const version = createRecipeVersion({ allergens: ['молоко', ...allergens] })
    const catalog = createRecipeCatalog(version)
    const [choice = null] = getVerifiedNutritionRecipeVersions(catalog)
    const id = draft.meals[0]?.items[0]?.id ?? ''
    // Choosing the recipe confirms the dish, so both flags are cleared first. The link to the
    // recipe version survives this, and `confirmUnchangedDishes` needs it to find the recipe.
    const copied = invalidateAllConfirmations(chooseCatalogRecipe(draft, id, choice))
    const restricted = { ...copied, kitchenRestrictionCodes: codes }
    const [meal] = confirmUnchangedDishes(restricted, catalog, hasHadMenus).meals
    expect(meal?.items).toMatchObject([{ allergensConfirmed: isConfirmed, recipeConfirmed: isConfirmed }])
  },
)
