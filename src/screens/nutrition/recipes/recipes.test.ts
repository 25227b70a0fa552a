// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { createRecipeCatalog, createRecipeSelection, createRecipeVersion } from '../../../../tests/recipes'
import { ATHLETE, COACH, openSignedInApp, settle } from '../../../../tests/signed-in-app'
import {
  createEmptyNutritionRecipeEditor,
  createNutritionRecipeEditorFromVersion,
} from '../../../lib/nutrition/recipes/recipe-editor'
import { loadNutritionRecipeCatalogCache } from '../../../storage/nutrition/recipe-cache'
import type { NutritionCoachDay } from '../../../types/nutrition'

/**
 * Used both as the selected day and as the date of the nutrition data. The two have to match,
 * because the canteens are looked up in the day that belongs to the selected date and role.
 */
const DAY = '2026-03-11'
const RECIPES = '/nutrition/canteens/kitchen/recipes'
const READ = `GET ${RECIPES}`
const VERIFY = `POST ${RECIPES}/buckwheat/versions/buckwheat-v2/verify`

/**
 * Signs in a user who looks at the recipes of a canteen. The catalog contains one recipe, whose version is a
 * draft until `verify` was called.
 */
function openRecipes(user = COACH) {
  const nutrition: NutritionCoachDay = {
    role: 'coach',
    date: DAY,
    facilities: [
      { id: 'kitchen', name: 'Кухня' },
      { id: 'other', name: 'Буфет' },
    ],
    dailyTargets: [],
    orders: [],
  }
  const opened = openSignedInApp(user, { selectedDayDate: DAY, selectedScreen: 'nutrition' })
  const { app, records } = opened
  app.changeData(data => ({ ...data, nutrition }))
  app.nutrition.changeUi({ section: 'recipes', selectedCanteenId: 'kitchen' })
  // The version starts as a draft without a verifier, so a status of "verified" in a test shows
  // that a later response reached the catalog.
  const draft = createRecipeVersion({
    status: 'draft',
    verifiedAt: null,
    verifiedByActorId: null,
    verifiedByRole: null,
  })
  records[RECIPES] = createRecipeCatalog(draft)
  // `records` is keyed by the path alone, while the request names start with the method.
  // `slice(5)` cuts off "POST ", which leaves "/nutrition/canteens/kitchen/…".
  records[VERIFY.slice(5)] = {
    ...createRecipeCatalog(),
    recipe: createRecipeCatalog(createRecipeVersion()).recipes[0],
  }
  const { recipes, recipeWrites } = app.nutrition
  return {
    ...opened,
    // Resolves to true if a catalog could be shown as expected, to false after a failure, and to
    // null if another canteen was selected in the meantime. The tests below tell these three
    // results apart.
    read: (canteenId = 'kitchen', silent = false) => recipes.refreshNutritionRecipeCatalog(canteenId, silent),
    verify: () => recipeWrites.transitionNutritionRecipe('verify', 'buckwheat', 'buckwheat-v2'),
    ui: () => app.nutrition.nutritionUi,
    status: () => app.nutrition.nutritionUi.catalogs.get('kitchen')?.catalog.recipes[0]?.versions[0]?.status,
  }
}

it('loads the recipes, and shows the stored ones without a connection', async () => {
  const { app, read, ui } = openRecipes()
  expect(await read()).toBe(true)
  expect(ui()).toMatchObject({ error: null, loadingCanteenId: null, message: null })
  expect(ui().catalogs.get('kitchen')?.source).toBe('network')

  app.update({ isOnline: false })
  expect(await read()).toBe(true)
  expect(ui().message).toBe('Офлайн: показан сохранённый каталог только для чтения.')
  expect(ui().catalogs.get('kitchen')?.source).toBe('cache')
  // Only the catalog of "kitchen" was read while online, so there is no stored copy for "other"
  // and the same offline call fails.
  expect(await read('other')).toBe(false)
  expect(ui().error).toBe('Сохранённого каталога этой столовой нет. Подключитесь к серверу.')
})

it('shows that the allergens were checked until the recipe is verified', async () => {
  const { app, read, verify } = openRecipes()
  app.nutrition.changeUi({ selectedRecipeId: 'buckwheat', selectedVersionId: 'buckwheat-v2' })
  // A function, so that each check queries the document again instead of holding an element from
  // before a render.
  const findCheck = () => app.root.querySelector('.recipe-allergens li:last-child')
  await read()
  expect(findCheck()?.textContent).toBe('Проверка аллергенов: отмечена')
  expect(findCheck()?.classList.contains('visually-hidden')).toBe(false)

  await verify()
  expect(findCheck()?.classList.contains('visually-hidden')).toBe(true)
})

it('shows the stored recipes as read-only if the response is invalid', async () => {
  const { read, server, ui } = openRecipes()
  await read()
  // The version claims to belong to "other" although "kitchen" was requested, so it fails the
  // local check. The copy stored by the first read is shown instead, but the result is false,
  // unlike offline, where showing the stored copy counts as success.
  server.answer(READ, createRecipeCatalog({ ...createRecipeVersion(), canteenId: 'other' }))
  expect(await read()).toBe(false)
  expect(ui()).toMatchObject({
    error: 'Каталог рецептур не прошёл локальную проверку.',
    message: 'Свежий каталог недоступен: сохранённая копия открыта только для чтения.',
  })
})

it('loads no recipes for an athlete', async () => {
  expect(await openRecipes(ATHLETE).read()).toBe(false)
})

it('deletes the stored recipes after a refused request, but keeps the input of the editor', async () => {
  const { app, read, server, ui } = openRecipes()
  await read()
  const editor = createEmptyNutritionRecipeEditor('kitchen')
  app.nutrition.changeUi({ editor })
  server.refuse(READ, 403, 'Нет доступа')
  expect(await read()).toBe(false)
  // A refusal with 403 empties both the catalogs in memory and the stored copy, since the user may
  // no longer see them. The editor holds the user's own input and has to survive that.
  expect(ui()).toMatchObject({ catalogs: new Map(), editor, error: 'Нет доступа', message: null })
  expect(loadNutritionRecipeCatalogCache(COACH.id, 'kitchen')).toBeNull()
})

it('loads the recipes as soon as the day is loaded, even by another request', async () => {
  const { app, records, server, ui } = openRecipes()
  const { nutrition } = app.state.data
  app.changeData(data => ({ ...data, nutrition: null }))
  records['/nutrition/day'] = { nutrition }
  // Keeps the request that `switchSection` starts open. The day then arrives through the second
  // request, which is awaited before the release, so the recipes must not depend on the request
  // that was started for them.
  const response = server.hold('GET /nutrition/day')
  app.nutrition.sections.switchSection('recipes')
  await settle(server)
  await app.nutrition.day.refreshNutritionData(true)
  response.release()
  await settle(server)
  expect(ui().catalogs.get('kitchen')?.source).toBe('network')
})

it('does not fetch the day endlessly if the recipes are opened again while it is loading', async () => {
  const { app, records, server } = openRecipes()
  app.changeData(data => ({ ...data, nutrition: null }))
  // The response has no `nutrition`, so the day stays unknown after each answer. That is the state
  // in which a retry after every response would go on forever.
  records['/nutrition/day'] = {}
  app.nutrition.sections.switchSection('recipes')
  app.nutrition.sections.switchSection('recipes')
  // A fixed number of turns ends even if requests kept following one another. Two section switches
  // may cause two requests for the day; a loop would show up as more.
  for (let turn = 0; turn < 50; turn += 1) await new Promise(resolve => setImmediate(resolve))
  expect(server.seen('GET /nutrition/day')).toHaveLength(2)
})

it('does not say that there is no canteen if the day could not be loaded', async () => {
  const { app, server } = openRecipes()
  app.changeData(data => ({ ...data, nutrition: null }))
  // The day stays null while the app is online, which the view treats as "not read yet". It
  // therefore must not claim that no canteen is assigned.
  server.refuse('GET /nutrition/day', 503)
  app.nutrition.sections.switchSection('recipes')
  await settle(server)
  expect(app.root.textContent).toContain('Нет данных за выбранный день')
  expect(app.root.textContent).not.toContain('Столовая не назначена')
})

it('ignores the response for a canteen if another one was selected during the request', async () => {
  const { read, server, ui } = openRecipes()
  const response = server.hold(READ)
  const early = read()
  await settle(server)
  // Selects "other" while the request for "kitchen" is still held. No catalog is recorded for
  // "other", so the map stays empty unless the late response for "kitchen" is wrongly stored.
  await read('other')
  response.release()
  expect(await early).toBeNull()
  expect(ui()).toMatchObject({ catalogs: new Map(), loadingCanteenId: null, selectedCanteenId: 'other' })
})

it('fetches the catalog again if a recipe was saved during the request', async () => {
  const { read, records, server, status, verify } = openRecipes()
  await read()
  const response = server.hold(READ)
  const reading = read()
  await settle(server)
  await verify()
  // Changed before the held response is released, so that the repeated request gets the verified
  // version. The three requests are the first read, the held one and its repeat.
  records[RECIPES] = createRecipeCatalog(createRecipeVersion())
  response.release()
  expect(await reading).toBe(true)
  expect(status()).toBe('verified')
  expect(server.seen(READ)).toHaveLength(3)
})

it('repeats a failed request with the same idempotency key, and never sends two at the same time', async () => {
  const { read, server, ui, verify } = openRecipes()
  await read()
  server.lose(VERIFY)
  // The second call starts while the first is still running and sends nothing. With the later
  // retry, `verify` is called three times, but `keys` has two entries: the lost request and its
  // repetition, both with the same key. Reusing the key lets a server recognise a change that it
  // had already carried out before the connection broke.
  await Promise.all([verify(), verify()])
  expect(ui()).toMatchObject({ error: expect.stringContaining('Нет соединения'), isMutating: false })
  await verify()
  const keys = server.seen(VERIFY).map(({ headers }) => headers.get('Idempotency-Key'))
  expect(keys).toEqual([expect.stringMatching(/^nutrition-recipe-/), keys[0]])
  expect(ui()).toMatchObject({
    message: 'Рецептура проверена.',
    mutationIntent: null,
    selectedRecipeId: 'buckwheat',
    selectedVersionId: 'buckwheat-v2',
  })
})

it.each([
  [409, 'Рецептура уже изменилась. Каталог обновлён — проверьте свежую версию.'],
  [404, 'Не найдено. Каталог обновлён; выберите доступную версию.'],
])('refreshes the catalog if a change is refused with status %i', async (code, error) => {
  const { read, records, server, status, ui, verify } = openRecipes()
  await read()
  // The refused request changes nothing itself, so the status "verified" can only come from the
  // catalog that is fetched again after the refusal.
  records[RECIPES] = createRecipeCatalog(createRecipeVersion())
  server.refuse(VERIFY, code, 'Не найдено.')
  await verify()
  expect(ui()).toMatchObject({ error, isMutating: false, message: null })
  expect(status()).toBe('verified')
})

it('ignores a response that contains another recipe', async () => {
  const { read, server, status, ui, verify } = openRecipes()
  await read()
  // The answer is well-formed but describes "soup", while "buckwheat" was to be verified. It must
  // not replace anything, so the catalog still shows the draft.
  const [recipe] = createRecipeCatalog(createRecipeVersion({ recipeId: 'soup' })).recipes
  server.answer(VERIFY, { ...createRecipeCatalog(), recipe })
  await verify()
  expect(ui().error).toBe('Сервер вернул рецептуру другой столовой.')
  expect(status()).toBe('draft')
})

const find = <Found extends HTMLElement = HTMLInputElement>(selector: string): Found => {
  const element = document.querySelector<Found>(selector)
  if (!element) throw new Error(`no ${selector}`)
  return element
}
const press = (selector: string) => find(selector).click()
/**
 * Setting `value` from code fires no event, so one is dispatched. It has to bubble, because the
 * editor listens on its form and not on the single fields.
 */
function type(selector: string, value: string): void {
  const field = find(selector)
  field.value = value
  field.dispatchEvent(new Event('input', { bubbles: true }))
}
const NAME = '[data-recipe-field="name"]'
const CONFIRMED = '[data-recipe-field="allergensConfirmed"]'

it('asks before unsaved input of the editor is discarded', async () => {
  const { app, read, server, ui } = openRecipes()
  await read()
  press('[data-nutrition-recipe-new]')
  type(NAME, 'Плов')
  // Answers "stay" to every question, so each action below has to leave the editor and its input
  // as they are.
  const confirm = vi.fn(() => false)
  vi.stubGlobal('confirm', confirm)
  press('[data-nutrition-recipe-editor-cancel]')
  press('[data-nutrition-recipe-new]')
  press('[data-nutrition-recipe] > summary')
  press('[data-nutrition-recipe-revise]')
  const picker = find<HTMLSelectElement>('[data-nutrition-recipe-canteen]')
  picker.value = 'other'
  picker.dispatchEvent(new Event('change'))
  await app.session.handleLogout()
  // The five questions come from cancelling, starting a new recipe, revising an existing one,
  // changing the canteen and logging out. Opening the recipe's summary discards nothing and
  // doesn't ask.
  expect(confirm).toHaveBeenCalledTimes(5)
  expect(find('[data-nutrition-recipe-canteen]').value).toBe('kitchen')

  // Loading the recipes of another canteen, as a menu does, shows that canteen but keeps the input.
  await read('other', true)
  expect(document.querySelector(NAME)).toBeNull()
  // Going back to the canteen of the editor discards nothing, so the count of questions stays at
  // five and the input appears again.
  app.nutrition.recipeEditor.changeCanteen('kitchen')
  await settle(server)
  expect(confirm).toHaveBeenCalledTimes(5)
  expect(find(NAME).value).toBe('Плов')

  server.refuse(READ, 404)
  await read()
  expect(find(NAME).value).toBe('Плов')
  // After the 404 there is no catalog to save against. The input stays readable, but the editor
  // can't be submitted.
  expect(find('[data-nutrition-recipe-editor] .primary-action').matches(':disabled')).toBe(true)
  expect(ui().editor?.canteenId).toBe('kitchen')
})

it('keeps the idempotency key of a failed save if another version is verified before the next attempt', async () => {
  const { app, read, records, server, ui, verify } = openRecipes()
  await read()
  const [recipe] = createRecipeCatalog(createRecipeVersion()).recipes
  const version = recipe?.versions[0]
  if (!recipe || !version) throw new Error('no recipe')
  app.nutrition.changeUi({ editor: createNutritionRecipeEditorFromVersion(recipe, version) })
  // `submit` looks up the editor's form in the document, so it has to be rendered first.
  app.render()
  const REVISE = `POST ${RECIPES}/buckwheat/versions`
  const submit = () =>
    app.nutrition.recipeEditor.submitNutritionRecipeEditor(find('[data-nutrition-recipe-editor]'))
  records[REVISE.slice(5)] = records[VERIFY.slice(5)] ?? {}
  server.lose(REVISE)
  await submit()
  server.lose(VERIFY)
  await verify()
  await verify()
  // The order is a lost save, a lost verification, a successful verification and then two saves at
  // once. The verification in between must not replace the key of the pending save. Of the two
  // simultaneous saves one is sent, so both kinds of request end up with two entries that share a
  // key.
  await Promise.all([submit(), submit()])
  for (const write of [REVISE, VERIFY]) {
    const keys = server.seen(write).map(({ headers }) => headers.get('Idempotency-Key'))
    expect(keys).toEqual([expect.stringMatching(/^nutrition-recipe-/), keys[0]])
  }
  expect(ui().editor).toBeNull()
})

it('clears the confirmations of a recipe if its composition changes or a newer version exists', async () => {
  const { read, records, ui } = openRecipes()
  await read()
  press('[data-nutrition-recipe] > summary')
  press('[data-nutrition-recipe-revise]')
  type(NAME, 'Гречка')
  // The name of the dish says nothing about its composition, so changing it keeps the
  // confirmation. Changing the name of an ingredient, below, clears it together with the evidence.
  expect(find(CONFIRMED).checked).toBe(true)
  type('[data-ingredient-field="name"]', 'Гречка с соей')
  const unchecked = {
    allergensConfirmed: false,
    evidenceAllergens: false,
    evidenceIngredients: false,
    evidenceNutrientKeys: [],
  }
  expect(ui().editor).toMatchObject(unchecked)

  // Sets confirmations again, because otherwise the next check would pass without the yield having
  // cleared anything.
  press(CONFIRMED)
  press('[data-recipe-evidence-nutrient="energyKcal"]')
  type('[data-recipe-field="yieldGrams"]', '500')
  expect(ui().editor).toMatchObject(unchecked)

  press(CONFIRMED)
  const newer = createRecipeVersion({ id: 'newer', version: 3, allergens: ['Молоко', 'рыба'] })
  records[RECIPES] = createRecipeCatalog(newer)
  await read()
  press('[data-nutrition-recipe-continue]')
  // Continuing on the newer version takes over its number, 3, and its allergens in lower case, but
  // keeps the typed name. The confirmations were given for the older version, so they are cleared.
  expect(ui().editor).toMatchObject({
    ...unchecked,
    allergens: 'молоко, рыба',
    expectedVersion: 3,
    name: 'Гречка',
  })
})

it('shows the nutrients for the portion in the field, and ignores results for another portion or recipe', async () => {
  const { app, read, records, server, ui } = openRecipes()
  records[RECIPES] = createRecipeCatalog(createRecipeVersion())
  const PORTION = `POST ${RECIPES}/buckwheat/versions/buckwheat-v2/calculate-portion`
  records[PORTION.slice(5)] = { selection: createRecipeSelection() }
  await read()
  press('[data-nutrition-recipe] > summary')
  const calculate = async (grams: string) => {
    type('[data-nutrition-recipe-portion]', grams)
    press('[data-nutrition-recipe-calculate]')
    await settle(server)
    return ui().portionPreview
  }
  expect(await calculate('0')).toMatchObject({ error: 'Укажите порцию от 0,01 до 5000 г.' })
  expect(await calculate('150,5')).toMatchObject({
    error: null,
    selection: { portion: { portionGrams: 150 } },
  })
  // The first recorded request is the one for "150,5": the comma was read as a decimal separator,
  // and "0" was rejected without asking the server. The 150 g in the selection above come from the
  // prepared response.
  expect(server.seen(PORTION)[0]?.body).toEqual({ portionGrams: 150.5 })

  const response = server.hold(PORTION)
  press('[data-nutrition-recipe-calculate]')
  await settle(server)
  // Changes the portion while the calculation is still running. The result belongs to 150.5 g, so
  // it must not appear next to "20", and the selection stays null.
  app.nutrition.recipePortions.setPortion('buckwheat', 'buckwheat-v2', '20')
  app.render()
  response.release()
  await settle(server)
  expect(ui().portionPreview).toMatchObject({ portionGrams: '20', selection: null })

  server.answer(PORTION, { selection: { ...createRecipeSelection(), recipeId: 'soup' } })
  expect(await calculate('100')).toMatchObject({ error: 'Сервер вернул некорректный расчёт порции.' })
})
