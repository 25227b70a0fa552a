/*
 * Follows a recipe that gets a new version after a menu with its first version was planned. Orders
 * and recipe versions are created by requests outside the open app, which then has to notice them
 * by a wait, a refresh or a press. The canteen tests cover when an order may be accepted, and the
 * coach tests cover the question before sending and the dishes that a template leaves unconfirmed.
 * The helpers build on each other: finding the salad comes first, then planning it or writing its
 * next version.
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

/**
 * Timur must not eat fish. He has a salad for lunch. The first version of its recipe has no fish, a later one
 * may.
 */
const WEDNESDAY = '2026-03-11'
/**
 * Only the path, because the helpers use it with both GET and POST.
 */
const CATALOG = '/nutrition/canteens/canteen-olimp/recipes'
const ACCEPT = 'POST /nutrition/orders/*/accept'
/**
 * The app prints the allergen together with the reason for the warning. The tests search the page
 * for this exact text.
 */
const NEW_ALLERGEN = 'рыба (новая версия рецептуры)'

it('warns the canteen about an allergen of a new recipe version before it accepts an order', async () => {
  const app = await startApp({ as: 'canteen' })
  const order = await planSalad(app)
  await app.elsewhere('coach', `POST /nutrition/orders/${order.id}/send`, { expectedVersion: 1 })
  await app.press('[data-screen=nutrition]')
  // The value begins with the order ID and a colon. Including the colon keeps a longer ID with the
  // same beginning from matching.
  const card = `[data-nutrition-canteen-order^="${order.id}:"]`
  // The name is read from the page, so the expected warning doesn't depend on the test data.
  const dish = app.text(`${card} .dish strong`)
  const warning = `Проверьте вручную: «${dish}» (${NEW_ALLERGEN}) — Без рыбы`
  // Shows that the warning below comes from the new version and was not there from the start.
  expect(app.text(card)).not.toContain('Проверьте вручную')

  await addAllergen(app, 'рыба')
  // The recipes are old enough after a minute for the app to request them again when the cook taps
  // the button.
  await app.wait(60_000)
  // The first tap only shows the warning.
  await app.press(`${card} [data-nutrition-accept]`)
  expect(app.text('[data-status-error]')).toContain(`${warning}. Заказ не принят`)
  expect(app.text(card)).toContain(warning)

  // The warning is visible by now, so the second tap accepts the order. The card must still show
  // the allergen after that.
  await app.press(`${card} [data-nutrition-accept]`)
  expect(app.text('[data-status-message]')).toBe('Заказ принят столовой.')
  expect(app.text(`${card} .dish`)).toContain(NEW_ALLERGEN)

  await app.close()
  // The connection is cut before the app opens again. Whatever the card shows now was stored on
  // the device.
  app.server.isConnected = false
  await app.open()
  await app.press('[data-screen=nutrition]')
  expect(app.text(`${card} .dish`)).toContain(NEW_ALLERGEN)
})

it('loads the latest recipes when the cook refreshes the orders or the recipes', async () => {
  const app = await startApp({ as: 'canteen' })
  const order = await planSalad(app)
  await app.elsewhere('coach', `POST /nutrition/orders/${order.id}/send`, { expectedVersion: 1 })
  await app.press('[data-screen=nutrition]')
  await addAllergen(app, 'рыба')
  // There is no wait before this press, so the new version can only come from the refresh itself.
  await app.press('[data-refresh]')
  expect(app.text(`[data-nutrition-canteen-order^="${order.id}:"]`)).toContain(NEW_ALLERGEN)

  await app.press('[data-nutrition-view=recipes]')
  // This version builds on the previous one and has both allergens. Its number is taken from the
  // response, so the check holds for any number of earlier versions.
  const { recipeId, version } = await addAllergen(app, 'горчица')
  await app.press('[data-refresh]')
  expect(app.text(`[data-nutrition-recipe="${recipeId}"]`)).toContain(`Последняя версия ${version}`)
})

it('does not accept an order if a new allergen arrives while the finger is on the button', async () => {
  const app = await startApp({ as: 'canteen' })
  // The soup causes a warning without any new version. This lets the last line check that only the
  // new warning is reported.
  const order = await planSalad(app, [{ ...DISH, id: 'item-soup', name: 'Уха' }])
  await app.elsewhere('coach', `POST /nutrition/orders/${order.id}/send`, { expectedVersion: 1 })
  await app.press('[data-screen=nutrition]')
  await addAllergen(app, 'рыба')
  // 290 and 15 seconds make 305, a little more than five minutes. The hold starts in between, so
  // it catches a reload that is due after five minutes.
  await app.wait(290_000)
  const { release } = app.server.hold('GET /nutrition/canteens/*/recipes')
  await app.wait(15_000)
  const button = app.find(`[data-nutrition-canteen-order^="${order.id}:"] [data-nutrition-accept]`)
  // Only the start of the touch is sent. The response then arrives before the click that would end
  // it.
  button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  release()
  await app.settled()
  // The app has the recipes but must not redraw the card during the touch, or the button could
  // move under the finger.
  expect(app.text()).not.toContain(NEW_ALLERGEN)

  // The cook could not have read the new warning before this click, so it has to show the warning
  // and send nothing.
  button.click()
  await app.settled()
  expect(app.server.seen(ACCEPT)).toEqual([])
  // The message doesn't repeat the warning about the soup, which was visible before.
  expect(app.text('[data-status-error]')).toMatch(/^Проверьте вручную: [^:]*новая версия[^:]*Заказ не принят/)
})

it('accepts an order after five seconds if the recipes have not been loaded by then', async () => {
  const app = await startApp({ as: 'canteen' })
  const order = await planSalad(app)
  await app.elsewhere('coach', `POST /nutrition/orders/${order.id}/send`, { expectedVersion: 1 })
  await app.press('[data-screen=nutrition]')
  await app.wait(60_000)
  // This response is never released. A cook with a slow network must not be blocked by it forever.
  app.server.hold('GET /nutrition/canteens/*/recipes')
  await app.press(`[data-nutrition-canteen-order^="${order.id}:"] [data-nutrition-accept]`)
  // Right after the tap the app is still waiting for the recipes. The order goes out when the 5000
  // ms are over, and only once.
  expect(app.server.seen(ACCEPT)).toEqual([])

  await app.wait(5000)
  expect(app.server.seen(ACCEPT)).toHaveLength(1)
})

it('asks the coach before a menu is sent if a new recipe version has a forbidden allergen', async () => {
  const app = await startApp({ as: 'coach' })
  // The answer is no, so the order isn't sent and the page still shows the current version with
  // its warnings.
  const confirm = vi.fn(() => false)
  vi.stubGlobal('confirm', confirm)
  await planSalad(app)
  // A new version without a new allergen. It must not cause a warning, which the next check
  // confirms.
  await addAllergen(app, null)
  await openTimur(app)
  expect(app.text()).not.toContain('новая версия рецептуры')

  await addAllergen(app, 'рыба')
  await app.wait(60_000)
  await app.press('[data-nutrition-send]')
  // The list of calls has one entry, so the coach is asked once.
  expect(confirm.mock.calls).toEqual([
    [expect.stringContaining(`— ${NEW_ALLERGEN}: спортсмену этого нельзя.`)],
  ])
  expect(app.text('[data-nutrition-current-version] .note.is-warning')).toContain(NEW_ALLERGEN)
  // The menu still refers to version 1 of the recipe, and the new allergen is shown next to it.
  expect(app.text('[data-nutrition-item-recipe]')).toContain(`v1 · ${NEW_ALLERGEN}`)
  expect(app.text('[data-nutrition-item-warnings]')).toContain(NEW_ALLERGEN)
})

it('leaves only the dishes that need a check unconfirmed when a template fills the week', async () => {
  const app = await startApp({ as: 'coach' })
  vi.stubGlobal('confirm', () => true)
  await planSalad(app)
  await openTimur(app)
  // In sorted order, because the helper returns the names that way.
  const fish = ['Треска, запечённая с овощами', 'Уха']
  expect(await fillWeek(app)).toEqual(fish)

  // The focus is on the list of recipes, because the coach can only replace a dish of the catalog, not change
  // it.
  await app.press('[data-nutrition-week-save]')
  // Saving is refused while dishes are unconfirmed, and the focus moves to the place where the
  // coach can act.
  expect(document.activeElement?.matches('[data-nutrition-catalog-recipe]')).toBe(true)

  await app.press('[data-nutrition-week-copy]')
  expect(app.text('[data-nutrition-week-dirty]')).toBe('Изменено дней: 7')
  // The copied week has the same unconfirmed dishes. Names are listed once across all weeks, so
  // the list doesn't grow.
  expect(listUnconfirmedDishes(app)).toEqual(fish)
  // A new version of a recipe needs a check even if nobody has verified it yet: the cook may already use it.
  const { name } = await writeNextVersion(app, null)
  // The fish dishes are still in the list, so this only checks that the salad has joined them.
  expect(await fillWeek(app)).toContain(name)
})

it('leaves a dish of a template unconfirmed if no restriction covers its allergen', async () => {
  const app = await startApp({ as: 'coach' })
  vi.stubGlobal('confirm', () => true)
  // The new version is also the latest one, so the dish in the template isn't outdated. Only its
  // allergen can keep it unconfirmed.
  const { allergens, id, name, recipeId, version } = await addAllergen(app, 'горчица')
  // The form in which a menu refers to a recipe of the catalog, for example “v2” for version 2.
  const recipe = { recipeReference: `catalog:${recipeId}`, recipeVersion: `v${version}` }
  const dish = { ...DISH, ...recipe, allergens, catalogRecipeVersionId: id, name }
  // The template fills a single day with a single dish, so the expected list has one name.
  const days = [{ dayOffset: 0, menu: { meals: [{ ...LUNCH, items: [dish] }] } }]
  const input = { name: 'С горчицей', canteenId: 'canteen-olimp', days }
  const answer = await app.elsewhere('coach', 'POST /nutrition/weekly-templates', input)
  const { template } = answer as { template: { id: string } }
  await openTimur(app)

  expect(await fillWeek(app, template.id)).toEqual([name])
  // The standard template has an older version of the same recipe.
  expect(await fillWeek(app)).toEqual([name])
})

/** Fills the week from a template. Returns the dishes that are not confirmed. */
async function fillWeek(app: TestApp, template = 'template-olimp-1'): Promise<string[]> {
  // The section must be open before its fields can be used, and the template is applied only after
  // it has been chosen.
  await app.press('[data-nutrition-view=week]')
  await app.fill('[data-nutrition-template-select]', template)
  await app.press('[data-nutrition-template-apply]')
  return listUnconfirmedDishes(app)
}

/** Returns the unconfirmed dishes with a catalog recipe, from all stored weeks. */
function listUnconfirmedDishes(app: TestApp): string[] {
  const key = 'kaldrin.mobile.nutritionWeeks.v1.user-trener'
  // Nothing stored and a stored value without weeks both give an empty list.
  const { workspaces = [] } = app.stored<{ workspaces: NutritionWeekWorkspace[] }>(key) ?? {}
  const drafts = workspaces.flatMap(week => Object.values(week.drafts))
  // The confirmations of a whole day are left to the coach, even if the template has confirmed
  // each dish. Every test that reads the list checks this too.
  expect(drafts.some(draft => draft.allergensConfirmed || draft.recipesConfirmed)).toBe(false)
  const dishes = drafts.flatMap(({ meals }) => meals.flatMap(({ items }) => items))
  // One missing confirmation is enough, for the recipe or for the allergens.
  const unconfirmed = dishes.filter(dish => !dish.recipeConfirmed || !dish.allergensConfirmed)
  const names = unconfirmed.filter(dish => dish.catalogRecipeVersionId).map(({ name }) => name)
  // The same dish can stand on several days, so repeats are removed. The sorted result can be
  // compared with a fixed list.
  return [...new Set(names)].sort()
}

async function openTimur(app: TestApp): Promise<void> {
  await app.press('[data-screen=nutrition]')
  await app.fill('[data-athlete-select]', 'athlete-timur')
}

/** Returns the recipe whose first version is verified and has no allergens. */
async function findSalad(app: TestApp): Promise<NutritionRecipe> {
  // Loads the catalog on every call, so the result includes versions that were added in the
  // meantime.
  const { recipes } = (await app.elsewhere('coach', `GET ${CATALOG}`)) as NutritionRecipeCatalog
  const salad = recipes.find(
    ({ versions: [first] }) => first?.status === 'verified' && !first.allergens.length,
  )
  // Stops with a clear message if the test data no longer has such a recipe.
  if (!salad) throw new Error('The demo team has no salad')
  return salad
}

/** Creates an order for Timur with the first version of the salad and other dishes. */
async function planSalad(app: TestApp, others: object[] = []): Promise<NutritionOrder> {
  // The first version is used even if newer ones exist. That is what makes a later version news
  // for this order.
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

/** Saves and verifies a new version of the salad. With null, it has the same allergens as before. */
async function addAllergen(app: TestApp, allergen: string | null): Promise<NutritionRecipeVersion> {
  // The canteen writes and the coach verifies, in this order, because the second request needs the
  // ID from the first.
  const next = await writeNextVersion(app, allergen)
  const place = `POST ${CATALOG}/${next.recipeId}/versions/${next.id}/verify`
  await app.elsewhere('coach', place, { expectedVersion: next.version })
  return next
}

/** Saves a new version of the salad without verifying it. */
async function writeNextVersion(app: TestApp, allergen: string | null): Promise<NutritionRecipeVersion> {
  const { id, versions } = await findSalad(app)
  const newest = versions.at(-1)
  // Starts from the newest version and keeps its allergens. Calls with “рыба” and then “горчица”
  // lead to a version with both.
  const draft = { ...newest, allergens: [...(newest?.allergens ?? []), ...(allergen ? [allergen] : [])] }
  // The number of known versions is the number of the newest one. With two versions the request
  // expects 2.
  const body = { draft, expectedVersion: versions.length }
  const { recipe } = (await app.elsewhere('canteen', `POST ${CATALOG}/${id}/versions`, body)) as {
    recipe: NutritionRecipe
  }
  // New versions are added at the end, so the last one is the version that was just saved.
  const next = recipe.versions.at(-1)
  if (!next) throw new Error('The recipe has no versions')
  return next
}
