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

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
afterEach(() => {
  vi.useRealTimers()
})

const createDraft = (key: string) => createDefaultNutritionCoachDraft(key, 'anna', 'kitchen', '2026-03-11')
const stored = () => loadNutritionCoachDrafts(COACH.id)

function openMenu(user = COACH) {
  const { app } = openSignedInApp(user)
  const form = drawMenuForm(createDraft('a'))
  return { app, form, drafts: app.nutrition.drafts, store: app.nutrition.draftStore }
}

function type(form: HTMLElement, selector: string, value: string): HTMLInputElement {
  const field = form.querySelector<HTMLInputElement>(selector)
  if (!field) throw new Error(`no ${selector}`)
  field.value = value
  return field
}
const NAME = '[data-nutrition-item-field="name"]'
const GRAMS = '[data-nutrition-item-field="portionGrams"]'

it('a burst of typing is stored once, a moment later, and at once when the page is hidden', () => {
  const { app, drafts, form } = openMenu()
  const render = vi.spyOn(app, 'render')
  drafts.rememberNutritionDraft(form, type(form, NAME, 'Ри'))
  vi.advanceTimersByTime(200)
  drafts.rememberNutritionDraft(form, type(form, NAME, 'Рис'))
  vi.advanceTimersByTime(200)
  expect(stored()).toEqual({})
  vi.advanceTimersByTime(50)
  expect(stored().a?.meals[0]?.items[0]?.name).toBe('Рис')
  expect(render).not.toHaveBeenCalled()

  drafts.rememberNutritionDraft(form, type(form, NAME, 'Рис с маслом'))
  app.nutrition.draftStore.persistNutritionDrafts(true)
  expect(stored().a?.meals[0]?.items[0]?.name).toBe('Рис с маслом')
  expect(vi.getTimerCount()).toBe(0)
})

it('a menu with a mistake holds up no other, and the message stays until it is put right', () => {
  const { app, drafts, form, store } = openMenu()
  app.update({ nutritionDrafts: { b: createDraft('b') } })
  drafts.rememberNutritionDraft(form, type(form, GRAMS, '0'))
  expect([undefined, 'a', 'b'].map(key => store.persistNutritionDrafts(true, key))).toEqual([
    false,
    false,
    true,
  ])
  expect(app.state.error).toBe(NUTRITION_DRAFT_FAULT_ERROR)
  drafts.rememberNutritionDraft(form, type(form, GRAMS, '150'))
  expect(store.persistNutritionDrafts(true)).toBe(true)
  expect(app.state.error).toBeNull()
})

it('a refused storage stops every save and leaves the more exact message', () => {
  const { app, store } = openMenu()
  app.update({ error: NUTRITION_CONFLICT_DRAFT_STORAGE_ERROR, nutritionDrafts: { a: createDraft('a') } })
  const storage = new WebStorage()
  storage.setItem(SESSION_KEY, localStorage.getItem(SESSION_KEY) ?? '')
  storage.isFull = true
  vi.stubGlobal('localStorage', storage)
  expect(store.persistNutritionDrafts(true, 'a')).toBe(false)
  expect(app.state.error).toBe(NUTRITION_CONFLICT_DRAFT_STORAGE_ERROR)
})

it('a menu too many leaves the memory as well', () => {
  const { app, store } = openMenu()
  const keys = Array.from({ length: 41 }, (_, index) => `draft-${index}`)
  app.update({ nutritionDrafts: Object.fromEntries(keys.map(key => [key, createDraft(key)])) })
  expect(store.persistNutritionDrafts(true)).toBe(true)
  expect(app.state.error).toBe(NUTRITION_DRAFT_EVICTION_WARNING)
  expect(Object.keys(app.state.nutritionDrafts)).toEqual(keys.slice(1))
})

it('only a coach has menus to keep', () => {
  const { app, store } = openMenu(ATHLETE)
  app.update({ nutritionDrafts: { a: createDraft('a') } })
  expect(store.persistNutritionDrafts(true)).toBe(true)
  expect(loadNutritionCoachDrafts(ATHLETE.id)).toEqual({})
})

it('meals and dishes are added and taken away within their limits', () => {
  const { app, drafts, form } = openMenu()
  const dishes = () => app.state.nutritionDrafts.a?.meals.map(({ items }) => items.length)
  const lunch = 'meal-lunch-20260311'
  drafts.addNutritionDraftItem(form, lunch)
  expect(dishes()).toEqual([1, 2, 1])
  drafts.removeNutritionDraftItem(form, lunch, 'item-2-20260311')
  expect(app.state.error).toBe('В приёме пищи должно остаться хотя бы одно блюдо.')
  drafts.addNutritionDraftMeal(form)
  expect(app.state).toMatchObject({
    error: null,
    nutritionDrafts: { a: { meals: [{}, {}, {}, { kind: 'custom', label: 'После тренировки' }] } },
  })
  type(form, '[data-nutrition-new-meal-time]', '7:30')
  drafts.addNutritionDraftMeal(form)
  expect(app.state.error).toBe('Для нового приёма пищи выберите тип, название и корректное время.')
  drafts.removeNutritionDraftMeal(form, lunch)
  expect(dishes()).toEqual([1, 1])

  form.querySelectorAll('[data-nutrition-draft-meal]').forEach((meal, index) => {
    if (index > 0) meal.remove()
  })
  drafts.removeNutritionDraftMeal(form, 'meal-breakfast-20260311')
  expect(app.state.error).toBe('В рационе должен остаться хотя бы один приём пищи.')
})

it('another kitchen begins with nothing confirmed', () => {
  const { app, drafts, form } = openMenu()
  const select = type(form, '[data-nutrition-canteen-select]', 'another')
  type(form, '[data-nutrition-confirmation="recipes"]', 'on').checked = true
  drafts.changeNutritionDraftCanteen(select)
  expect(app.state.nutritionDrafts.a).toMatchObject({ canteenId: 'another', recipesConfirmed: false })
  expect(app.state.message).toBe('Столовая изменена. Рецептуры и подтверждения нужно выбрать заново.')
})
