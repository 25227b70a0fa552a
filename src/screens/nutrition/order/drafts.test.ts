// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { WebStorage } from '../../../../tests/app/web-storage'
import { drawMenuForm } from '../../../../tests/menu-form'
import { ATHLETE, COACH, openSignedInApp } from '../../../../tests/signed-in-app'
import {
  NUTRITION_CONFLICT_DRAFT_STORAGE_ERROR,
  NUTRITION_DRAFT_EVICTION_WARNING,
  NUTRITION_DRAFT_FAULT_ERROR,
} from '../../../lib/nutrition/messages'
import { createDefaultNutritionCoachDraft } from '../../../lib/nutrition/order/order-draft'
import { loadNutritionCoachDrafts } from '../../../storage/nutrition/order-drafts'
import { SESSION_KEY } from '../../../storage/signed-in-user'
import type { MobileApp } from '../../app/mobile-app'

// Only the two timer functions behind the delayed save are faked, so a test decides when the 250
// ms have passed while everything else, such as `Date`, stays real.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * The date matters to later tests: it returns in the ids of meals and dishes, such as
 * `meal-lunch-20260311`.
 */
const createDraft = (key: string) => createDefaultNutritionCoachDraft(key, 'anna', 'kitchen', '2026-03-11')
const loadStored = () => loadNutritionCoachDrafts(COACH.id)

/**
 * The form shows draft `a`, but this function doesn't put that draft into the app's state. It gets
 * there when an action reads the form.
 */
function openMenu(user = COACH) {
  const { app } = openSignedInApp(user)
  const form = drawMenuForm(createDraft('a'))
  return { app, form, drafts: app.nutrition.drafts, store: app.nutrition.draftStore }
}

/**
 * Sets the value without firing an event, so a test has to call the action itself and pass the
 * returned field as the changed element. Takes the first match, which for `NAME` and `GRAMS` is
 * the first dish of the first meal.
 */
function fill(form: HTMLElement, selector: string, value: string): HTMLInputElement {
  const field = form.querySelector<HTMLInputElement>(selector)
  if (!field) throw new Error(`no ${selector}`)
  field.value = value
  return field
}
const NAME = '[data-nutrition-item-field="name"]'
const GRAMS = '[data-nutrition-item-field="portionGrams"]'

// The second keystroke restarts the delay. 400 ms after the first one nothing is stored yet,
// because only 200 of the 250 ms have passed since the last.
it('stores the draft after a pause in typing, without a render', () => {
  const { app, drafts, form } = openMenu()
  const render = vi.spyOn(app, 'render')
  drafts.rememberNutritionDraft(form, fill(form, NAME, 'Ри'))
  vi.advanceTimersByTime(200)
  drafts.rememberNutritionDraft(form, fill(form, NAME, 'Рис'))
  vi.advanceTimersByTime(200)
  expect(loadStored()).toEqual({})
  vi.advanceTimersByTime(50)
  expect(loadStored().a?.meals[0]?.items[0]?.name).toBe('Рис')
  expect(render).not.toHaveBeenCalled()
})

it('stores the draft immediately if asked to, and cancels the delayed save', () => {
  const { drafts, form, store } = openMenu()
  drafts.rememberNutritionDraft(form, fill(form, NAME, 'Рис с маслом'))
  store.persistNutritionDrafts(true)
  expect(loadStored().a?.meals[0]?.items[0]?.name).toBe('Рис с маслом')
  // No timer may be left, or the same drafts would be saved a second time.
  expect(vi.getTimerCount()).toBe(0)
})

it('stores other drafts if one has an invalid value, and shows the error until it is corrected', () => {
  const { app, drafts, form, store } = openMenu()
  app.update({ nutritionDrafts: { b: createDraft('b') } })
  drafts.rememberNutritionDraft(form, fill(form, GRAMS, '0'))
  // A portion of 0 makes draft `a` faulty. Without a key any faulty draft counts, and with `a` its
  // own fault does, so both return false. With `b` the fault lies in another draft, so the result
  // is true although the error stays on the screen.
  expect([undefined, 'a', 'b'].map(key => store.persistNutritionDrafts(true, key))).toEqual([
    false,
    false,
    true,
  ])
  expect(app.state.error).toBe(NUTRITION_DRAFT_FAULT_ERROR)
  drafts.rememberNutritionDraft(form, fill(form, GRAMS, '150'))
  expect(store.persistNutritionDrafts(true)).toBe(true)
  expect(app.state.error).toBeNull()
})

it('returns false if the storage is full, and keeps an error message that also tells the outcome of a write', () => {
  const { app, store } = openMenu()
  app.update({ error: NUTRITION_CONFLICT_DRAFT_STORAGE_ERROR, nutritionDrafts: { a: createDraft('a') } })
  const storage = new WebStorage()
  // A commit returns true without saving if the page owner isn't signed in, so the new storage
  // needs the session entry too. It is copied before the storage is marked as full.
  storage.setItem(SESSION_KEY, localStorage.getItem(SESSION_KEY) ?? '')
  storage.isFull = true
  vi.stubGlobal('localStorage', storage)
  expect(store.persistNutritionDrafts(true, 'a')).toBe(false)
  expect(app.state.error).toBe(NUTRITION_CONFLICT_DRAFT_STORAGE_ERROR)
})

it('deletes the oldest of 41 drafts from memory too', () => {
  const { app, store } = openMenu()
  const keys = Array.from({ length: 41 }, (_, index) => `draft-${index}`)
  app.update({ nutritionDrafts: Object.fromEntries(keys.map(key => [key, createDraft(key)])) })
  // Deleting old drafts isn't a failed save, so the result is true and only a warning tells the
  // coach. `draft-0` goes and 40 drafts remain.
  expect(store.persistNutritionDrafts(true)).toBe(true)
  expect(app.state.error).toBe(NUTRITION_DRAFT_EVICTION_WARNING)
  expect(Object.keys(app.state.nutritionDrafts)).toEqual(keys.slice(1))
})

it('stores no drafts for an athlete', () => {
  const { app, store } = openMenu(ATHLETE)
  app.update({ nutritionDrafts: { a: createDraft('a') } })
  // For a role other than coach, true means that there was nothing to save. The empty storage
  // below is the actual proof.
  expect(store.persistNutritionDrafts(true)).toBe(true)
  expect(loadNutritionCoachDrafts(ATHLETE.id)).toEqual({})
})

const LUNCH = 'meal-lunch-20260311'
/**
 * Gives the number of dishes for each meal in the state, or undefined while draft `a` isn't there.
 * A new draft has three meals with one dish each, hence `[1, 2, 1]` after adding one to lunch.
 */
const countDishes = ({ state }: MobileApp) => state.nutritionDrafts.a?.meals.map(({ items }) => items.length)

it('adds a dish to a meal, but does not remove its only dish', () => {
  const { app, drafts, form } = openMenu()
  drafts.addNutritionDraftItem(form, LUNCH)
  expect(countDishes(app)).toEqual([1, 2, 1])
  // Refused although the state now has two dishes for lunch: the action reads the form first, and
  // the form still contains one.
  drafts.removeNutritionDraftItem(form, LUNCH, 'item-2-20260311')
  expect(app.state.error).toBe('В приёме пищи должно остаться хотя бы одно блюдо.')
})

it('adds a meal, and refuses one with an invalid time', () => {
  const { app, drafts, form } = openMenu()
  app.update({ error: 'old error' })
  drafts.addNutritionDraftMeal(form)
  expect(app.state).toMatchObject({
    error: null,
    nutritionDrafts: { a: { meals: [{}, {}, {}, { kind: 'custom', label: 'После тренировки' }] } },
  })
  // With this time `addMeal` returns a message instead of a draft, and `edit` shows it as the
  // error without replacing the draft.
  fill(form, '[data-nutrition-new-meal-time]', '7:30')
  drafts.addNutritionDraftMeal(form)
  expect(app.state.error).toBe('Для нового приёма пищи выберите тип, название и корректное время.')
})

it('removes a meal, but not the last one', () => {
  const { app, drafts, form } = openMenu()
  drafts.removeNutritionDraftMeal(form, LUNCH)
  expect(countDishes(app)).toEqual([1, 1])

  // The other meals are removed from the form, not from the state, because the action takes the
  // draft from the form.
  form.querySelectorAll('[data-nutrition-draft-meal]').forEach((meal, index) => {
    if (index > 0) meal.remove()
  })
  drafts.removeNutritionDraftMeal(form, 'meal-breakfast-20260311')
  expect(app.state.error).toBe('В рационе должен остаться хотя бы один приём пищи.')
})

it('removes all confirmations if the canteen is changed', () => {
  const { app, drafts, form } = openMenu()
  const select = fill(form, '[data-nutrition-canteen-select]', 'another')
  // The box is ticked in the form, so `recipesConfirmed: false` below shows that the action
  // cleared it rather than that it was never set.
  fill(form, '[data-nutrition-confirmation="recipes"]', 'on').checked = true
  drafts.changeNutritionDraftCanteen(select)
  expect(app.state.nutritionDrafts.a).toMatchObject({ canteenId: 'another', recipesConfirmed: false })
  expect(app.state.message).toBe('Столовая изменена. Рецептуры и подтверждения нужно выбрать заново.')
})
