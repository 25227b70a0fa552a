// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { drawMenuForm } from '../../../../tests/menu-form'
import { createRecipeCatalog, createRecipeVersion } from '../../../../tests/recipes'
import { COACH, openSignedInApp } from '../../../../tests/signed-in-app'
import { toFragment } from '../../../lib/markup'
import { getVerifiedNutritionRecipeVersions } from '../../../lib/nutrition/order/catalog-choice'
import {
  createDefaultNutritionCoachDraft,
  createEmptyNutritionCoachItem,
} from '../../../lib/nutrition/order/order-draft'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { NutritionRecipeVersion } from '../../../types/nutrition-recipe'
import { bindCatalogChoiceHooks } from './catalog-choice.hooks'
import { renderNutritionCoachItemEditor } from './dish-editor.view'

/** Opens a menu with all confirmations. `choose` selects a recipe for its first dish. */
function openDish() {
  const { app } = openSignedInApp(COACH)
  // The version "old" is really in the catalog. A test that selects it and gets an error therefore
  // checks the rules for versions, not a lookup of an unknown id.
  const catalog = createRecipeCatalog(
    createRecipeVersion(),
    createRecipeVersion({ id: 'old', version: 1, allergens: [] }),
  )
  // The key has to be the canteen of the draft below, "kitchen", because the catalog is looked up
  // by the canteen of the menu.
  app.nutrition.nutritionUi.catalogs = new Map([
    ['kitchen', { catalog, savedAt: '2026-03-11T08:00:00.000Z', source: 'network' }],
  ])
  const draft = createDefaultNutritionCoachDraft('a', 'anna', 'kitchen', '2026-03-11')
  // The portion and the note do not come from a recipe, so the tests can check that they survive a
  // selection, while the name "Каша" is replaced.
  Object.assign(draft.meals[0]?.items[0] ?? {}, { name: 'Каша', portionGrams: '150', note: 'Тёплая' })
  // Everything starts out confirmed, so that a test can see which confirmations a change removes.
  const confirmed = {
    ...draft,
    allergensConfirmed: true,
    recipesConfirmed: true,
    restrictionsConfirmed: true,
  }
  // The key "a" is the id of the draft, under which all the tests read it again.
  app.update({ nutritionDrafts: { a: confirmed } })

  const choose = (versionId: string): void => {
    // The form is drawn from the stored draft on every call, so a second selection starts from the
    // result of the first.
    const form = drawMenuForm(app.state.nutritionDrafts.a ?? draft)
    const select = form.querySelector<HTMLSelectElement>('[data-nutrition-catalog-recipe]')
    if (!select) throw new Error('no choice')
    // A select ignores a value for which it has no option. Adding one makes it possible to select
    // a version that the list does not offer, such as "old".
    const option = document.createElement('option')
    option.value = versionId
    select.add(option)
    // This handler sits on the select and the one below on the form. The event "change" is stopped
    // at the select and does not reach the form, but "input" still does and saves the draft first.
    bindCatalogChoiceHooks(app, form)
    // Like the handler of the real form, saves the draft at every event.
    const remember = (event: Event) =>
      app.nutrition.drafts.rememberNutritionDraft(form, event.target as Element)
    for (const event of ['input', 'change']) form.addEventListener(event, remember)
    select.value = versionId
    // Follows the order of a browser, "input" before "change". Without bubbling, the handler of
    // the form would never run, and the test would not notice a missing stop.
    for (const event of ['input', 'change']) select.dispatchEvent(new Event(event, { bubbles: true }))
  }
  // The dish is read through a function, because each change puts a new draft in the state and an
  // earlier reference would be out of date.
  return { app, choose, dish: () => app.state.nutritionDrafts.a?.meals[0]?.items[0] }
}

it('fills in the dish from the selected recipe, and makes it editable again without a selection', () => {
  const { app, choose, dish } = openDish()
  choose('buckwheat-v2')
  expect(dish()).toMatchObject({
    allergens: 'молоко',
    allergensConfirmed: true,
    catalogRecipeSnapshot: null,
    catalogRecipeVersionId: 'buckwheat-v2',
    name: 'Гречка с грибами',
    note: 'Тёплая',
    portionGrams: '150',
    recipeConfirmed: true,
    recipeReference: 'catalog:buckwheat',
    recipeVersion: 'v2',
  })
  // The dish itself is confirmed by its recipe, but the menu as a whole loses its confirmations of
  // recipes and allergens. The one about restrictions stays.
  const confirmations = { allergensConfirmed: false, recipesConfirmed: false, restrictionsConfirmed: true }
  expect(app.state.nutritionDrafts.a).toMatchObject(confirmations)
  expect(app.state.message).toBe('Проверенная версия выбрана. Перед отправкой заново подтвердите рацион.')

  choose('')
  // Returning to manual input keeps the texts from the recipe as a starting point, but removes the
  // link to the version and the confirmation.
  expect(dish()).toMatchObject({
    catalogRecipeVersionId: null,
    name: 'Гречка с грибами',
    recipeConfirmed: false,
  })
  expect(app.state.message).toBe('Выбран ручной ввод рецептуры.')
})

it('keeps the dish if the selected recipe is not available any more', () => {
  const { app, choose, dish } = openDish()
  choose('buckwheat-v2')
  // Taken after the valid selection, so the comparison also covers the fields that the recipe has
  // filled in.
  const before = dish()
  choose('old')
  expect(app.state.error).toBe('Проверенная версия недоступна. Обновите каталог столовой.')
  expect(dish()).toEqual(before)
})

it('invalidates the confirmation of a dish if a restriction is added, but keeps its recipe', () => {
  const { app, choose, dish } = openDish()
  choose('buckwheat-v2')
  const form = drawMenuForm(app.state.nutritionDrafts.a as NutritionCoachDraft)
  const box = form.querySelector('[data-nutrition-kitchen-restriction]') as HTMLInputElement
  const confirmation = form.querySelector('[data-nutrition-item-field=recipeConfirmed]') as HTMLInputElement
  // The form disables this checkbox for a confirmed dish from the catalog.
  confirmation.disabled = true
  box.checked = true
  // Called directly with the changed checkbox, so no event handler is needed here.
  app.nutrition.drafts.rememberNutritionDraft(form, box)
  expect(dish()).toMatchObject({ catalogRecipeVersionId: 'buckwheat-v2', recipeConfirmed: false })
  // The checkbox in the existing form must change as well, without a new rendering. Otherwise the
  // coach could not confirm the dish again.
  expect(confirmation).toMatchObject({ checked: false, disabled: false })
})

it('lists only recipes that are verified and safe, by name and then from the newest version', () => {
  const create = (id: string, version: number, change: Partial<NutritionRecipeVersion> = {}) =>
    createRecipeVersion({ id, version, ...change })
  // The order is mixed on purpose. "Борщ" comes before "Гречка с грибами", and of the two with the
  // same name version 4 comes before 3. One of the others drops out for its status and one for its
  // name.
  const catalog = createRecipeCatalog(
    create('retired', 1, { status: 'retired' }),
    create('unsafe', 2, { name: 'Каша после сауны' }),
    create('older', 3),
    create('newer', 4),
    create('first', 5, { name: 'Борщ' }),
  )
  expect(getVerifiedNutritionRecipeVersions(catalog).map(({ version }) => version.id)).toEqual([
    'first',
    'newer',
    'older',
  ])
})

it('separates allergens that were stored on several lines with commas', () => {
  const dish = { ...createEmptyNutritionCoachItem('soup'), allergens: 'яйца\nрыба' }
  // No catalog is passed, so the value of the field comes from the dish alone.
  const markup = renderNutritionCoachItemEditor(dish, 'lunch', true, 'kitchen', { catalogs: new Map() })
  const field = toFragment(markup).querySelector('[data-nutrition-item-field=allergens]')
  expect(field?.getAttribute('value')).toBe('яйца, рыба')
})

it('shows an error if the recipes of a menu can’t be loaded', async () => {
  const { app } = openSignedInApp(COACH)
  // Offline and without a stored catalog there is no source left, which leads to the error below.
  app.update({ isOnline: false })
  await app.nutrition.drafts.loadRecipesForMenu('kitchen')
  expect(app.state.error).toBe('Сохранённого каталога этой столовой нет. Подключитесь к серверу.')
})
