/*
 * Checks that a recipe version written after a menu was planned still reaches the people who
 * handle that menu. The helpers at the end order the first version of a salad and then add
 * versions through requests made outside the open app, so the app has to discover them itself. The
 * first tests follow the warning to the cook and the coach. The template tests fill a week and
 * read the stored drafts to see which dishes are left unconfirmed.
 */
import { expect, it, vi } from 'vitest'
import type { NutritionOrder } from '../../src/types/nutrition'
import type {
  NutritionRecipe,
  NutritionRecipeCatalog,
  NutritionRecipeVersion,
} from '../../src/types/nutrition-recipe'
import type { NutritionWeekWorkspace } from '../../src/types/nutrition-week'
import { DISH, LUNCH, MENU } from '../team-at-table'
import { startApp, type TestApp } from './harness'

/** Timur cannot have fish, and has a salad for lunch whose recipe holds none: not in its first version. */
const WEDNESDAY = '2026-03-11'
/**
 * Has no method, because the helpers put GET or POST before it and add to the path.
 */
const CATALOG = '/nutrition/canteens/canteen-olimp/recipes'
const ACCEPT = 'POST /nutrition/orders/*/accept'
/**
 * The allergen with its reason, exactly as the app prints it. The tests look for this text in
 * several places.
 */
const NEWS = 'рыба (новая версия рецептуры)'

it('a menu that the kitchen has names the fish of the next version of a recipe, for coach and cook', async () => {
  const app = await startApp({ as: 'canteen' })
  const order = await planSalad(app)
  await app.elsewhere('coach', `POST /nutrition/orders/${order.id}/send`, { expectedVersion: 1 })
  await app.press('[data-screen=nutrition]')
  // The attribute starts with the order ID and a colon. The colon is part of the match, so that
  // order-1 would not also find order-10.
  const card = `[data-nutrition-canteen-order^="${order.id}:"]`
  const dish = app.text(`${card} .dish strong`)
  const warning = `Проверьте вручную: «${dish}» (${NEWS}) — Без рыбы`
  // The planned version has no fish, so there is nothing to warn about yet.
  expect(app.text(card)).not.toContain('Проверьте вручную')
  await addAllergen(app, 'рыба')
  // After a minute, accepting an order first asks for the recipes again. The test with the slow
  // network relies on the same wait.
  await app.wait(60_000)
  // Whoever accepts it has seen the fish.
  await app.press(`${card} [data-nutrition-accept]`)
  expect(app.text('[data-status-error]')).toContain(`${warning}. Заказ не принят`)
  expect(app.text(card)).toContain(warning)
  // The same button works now, because the warning has been on the screen since the first press.
  await app.press(`${card} [data-nutrition-accept]`)
  expect(app.text('[data-status-message]')).toBe('Заказ принят столовой.')
  expect(app.text(`${card} .dish`)).toContain(NEWS)

  // The dining hall has no network.
  await app.close()
  // Set while the app is closed, so it starts without a network and has to show the order and the
  // warning from what it stored.
  app.server.isConnected = false
  await app.open()
  await app.press('[data-screen=nutrition]')
  expect(app.text(`${card} .dish`)).toContain(NEWS)
})

it('no cook accepts a menu whose new fish came while the finger was down', async () => {
  const app = await startApp({ as: 'canteen' })
  // The soup brings a warning of its own that is visible from the start. It is needed for the last
  // check of this test.
  const order = await planSalad(app, [{ ...DISH, id: 'item-soup', name: 'Уха' }])
  await app.elsewhere('coach', `POST /nutrition/orders/${order.id}/send`, { expectedVersion: 1 })
  await app.press('[data-screen=nutrition]')
  await addAllergen(app, 'рыба')
  // With the 15 seconds below this makes 305 seconds, just over five minutes. The response is held
  // from second 290 on, so a reload at five minutes is caught.
  await app.wait(290_000)
  const { release } = app.server.hold('GET /nutrition/canteens/*/recipes')
  await app.wait(15_000)
  const button = app.find(`[data-nutrition-canteen-order^="${order.id}:"] [data-nutrition-accept]`)
  // There is no pointerup, so the finger stays on the button while the recipes arrive.
  button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  release()
  await app.settled()
  // The page must not change under the finger, so the new allergen is known to the app but not yet
  // visible.
  expect(app.text()).not.toContain(NEWS)
  // The click ends a press that began before the cook could see the warning, so it must not accept
  // the order.
  button.click()
  await app.settled()
  expect(app.server.seen(ACCEPT)).toEqual([])
  // The cook has read of the other dish.
  expect(app.text('[data-status-error]')).toMatch(/^Проверьте вручную: [^:]*новая версия[^:]*Заказ не принят/)
})

it('a kitchen with a slow network accepts a menu all the same', async () => {
  const app = await startApp({ as: 'canteen' })
  const order = await planSalad(app)
  await app.elsewhere('coach', `POST /nutrition/orders/${order.id}/send`, { expectedVersion: 1 })
  await app.press('[data-screen=nutrition]')
  await app.wait(60_000)
  // The response is never released, so the order can only be accepted if the app stops waiting for
  // it.
  app.server.hold('GET /nutrition/canteens/*/recipes')
  await app.press(`[data-nutrition-canteen-order^="${order.id}:"] [data-nutrition-accept]`)
  expect(app.server.seen(ACCEPT)).toEqual([])
  // The press itself sends nothing at first. Five seconds later the order is accepted exactly
  // once.
  await app.wait(5000)
  expect(app.server.seen(ACCEPT)).toHaveLength(1)
})

it('a coach is asked about the new fish before the menu leaves, and not about a version without another allergen', async () => {
  const app = await startApp({ as: 'coach' })
  // The coach always answers no, so the menu stays unsent and its warnings can be checked
  // afterwards.
  const ask = vi.fn(() => false)
  vi.stubGlobal('confirm', ask)
  await planSalad(app)
  // With null the new version has the same allergens as before, which must not be reported.
  await addAllergen(app, null)
  await openTimur(app)
  expect(app.text()).not.toContain('новая версия рецептуры')
  await addAllergen(app, 'рыба')
  await app.wait(60_000)
  await app.press('[data-nutrition-send]')
  // Compares the whole list of calls, so there was one question and no other.
  expect(ask.mock.calls).toEqual([[expect.stringContaining(`— ${NEWS}: спортсмену этого нельзя.`)]])
  expect(app.text('[data-nutrition-current-version] .note.is-warning')).toContain(NEWS)
  // The dish keeps its planned version v1. The allergen of the newer version is only added to the
  // text.
  expect(app.text('[data-nutrition-item-recipe]')).toContain(`v1 · ${NEWS}`)
  expect(app.text('[data-nutrition-item-warnings]')).toContain(NEWS)
})

it('a template leaves the coach only the dishes that somebody has to look at', async () => {
  const app = await startApp({ as: 'coach' })
  vi.stubGlobal('confirm', () => true)
  await planSalad(app)
  await openTimur(app)
  const fish = ['Треска, запечённая с овощами', 'Уха']
  expect(await fillWeek(app)).toEqual(fish)
  // What the catalog says of a dish cannot be changed: another one is to be chosen.
  await app.press('[data-nutrition-week-save]')
  expect(document.activeElement?.matches('[data-nutrition-catalog-recipe]')).toBe(true)
  await app.press('[data-nutrition-week-copy]')
  expect(app.text('[data-nutrition-week-dirty]')).toBe('Изменено дней: 7')
  // Copying the week confirms nothing. Both weeks are read, but each name is listed once, so the
  // result is the same.
  expect(listDishesToCheck(app)).toEqual(fish)
  // Nobody has verified the next version yet, and its cook may cook by it all the same.
  const { name } = await writeNextVersion(app, null)
  expect(await fillWeek(app)).toContain(name)
})

it('a template leaves the coach what no list knows, for an athlete who has had no menu, and nothing else', async () => {
  const app = await startApp({ as: 'coach' })
  vi.stubGlobal('confirm', () => true)
  const { allergens, id, name, recipeId, version } = await addAllergen(app, 'горчица')
  // Builds the texts that refer to a catalog recipe. Version 2, for example, becomes “v2”.
  const recipe = { recipeReference: `catalog:${recipeId}`, recipeVersion: `v${version}` }
  const dish = { ...DISH, ...recipe, allergens, catalogRecipeVersionId: id, name }
  const days = [{ dayOffset: 0, menu: { meals: [{ ...LUNCH, items: [dish] }] } }]
  const input = { name: 'С горчицей', canteenId: 'canteen-olimp', days }
  const answer = await app.elsewhere('coach', 'POST /nutrition/weekly-templates', input)
  const { template } = answer as { template: { id: string } }
  // No menu is planned first, unlike in the test before. The fish dishes are then missing from the
  // expected list of the usual week.
  await openTimur(app)
  expect(await fillWeek(app, template.id)).toEqual([name])
  // The usual week has the version before.
  expect(await fillWeek(app)).toEqual([name])
})

/** Gives back which dishes are left to look at. */
async function fillWeek(app: TestApp, template = 'template-olimp-1'): Promise<string[]> {
  // The order is fixed: the section has to be open before a template can be chosen, and the choice
  // comes before it is applied.
  await app.press('[data-nutrition-view=week]')
  await app.fill('[data-nutrition-template-select]', template)
  await app.press('[data-nutrition-template-apply]')
  return listDishesToCheck(app)
}

/** Those of the catalog, in all weeks that stand on the phone. */
function listDishesToCheck(app: TestApp): string[] {
  const key = 'kaldrin.mobile.nutritionWeeks.v1.user-trener'
  // If nothing is stored, both fallbacks lead to an empty list instead of an error.
  const { workspaces = [] } = app.stored<{ workspaces: NutritionWeekWorkspace[] }>(key) ?? {}
  const drafts = workspaces.flatMap(week => Object.values(week.drafts))
  // Checked on every call: a template may confirm single dishes, but never the menu of a day as a
  // whole.
  expect(drafts.some(draft => draft.allergensConfirmed || draft.recipesConfirmed)).toBe(false)
  const dishes = drafts.flatMap(({ meals }) => meals.flatMap(({ items }) => items))
  // A dish needs both confirmations, so one missing is enough to list it.
  const toCheck = dishes.filter(dish => !dish.recipeConfirmed || !dish.allergensConfirmed)
  const names = toCheck.filter(dish => dish.catalogRecipeVersionId).map(({ name }) => name)
  // A dish can appear on several days. The set removes the repeats, and sorting makes the list
  // comparable with a fixed one.
  return [...new Set(names)].sort()
}

async function openTimur(app: TestApp): Promise<void> {
  await app.press('[data-screen=nutrition]')
  await app.fill('[data-athlete-select]', 'athlete-timur')
}

/**
 * Searches by the first version, which stays the same when versions are added. Later calls
 * therefore find the same recipe, with its current list of versions.
 */
async function findSalad(app: TestApp): Promise<NutritionRecipe> {
  const { recipes } = (await app.elsewhere('coach', `GET ${CATALOG}`)) as NutritionRecipeCatalog
  const salad = recipes.find(
    ({ versions: [first] }) => first?.status === 'verified' && !first.allergens.length,
  )
  if (!salad) throw new Error('The demo team has no salad')
  return salad
}

/**
 * Every dish of the lunch gets the first version of the salad, and the other dishes follow
 * unchanged. The order is created but not sent.
 */
async function planSalad(app: TestApp, others: object[] = []): Promise<NutritionOrder> {
  const [version] = (await findSalad(app)).versions
  const items = LUNCH.items.map(item => ({ ...item, catalogRecipeVersionId: version?.id }))
  const { order } = (await app.elsewhere('coach', 'POST /nutrition/orders', {
    ...MENU,
    menu: { meals: [{ ...LUNCH, items: [...items, ...others] }] },
    athleteId: 'athlete-timur',
    canteenId: 'canteen-olimp',
    serviceDate: WEDNESDAY,
  })) as { order: NutritionOrder }
  return order
}

/**
 * The canteen writes the version and the coach verifies it, so two roles are needed. The returned
 * version is the one from before the verification.
 */
async function addAllergen(app: TestApp, allergen: string | null): Promise<NutritionRecipeVersion> {
  const next = await writeNextVersion(app, allergen)
  const place = `POST ${CATALOG}/${next.recipeId}/versions/${next.id}/verify`
  await app.elsewhere('coach', place, { expectedVersion: next.version })
  return next
}

/**
 * Copies the newest version, so allergens add up over several calls. The expected version is the
 * number of existing ones: with one version it is 1, and the new one comes last.
 */
async function writeNextVersion(app: TestApp, allergen: string | null): Promise<NutritionRecipeVersion> {
  const { id, versions } = await findSalad(app)
  const newest = versions.at(-1)
  const draft = { ...newest, allergens: [...(newest?.allergens ?? []), ...(allergen ? [allergen] : [])] }
  const body = { draft, expectedVersion: versions.length }
  const { recipe } = (await app.elsewhere('canteen', `POST ${CATALOG}/${id}/versions`, body)) as {
    recipe: NutritionRecipe
  }
  const next = recipe.versions.at(-1)
  if (!next) throw new Error('The recipe has no versions')
  return next
}
