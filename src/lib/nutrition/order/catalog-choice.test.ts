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

it.each<[string, string[], string[], boolean]>([
  ['what harms somebody else', ['рыба и рыбные продукты'], ['soy_free'], true],
  ['what no list knows', ['горчица'], ['soy_free'], false],
  ['the same beside what one knows', ['молоко/горчица'], ['soy_free'], false],
  ['an egg that is called like meat', ['куриный белок'], ['egg_free'], false],
  ['anything, for an athlete who may have it', ['горчица'], [], true],
])('a copied dish with %s is confirmed or left to the coach', (_name, allergens, codes, isConfirmed) => {
  const version = createRecipeVersion({ allergens: ['молоко', ...allergens] })
  const catalog = createRecipeCatalog(version)
  const [choice = null] = getVerifiedNutritionRecipeVersions(catalog)
  const id = draft.meals[0]?.items[0]?.id ?? ''
  const copied = withdrawNutritionConfirmations(chooseCatalogRecipe(draft, id, choice))
  const [meal] = confirmUnchangedDishes(copied, catalog, codes).meals
  expect(meal?.items).toMatchObject([{ allergensConfirmed: isConfirmed, recipeConfirmed: isConfirmed }])
})
