/*
 * Checks that a dish with a retired recipe version is reported for a sent or draft menu, but not
 * for an accepted one.
 */
import { expect, it } from 'vitest'
import type { NutritionOrderVersion } from '../../../types/nutrition'
import type { NutritionRecipeCatalog } from '../../../types/nutrition-recipe'
import { listDishesWithRetiredRecipe } from './retired-recipes'

const catalog = {
  recipes: [
    {
      versions: [
        { id: 'soup-1', status: 'retired' },
        { id: 'soup-2', status: 'verified' },
      ],
    },
  ],
} as unknown as NutritionRecipeCatalog

it.each([
  ['sent', ['Суп']],
  ['draft', ['Суп']],
  ['accepted', []],
])('in a menu with the status "%s", the dishes with a retired recipe are %j', (status, dishes) => {
  // Only the first dish may be reported: the others name a verified version, no version at all,
  // and one that the catalog doesn't contain.
  const items = [
    { name: 'Суп', catalogRecipeVersionId: 'soup-1' },
    { name: 'Борщ', catalogRecipeVersionId: 'soup-2' },
    { name: 'Чай' },
    { name: 'Рис', catalogRecipeVersionId: 'unknown' },
  ]
  const version = { menu: { meals: [{ items }] }, status } as unknown as NutritionOrderVersion
  expect(listDishesWithRetiredRecipe(catalog, version)).toEqual(dishes)
})
