import { expect, it, vi } from 'vitest'
import { IMPORTED_RECIPE } from '../../src/lib/nutrition/week/menu-table'
import type { NutritionCanteenDay } from '../../src/types/nutrition'
import { startApp, type TestApp } from './harness'

const ACCEPT = 'POST /nutrition/orders/*/accept'
const ISSUE = 'POST /nutrition/orders/*/meals/*/issue'
const INTAKE = 'POST /nutrition/orders/*/meals/*/intake'
const CREATE_CANTEEN = 'POST /nutrition/canteens'
const CANTEEN = '[data-nutrition-canteen-form]'
const DAY = 'GET /nutrition/day'

const error = (app: TestApp) => app.text('[data-status-error]')
const message = (app: TestApp) => app.text('[data-status-message]')

/** The open button of the first meal that is due. */
const HAND_OUT = '[data-nutrition-kitchen-meal][open] [data-nutrition-issue]:not([disabled])'

it('a kitchen accepts a changed menu and hands out the meals that are due, each once', async () => {
  const app = await startApp({ as: 'canteen' })
  const [card] =
    app.find('[data-nutrition-accept]').closest('article')?.dataset['nutritionCanteenOrder']?.split(':') ?? []
  expect(document.querySelectorAll(`[data-nutrition-canteen-order^="${card}:"]`)).toHaveLength(2)
  await app.press('[data-nutrition-accept]')
  expect(message(app)).toBe('Заказ принят столовой.')
  expect(document.querySelectorAll(`[data-nutrition-canteen-order^="${card}:"]`)).toHaveLength(1)
  expect(app.server.seen(ACCEPT)[0]?.body).toEqual({ expectedVersion: 2 })

  const countDue = () => document.querySelectorAll(HAND_OUT).length
  expect(countDue()).toBe(7)
  const answer = app.server.hold(ISSUE)
  await app.press(HAND_OUT)
  expect(app.has('[data-nutrition-issue]:not([disabled])')).toBe(false)
  answer.release()
  await app.settled()
  expect(message(app)).toBe('Выдача отмечена. Спортсмен отдельно подтвердит, что было съедено.')
  expect(countDue()).toBe(6)

  // The page waits for the finger of a second tap, with the button still in its place.
  const button = app.find(HAND_OUT)
  await app.press(HAND_OUT)
  button.click()
  await app.settled()
  expect(error(app)).toBe('')
  expect(countDue()).toBe(5)

  // Somebody else has handed it out meanwhile.
  app.server.refuse(ISSUE, 409, 'Этот приём пищи уже выдан.')
  await app.press(HAND_OUT)
  expect(error(app)).toBe('Рацион уже обновлён — данные перезагружены, повторите действие.')
  const keys = app.server.seen(ISSUE).map(({ body }) => (body as { clientRequestId: string }).clientRequestId)
  expect(new Set(keys).size).toBe(3)
  expect(keys).toHaveLength(3)

  // A cook who is told to repeat it would hand out the next meal.
  app.server.lose(ISSUE)
  await app.press(HAND_OUT)
  await app.press(HAND_OUT)
  expect([error(app), message(app)]).toEqual(['', 'Выдача этого приёма пищи уже отмечена.'])
})

it.each([
  ['accepts an order', '[data-nutrition-accept]', ACCEPT],
  ['reads the day after an order', '[data-nutrition-accept]', DAY],
  ['reads the day before a meal', HAND_OUT, DAY],
])(
  'lets a canteen go on after two minutes if the response stalls that %s',
  async (_case, button, request) => {
    const app = await startApp({ as: 'canteen' })
    app.server.stall(request)
    await app.press(button)
    expect(app.has(HAND_OUT)).toBe(false)
    await app.wait(121_000)
    expect(app.has(HAND_OUT)).toBe(true)
  },
)

it('a kitchen never has the words of a coach to an athlete, whatever the server sends', async () => {
  const app = await openKitchen(day => {
    for (const meal of day.orders.flatMap(({ meals }) => meals)) {
      Object.assign(meal, { note: 'После взвешивания' })
      Object.assign(meal.items[0] ?? {}, { note: 'При гастрите без острого' })
    }
  })
  expect(app.find('[data-nutrition-canteen-queue]')).toBeTruthy()
  expect(app.text()).not.toMatch(/гастрит|взвешивания/)
  expect(app.storage.getItem('kaldrin.mobile.snapshot')).not.toMatch(/гастрит|взвешивания/)
})

it('nothing is cooked around a restriction that the application cannot read', async () => {
  const app = await openKitchen(({ orders }) => {
    for (const order of orders) Object.assign(order, { kitchenRestrictionCodes: ['fish_free', 'keto'] })
    Object.assign(orders[0]?.meals[0]?.items[0] ?? {}, { name: 'Треска' })
  })
  expect(app.text('[data-nutrition-canteen-order]')).toMatch(
    /обновите приложение до последней версии.*Для кухни: Без рыбы; Неподдерживаемое ограничение.*Проверьте вручную: «Треска» — Без рыбы/,
  )
  expect(app.has('[data-nutrition-issue]:not([disabled]), [data-nutrition-accept]:not([disabled])')).toBe(
    false,
  )
  expect(app.has('[data-nutrition-preparation-summary]')).toBe(false)
})

it('a restriction added during the day stands on the card that the kitchen serves from', async () => {
  const app = await openKitchen(({ orders }) => {
    const update = orders.find(({ isPublished }) => !isPublished)
    Object.assign(update ?? {}, { kitchenRestrictionCodes: ['fish_free'] })
    const served = orders.find(({ isPublished, orderId }) => isPublished && orderId === update?.orderId)
    Object.assign(served?.meals.at(-1)?.items[0] ?? {}, { name: 'Треска' })
  })
  const [order] =
    app.find('[data-nutrition-accept]').closest('article')?.dataset['nutritionCanteenOrder']?.split(':') ?? []
  const cards = [...document.querySelectorAll(`[data-nutrition-canteen-order^="${order}:"]`)]
  expect(cards.map(card => card.querySelector('[role=alert]')?.textContent)).toEqual([
    'Тренер добавил ограничение: Без рыбы. Не выдавайте без сверки с тренером.',
    undefined,
  ])
  expect(cards[0]?.querySelector('details:last-of-type summary')?.textContent).toContain(
    'Проверьте вручную: «Треска» (рыба) — Без рыбы',
  )
  expect(cards[0]?.querySelector('[data-nutrition-issue]:not([disabled])')).toBeTruthy()
})

it('an order with an added restriction folds after its last meal, and not between two', async () => {
  for (const left of [1, 0]) {
    let served = ''
    const app = await openKitchen(({ orders }) => {
      const update = orders.find(({ isPublished }) => !isPublished)
      Object.assign(update ?? {}, { kitchenRestrictionCodes: ['fish_free'] })
      const order = orders.find(({ isPublished, orderId }) => isPublished && orderId === update?.orderId)
      const meals = order?.meals.slice(0, order.meals.length - left) ?? []
      for (const meal of meals) Object.assign(meal, { progress: { issueStatus: 'issued' } })
      served = `${order?.orderId}:${order?.versionId}`
    })
    const card = app.find(`[data-nutrition-canteen-order="${served}"]`)
    expect(card.localName).toBe(left ? 'article' : 'details')
    await app.close()
  }
})

it('a kitchen without a network reads beside its orders how old they are', async () => {
  const app = await startApp({ as: 'canteen' })
  expect(app.text('[data-nutrition-canteen-facility] header')).not.toContain('сохранены')
  await app.goOffline()
  expect(app.text('[data-nutrition-canteen-facility] header')).toMatch(/Заказы сохранены 11 мар.* 08:00/)
})

it('a restriction that the page has not read yet stops the hand that gives out the meal, once', async () => {
  const app = await openKitchen(() => {})
  const { nutrition } = app.stored<{ nutrition: NutritionCanteenDay }>('kaldrin.mobile.snapshot') ?? {}
  const update = nutrition?.orders.find(({ isPublished }) => !isPublished)
  Object.assign(update ?? {}, { kitchenRestrictionCodes: ['fish_free'] })
  const button = `[data-nutrition-order="${update?.orderId}"]:not([disabled])`
  app.server.answer(DAY, { nutrition })
  await tap(app, button)
  expect(error(app)).toMatch(/^Тренер добавил ограничение: Без рыбы\. Выдача не отмечена/)
  await tap(app, button)
  expect(app.server.seen(ISSUE)).toEqual([])

  app.server.answer(DAY, { nutrition })
  await app.press(button)
  expect(app.server.seen(ISSUE)).toHaveLength(1)
})

it('no meal is handed out unchecked: without an answer, or over what has come while the finger was down', async () => {
  const app = await openKitchen(() => {})
  const { nutrition } = app.stored<{ nutrition: NutritionCanteenDay }>('kaldrin.mobile.snapshot') ?? {}
  const update = nutrition?.orders.find(({ isPublished }) => !isPublished)
  const button = `[data-nutrition-order="${update?.orderId}"]:not([disabled])`
  vi.setSystemTime(Date.now() + 120_000)
  app.server.refuse(DAY, 500)
  await app.press(button)
  expect(error(app)).toMatch(/^Не удалось проверить/)

  Object.assign(update ?? {}, { kitchenRestrictionCodes: ['fish_free'] })
  app.server.answer(DAY, { nutrition })
  app.server.answer(DAY, { nutrition })
  const refresh = app.server.hold('GET /auth/me')
  await app.wait(65_000)
  const pressed = app.find(button)
  pressed.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  refresh.release()
  await app.settled()
  pressed.click()
  await app.settled()
  expect(error(app)).toMatch(/^Тренер добавил ограничение/)
  expect(app.server.seen(ISSUE)).toEqual([])
})

it('no meal is handed out after a look at what another day forbids', async () => {
  const app = await startApp({ as: 'canteen' })
  const answer = app.server.hold(DAY)
  await app.press(HAND_OUT)
  await app.fill('[data-nutrition-date]', '2026-03-12')
  answer.release()
  await app.settled()
  expect(app.server.seen(ISSUE)).toEqual([])
  expect(error(app)).toMatch(/^Не удалось проверить/)
})

it('a meal of another day is handed out only when that was meant', async () => {
  const app = await startApp({ as: 'canteen' })
  const ask = vi.fn().mockReturnValueOnce(false).mockReturnValue(true)
  vi.stubGlobal('confirm', ask)
  await app.fill('[data-nutrition-date]', '2026-03-12')
  await app.press('[data-nutrition-accept]')
  await app.press('[data-nutrition-issue]:not([disabled])')
  expect(ask).toHaveBeenCalledWith(expect.stringMatching(/Завтрак, 12 мар/))
  expect(app.server.seen(ISSUE)).toEqual([])
  await app.press('[data-nutrition-issue]:not([disabled])')
  expect(app.server.seen(ISSUE)).toHaveLength(1)
})

it('a damaged order is a card of its own, and costs the kitchen none of the others', async () => {
  const app = await openKitchen(day => {
    Object.assign(day, { facilities: null, orders: [null, ...day.orders] })
  })
  expect(app.text('[data-nutrition-screen]')).toContain('Заказ не удалось прочитать')
  expect(document.querySelectorAll('[data-nutrition-canteen-order]').length).toBeGreaterThan(7)
})

it('a cook reads dishes, and no numbers of records; what is to be cooked steps back once food is handed out', async () => {
  const beforeTheFirstMeal = '2026-03-11T07:00:00'
  const app = await openKitchen(({ orders }) => {
    const [first, second] = orders.flatMap(({ meals }) => meals).map(({ items }) => items)
    Object.assign(first?.[0] ?? {}, { recipeReference: 'Карта 12' })
    Object.assign(first?.[1] ?? {}, { recipeReference: IMPORTED_RECIPE })
    const twin = { ...second?.[0], id: 'twin', recipeVersion: 'v7' }
    second?.push(twin as never)
  }, beforeTheFirstMeal)
  const dishes = app.text('[data-nutrition-canteen-queue]')
  expect(dishes).not.toMatch(/catalog:|Импорт/)
  expect(dishes).toContain('Рецептура: Карта 12')
  expect(dishes).toContain('Рецептура: v7')

  const isOpen = () => app.find<HTMLDetailsElement>('[data-nutrition-preparation-summary]').open
  expect(isOpen()).toBe(true)
  await app.press('[data-nutrition-issue]:not([disabled])')
  expect(isOpen()).toBe(false)
})

it('an athlete who was served makes room for the next one, whom a second tap in the same place does not serve', async () => {
  const app = await startApp({ as: 'canteen' })
  expect(app.find<HTMLDetailsElement>('[data-nutrition-preparation-summary]').open).toBe(false)
  const [changed] =
    app.find('[data-nutrition-accept]').closest('article')?.dataset['nutritionCanteenOrder']?.split(':') ?? []
  await tap(app, `[data-nutrition-order="${changed}"]:not([disabled])`)
  expect(app.text('details:not([open])[data-nutrition-canteen-order] > summary')).toMatch(
    /К-\d+ Завтрак Выдано$/,
  )
  // Its update can no longer be accepted, and is not read at the hatch.
  const update = app.find('[data-nutrition-accept]').closest('[data-nutrition-canteen-order]')
  expect(update?.querySelector('details[open]')).toBeNull()

  for (let taps = 0; taps < 3; taps += 1) {
    await tap(app, HAND_OUT)
    await app.wait(600)
  }
  expect(app.server.seen(ISSUE)).toHaveLength(1)
  const waiting = app.find(HAND_OUT).closest('article')?.querySelector('h3')?.textContent
  expect(message(app)).toBe(`Нажатие не засчитано: ${waiting} ещё ждёт (Завтрак).`)
  // Two seconds after the hand-out, and half a second after the last tap.
  await app.wait(100)
  await tap(app, HAND_OUT)
  await app.wait(200)
  await tap(app, HAND_OUT)
  expect(app.server.seen(ISSUE)).toHaveLength(2)
})

it('the line of an athlete who was served still says what the kitchen has to leave out', async () => {
  const app = await openKitchen(({ orders }) => {
    const [order] = orders
    Object.assign(order ?? {}, { kitchenRestrictionCodes: ['fish_free'] })
    Object.assign(order?.meals[0] ?? {}, { progress: { issueStatus: 'issued' } })
    Object.assign(order?.meals[0]?.items[0] ?? {}, { name: 'Форель' })
    Object.assign(order?.meals.at(-1)?.items[0] ?? {}, { name: 'Треска' })
  })
  expect(app.text('details:not([open])[data-nutrition-canteen-order] > summary')).toMatch(
    /Завтрак Выдано Для кухни: Без рыбы ?Проверьте вручную: «Треска» \(рыба\) — Без рыбы/,
  )
})

it('a meal that another cook hands out brings no other button under a finger on its way', async () => {
  const app = await startApp({ as: 'canteen' })
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockImplementation(function (this: HTMLElement) {
    const place = [...document.querySelectorAll(HAND_OUT)].indexOf(this)
    return new DOMRect(0, 580 + 100 * place, 300, 48)
  })
  const { nutritionIssue, nutritionOrder, nutritionVersion } = app.find(HAND_OUT).dataset
  await app.elsewhere('canteen', `POST /nutrition/orders/${nutritionOrder}/meals/${nutritionIssue}/issue`, {
    clientRequestId: 'another-cook',
    expectedVersion: Number(nutritionVersion),
  })
  await app.press('[data-refresh]')
  await tap(app, HAND_OUT)
  expect(app.server.seen(ISSUE)).toEqual([])
  await app.wait(500)
  await tap(app, HAND_OUT)
  expect(app.server.seen(ISSUE)).toHaveLength(1)
})

it('a cook who repeats what a refresh has confirmed meanwhile does not serve the next athlete', async () => {
  const app = await startApp({ as: 'canteen' })
  app.server.lose(ISSUE)
  await tap(app, HAND_OUT)
  expect(error(app)).not.toBe('')
  await app.press('[data-refresh]')
  await app.wait(1_000)
  await tap(app, HAND_OUT)
  expect(message(app)).toMatch(/^Предыдущая выдача уже отмечена: К-\d+, Завтрак\./)
  expect(app.server.seen(ISSUE)).toHaveLength(1)
  await app.wait(1_000)
  await tap(app, HAND_OUT)
  expect(app.server.seen(ISSUE)).toHaveLength(2)
})

it('a dish whose allergens cannot be read does not pass for one without any', async () => {
  const app = await openKitchen(({ orders }) => {
    Object.assign(orders[0]?.meals[0]?.items[0] ?? {}, { allergens: null })
  })
  expect(app.text('[data-nutrition-canteen-order] .dish')).toContain('Аллергены: нет данных')
  expect(app.text('[data-nutrition-preparation-summary]')).toContain('Аллергены: нет данных')
})

it('a kitchen that is left open overnight goes on to the new day, and stays with one that it has chosen', async () => {
  const app = await startApp({ as: 'canteen', now: '2026-03-11T23:59:00' })
  const date = () => app.find<HTMLInputElement>('[data-nutrition-date]').value
  await app.wait(2 * 60_000)
  expect(date()).toBe('2026-03-12')
  expect(app.text('[data-nutrition-canteen-order]')).toContain('12 мар.')

  await app.fill('[data-nutrition-date]', '2026-03-11')
  await app.wait(60_000)
  expect(date()).toBe('2026-03-11')
})

it('a copy of the day that holds only some of its orders says so', async () => {
  const app = await openKitchen(day => {
    const [order] = day.orders
    const copies = Array.from({ length: 45 }, (_, index) => ({ ...order, orderId: `order-${index}` }))
    Object.assign(day, { orders: copies })
  })
  expect(app.has('[role=alert].note')).toBe(false)
  await app.close()
  app.server.isConnected = false
  await app.open()
  expect(app.text('.note[role=alert]')).toBe(
    'Сохранены 40 из 45 заказов. Подключитесь к серверу: список неполный.',
  )
  expect(app.has('[data-nutrition-preparation-summary]')).toBe(false)
})

it('an athlete marks a meal with one tap, and can think again', async () => {
  const app = await startApp({ as: 'athlete', now: '2026-03-11T14:00:00' })
  await app.press('[data-screen=nutrition]')
  await app.press('[data-nutrition-intake=partial]')
  expect(message(app)).toBe('Съедено частично. Отметка сохранена.')
  expect(app.find('[data-nutrition-intake=partial]').getAttribute('aria-pressed')).toBe('true')
  expect(app.text('.meal .nutrition-status')).toBe('Съедено частично')
  await app.press('[data-nutrition-intake=none]')
  expect(message(app)).toBe('Не съедено. Отметка сохранена.')
  expect(app.server.seen(INTAKE)).toHaveLength(2)

  const later = [...document.querySelectorAll('.meal')].at(-1)
  expect(later?.querySelector('[data-nutrition-intake]:not([disabled])')).toBeNull()
  expect(later?.textContent).toContain('Отметка станет доступна после выдачи столовой.')

  await app.goOffline()
  expect(app.has('[data-nutrition-intake]:not([disabled])')).toBe(false)
})

it('a canteen whose creation was not confirmed is the same one after a restart', async () => {
  const app = await startApp({ as: 'coach' })
  await openWithoutCanteen(app)
  await app.fill(`${CANTEEN} [name=timeZone]`, 'Europe/Sofja')
  await app.fill(`${CANTEEN} [name=name]`, 'Столовая Тревосса')
  await app.press(`${CANTEEN} button`)
  expect(error(app)).toBe('Такого часового пояса нет. Укажите его в виде «Europe/Sofia».')
  expect(app.find(`${CANTEEN} [name=name]`)).toMatchObject({ value: 'Столовая Тревосса' })
  await app.fill(`${CANTEEN} [name=timeZone]`, 'Europe/Sofia')
  app.server.lose(CREATE_CANTEEN)
  await app.press(`${CANTEEN} button`)

  await app.close()
  await app.open()
  await openWithoutCanteen(app)
  await app.fill(`${CANTEEN} [name=name]`, 'Столовая Тревосса')
  await app.press(`${CANTEEN} button`)
  expect(message(app)).toBe('Столовая создана. Теперь можно подготовить рацион.')
  const keys = app.server.seen(CREATE_CANTEEN).map(({ headers }) => headers.get('Idempotency-Key'))
  expect(keys).toEqual([expect.stringMatching(/^nutrition-canteen-/), keys[0]])
  expect(app.stored(`kaldrin.mobile.nutritionCanteenCreateIntent.v1.${app.user?.id}`)).toBeNull()
})

async function openWithoutCanteen(app: TestApp): Promise<void> {
  await app.press('[data-screen=nutrition]')
  const nutrition = { role: 'coach', date: '2026-03-11', facilities: [], orders: [], dailyTargets: [] }
  app.server.answer(DAY, { nutrition })
  await app.press('[data-refresh]')
}

/** As a thumb does, always in the same place. */
async function tap(app: TestApp, button: string): Promise<void> {
  const place = { bubbles: true, detail: 1, clientX: 180, clientY: 600 }
  app.find(button).dispatchEvent(new MouseEvent('click', place))
  await app.settled()
}

/** Opens the kitchen on its day as the test has changed it. */
async function openKitchen(change: (day: NutritionCanteenDay) => void, now?: string): Promise<TestApp> {
  const app = await startApp({ as: 'canteen', ...(now && { now }) })
  const { nutrition } = app.stored<{ nutrition: NutritionCanteenDay }>('kaldrin.mobile.snapshot') ?? {}
  if (!nutrition) throw new Error('The kitchen has no day')
  change(nutrition)
  app.server.answer(DAY, { nutrition })
  await app.press('[data-refresh]')
  return app
}
