// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { createRecipeCatalog, createRecipeVersion } from '../../../../tests/recipes'
import { ATHLETE, COACH, openSignedInApp, settle } from '../../../../tests/signed-in-app'
import { createEmptyNutritionRecipeEditor } from '../../../lib/nutrition/recipe-editor'
import { loadNutritionRecipeCatalogCache } from '../../../storage/nutrition/recipe-cache'
import type { NutritionCoachDay } from '../../../types/nutrition'

const DAY = '2026-03-11'
const RECIPES = '/nutrition/canteens/kitchen/recipes'
const READ = `GET ${RECIPES}`
const VERIFY = `POST ${RECIPES}/buckwheat/versions/buckwheat-v2/verify`

/** A coach who looks at the recipes of a kitchen. */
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
  const draft = createRecipeVersion({
    status: 'draft',
    verifiedAt: null,
    verifiedByActorId: null,
    verifiedByRole: null,
  })
  records[RECIPES] = createRecipeCatalog(draft)
  records[VERIFY.slice(5)] = {
    ...createRecipeCatalog(),
    recipe: createRecipeCatalog(createRecipeVersion()).recipes[0],
  }
  const { recipes, recipeWrites } = app.nutrition
  return {
    ...opened,
    read: (canteenId = 'kitchen', silent = false) => recipes.refreshNutritionRecipeCatalog(canteenId, silent),
    verify: () => recipeWrites.transitionNutritionRecipe('verify', 'buckwheat', 'buckwheat-v2'),
    ui: () => app.nutrition.nutritionRecipeUi,
    status: () =>
      app.nutrition.nutritionRecipeUi.catalogs.get('kitchen')?.catalog.recipes[0]?.versions[0]?.status,
  }
}

it('the phone’s copy is shown until the fresh catalog comes, and without a network', async () => {
  const { app, read, server, ui } = openRecipes()
  expect(await read()).toBe(true)
  expect(ui()).toMatchObject({ error: null, loadingCanteenId: null, message: null })
  expect(ui().catalogs.get('kitchen')?.source).toBe('network')

  app.update({ isOnline: false })
  expect(await read()).toBe(true)
  expect(ui().message).toBe('Офлайн: показан сохранённый каталог только для чтения.')
  expect(ui().catalogs.get('kitchen')?.source).toBe('cache')
  expect(await read('other')).toBe(false)
  expect(ui().error).toBe('Сохранённого каталога этой столовой нет. Подключитесь к серверу.')

  app.update({ isOnline: true })
  server.answer(READ, createRecipeCatalog({ ...createRecipeVersion(), canteenId: 'other' }))
  expect(await read()).toBe(false)
  expect(ui()).toMatchObject({
    error: 'Каталог рецептур не прошёл локальную проверку.',
    message: 'Свежий каталог недоступен: сохранённая копия открыта только для чтения.',
  })
  expect(await openRecipes(ATHLETE).read()).toBe(false)
})

it('who may no longer see the recipes loses them, and keeps what is typed', async () => {
  const { app, read, server, ui } = openRecipes()
  await read()
  const editor = createEmptyNutritionRecipeEditor('kitchen')
  app.nutrition.changeUi({ editor })
  server.refuse(READ, 403, 'Нет доступа')
  expect(await read()).toBe(false)
  expect(ui()).toMatchObject({ catalogs: new Map(), editor, error: 'Нет доступа', message: null })
  expect(loadNutritionRecipeCatalogCache(COACH.id, 'kitchen')).toBeNull()
})

it('of two reads the later one is shown, whichever canteen it is for', async () => {
  const { read, server, ui } = openRecipes()
  const answer = server.hold(READ)
  const early = read()
  await settle(server)
  await read('other')
  answer.release()
  expect(await early).toBeNull()
  expect(ui()).toMatchObject({ catalogs: new Map(), loadingCanteenId: null, selectedCanteenId: 'other' })
})

it('a catalog that was on its way while a recipe was written does not undo it', async () => {
  const { read, records, server, status, verify } = openRecipes()
  await read()
  const answer = server.hold(READ)
  const reading = read()
  await settle(server)
  await verify()
  records[RECIPES] = createRecipeCatalog(createRecipeVersion())
  answer.release()
  expect(await reading).toBe(true)
  expect(status()).toBe('verified')
  expect(server.seen(READ)).toHaveLength(3)
})

it('a repeated write is the same to the server, and runs once at a time', async () => {
  const { read, server, ui, verify } = openRecipes()
  await read()
  server.lose(VERIFY)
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
])('a write refused with %i brings the fresh catalog', async (code, error) => {
  const { read, records, server, status, ui, verify } = openRecipes()
  await read()
  records[RECIPES] = createRecipeCatalog(createRecipeVersion())
  server.refuse(VERIFY, code, 'Не найдено.')
  await verify()
  expect(ui()).toMatchObject({ error, isMutating: false, message: null })
  expect(status()).toBe('verified')
})

it('an answer about another recipe changes nothing', async () => {
  const { read, server, status, ui, verify } = openRecipes()
  await read()
  const [recipe] = createRecipeCatalog(createRecipeVersion({ recipeId: 'soup' })).recipes
  server.answer(VERIFY, { ...createRecipeCatalog(), recipe })
  await verify()
  expect(ui().error).toBe('Сервер вернул рецептуру другой столовой.')
  expect(status()).toBe('draft')
})
