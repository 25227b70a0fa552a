import { expect, it } from 'vitest'
import { createRecipeCatalog, createRecipeVersion } from '../../../../tests/recipes'
import {
  chooseCatalogRecipe,
  confirmUnchangedDishes,
  getVerifiedNutritionRecipeVersions,
} from './catalog-choice'
import { withdrawNutritionConfirmations } from './draft-confirmations'
import { createDefaultNutritionCoachDraft } from './order-draft'

const draft = createDefaultNutritionCoachDraft('new', 'anna', 'kitchen', '2026-03-11')

it.each<[string, string[], string[], boolean, boolean]>([
  ['what harms somebody else', ['рыба и рыбные продукты'], ['soy_free'], true, true],
  ['what no list knows', ['горчица'], ['soy_free'], true, false],
  ['the same beside what one knows', ['молоко/горчица'], ['soy_free'], true, false],
  ['an egg that is called like meat', ['куриный белок'], ['egg_free'], true, false],
  ['anything, for an athlete who may have it', ['горчица'], [], true, true],
  ['what no list knows, for one without menus', ['горчица'], [], false, false],
  ['what one knows, for one without menus', ['рыба'], [], false, true],
])('a copied dish with %s is confirmed or left to the coach', (_name, allergens, codes, hasMenus, isDone) => {
  const version = createRecipeVersion({ allergens: ['молоко', ...allergens] })
  const catalog = createRecipeCatalog(version)
  const [choice = null] = getVerifiedNutritionRecipeVersions(catalog)
  const id = draft.meals[0]?.items[0]?.id ?? ''
  const copied = withdrawNutritionConfirmations(chooseCatalogRecipe(draft, id, choice))
  const restricted = { ...copied, kitchenRestrictionCodes: codes }
  const [meal] = confirmUnchangedDishes(restricted, catalog, hasMenus).meals
  expect(meal?.items).toMatchObject([{ allergensConfirmed: isDone, recipeConfirmed: isDone }])
})
