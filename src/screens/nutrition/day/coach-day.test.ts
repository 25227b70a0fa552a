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
/**
 * The key of a draft without an order, made of the athlete and the date. The tests expect the same
 * key on the empty form for a new menu.
 */
const NEW = `new:anna:${DAY}`
/**
 * The typed note makes this draft differ from the default one.
 */
const NEW_DRAFT: NutritionCoachDraft = {
  ...createDefaultNutritionCoachDraft(NEW, 'anna', 'kitchen', DAY),
  restrictionNotes: 'typed',
}
/**
 * The tests share this object and override fields in a spread copy, so that no test affects
 * another.
 */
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

/**
 * The current version is 1 and none is published, whatever versions are passed. Tests with a
 * second version set these two numbers afterwards. The order is a new object on each call, so
 * changing it is harmless for other tests.
 */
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

/**
 * Renders the day as the coach sees it, with the drafts stored under their own keys. `draftKeys`
 * lists the keys of the rendered forms in page order, which shows both how many forms there are
 * and what they edit.
 */
function renderDay(day: NutritionCoachDay, ...drafts: NutritionCoachDraft[]) {
  const { app } = openSignedInApp(COACH, {
    nutritionDrafts: Object.fromEntries(drafts.map(draft => [draft.key, draft])),
    selectedDayDate: DAY,
  })
  // Anna has to be among the athletes before the page is rendered, because the orders and drafts
  // refer to her ID. This replaces the whole list, so she is the only one.
  app.setQuietly({ data: { ...app.state.data, athletes: [{ athleteId: 'anna', fullName: 'Анна Ким' }] } })
  const page = toFragment(renderCoachNutritionDay(app.state, day, app.nutrition.nutritionUi))
  const forms = [...page.querySelectorAll<HTMLElement>('[data-nutrition-draft-form]')]
  return { page, forms, draftKeys: forms.map(({ dataset }) => dataset['nutritionDraftForm']) }
}

it('renders the form for a new menu if the day has no order', () => {
  const { draftKeys, page } = renderDay(EMPTY_DAY)
  expect(page.textContent).toContain('Рацион ещё не создан')
  expect(draftKeys).toEqual([NEW])
})

it('renders no menu form for an athlete with a personal plan', () => {
  const day = createDay({ ...VERSION, status: 'accepted' })
  // `createDay` sets fixed IDs, so they are replaced here. The `?.` and `?? {}` are only for the
  // type checker, as `createDay` returns exactly one order.
  Object.assign(day.orders[0]?.order ?? {}, { id: 'athlete-plan:1', canteenId: 'athlete-plan:home' })
  const { draftKeys, page } = renderDay(day)
  expect(page.textContent).toContain('Личное меню')
  expect([draftKeys, page.querySelector('[data-nutrition-edit]')]).toEqual([[], null])
})

it('shows that nothing is loaded if the stored day belongs to another athlete, but renders an unsaved menu', () => {
  // The only target belongs to an athlete who isn't in the list. The cast allows a target that
  // consists of nothing but this ID.
  const dailyTargets = [{ athleteId: 'timur' } as NutritionDailyTargetProjection]
  const { draftKeys, page } = renderDay({ ...EMPTY_DAY, dailyTargets }, NEW_DRAFT)
  expect(page.textContent).toContain('Нет данных за выбранный день')
  expect(page.textContent).not.toContain('Рацион ещё не создан')
  expect(draftKeys).toEqual([NEW])
  // Without the draft, the same day has no form. The form above therefore came from the draft and
  // not from the empty day.
  expect(renderDay({ ...EMPTY_DAY, dailyTargets }).draftKeys).toEqual([])
})

it('still renders a new draft, with its cancel button, if an order has arrived in the meantime', () => {
  const { forms, draftKeys } = renderDay(createDay({ ...VERSION, status: 'sent' }), NEW_DRAFT)
  expect(draftKeys).toEqual([NEW])
  expect(forms[0]?.querySelector('[data-nutrition-cancel-edit]')).not.toBeNull()
})

it('disables the send button while the menu has unsaved changes', () => {
  // A draft of an existing order uses the order's ID as its key, unlike `NEW`. `baseVersion` is
  // equal to the current version of the order.
  const draft = { ...NEW_DRAFT, key: 'o1', sourceOrderId: 'o1', baseVersion: 1 }
  const { draftKeys, page } = renderDay(createDay(VERSION), draft)
  expect(draftKeys).toEqual(['o1'])
  expect(page.querySelector<HTMLButtonElement>('[data-nutrition-send]')?.disabled).toBe(true)
})

it('shows a placeholder for an order without versions', () => {
  expect(renderDay(createDay()).page.textContent).toContain('Версия рациона недоступна')
})

it('says whether the canteen keeps an active version while the next one is being written', () => {
  const draft = { ...NEW_DRAFT, key: 'o1', sourceOrderId: 'o1', baseVersion: 1 }
  // Returns whether each of the two sentences is present. Only `publishedVersion` differs between
  // the calls: `null` gives the first sentence, 1 gives the second.
  const getTexts = (publishedVersion: number | null) => {
    const day = createDay({ ...VERSION, version: 2, status: 'draft' }, { ...VERSION, status: 'superseded' })
    Object.assign(day.orders[0]?.order ?? {}, { currentVersion: 2, publishedVersion })
    const { textContent } = renderDay(day, draft).page
    return ['Столовая сейчас не видит этот рацион.', 'Действующая версия останется в работе'].map(text =>
      textContent.includes(text),
    )
  }
  expect([getTexts(null), getTexts(1)]).toEqual([
    [true, false],
    [false, true],
  ])
})

it('shows outside the collapsed target that the menu must be saved again if it is not linked to the target', () => {
  // The objects contain only some of the fields, hence the detour through `unknown`. `VERSION` has
  // no reference to this target, and `comparison` is `null`.
  const publishedVersion = { id: 't1v1', version: 1, status: 'published', values: { energyKcal: 2400 } }
  const target = { id: 't1', currentVersion: 1, versions: [publishedVersion] }
  const projection: unknown = {
    athleteId: 'anna',
    target,
    publishedVersion,
    capabilities: {},
    comparison: null,
  }
  const dailyTargets = [projection as NutritionDailyTargetProjection]
  const { page } = renderDay({ ...createDay(VERSION), dailyTargets })
  // The child combinator matters: a hint inside the collapsible part of the card would not match.
  const hint = page.querySelector('[data-nutrition-daily-target-card] > .muted')
  expect(hint?.textContent).toContain('сохраните новую версию рациона')
})

it('names a restriction that the active version lacks, next to the button that sends the new version', () => {
  // The codes belong to active version 1, while version 2 has `egg_free` and `fish_free`. With
  // only `egg_free` active, fish is named as missing; with both active there is no alert, and the
  // result is `undefined`.
  const getTexts = (...codes: string[]) => {
    const next = { ...VERSION, version: 2, kitchenRestrictionCodes: ['egg_free', 'fish_free'] }
    const day = createDay(next, { ...VERSION, status: 'accepted', kitchenRestrictionCodes: codes })
    Object.assign(day.orders[0]?.order ?? {}, { currentVersion: 2, publishedVersion: 1 })
    return renderDay(day).page.querySelector('[data-nutrition-order-card] [role=alert] strong')?.textContent
  }
  expect([getTexts('egg_free'), getTexts('egg_free', 'fish_free')]).toEqual([
    'Столовая сейчас не видит: Без рыбы.',
    undefined,
  ])
})

it('warns that the canteen accepts no new version after a meal was issued', () => {
  const day = createDay({ ...VERSION, status: 'accepted' }, { ...VERSION, version: 2 })
  const [projection] = day.orders
  if (!projection) throw new Error('no order')
  projection.order.publishedVersion = 1
  const draft = { ...NEW_DRAFT, key: 'o1', sourceOrderId: 'o1', baseVersion: 1 }
  // Returns the tag names of the elements that contain the warning, to tell the card of the order
  // from the form.
  const findWarnings = (...drafts: NutritionCoachDraft[]) =>
    [...renderDay(day, ...drafts).page.querySelectorAll('article, form')]
      .filter(({ textContent }) => textContent?.includes('новую столовая на этот день не примет'))
      .map(({ localName }) => localName)
  // The steps from here on change the same day, so their order matters. At first nothing has been
  // issued, and even an open draft causes no warning.
  expect(findWarnings(draft)).toEqual([])
  projection.publishedProgress = [{ mealId: 'lunch', issueStatus: 'issued', intakeStatus: null }]
  // Version 1 is both current and active, so the card has nothing to warn about. Only the draft
  // would become a new version.
  expect([findWarnings(), findWarnings(draft)]).toEqual([[], ['form']])
  // Now the current version is newer than the active one, so the card warns even without a draft.
  projection.order.currentVersion = 2
  expect(findWarnings()).toEqual(['article'])
})

it('warns on the order and in its form if the name of a dish contradicts a restriction', () => {
  // The list of allergens is empty, so the warning can come only from the name of the dish, which
  // means cod.
  const dish = { id: 'cod', name: 'Треска', portionGrams: 150, allergens: [], note: null }
  const source = { recipeReference: 'Сборник', recipeVersion: '1' }
  const item = { ...dish, ...source, allergensConfirmed: true, recipeConfirmed: true }
  const meal = { id: 'lunch', kind: 'lunch', label: 'Обед', serviceTime: '13:00', note: null } as const
  const menu = { meals: [{ ...meal, items: [item] }] }
  const { page } = renderDay(createDay({ ...VERSION, kitchenRestrictionCodes: ['fish_free'], menu }))
  const places = [...page.querySelectorAll('article, form')]
  const count = places.filter(({ textContent }) =>
    textContent?.includes('Проверьте вручную: «Треска»'),
  ).length
  expect(count).toBe(2)
})

it('keeps the canteen of a draft selected if it is missing in the list of canteens', () => {
  // The day lists only `kitchen`. A `select` without an option for `closed` would show another
  // canteen, and saving would then move the menu there.
  const { page } = renderDay(EMPTY_DAY, { ...NEW_DRAFT, canteenId: 'closed' })
  const select = page.querySelector<HTMLSelectElement>('[data-nutrition-canteen-select]')
  expect(select?.value).toBe('closed')
})

it('disables the whole form except the cancel button if the menu has an unknown restriction, and keeps the restriction', () => {
  const { forms } = renderDay(
    createDay({ ...VERSION, kitchenRestrictionCodes: ['fish_free', 'celery_free'] }),
  )
  const buttons = [...(forms[0]?.querySelectorAll('button') ?? [])]
  // A button in a disabled `fieldset` still has `disabled` set to false, so its ancestors have to
  // be checked as well.
  const free = buttons.filter(button => !button.disabled && !button.closest('fieldset[disabled]'))
  expect(free.map(({ textContent }) => textContent)).toEqual(['Отменить правку'])
  const checked =
    forms[0]?.querySelectorAll<HTMLElement>('[data-nutrition-kitchen-restriction]:checked') ?? []
  // `:checked` also matches disabled boxes. Both codes must be there, because losing the unknown
  // one would silently drop a restriction.
  expect(Array.from(checked, ({ dataset }) => dataset['nutritionKitchenRestriction'])).toEqual([
    'fish_free',
    'celery_free',
  ])
})

it('shows a placeholder for an order with invalid data, and still renders the form for a new menu', () => {
  // Empty IDs make the order unreadable. It then doesn't count as Anna's order, so she still gets
  // the form under the key `NEW`.
  const [entry] = createDay().orders
  const unreadable = { ...entry, order: { ...entry?.order, id: '', athleteId: '' } } as typeof entry
  const { draftKeys, page } = renderDay({ ...EMPTY_DAY, orders: unreadable ? [unreadable] : [] })
  expect(page.textContent).toContain('Заказ не удалось прочитать')
  expect(draftKeys).toEqual([NEW])
})
