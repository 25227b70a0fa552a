/*
 * Drives the recipe editor through the whole app, from typing and saving to sign-out, restart and
 * retiring a recipe. Each test starts its own app, reaches the recipe list through openRecipes and
 * then works on elements found by their data attributes. A restart is app.close followed by
 * app.open; whatever the editor shows afterwards has outlived the closed app. The fake server
 * behind app.server can drop the session or lose an answer, and it keeps the requests it has seen
 * for later checks.
 */
import { expect, it, vi } from 'vitest'
import { startApp, type TestApp } from './harness'

const EDITOR = '[data-nutrition-recipe-editor]'
const NAME = `${EDITOR} [data-recipe-field=name]`
const CREATE = 'POST /nutrition/canteens/*/recipes'

it('restores a half-typed recipe after a restart', async () => {
  const app = await startApp({ as: 'canteen' })
  await openRecipes(app)
  await app.press('[data-nutrition-recipe-new]')
  await app.fill(NAME, 'Плов')
  // The field is for grams, but "2 кг" is not a plain number. The draft has to keep the raw text,
  // not a parsed amount.
  await app.fill(`${EDITOR} [data-ingredient-field=amountGrams]`, '2 кг')
  await app.close()
  await app.open()
  await openRecipes(app)

  expect(app.find(NAME)).toMatchObject({ value: 'Плов' })
  expect(app.find(`${EDITOR} [data-ingredient-field=amountGrams]`)).toMatchObject({ value: '2 кг' })
})

it('lets the cook save a half-typed recipe after signing in again', async () => {
  const app = await startApp({ as: 'canteen' })
  await openRecipes(app)
  await app.press('[data-nutrition-recipe-new]')
  await app.fill(NAME, 'Плов')
  // Emptying the cookie ends the session without telling the app, which finds out with the refresh
  // on the next line.
  app.server.cookie = ''
  await app.press('[data-refresh]')
  expect(app.find(`${EDITOR} .primary-action`)).toMatchObject({ disabled: true })

  await app.press('[data-sign-in-open]')
  await app.fill('[data-login-form] [name=email]', app.user?.email ?? '')
  await app.fill('[data-login-form] [name=password]', 'demo')
  await app.press('[data-login-form] [type=submit]')
  expect(app.find(NAME)).toMatchObject({ value: 'Плов' })
  expect(app.find(`${EDITOR} .primary-action`)).toMatchObject({ disabled: false })
  expect(app.text()).not.toContain('Сессия истекла')
})

it('asks before a sign-out deletes an unsaved recipe', async () => {
  const app = await startApp({ as: 'canteen' })
  await openRecipes(app)
  await app.press('[data-nutrition-recipe-new]')
  await app.fill(NAME, 'Плов')
  const confirm = vi.fn(() => true)
  vi.stubGlobal('confirm', confirm)
  await app.press('[data-logout]')
  expect(confirm).toHaveBeenCalledWith(expect.stringContaining('рецептура — 1'))
  // Storage is read by index, and key() may return null, hence the optional call in the filter
  // below.
  const keys = Array.from({ length: app.storage.length }, (_, index) => app.storage.key(index))
  expect(keys.filter(key => key?.includes('nutritionForm'))).toEqual([])
})

it('creates a recipe only once if the response was lost and the cook saves it again after a restart', async () => {
  const app = await startApp({ as: 'canteen' })
  await openRecipes(app)
  await app.press('[data-nutrition-recipe-new]')
  await app.fill(NAME, 'Плов')
  await app.fill(`${EDITOR} [data-recipe-field=yieldGrams]`, '1000')
  await app.fill(`${EDITOR} [data-ingredient-field=name]`, 'Рис')
  await app.fill(`${EDITOR} [data-ingredient-field=amountGrams]`, '400')
  await app.fill(`${EDITOR} [data-recipe-field=sourceName]`, 'Карта 12')
  // The same pattern is used below to read back the requests, so the one whose response was lost
  // is counted too.
  app.server.lose(CREATE)
  await app.press(`${EDITOR} .primary-action`)
  await app.close()
  await app.open()
  await openRecipes(app)
  await app.press(`${EDITOR} .primary-action`)
  expect(app.has(EDITOR)).toBe(false)
  const keys = app.server.seen(CREATE).map(({ headers }) => headers.get('Idempotency-Key'))
  // The second expected element is the first key itself. The check therefore demands exactly two
  // requests with one shared key, which lets the server recognise the repeat.
  expect(keys).toEqual([expect.stringMatching(/^nutrition-recipe-/), keys[0]])

  // Another restart shows that the saved draft is gone from storage too, not just hidden in the
  // running app.
  await app.close()
  await app.open()
  await openRecipes(app)
  expect(app.has(EDITOR)).toBe(false)
})

it('shows on each menu that the canteen has not accepted yet which of its recipes was retired', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=nutrition]')
  await app.fill('[data-nutrition-date]', '2026-03-12')
  // The dish is read from the order card of that date, so the recipe retired below is one that a
  // menu really uses.
  const dish = app.text('[data-nutrition-order-card] .dish strong')
  await openRecipes(app)
  const recipes = [...document.querySelectorAll<HTMLElement>('[data-nutrition-recipe]')]
  const id = recipes.find(({ textContent }) => textContent?.includes(dish))?.dataset['nutritionRecipe']
  await app.press(`[data-nutrition-recipe="${id}"] > summary`)
  const confirm = vi.fn(() => true)
  vi.stubGlobal('confirm', confirm)
  await app.press('[data-nutrition-recipe-retire]')
  expect(confirm).toHaveBeenCalledWith(
    expect.stringContaining('столовая ещё не приняла, принять будет нельзя'),
  )

  await app.press('[data-nutrition-view=orders]')
  const retiredRecipeNote = '[data-nutrition-withdrawn]'
  expect(app.text(retiredRecipeNote)).toContain(`выведена из использования: «${dish}».`)
  await app.press('[data-nutrition-view=week]')
  expect(app.text(retiredRecipeNote)).toContain(dish)

  // After a restart, the note is there even before the coach opens the recipes.
  await app.close()
  await app.open()
  await app.press('[data-screen=nutrition]')
  await app.fill('[data-nutrition-date]', '2026-03-12')
  expect(app.text(retiredRecipeNote)).toContain(dish)
})

/**
 * The tests that start as the coach press the nutrition screen first; those that start as the
 * canteen call this right away.
 */
async function openRecipes(app: TestApp): Promise<void> {
  await app.press('[data-nutrition-view=recipes]')
}
