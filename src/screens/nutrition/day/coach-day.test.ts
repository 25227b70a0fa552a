// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { COACH, openSignedInApp } from '../../../../tests/signed-in-app'
import { toFragment } from '../../../lib/markup'
import { createDefaultNutritionCoachDraft } from '../../../lib/nutrition/order/order-draft'
import type {
  NutritionCoachDay,
  NutritionDailyTargetProjection,
  NutritionOrderVersion,
} from '../../../types/nutrition'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import { renderCoachNutritionDay } from './coach-day.view'

const DAY = '2026-03-11'
const NEW = `new:anna:${DAY}`
const TYPED: NutritionCoachDraft = {
  ...createDefaultNutritionCoachDraft(NEW, 'anna', 'kitchen', DAY),
  restrictionNotes: 'typed',
}
const VERSION: NutritionOrderVersion = {
  id: 'v1',
  version: 1,
  status: 'draft',
  confirmations: {
    allergensConfirmed: true,
    confirmedAt: null,
    confirmedByCoachUserId: null,
    recipesConfirmed: true,
    restrictionsConfirmed: true,
  },
  menu: { meals: [] },
  kitchenRestrictionCodes: [],
  restrictionNotes: [],
}

const EMPTY_DAY: NutritionCoachDay = {
  role: 'coach',
  date: DAY,
  facilities: [{ id: 'kitchen', name: 'Олимп' }],
  dailyTargets: [],
  orders: [],
}

function createDay(...versions: NutritionOrderVersion[]): NutritionCoachDay {
  const order = {
    id: 'o1',
    athleteId: 'anna',
    canteenId: 'kitchen',
    serviceDate: DAY,
    currentVersion: 1,
    publishedVersion: null,
    versions,
  }
  return { ...EMPTY_DAY, orders: [{ order, progress: [], publishedProgress: [] }] }
}

function draw(day: NutritionCoachDay, ...drafts: NutritionCoachDraft[]) {
  const { app } = openSignedInApp(COACH, {
    nutritionDrafts: Object.fromEntries(drafts.map(draft => [draft.key, draft])),
    selectedDayDate: DAY,
  })
  app.setQuietly({ data: { ...app.state.data, athletes: [{ athleteId: 'anna', fullName: 'Анна Ким' }] } })
  const page = toFragment(renderCoachNutritionDay(app.state, day, app.nutrition.nutritionUi))
  const forms = [...page.querySelectorAll<HTMLElement>('[data-nutrition-draft-form]')]
  return { page, forms, keys: forms.map(({ dataset }) => dataset['nutritionDraftForm']) }
}

it('a day without an order offers a menu to begin', () => {
  const { keys, page } = draw(EMPTY_DAY)
  expect(page.textContent).toContain('Рацион ещё не создан')
  expect(keys).toEqual([NEW])
})

it('an athlete who eats by a personal plan gets no order at a kitchen beside it', () => {
  const day = createDay({ ...VERSION, status: 'accepted' })
  Object.assign(day.orders[0]?.order ?? {}, { id: 'athlete-plan:1', canteenId: 'athlete-plan:home' })
  const { keys, page } = draw(day)
  expect(page.textContent).toContain('Личное меню')
  expect([keys, page.querySelector('[data-nutrition-edit]')]).toEqual([[], null])
})

it('a day that was read for another athlete says nothing about this one, and hides no typed menu', () => {
  const dailyTargets = [{ athleteId: 'timur' } as NutritionDailyTargetProjection]
  const { keys, page } = draw({ ...EMPTY_DAY, dailyTargets }, TYPED)
  expect(page.textContent).toContain('Нет данных за выбранный день')
  expect(page.textContent).not.toContain('Рацион ещё не создан')
  expect(keys).toEqual([NEW])
  expect(draw({ ...EMPTY_DAY, dailyTargets }).keys).toEqual([])
})

it('a typed menu stays in sight beside an order that has come meanwhile, and can be given up', () => {
  const { forms, keys } = draw(createDay({ ...VERSION, status: 'sent' }), TYPED)
  expect(keys).toEqual([NEW])
  expect(forms[0]?.querySelector('[data-nutrition-cancel-edit]')).not.toBeNull()
})

it('a saved menu waits to be sent while newer changes of it are typed', () => {
  const held = { ...TYPED, key: 'o1', sourceOrderId: 'o1', baseVersion: 1 }
  const { keys, page } = draw(createDay(VERSION), held)
  expect(keys).toEqual(['o1'])
  expect(page.querySelector<HTMLButtonElement>('[data-nutrition-send]')?.disabled).toBe(true)
  expect(draw(createDay()).page.textContent).toContain('Версия рациона недоступна')
})

it('only a menu in force is said to stay with the kitchen while the next version is written', () => {
  const held = { ...TYPED, key: 'o1', sourceOrderId: 'o1', baseVersion: 1 }
  const read = (publishedVersion: number | null) => {
    const day = createDay({ ...VERSION, version: 2, status: 'draft' }, { ...VERSION, status: 'superseded' })
    Object.assign(day.orders[0]?.order ?? {}, { currentVersion: 2, publishedVersion })
    const { textContent } = draw(day, held).page
    return ['Столовая сейчас не видит этот рацион.', 'Действующая версия останется в работе'].map(text =>
      textContent.includes(text),
    )
  }
  expect([read(null), read(1)]).toEqual([
    [true, false],
    [false, true],
  ])
})

it('a restriction that the kitchen has not been sent is named beside the button that sends it', () => {
  const read = (...codes: string[]) => {
    const draft = { ...VERSION, version: 2, kitchenRestrictionCodes: ['egg_free', 'fish_free'] }
    const day = createDay(draft, { ...VERSION, status: 'accepted', kitchenRestrictionCodes: codes })
    Object.assign(day.orders[0]?.order ?? {}, { currentVersion: 2, publishedVersion: 1 })
    return draw(day).page.querySelector('[data-nutrition-order-card] [role=alert] strong')?.textContent
  }
  expect([read('egg_free'), read('egg_free', 'fish_free')]).toEqual([
    'Столовая сейчас не видит: Без рыбы.',
    undefined,
  ])
})

it('warns in the form of a menu that is being handed out, or beside the button that sends its next version', () => {
  const day = createDay({ ...VERSION, status: 'accepted' }, { ...VERSION, version: 2 })
  const [projection] = day.orders
  if (!projection) throw new Error('no order')
  projection.order.publishedVersion = 1
  const held = { ...TYPED, key: 'o1', sourceOrderId: 'o1', baseVersion: 1 }
  const findWarnings = (...drafts: NutritionCoachDraft[]) =>
    [...draw(day, ...drafts).page.querySelectorAll('article, form')]
      .filter(({ textContent }) => textContent?.includes('новую столовая на этот день не примет'))
      .map(({ localName }) => localName)
  expect(findWarnings(held)).toEqual([])
  projection.publishedProgress = [{ mealId: 'lunch', issueStatus: 'issued', intakeStatus: null }]
  expect([findWarnings(), findWarnings(held)]).toEqual([[], ['form']])
  projection.order.currentVersion = 2
  expect(findWarnings()).toEqual(['article'])
})

it('a coach is told what to look at by hand, on the order and under the dish', () => {
  const dish = { id: 'cod', name: 'Треска', portionGrams: 150, allergens: [], note: null }
  const source = { recipeReference: 'Сборник', recipeVersion: '1' }
  const item = { ...dish, ...source, allergensConfirmed: true, recipeConfirmed: true }
  const meal = { id: 'lunch', kind: 'lunch', label: 'Обед', serviceTime: '13:00', note: null } as const
  const menu = { meals: [{ ...meal, items: [item] }] }
  const { page } = draw(createDay({ ...VERSION, kitchenRestrictionCodes: ['fish_free'], menu }))
  const places = [...page.querySelectorAll('article, form')]
  const count = places.filter(({ textContent }) =>
    textContent?.includes('Проверьте вручную: «Треска»'),
  ).length
  expect(count).toBe(2)
})

it('a menu stays with its kitchen when that is not in the list', () => {
  const { page } = draw(EMPTY_DAY, { ...TYPED, canteenId: 'closed' })
  const select = page.querySelector<HTMLSelectElement>('[data-nutrition-canteen-select]')
  expect(select?.value).toBe('closed')
})

it('an unknown restriction locks the menu, stays in it, and leaves the way back open', () => {
  const { forms } = draw(createDay({ ...VERSION, kitchenRestrictionCodes: ['fish_free', 'celery_free'] }))
  const buttons = [...(forms[0]?.querySelectorAll('button') ?? [])]
  const free = buttons.filter(button => !button.disabled && !button.closest('fieldset[disabled]'))
  expect(free.map(({ textContent }) => textContent)).toEqual(['Отменить правку'])
  const ticked = forms[0]?.querySelectorAll<HTMLElement>('[data-nutrition-kitchen-restriction]:checked') ?? []
  expect(Array.from(ticked, ({ dataset }) => dataset['nutritionKitchenRestriction'])).toEqual([
    'fish_free',
    'celery_free',
  ])
})

it('an order that nobody can read is shown to the coach of every athlete, and holds up no menu', () => {
  const [entry] = createDay().orders
  const unreadable = { ...entry, order: { ...entry?.order, id: '', athleteId: '' } } as typeof entry
  const { keys, page } = draw({ ...EMPTY_DAY, orders: unreadable ? [unreadable] : [] })
  expect(page.textContent).toContain('Заказ не удалось прочитать')
  expect(keys).toEqual([NEW])
})
