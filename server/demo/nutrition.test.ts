/*
 * Fills a new server with the nutrition data and checks the saved orders against the app's own
 * restriction and recipe code. The clock stands at noon, so the result doesn't depend on when the
 * test runs.
 */
import { expect, it } from 'vitest'
import { getVerifiedNutritionRecipeVersions } from '../../src/lib/nutrition/order/catalog-choice'
import { normalizeNutritionRecipeCatalog } from '../../src/lib/nutrition/recipes/recipe-type-guards'
import { getNutritionRestrictionWarnings } from '../../src/lib/nutrition/safety/restriction-warnings'
import { openDatabase } from '../database'
import { listRecipes, withCatalogRecipes } from '../nutrition/recipe'
import { Server } from '../server'
import { saveMenusAndTargets } from './nutrition'
import { CANTEEN_ID } from './people'

const ALL_CAPABILITIES = { canCreateDraft: true, canVerify: true, canRetire: true }

it('creates menus that match the recipe catalog and the restrictions of each athlete', () => {
  const server = new Server(
    openDatabase(),
    () => new Date('2026-03-11T12:00:00'),
    () => {},
  )
  saveMenusAndTargets(server)
  // Takes every version of each order, including one that a newer version has followed.
  const menus = server.records.list('nutrition-order').flatMap(order => order.versions)
  const warnings = menus.flatMap(({ kitchenRestrictionCodes, menu }) =>
    menu.meals
      .flatMap(meal => meal.items)
      .flatMap(dish => getNutritionRestrictionWarnings(kitchenRestrictionCodes, dish.name, dish.allergens)),
  )
  // Makes sure that a restricted menu is among the orders. Without one, the check for warnings
  // could pass without proving much.
  expect(menus.flatMap(menu => menu.kitchenRestrictionCodes)).toContain('fish_free')
  expect([...new Set(warnings)]).toEqual([])

  // The menus must already carry the catalog's recipe data, so applying the catalog again changes
  // nothing.
  for (const { menu } of menus) expect(withCatalogRecipes(server.records, CANTEEN_ID, menu)).toEqual(menu)
  const recipes = listRecipes(server.records, CANTEEN_ID)
  const catalog = { canteenId: CANTEEN_ID, recipes, capabilities: ALL_CAPABILITIES }
  expect(normalizeNutritionRecipeCatalog(catalog, CANTEEN_ID)).toEqual(catalog)
  // One recipe is a draft and one is retired.
  expect(getVerifiedNutritionRecipeVersions(catalog).length).toBe(recipes.length - 2)
})
