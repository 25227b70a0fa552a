/*
 * Follows a recipe from draft to retirement and shows what it changes elsewhere: in the dishes of
 * a menu, in the checks before sending and accepting, and in the comparison with the daily target.
 * The tests rely on the ID pattern of versions, the recipe ID followed by `-v1`, `-v2` and so on,
 * to build paths without reading the versions first.
 */
import { beforeEach, expect, it } from 'vitest'
import { isNutritionRecipeSelectionSnapshot } from '../../../src/lib/nutrition/recipes/recipe-selection'
import { normalizeNutritionRecipeCatalog } from '../../../src/lib/nutrition/recipes/recipe-type-guards'
import { createRecipeVersion } from '../../../tests/recipes'
import { DAY, DISH, LUNCH, MENU, ORDER, TeamAtTable } from '../../../tests/team-at-table'

const CATALOG = 'canteens/canteen-olimp/recipes'
/** Buckwheat with milk: 250 kcal in 100 g. The amount of fiber is unknown. */
const RECIPE = createRecipeVersion()

let team: TeamAtTable
beforeEach(() => {
  team = new TeamAtTable()
})

it('lets the canteen write a recipe, and coaches verify, change and retire it', async () => {
  const { recipe, capabilities } = (await team.ask('stolovaya', CATALOG, RECIPE)).body
  expect(capabilities).toEqual({ canCreateDraft: true, canVerify: false, canRetire: false })
  // An empty `path` adds a version, and a path such as `/<version ID>/verify` acts on an existing
  // one.
  const change = async (path: string, expectedVersion: number, body = {}) =>
    (await team.ask('trener', `${CATALOG}/${recipe.id}/versions${path}`, { ...body, expectedVersion })).status
  const calculate = (grams: number) =>
    team.ask('stolovaya', `${CATALOG}/${recipe.id}/versions/${recipe.id}-v1/calculate-portion`, {
      portionGrams: grams,
    })

  // A draft can't be used for a portion yet.
  expect((await calculate(150)).status).toBe(409)
  expect([await change(`/${recipe.id}-v1/verify`, 1), await change(`/${recipe.id}-v1/verify`, 1)]).toEqual([
    200, 409,
  ])
  const { selection } = (await calculate(150)).body
  expect(isNutritionRecipeSelectionSnapshot(selection)).toBe(true)
  // 250 kcal in 100 g gives 250 × 1.5 = 375 kcal in 150 g. The unknown fiber stays null and
  // doesn't become 0.
  expect(selection.portion.nutrients).toMatchObject({ energyKcal: 375, fiberG: null })

  const withoutAllergens = { draft: { ...RECIPE, allergens: [] } }
  // The first request creates version 2, so repeating it with version 1 is outdated.
  expect([await change('', 1, withoutAllergens), await change('', 1, withoutAllergens)]).toEqual([200, 409])
  // `expectedVersion` names the newest version of the recipe, so it is 2 even when version 1 is
  // retired. Version 2 lacks the allergens and can't be verified.
  expect([await change(`/${recipe.id}-v2/verify`, 2), await change(`/${recipe.id}-v1/retire`, 2)]).toEqual([
    400, 200,
  ])

  // Passes the response through the normalizer of the shared library, so the test also fails if
  // the catalog has a shape that it rejects.
  const catalog = normalizeNutritionRecipeCatalog((await team.ask('admin', CATALOG)).body, 'canteen-olimp')
  const stored = catalog?.recipes.find(({ id }) => id === recipe.id)
  expect(stored?.versions.map(({ status }) => status)).toEqual(['retired', 'draft'])
  expect((await team.ask('stolovaya', 'canteens/another/recipes')).status).toBe(404)
})

it('refuses to verify a recipe that lacks an allergen of its ingredients, and names the allergen', async () => {
  const { recipe } = (await team.ask('trener', CATALOG, { ...RECIPE, allergens: [] })).body
  const path = `${CATALOG}/${recipe.id}/versions/${recipe.id}-v1/verify`
  const { body, status } = await team.ask('trener', path, { expectedVersion: 1 })
  expect([status, body.message]).toEqual([
    400,
    'В поле «Все аллергены» нет того, что есть в ингредиентах: Молоко.',
  ])
})

it('takes the name and the allergens of a dish from its recipe, and refuses the menu once the recipe is retired', async () => {
  const versionId = await verifyRecipe()
  // The name and the empty allergens are wrong on purpose. The recipe must win over both.
  const dish = { ...DISH, name: 'Каша', allergens: [], catalogRecipeVersionId: versionId }
  const menu = { ...MENU, menu: { meals: [{ ...LUNCH, items: [dish] }] } }
  const dairyFreeOrder = { ...ORDER, ...menu, kitchenRestrictionCodes: ['dairy_free'] }
  // The dish declares no allergens, so the refusal shows that the milk in the recipe is what
  // counts.
  expect((await team.ask('trener', 'orders', dairyFreeOrder)).status).toBe(400)

  const orderId = await team.createOrder({ ...ORDER, ...menu })
  await team.sendMenu(orderId, 1, menu)
  const [card] = (await team.readDay('stolovaya', 'canteen')).orders
  expect(card?.meals[0]?.items).toMatchObject([{ name: 'Гречка с грибами', allergens: ['молоко'] }])

  // The route needs the recipe ID as well, which is the version ID without `-v1`.
  await team.ask('trener', `${CATALOG}/${versionId.replace(/-v1$/, '')}/versions/${versionId}/retire`, {
    expectedVersion: 1,
  })
  const refused = {
    status: 409,
    body: { message: expect.stringMatching(/^Рецептура выведена из использования/) },
  }
  // The recipe was valid when the menu was sent. Accepting checks it again.
  expect(await team.ask('stolovaya', `orders/${orderId}/accept`, { expectedVersion: 2 })).toMatchObject(
    refused,
  )
  // Writing version 3 with the retired recipe works, and sending it is what fails.
  await team.ask('trener', `orders/${orderId}/versions`, { ...menu, expectedVersion: 2 })
  expect(await team.ask('trener', `orders/${orderId}/send`, { expectedVersion: 3 })).toMatchObject(refused)
})

it('compares the planned and the eaten nutrients with the target of the menu', async () => {
  const values = { energyKcal: 3000, proteinG: 150, carbohydrateG: 400, fatG: 80 }
  const draft = { athleteId: ORDER.athleteId, targetDate: DAY, dayContext: 'other', values }
  const { target } = (await team.ask('trener', 'daily-targets', draft)).body
  // Published before the order is created, because the order refers to this version of the target.
  await team.ask('trener', `daily-targets/${target.id}/versions/${target.id}-v1/publish`, {
    expectedVersion: 1,
  })

  const fromCatalog = {
    ...DISH,
    id: 'item-1',
    portionGrams: 150,
    catalogRecipeVersionId: await verifyRecipe(),
  }
  // This dish has no `catalogRecipeVersionId`, so its nutrients are unknown and the planned total
  // can't be exact.
  const dinner = { ...LUNCH, id: 'meal-dinner', items: [{ ...DISH, id: 'item-2' }] }
  const menu = { ...MENU, menu: { meals: [{ ...LUNCH, items: [fromCatalog] }, dinner] } }
  const orderId = await team.createOrder({ ...ORDER, ...menu, dailyTargetVersionId: `${target.id}-v1` })
  const fetchEnergy = async () => {
    const { comparison } = (await team.readDay('artyom', 'athlete')).dailyTarget ?? {}
    return comparison && [comparison.planned, comparison.actual].map(sum => sum.nutrients.energyKcal)
  }

  await team.sendMenu(orderId, 1, menu)
  // There is no comparison while the menu is only sent and not accepted.
  expect(await fetchEnergy()).toBeNull()
  await team.ask('stolovaya', `orders/${orderId}/accept`, { expectedVersion: 2 })
  await team.ask('stolovaya', `orders/${orderId}/meals/${LUNCH.id}/issue`, { expectedVersion: 2 })
  await team.ask('artyom', `orders/${orderId}/meals/${LUNCH.id}/intake`, {
    expectedVersion: 2,
    status: 'full',
  })
  // 150 g of the recipe have 375 kcal. The dinner has no recipe, and it has not been eaten yet.
  expect(await fetchEnergy()).toEqual([
    { exactValue: null, knownSubtotal: 375, unknownSourceCount: 1 },
    { exactValue: 375, knownSubtotal: 375, unknownSourceCount: 0 },
  ])
})

/**
 * Creates a recipe as a coach, verifies it and returns the ID of its first version, ready to be
 * used in a dish.
 */
async function verifyRecipe(): Promise<string> {
  const { recipe } = (await team.ask('trener', CATALOG, RECIPE)).body
  const versionId = `${recipe.id}-v1`
  await team.ask('trener', `${CATALOG}/${recipe.id}/versions/${versionId}/verify`, { expectedVersion: 1 })
  return versionId
}
