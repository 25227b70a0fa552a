/*
 * Plays the cook, the athlete and the coach against a simulated server, and checks both what the
 * screen says and which requests leave the app. Tests that need special orders go through
 * openKitchen, which alters the stored day and feeds it back with a refresh. Faults and held
 * answers are set up before the press that triggers the request. Before a meal is issued, the app
 * asks the server for the day again, so the tests about restrictions control that answer as well.
 * Tests about repeated taps use tap, because the place and the time of a tap decide whether it
 * counts.
 */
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

/**
 * Errors and messages have separate elements, so a test can require that one is empty while the
 * other has text.
 */
const getError = (app: TestApp) => app.text('[data-status-error]')
const getMessage = (app: TestApp) => app.text('[data-status-message]')

/** The enabled buttons that mark a due meal as issued. */
const ISSUE_BUTTON = '[data-nutrition-kitchen-meal][open] [data-nutrition-issue]:not([disabled])'

it('replaces the old version of an order when the canteen accepts the new one', async () => {
  const app = await startApp({ as: 'canteen' })
  // The attribute holds the order ID and the version ID, joined by a colon. The part before the
  // colon is common to all versions of an order.
  const [orderId] =
    app.find('[data-nutrition-accept]').closest('article')?.dataset['nutritionCanteenOrder']?.split(':') ?? []
  // The colon at the end of the prefix matters: without it, an ID such as “order-1” would also
  // match “order-10”.
  expect(document.querySelectorAll(`[data-nutrition-canteen-order^="${orderId}:"]`)).toHaveLength(2)

  await app.press('[data-nutrition-accept]')
  expect(getMessage(app)).toBe('Заказ принят столовой.')
  expect(document.querySelectorAll(`[data-nutrition-canteen-order^="${orderId}:"]`)).toHaveLength(1)
  expect(app.server.seen(ACCEPT)[0]?.body).toEqual({ expectedVersion: 2 })
})

it('issues each due meal only once, even after a double tap', async () => {
  const app = await startApp({ as: 'canteen' })
  await app.press('[data-nutrition-accept]')
  const countDue = () => document.querySelectorAll(ISSUE_BUTTON).length
  // Seven athletes have not got their breakfast yet.
  expect(countDue()).toBe(7)

  // While this answer is held, all issue buttons must be disabled, not only the pressed one. The
  // selector below therefore also covers meals that aren’t open.
  const answer = app.server.hold(ISSUE)
  await app.press(ISSUE_BUTTON)
  expect(app.has('[data-nutrition-issue]:not([disabled])')).toBe(false)
  answer.release()
  await app.settled()
  expect(getMessage(app)).toBe('Выдача отмечена. Спортсмен отдельно подтвердит, что было съедено.')
  expect(countDue()).toBe(6)

  // After the first tap, the button stays in its place for a moment, so that a second tap hits it again.
  const button = app.find(ISSUE_BUTTON)
  await app.press(ISSUE_BUTTON)
  button.click()
  await app.settled()
  expect(getError(app)).toBe('')
  expect(countDue()).toBe(5)
  const ids = app.server.seen(ISSUE).map(({ body }) => (body as { clientRequestId: string }).clientRequestId)
  // Both checks are needed: a request sent twice with the same ID would still give two different
  // IDs, but three requests.
  expect(new Set(ids).size).toBe(2)
  expect(ids).toHaveLength(2)
})

it('says that the orders were loaded again if another cook has already issued the meal', async () => {
  const app = await startApp({ as: 'canteen' })
  // The cook doesn’t see this text from the server. The app turns the conflict into its own
  // sentence, which also says that the data were reloaded.
  app.server.refuse(ISSUE, 409, 'Этот приём пищи уже выдан.')
  await app.press(ISSUE_BUTTON)
  expect(getError(app)).toBe('Рацион уже обновлён — данные перезагружены, повторите действие.')
})

it('says that a meal was already issued if the cook repeats a request whose response was lost', async () => {
  const app = await startApp({ as: 'canteen' })
  app.server.lose(ISSUE)
  await app.press(ISSUE_BUTTON)
  await app.press(ISSUE_BUTTON)
  // A lost response leaves an error on the screen, so the empty first value shows that the
  // repeated request has also cleared it.
  expect([getError(app), getMessage(app)]).toEqual(['', 'Выдача этого приёма пищи уже отмечена.'])
})

it.each([
  ['to an accepted order', '[data-nutrition-accept]', ACCEPT],
  ['to the refresh after an accepted order', '[data-nutrition-accept]', DAY],
  ['to the check of restrictions before a meal', ISSUE_BUTTON, DAY],
])(
  'enables the buttons of the canteen again after two minutes if the response %s stalls',
  async (_case, button, request) => {
    const app = await startApp({ as: 'canteen' })
    app.server.stall(request)
    await app.press(button)
    expect(app.has(ISSUE_BUTTON)).toBe(false)
    // One second more than the two minutes after which the app must give up. In the second case,
    // the order itself was accepted and only the following load of the day hangs, but this must
    // not block the buttons any longer.
    await app.wait(121_000)
    expect(app.has(ISSUE_BUTTON)).toBe(true)
  },
)

it('never shows or stores the coach’s notes to the athlete in the canteen, even if the server sends them', async () => {
  const app = await openKitchen(day => {
    // Notes are planted at both levels, on the meal and on its first dish, since each could leak
    // separately.
    for (const meal of day.orders.flatMap(({ meals }) => meals)) {
      Object.assign(meal, { note: 'После взвешивания' })
      Object.assign(meal.items[0] ?? {}, { note: 'При гастрите без острого' })
    }
  })
  // Without this check, an empty screen would pass the two negative checks below.
  expect(app.find('[data-nutrition-canteen-queue]')).toBeTruthy()
  expect(app.text()).not.toMatch(/гастрит|взвешивания/)
  expect(app.storage.getItem('kaldrin.mobile.snapshot')).not.toMatch(/гастрит|взвешивания/)
})

it('disables accepting and issuing if an order has a restriction that the app does not know', async () => {
  const app = await openKitchen(({ orders }) => {
    // One code is known and one is not. The unknown code blocks the order, but the known one must
    // still be named and must still flag the cod.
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

it('warns on the current version of an order if its next version adds a restriction', async () => {
  const app = await openKitchen(({ orders }) => {
    const update = orders.find(({ isPublished }) => !isPublished)
    Object.assign(update ?? {}, { kitchenRestrictionCodes: ['fish_free'] })
    // Both versions have the same order ID. The unpublished one is the update that waits for
    // acceptance, and the published one is what the cook serves now.
    const served = orders.find(({ isPublished, orderId }) => isPublished && orderId === update?.orderId)
    Object.assign(served?.meals.at(-1)?.items[0] ?? {}, { name: 'Треска' })
  })
  const [order] =
    app.find('[data-nutrition-accept]').closest('article')?.dataset['nutritionCanteenOrder']?.split(':') ?? []
  const cards = [...document.querySelectorAll(`[data-nutrition-canteen-order^="${order}:"]`)]
  // The first card is the served version and carries the warning. The second is the update, which
  // has no alert, hence undefined.
  expect(cards.map(card => card.querySelector('[role=alert]')?.textContent)).toEqual([
    'Тренер добавил ограничение: Без рыбы. Не выдавайте без сверки с тренером.',
    undefined,
  ])
  expect(cards[0]?.querySelector('details:last-of-type summary')?.textContent).toContain(
    'Проверьте вручную: «Треска» (рыба) — Без рыбы',
  )
  // The warning alone doesn’t disable issuing on the served version.
  expect(cards[0]?.querySelector('[data-nutrition-issue]:not([disabled])')).toBeTruthy()
})

it('collapses an order with an added restriction only after its last meal was issued', async () => {
  for (const remainingMeals of [1, 0]) {
    let served = ''
    const app = await openKitchen(({ orders }) => {
      const update = orders.find(({ isPublished }) => !isPublished)
      Object.assign(update ?? {}, { kitchenRestrictionCodes: ['fish_free'] })
      const order = orders.find(({ isPublished, orderId }) => isPublished && orderId === update?.orderId)
      // Marks all meals but the remaining ones as issued. Of four meals, for example, a value of 1
      // marks three and leaves the last one open, and 0 marks all four.
      const meals = order?.meals.slice(0, order.meals.length - remainingMeals) ?? []
      for (const meal of meals) Object.assign(meal, { progress: { issueStatus: 'issued' } })
      served = `${order?.orderId}:${order?.versionId}`
    })
    const card = app.find(`[data-nutrition-canteen-order="${served}"]`)
    // An order that still needs work is an article, and a collapsed one is a details element, so
    // the tag name tells them apart.
    expect(card.localName).toBe(remainingMeals ? 'article' : 'details')
    await app.close()
  }
})

it('shows the canteen offline when its orders were stored', async () => {
  const app = await startApp({ as: 'canteen' })
  expect(app.text('[data-nutrition-canteen-facility] header')).not.toContain('сохранены')
  await app.goOffline()
  expect(app.text('[data-nutrition-canteen-facility] header')).toMatch(/Заказы сохранены 11 мар.* 08:00/)
})

it('stops the first attempt to issue a meal if the server has a new restriction for its order', async () => {
  const app = await openKitchen(() => {})
  const { nutrition } = app.stored<{ nutrition: NutritionCanteenDay }>('kaldrin.mobile.snapshot') ?? {}
  const update = nutrition?.orders.find(({ isPublished }) => !isPublished)
  // The restriction is added after the orders have been displayed, so the app can learn of it only
  // from the check that precedes the issue.
  Object.assign(update ?? {}, { kitchenRestrictionCodes: ['fish_free'] })
  const button = `[data-nutrition-order="${update?.orderId}"]:not([disabled])`
  app.server.answer(DAY, { nutrition })
  await tap(app, button)
  expect(getError(app)).toMatch(/^Тренер добавил ограничение: Без рыбы\. Выдача не отмечена/)

  // A second tap at the same place must not count as consent to the warning that has just
  // appeared.
  await tap(app, button)
  expect(app.server.seen(ISSUE)).toEqual([])

  // The same day is served once more, with the restriction. Now the cook has been told about it,
  // so the next press does issue the meal.
  app.server.answer(DAY, { nutrition })
  await app.press(button)
  expect(app.server.seen(ISSUE)).toHaveLength(1)
})

it('does not issue a meal if the restrictions can’t be checked on the server', async () => {
  const app = await openKitchen(() => {})
  const { nutrition } = app.stored<{ nutrition: NutritionCanteenDay }>('kaldrin.mobile.snapshot') ?? {}
  const update = nutrition?.orders.find(({ isPublished }) => !isPublished)
  // This moves the clock without running any timers, so the orders on the screen become two
  // minutes old and no background refresh renews them.
  vi.setSystemTime(Date.now() + 120_000)
  app.server.refuse(DAY, 500)
  await app.press(`[data-nutrition-order="${update?.orderId}"]:not([disabled])`)

  expect(getError(app)).toMatch(/^Не удалось проверить/)
  expect(app.server.seen(ISSUE)).toEqual([])
})

it('does not issue a meal if a new restriction arrives while the finger is on the button', async () => {
  const app = await openKitchen(() => {})
  const { nutrition } = app.stored<{ nutrition: NutritionCanteenDay }>('kaldrin.mobile.snapshot') ?? {}
  const update = nutrition?.orders.find(({ isPublished }) => !isPublished)
  const button = `[data-nutrition-order="${update?.orderId}"]:not([disabled])`
  Object.assign(update ?? {}, { kitchenRestrictionCodes: ['fish_free'] })
  // The day is prepared twice, so that another load after the refresh brings the restriction, too.
  app.server.answer(DAY, { nutrition })
  app.server.answer(DAY, { nutrition })
  // Holding this request stops the background refresh halfway. It is released only after
  // pointerdown, so the restriction arrives between the start of the press and the click.
  const refresh = app.server.hold('GET /auth/me')
  await app.wait(65_000)
  const pressed = app.find(button)
  pressed.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  refresh.release()
  await app.settled()
  // The click goes to the element that was pressed, not to a newly found one, just as a finger
  // would complete its press.
  pressed.click()
  await app.settled()

  expect(getError(app)).toMatch(/^Тренер добавил ограничение/)
  expect(app.server.seen(ISSUE)).toEqual([])
})

it('does not issue a meal if the cook changes the date while the restrictions are being checked', async () => {
  const app = await startApp({ as: 'canteen' })
  const answer = app.server.hold(DAY)
  await app.press(ISSUE_BUTTON)
  // The check was started for the 11th and ends when the 12th is selected. Its result no longer
  // fits the screen, so it must not lead to an issue.
  await app.fill('[data-nutrition-date]', '2026-03-12')
  answer.release()
  await app.settled()

  expect(app.server.seen(ISSUE)).toEqual([])
  expect(getError(app)).toMatch(/^Не удалось проверить/)
})

it('asks before a meal of another day is issued', async () => {
  const app = await startApp({ as: 'canteen' })
  // The cook declines the first question and agrees to all later ones. The first press must
  // therefore send nothing, and the second exactly one request.
  const confirm = vi.fn().mockReturnValueOnce(false).mockReturnValue(true)
  vi.stubGlobal('confirm', confirm)
  await app.fill('[data-nutrition-date]', '2026-03-12')
  await app.press('[data-nutrition-accept]')
  await app.press('[data-nutrition-issue]:not([disabled])')
  expect(confirm).toHaveBeenCalledWith(expect.stringMatching(/Завтрак, 12 мар/))
  expect(app.server.seen(ISSUE)).toEqual([])

  await app.press('[data-nutrition-issue]:not([disabled])')
  expect(app.server.seen(ISSUE)).toHaveLength(1)
})

it('shows a damaged order as unreadable, and all other orders as usual', async () => {
  const app = await openKitchen(day => {
    // The damage is at two levels: the list of canteens is missing, and the first order is null.
    // Neither may hide the intact orders that follow.
    Object.assign(day, { facilities: null, orders: [null, ...day.orders] })
  })
  expect(app.text('[data-nutrition-screen]')).toContain('Заказ не удалось прочитать')
  expect(document.querySelectorAll('[data-nutrition-canteen-order]').length).toBeGreaterThan(7)
})

it('names the canteen above its orders if the cook works for several, even if only one has orders', async () => {
  const app = await openKitchen(({ facilities }) => {
    // The slice is a separate array, so the loop runs once although its body extends the original
    // list. The added canteen has no orders, which is why only one section is expected below.
    for (const canteen of facilities.slice(0, 1)) facilities.push({ ...canteen, id: 'other', name: 'Вторая' })
  })
  expect(document.querySelectorAll('[data-nutrition-canteen-facility]')).toHaveLength(1)
  expect(app.find('[data-nutrition-canteen-facility] h3').classList.contains('visually-hidden')).toBe(false)
})

it('shows the reference of a recipe to the cook, but no internal IDs or markers', async () => {
  const app = await openKitchen(({ orders }) => {
    const [first, second] = orders.flatMap(({ meals }) => meals).map(({ items }) => items)
    Object.assign(first?.[0] ?? {}, { recipeReference: 'Карта 12' })
    Object.assign(first?.[1] ?? {}, { recipeReference: IMPORTED_RECIPE })
    // The twin differs from its original only in the ID and the recipe version, so “v7” on the
    // screen must come from this dish.
    const twin = { ...second?.[0], id: 'twin', recipeVersion: 'v7' }
    second?.push(twin as never)
  })
  const dishes = app.text('[data-nutrition-canteen-queue]')
  expect(dishes).not.toMatch(/catalog:|Импорт/)
  expect(dishes).toContain('Рецептура: Карта 12')
  expect(dishes).toContain('Рецептура: v7')
})

it('collapses the preparation summary after the first meal was issued', async () => {
  // With the default clock, the summary is already collapsed at the start, as the next test shows.
  // An earlier start is needed to see it open first.
  const beforeFirstMeal = '2026-03-11T07:00:00'
  const app = await startApp({ as: 'canteen', now: beforeFirstMeal })
  const isOpen = () => app.find<HTMLDetailsElement>('[data-nutrition-preparation-summary]').open
  expect(isOpen()).toBe(true)
  await app.press('[data-nutrition-issue]:not([disabled])')
  expect(isOpen()).toBe(false)
})

it('collapses an order after its due meal was issued, and the new version of the order, too', async () => {
  const app = await startApp({ as: 'canteen' })
  expect(app.find<HTMLDetailsElement>('[data-nutrition-preparation-summary]').open).toBe(false)
  const [changed] =
    app.find('[data-nutrition-accept]').closest('article')?.dataset['nutritionCanteenOrder']?.split(':') ?? []
  await tap(app, `[data-nutrition-order="${changed}"]:not([disabled])`)
  expect(app.text('details:not([open])[data-nutrition-canteen-order] > summary')).toMatch(
    /К-\d+ Завтрак Выдано$/,
  )

  // The card is found by its attribute, not by its tag, because it may be an article or a details
  // element. If no card were found, the result below would be undefined, which does not pass as
  // null.
  const update = app.find('[data-nutrition-accept]').closest('[data-nutrition-canteen-order]')
  expect(update?.querySelector('details[open]')).toBeNull()
})

it('says above the accept button that the server refuses a new version after a meal was issued', async () => {
  const app = await startApp({ as: 'canteen' })
  const accept = '[data-nutrition-accept]'
  const orderId = app.find(accept).dataset['nutritionAccept']
  expect(app.find(accept).className).toBe('primary-action')

  await tap(app, `[data-nutrition-order="${orderId}"]:not([disabled])`)
  expect(app.find(accept).className).toBe('secondary-action')
  const request = `POST /nutrition/orders/${orderId}/accept`
  // Sends the acceptance past the app’s own button and turns the refusal into text. The hint above
  // the button can then be compared with what the server really answers, so the two wordings can’t
  // drift apart.
  const refusal = await app.elsewhere('canteen', request, { expectedVersion: 2 }).catch(String)
  expect(refusal).toContain(app.find(accept).previousElementSibling?.textContent)
  expect(refusal).toContain('409')
})

it('shows the version of an accepted order if it is not the first one', async () => {
  const app = await startApp({ as: 'canteen' })
  const orderId = app.find('[data-nutrition-accept]').dataset['nutritionAccept']
  await app.press('[data-nutrition-accept]')

  const versions = [...document.querySelectorAll('[data-nutrition-canteen-order] header p')].filter(
    line => line.textContent?.includes('версия') && !line.closest('.visually-hidden'),
  )
  // Exactly one visible line may mention a version. Orders in their first version must therefore
  // show none.
  expect(versions.map(version => version.textContent)).toEqual([expect.stringContaining('версия 2')])
  expect(versions[0]?.closest('article')?.dataset['nutritionCanteenOrder']).toMatch(`${orderId}:`)

  await app.press(`[data-nutrition-order="${orderId}"]:not([disabled])`)
  expect(app.text('details:not([open])[data-nutrition-canteen-order] > summary')).toContain('версия 2')
})

it('ignores further taps at the same place for two seconds after a meal was issued', async () => {
  const app = await startApp({ as: 'canteen' })
  const [changed] =
    app.find('[data-nutrition-accept]').closest('article')?.dataset['nutritionCanteenOrder']?.split(':') ?? []
  await tap(app, `[data-nutrition-order="${changed}"]:not([disabled])`)
  // These taps come 0, 600 and 1,200 ms after the issue, and the loop ends at 1,800 ms. The next
  // two waits lead to 1,900 and 2,100 ms. An ignored tap must not start the two seconds anew, or
  // the last tap would fail.
  for (let taps = 0; taps < 3; taps += 1) {
    await tap(app, ISSUE_BUTTON)
    await app.wait(600)
  }
  expect(app.server.seen(ISSUE)).toHaveLength(1)
  const waiting = app.find(ISSUE_BUTTON).closest('article')?.querySelector('h3')?.textContent
  expect(getMessage(app)).toBe(`Нажатие не засчитано: ${waiting} ещё ждёт (Завтрак).`)

  // A tap is still ignored 1.9 seconds after the issue, but not after 2.1 seconds.
  await app.wait(100)
  await tap(app, ISSUE_BUTTON)
  await app.wait(200)
  await tap(app, ISSUE_BUTTON)
  expect(app.server.seen(ISSUE)).toHaveLength(2)
})

it('shows the restrictions and the dishes to check even in a collapsed order', async () => {
  const app = await openKitchen(({ orders }) => {
    const [order] = orders
    Object.assign(order ?? {}, { kitchenRestrictionCodes: ['fish_free'] })
    Object.assign(order?.meals[0] ?? {}, { progress: { issueStatus: 'issued' } })
    Object.assign(order?.meals[0]?.items[0] ?? {}, { name: 'Форель' })
    // The trout belongs to a meal that was already issued, the cod to the last one. In the
    // expected text, the cod comes directly after “Проверьте вручную”, so the trout may not
    // precede it.
    Object.assign(order?.meals.at(-1)?.items[0] ?? {}, { name: 'Треска' })
  })
  expect(app.text('details:not([open])[data-nutrition-canteen-order] > summary')).toMatch(
    /Завтрак Выдано Для кухни: Без рыбы ?Проверьте вручную: «Треска» \(рыба\) — Без рыбы/,
  )
})

it('ignores a tap on a button that has just moved because another cook has issued a meal', async () => {
  const app = await startApp({ as: 'canteen' })
  // Gives the enabled issue buttons places by their order: the first covers y from 580 to 628, the
  // second from 680 to 728. Taps are at y = 600, so they always aim at the first. Once its meal is
  // gone, the second button moves up from 680 to 580, right under the thumb.
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockImplementation(function (this: HTMLElement) {
    const place = [...document.querySelectorAll(ISSUE_BUTTON)].indexOf(this)
    return new DOMRect(0, 580 + 100 * place, 300, 48)
  })
  // These values are read before the other cook acts, because the same selector finds the next
  // meal after the refresh.
  const { nutritionIssue, nutritionOrder, nutritionVersion } = app.find(ISSUE_BUTTON).dataset
  await app.elsewhere('canteen', `POST /nutrition/orders/${nutritionOrder}/meals/${nutritionIssue}/issue`, {
    clientRequestId: 'another-cook',
    expectedVersion: Number(nutritionVersion),
  })
  await app.press('[data-refresh]')
  await tap(app, ISSUE_BUTTON)
  // The issue by the other cook isn’t counted here, so an empty list means that this app has sent
  // nothing.
  expect(app.server.seen(ISSUE)).toEqual([])

  // After half a second in its new place, the button accepts the same tap.
  await app.wait(500)
  await tap(app, ISSUE_BUTTON)
  expect(app.server.seen(ISSUE)).toHaveLength(1)
})

it('does not issue the next meal if the cook taps again after a lost response and a refresh', async () => {
  const app = await startApp({ as: 'canteen' })
  app.server.lose(ISSUE)
  await tap(app, ISSUE_BUTTON)
  expect(getError(app)).not.toBe('')

  // The refresh brings the true state: the first meal is issued, and the button of the next one
  // takes its place. The cook, however, still believes that the first issue failed.
  await app.press('[data-refresh]')
  await app.wait(1_000)
  await tap(app, ISSUE_BUTTON)
  expect(getMessage(app)).toMatch(/^Предыдущая выдача уже отмечена: К-\d+, Завтрак\./)
  expect(app.server.seen(ISSUE)).toHaveLength(1)

  // The app has now explained what happened to the previous meal, so a further tap is meant for
  // the next one and is sent.
  await app.wait(1_000)
  await tap(app, ISSUE_BUTTON)
  expect(app.server.seen(ISSUE)).toHaveLength(2)
})

it('shows “нет данных” for a dish whose allergens are missing', async () => {
  const app = await openKitchen(({ orders }) => {
    // Missing allergens must not look like a dish without allergens, neither in the order nor in
    // the summary.
    Object.assign(orders[0]?.meals[0]?.items[0] ?? {}, { allergens: null })
  })
  expect(app.text('[data-nutrition-canteen-order] .dish')).toContain('Аллергены: нет данных')
  expect(app.text('[data-nutrition-preparation-summary]')).toContain('Аллергены: нет данных')
})

it('opens the new day at midnight, but stays on a date that the cook has selected', async () => {
  const app = await startApp({ as: 'canteen', now: '2026-03-11T23:59:00' })
  const getSelectedDate = () => app.find<HTMLInputElement>('[data-nutrition-date]').value
  // Two minutes after 23:59, it is 00:01 on the 12th.
  await app.wait(2 * 60_000)
  expect(getSelectedDate()).toBe('2026-03-12')
  expect(app.text('[data-nutrition-canteen-order]')).toContain('12 мар.')

  // The 11th is now a past day that was chosen by hand, so the next timed refresh must not move
  // the cook back to the 12th.
  await app.fill('[data-nutrition-date]', '2026-03-11')
  await app.wait(60_000)
  expect(getSelectedDate()).toBe('2026-03-11')
})

it('removes the error of yesterday when the app moves on to the new day', async () => {
  const app = await startApp({ as: 'canteen', now: '2026-03-11T23:58:00' })
  app.server.refuse(ACCEPT, 409, 'Питание по действующей версии уже начали выдавать.')
  await app.press('[data-nutrition-accept]')
  expect(getError(app)).toMatch(/^Новую версию нельзя принять/)

  // The clock goes from 23:58 to 00:01. The error belongs to an order of the 11th and would be
  // misleading above the orders of the 12th.
  await app.wait(3 * 60_000)
  expect(app.find<HTMLInputElement>('[data-nutrition-date]').value).toBe('2026-03-12')
  expect([getError(app), getMessage(app)]).toEqual(['', ''])
})

it('warns offline if only 40 of the 45 orders were stored', async () => {
  const app = await openKitchen(day => {
    const [order] = day.orders
    // Each copy gets its own order ID, so that they count as 45 different orders.
    const copies = Array.from({ length: 45 }, (_, index) => ({ ...order, orderId: `order-${index}` }))
    Object.assign(day, { orders: copies })
  })
  expect(app.has('[role=alert].note')).toBe(false)

  await app.close()
  // The server is cut off while the app is closed, so the restart has nothing but the stored
  // orders from its first moment.
  app.server.isConnected = false
  await app.open()
  expect(app.text('.note[role=alert]')).toBe(
    'Сохранены 40 из 45 заказов. Подключитесь к серверу: список неполный.',
  )
  // A summary of only 40 orders would give too small amounts for the kitchen, so none is shown.
  expect(app.has('[data-nutrition-preparation-summary]')).toBe(false)
})

it('lets an athlete mark how much of a meal was eaten, and change the mark', async () => {
  const app = await startApp({ as: 'athlete', now: '2026-03-11T14:00:00' })
  await app.press('[data-screen=nutrition]')
  await app.press('[data-nutrition-intake=partial]')
  expect(getMessage(app)).toBe('Съедено частично. Отметка сохранена.')
  expect(app.find('[data-nutrition-intake=partial]').getAttribute('aria-pressed')).toBe('true')
  expect(app.text('.meal .nutrition-status')).toBe('Съедено частично')

  await app.press('[data-nutrition-intake=none]')
  expect(getMessage(app)).toBe('Не съедено. Отметка сохранена.')
  // Changing the mark sends a second request instead of being limited to the screen.
  expect(app.server.seen(INTAKE)).toHaveLength(2)
})

it('lets the athlete mark a meal as eaten only after the canteen has issued it, and only online', async () => {
  const app = await startApp({ as: 'athlete', now: '2026-03-11T14:00:00' })
  await app.press('[data-screen=nutrition]')
  expect(app.has('[data-nutrition-intake]:not([disabled])')).toBe(true)
  // The last meal of the day has not been issued at 14:00, whereas an earlier one has.
  const later = [...document.querySelectorAll('.meal')].at(-1)
  expect(later?.querySelector('[data-nutrition-intake]:not([disabled])')).toBeNull()
  expect(later?.textContent).toContain('Отметка станет доступна после выдачи столовой.')

  await app.goOffline()
  expect(app.has('[data-nutrition-intake]:not([disabled])')).toBe(false)
})

it('rejects an unknown time zone for a new canteen, and keeps the typed name', async () => {
  const app = await startApp({ as: 'coach' })
  await openWithoutCanteen(app)
  // The zone is misspelt on purpose. The name is typed after it, and must still be in the form
  // when the error appears.
  await app.fill(`${CANTEEN} [name=timeZone]`, 'Europe/Sofja')
  await app.fill(`${CANTEEN} [name=name]`, 'Столовая Тревосса')
  await app.press(`${CANTEEN} button`)

  expect(getError(app)).toBe('Такого часового пояса нет. Укажите его в виде «Europe/Sofia».')
  expect(app.find(`${CANTEEN} [name=name]`)).toMatchObject({ value: 'Столовая Тревосса' })
})

it('creates a canteen only once if the response was lost and the coach repeats it after a restart', async () => {
  const app = await startApp({ as: 'coach' })
  await openWithoutCanteen(app)
  await app.fill(`${CANTEEN} [name=timeZone]`, 'Europe/Sofia')
  await app.fill(`${CANTEEN} [name=name]`, 'Столовая Тревосса')
  app.server.lose(CREATE_CANTEEN)
  await app.press(`${CANTEEN} button`)

  // The restart clears everything in memory, so the key of the first attempt can be sent again
  // only if it was stored before.
  await app.close()
  await app.open()
  // The day is served without canteens again, so the form returns although the first request may
  // have reached the server.
  await openWithoutCanteen(app)
  await app.fill(`${CANTEEN} [name=name]`, 'Столовая Тревосса')
  await app.press(`${CANTEEN} button`)
  expect(getMessage(app)).toBe('Столовая создана. Теперь можно подготовить рацион.')
  const keys = app.server.seen(CREATE_CANTEEN).map(({ headers }) => headers.get('Idempotency-Key'))
  // The second key is compared with the first, so the server can recognise the repetition.
  expect(keys).toEqual([expect.stringMatching(/^nutrition-canteen-/), keys[0]])
  // The stored attempt is removed after the success, or it could be taken up again for another
  // canteen. The user’s ID in its name keeps accounts apart.
  expect(app.stored(`kaldrin.mobile.nutritionCanteenCreateIntent.v1.${app.user?.id}`)).toBeNull()
})

/** Opens the nutrition screen of a coach who has no canteen yet. */
async function openWithoutCanteen(app: TestApp): Promise<void> {
  await app.press('[data-screen=nutrition]')
  const nutrition = {
    role: 'coach',
    date: '2026-03-11',
    facilities: [],
    orders: [],
    dailyTargets: [],
  }
  // The answer has to be ready before the refresh, which loads the day and then offers the form
  // because the list of canteens is empty.
  app.server.answer(DAY, { nutrition })
  await app.press('[data-refresh]')
}

/** Taps a button. All taps have the same coordinates, as if the thumb stayed in its place. */
async function tap(app: TestApp, button: string): Promise<void> {
  // A detail of 1 is what a single tap or mouse click reports, while a click from the keyboard has
  // 0.
  const place = { bubbles: true, detail: 1, clientX: 180, clientY: 600 }
  app.find(button).dispatchEvent(new MouseEvent('click', place))
  await app.settled()
}

/** Opens the orders of the canteen after `change` has modified the response of the server. */
async function openKitchen(change: (day: NutritionCanteenDay) => void, now?: string): Promise<TestApp> {
  // Without a time, the property is left out entirely, so that startApp uses its default clock.
  const app = await startApp({ as: 'canteen', ...(now && { now }) })
  // The day that the app stored at the start serves as the template, so each test changes only the
  // fields it is about.
  const { nutrition } = app.stored<{ nutrition: NutritionCanteenDay }>('kaldrin.mobile.snapshot') ?? {}
  if (!nutrition) throw new Error('The canteen has no orders')
  change(nutrition)
  // This must precede the refresh, which then loads the changed day through the app’s usual path,
  // including its checks and its storage.
  app.server.answer(DAY, { nutrition })
  await app.press('[data-refresh]')
  return app
}
