/*
 * Drives the nutrition screen of a coach in a running app and checks what happens to an unsaved
 * menu when requests fail, versions conflict, the storage is full or the app restarts. A test
 * opens an athlete, changes a menu through the form, presses the save button and then compares the
 * page with the requests that reached the test server. The helpers at the end share the selectors
 * below and read the global document, so they work on the app that is open at that moment. Server
 * failures have to be set up before the press that triggers the request.
 */
import { expect, it, vi } from 'vitest'
import { NUTRITION_DRAFT_STORAGE_ERROR, NUTRITION_UNSAVED_CHANGES } from '../../src/lib/nutrition/messages'
import { startApp, type TestApp } from './harness'

/**
 * Most selectors start with the form, because the page can also show the card of a saved order,
 * and for a while more than one form.
 */
const EDITOR = '[data-nutrition-draft-form]'
const CARD = '[data-nutrition-order-card]'
const SAVE = `${EDITOR} .primary-action`
const NAME = '[data-nutrition-item-field=name]'
const GRAMS = '[data-nutrition-item-field=portionGrams]'
/**
 * Method and path in one string. The same string sets up a failure on the server and later lists
 * the requests it has seen.
 */
const CREATE = 'POST /nutrition/orders'

it('creates a menu only once if the response was lost and the coach saves it again after a restart', async () => {
  const app = await openAthlete('timur')
  await fillInLunch(app)
  // Only the response gets lost. The server still handles the request, so the app can't tell
  // whether the order exists.
  app.server.lose(CREATE)
  await app.press(SAVE)
  expect(app.find(`${EDITOR} ${NAME}`)).toMatchObject({ value: 'Гречка' })

  await app.close()
  await app.open()
  await openDay(app, 'timur')
  // The server has created the order. The unsaved menu is still shown beside it.
  expect(app.has(CARD)).toBe(true)

  // The attribute holds the ID of the order that a form belongs to. Its value here picks the form
  // of the new menu and not the form of the order that the server has already created.
  await app.press(`${EDITOR}[data-nutrition-source-order-id=""] .primary-action`)
  expect(app.text('.status-message')).toBe('Черновик рациона создан.')
  const keys = app.server.seen(CREATE).map(({ headers }) => headers.get('Idempotency-Key'))
  // The second element is compared with the first key, so this proves two things: exactly two
  // requests were sent, and both had the same key. A new key after the restart would make the
  // repeated save look like another order.
  expect(keys).toEqual([expect.stringMatching(/^nutrition-order-/), keys[0]])
  // One form is left. The stored draft must not stay behind as a second form beside the order.
  expect(document.querySelectorAll(EDITOR)).toHaveLength(1)
})

it('keeps a rejected menu in the form, and sends it with a new idempotency key after a change', async () => {
  const app = await openAthlete('timur')
  await fillInLunch(app)
  // The refusal is never lifted in this test, and the second save below succeeds, so it applies to
  // one request.
  app.server.refuse(CREATE, 400, 'Столовая закрыта.')
  await app.press(SAVE)
  expect(app.text('.status-error')).toBe('Столовая закрыта.')
  // The weight is still the typed text with its decimal comma, not a converted number.
  expect(app.find(`${EDITOR} ${GRAMS}`)).toMatchObject({ value: '150,5' })

  await app.fill(`${EDITOR} ${GRAMS}`, '200')
  await app.press(SAVE)
  const [first, second] = app.server.seen(CREATE)
  // The key belongs to the content of the menu. The previous test repeats an unchanged menu and
  // keeps its key, while here the weight goes from 150,5 to 200 and the key has to change.
  expect(first?.headers.get('Idempotency-Key')).not.toBe(second?.headers.get('Idempotency-Key'))
  // The form holds the text '200', but the request holds the number 200. This line also proves
  // that there was a second request.
  expect(second?.body).toMatchObject({ menu: { meals: [{ items: [{ portionGrams: 200 }] }] } })
  expect(app.text(CARD)).toContain('Гречка 200 г')
})

it('enables the save button when the network is back, even if a field has the focus', async () => {
  const app = await openAthlete('timur')
  await fillInLunch(app)
  await app.goOffline()
  expect(app.find(SAVE)).toMatchObject({ disabled: true })

  // The field has to get the focus before the network returns. Otherwise the test would not cover
  // an update of the page during typing.
  app.find(`${EDITOR} ${NAME}`).focus()
  await app.goOnline()
  expect(app.find(SAVE)).toMatchObject({ disabled: false })
})

it('saves a menu after two minutes if a response with the restrictions of other menus stalls', async () => {
  const app = await openAthlete('timur')
  await fillInLunch(app)
  // Nothing releases this response later, so the message below can only appear if the save goes on
  // without it.
  app.server.stall('GET /nutrition/week')
  await app.press(SAVE)
  // One second more than two minutes: 121,000 ms against 120,000 ms.
  await app.wait(121_000)
  expect(app.text('.status-message')).toBe('Черновик рациона создан.')
})

it('loads the recipes again if the server rejects a menu with a retired recipe', async () => {
  const app = await openAthlete('timur')
  await fillInLunch(app)
  app.server.refuse(CREATE, 409, 'Рецептура выведена из использования: «Салат «Цезарь»».')
  // A function, because the requests are counted before and after the save. The asterisk stands
  // for the ID of the canteen.
  const countRecipeRequests = () => app.server.seen('GET /nutrition/canteens/*/recipes').length
  // The screen may have loaded recipes before this point, so only the difference counts.
  const before = countRecipeRequests()
  await app.press(SAVE)
  // The expected text differs from the sentence of the server. The app keeps the name of the
  // recipe and adds what the coach has to do.
  expect(app.text('.status-error')).toContain(
    'Одна из рецептур выведена из использования: «Салат «Цезарь»». Выберите',
  )
  // Exactly one more request: the rejection loads the recipes again, but not repeatedly.
  expect(countRecipeRequests()).toBe(before + 1)

  // The menu is unchanged. It is accepted this time because the server refuses only one request.
  await app.press(SAVE)
  expect(app.text('.status-message')).toBe('Черновик рациона создан.')
})

// Each row has the words for the title, the part of the button selector that differs, and the dish
// that the form must show after the decision. Rice comes from the other coach, millet porridge
// from the opened form.
it.each([
  ['discard their menu', 'reload', 'Рис'],
  ['keep their menu', 'continue', 'Пшённая каша'],
])('lets a coach %s if another coach has saved a newer version', async (_case, decision, dish) => {
  const app = await openAthlete('artyom')
  await app.press('[data-nutrition-edit]')
  await app.fill(`${EDITOR} ${NAME}`, 'Пшённая каша')
  // This has to happen while the form is open, because the helper reads the order ID from it. The
  // form is still based on version 1 when the server moves on to version 2.
  await reviseAsOtherCoach(app)
  await confirmAll(app)
  await app.press(SAVE)
  expect(app.text('.status-error')).toContain('Рацион уже обновлён на другом устройстве или другим тренером.')
  expect(app.text(`${EDITOR} [role=alert]`)).toContain('Свежая версия 2 показана выше.')
  expect(app.find(`${EDITOR} ${NAME}`)).toMatchObject({ value: 'Пшённая каша' })
  // The coach can't save until they have decided between the two versions.
  expect(app.find(SAVE)).toMatchObject({ disabled: true })

  await app.press(`[data-nutrition-${decision}-edit]`)
  expect(app.find(`${EDITOR} ${NAME}`)).toMatchObject({ value: dish })
  // The form may have unconfirmed dishes again after the decision. Boxes that are still ticked are
  // left alone.
  await confirmAll(app)
  await app.press(SAVE)
  expect(app.text('.status-message')).toBe('Создана новая версия рациона.')
  // The order starts with version 1, the other coach saves version 2, and this save becomes
  // version 3 whichever menu was chosen.
  expect(app.has('[data-nutrition-current-version="3"]')).toBe(true)
})

it('requires a coach to load the latest version after a restart before they continue a conflicting menu', async () => {
  const app = await openAthlete('artyom')
  await app.press('[data-nutrition-edit]')
  await app.fill(`${EDITOR} ${GRAMS}`, '205,5')
  await reviseAsOtherCoach(app)
  await confirmAll(app)
  await app.press(SAVE)
  // The conflict on the screen is about version 2. This call expects version 2 and creates version
  // 3, so what the app knows is outdated before it restarts.
  await reviseAsOtherCoach(app, 2)
  await app.close()
  await app.open()
  await openDay(app, 'artyom')
  // Continuing now would build on version 2, so the button is missing until the latest version is
  // loaded.
  expect(app.has('[data-nutrition-continue-edit]')).toBe(false)

  await app.press('[data-nutrition-refresh-conflict]')
  expect(app.text(`${EDITOR} [role=alert]`)).toContain('Свежая версия 3 показана выше.')
  await app.press('[data-nutrition-continue-edit]')
  await confirmAll(app)
  await app.press(SAVE)
  // Version 4 follows version 3 of the other coach and still has the weight that was typed before
  // the conflict and the restart.
  expect(app.text('[data-nutrition-current-version="4"]')).toContain('205,5 г')
})

it('stores a half-typed menu when the app is closed', async () => {
  const app = await openAthlete('timur')
  // The field is changed by hand here. Only an input event is sent and no change event, so the
  // coach counts as still typing.
  const field = app.find<HTMLInputElement>(`${EDITOR} ${NAME}`)
  field.focus()
  field.value = 'Гре'
  field.dispatchEvent(new Event('input', { bubbles: true }))
  expect(app.find('[data-nutrition-dirty-note]').hidden).toBe(false)

  // Browsers send this event when a page is left. It follows the typing without a pause, so a
  // write that waits for the coach to stop typing would come too late.
  window.dispatchEvent(new Event('pagehide'))
  await app.close()
  await app.open()
  await openDay(app, 'timur')
  expect(app.find(`${EDITOR} ${NAME}`)).toMatchObject({ value: 'Гре' })
})

it('does not send a menu that can’t be stored because the storage is full', async () => {
  const app = await openAthlete('timur')
  await fillInLunch(app)
  // The storage gets full only after the menu is complete, so the save itself has to notice it.
  app.storage.isFull = true
  await app.press(SAVE)
  expect(app.text('.status-error')).toBe(NUTRITION_DRAFT_STORAGE_ERROR)
  // The menu must be stored before it is sent. Without a stored copy, a lost response followed by
  // a restart would leave nothing to repeat with the same key.
  expect(app.server.seen(CREATE)).toEqual([])

  app.storage.isFull = false
  await app.press(SAVE)
  expect(app.text('.status-message')).toBe('Черновик рациона создан.')
})

// Each value is the end of a button selector and also appears in the title of its test.
it.each(['plan-week', 'recipes', 'week'])(
  'still warns that an unsaved menu can’t be stored when the coach opens the section %s',
  async section => {
    const app = await openAthlete('timur')
    app.storage.isFull = true
    await app.fill(`${EDITOR} ${NAME}`, 'Гречка')
    // Gives the app a second to try to store the change before the section is switched. The
    // warning has to survive that switch.
    await app.wait(1000)
    await app.press(`[data-nutrition-view=${section}]`)
    expect(app.text('.status-error')).toBe(NUTRITION_DRAFT_STORAGE_ERROR)
  },
)

it('saves a changed menu as a new version, which the coach can send to the canteen again', async () => {
  const app = await openAthlete('artyom')
  await app.press('[data-nutrition-edit]')
  await app.fill(`${EDITOR} ${GRAMS}`, '205,5')
  await confirmAll(app)
  await app.press(SAVE)
  expect(app.text('.status-message')).toBe('Создана новая версия рациона.')
  // The published version stays on the page as it was, beside the new one. The changed weight must
  // appear only in version 2.
  expect(app.text('[data-nutrition-published-version="1"]')).not.toContain('205,5 г')
  expect(app.text('[data-nutrition-current-version="2"]')).toContain('205,5 г')

  await app.press('[data-nutrition-send]')
  expect(app.text('.status-message')).toBe('Рацион отправлен в столовую.')
})

it('clears all confirmations in a new version, and shows how many dishes are still unconfirmed', async () => {
  const app = await openAthlete('artyom')
  await app.press('[data-nutrition-edit]')
  // The selector matches names that end in “Confirmed”, so it finds both boxes of each dish: one
  // for the recipe, one for the allergens.
  const checkboxes = [
    ...document.querySelectorAll<HTMLInputElement>(`${EDITOR} [data-nutrition-item-field$=Confirmed]`),
  ]
  // More than two boxes means at least two dishes. One is confirmed below, so at least one is left
  // to block sending.
  expect(checkboxes.length).toBeGreaterThan(2)
  // The boxes have to be empty and also usable, or the coach could not confirm anything.
  expect(checkboxes.filter(({ checked, disabled }) => checked || disabled)).toEqual([])

  await app.press('[data-nutrition-item-field=recipeConfirmed]')
  await app.press('[data-nutrition-item-field=allergensConfirmed]')
  // These three confirmations apply to the whole menu. With all of them given, only the
  // unconfirmed dishes can keep the send button disabled.
  for (const part of ['restrictions', 'recipes', 'allergens']) {
    await app.press(`[data-nutrition-confirmation=${part}]`)
  }
  await app.press(SAVE)
  expect(app.find('[data-nutrition-send]')).toMatchObject({ disabled: true })
  // Each dish has two checkboxes, and one dish is confirmed.
  expect(app.text('[data-nutrition-unconfirmed]')).toContain(`блюд: ${checkboxes.length / 2 - 1}.`)
})

it('does not send a saved menu to the canteen while it has unsaved changes', async () => {
  const app = await openAthlete('timur')
  await fillInLunch(app)
  await app.press(SAVE)
  const name = app.find<HTMLInputElement>(`${EDITOR} ${NAME}`)
  name.focus()
  name.value = 'Гречка без орехов'
  name.dispatchEvent(new Event('input', { bubbles: true }))
  // The return of the network enables buttons, as the test of the save button shows. It must not
  // enable sending while the form differs from the saved menu.
  window.dispatchEvent(new Event('online'))
  await app.settled()
  const send = app.find('[data-nutrition-send]')
  expect(send).toMatchObject({ disabled: true })

  // Takes the lock off the button, so that the press reaches the code behind it. That code has to
  // refuse by itself, with a message and without a request.
  send.removeAttribute('disabled')
  await app.press('[data-nutrition-send]')
  expect(app.text('.status-error')).toBe(NUTRITION_UNSAVED_CHANGES)
  expect(app.server.seen('POST /nutrition/orders/*/send')).toEqual([])
})

it('does not open a menu again while it has unsaved changes', async () => {
  const app = await openAthlete('artyom')
  await app.press('[data-nutrition-edit]')
  await app.fill(`${EDITOR} ${NAME}`, 'Пшённая каша')
  expect(app.find('[data-nutrition-edit]')).toMatchObject({ disabled: true })

  // As with sending, the disabled button is not the only protection: opening the menu again would
  // replace the typed dish.
  app.find('[data-nutrition-edit]').removeAttribute('disabled')
  await app.press('[data-nutrition-edit]')
  expect(app.find(`${EDITOR} ${NAME}`)).toMatchObject({ value: 'Пшённая каша' })
})

it('asks before changes of a menu are discarded, but not if a change was undone', async () => {
  const app = await openAthlete('artyom')
  await app.press('[data-nutrition-edit]')
  await app.fill(`${EDITOR} ${NAME}`, 'Пшённая каша')
  // The first answer is no, and later answers are yes.
  const confirm = vi.fn().mockReturnValueOnce(false).mockReturnValue(true)
  vi.stubGlobal('confirm', confirm)
  await app.press('[data-nutrition-cancel-edit]')
  expect(app.find(`${EDITOR} ${NAME}`)).toMatchObject({ value: 'Пшённая каша' })

  await app.press('[data-nutrition-cancel-edit]')
  expect(app.has(EDITOR)).toBe(false)

  await app.press('[data-nutrition-edit]')
  const { value } = app.find<HTMLInputElement>(`${EDITOR} ${GRAMS}`)
  // Appends a digit, so 150 would become 1505, and the next line restores the old value. The form
  // then equals the saved menu again.
  await app.fill(`${EDITOR} ${GRAMS}`, `${value}5`)
  await app.fill(`${EDITOR} ${GRAMS}`, value)
  await app.press('[data-nutrition-cancel-edit]')
  // Two questions come from the first two presses. The third press closes the form without a
  // question, because nothing has changed.
  expect(confirm).toHaveBeenCalledTimes(2)
})

it('selects the first canteen for a new menu, even if another coach has added a second one', async () => {
  const app = await startApp({ as: 'coach' })
  // The second canteen is added before the nutrition screen is opened, so the list has both from
  // the start.
  await app.elsewhere('coach', 'POST /nutrition/canteens', { name: 'Буфет', timeZone: 'Europe/Moscow' })
  await app.press('[data-screen=nutrition]')
  await app.fill('[data-nutrition-date]', '2026-03-19')

  const select = app.find<HTMLSelectElement>('[data-nutrition-canteen-select]')
  expect([...select.options].map(({ text }) => text)).toEqual(['Столовая базы «Олимп»', 'Буфет'])
  expect(select.value).toBe('canteen-olimp')
})

it('keeps the typed name of a new meal when a dish is added, and adds the meal with Enter', async () => {
  const app = await openAthlete('timur')
  await app.fill('[data-nutrition-new-meal-label]', 'После взвешивания')
  await app.press('[data-nutrition-add-item]')
  // The field is looked up again, in case adding the dish has replaced the form.
  const name = app.find<HTMLInputElement>('[data-nutrition-new-meal-label]')
  expect(name.value).toBe('После взвешивания')

  // The event bubbles, so a listener on a parent element gets it too, and it can be cancelled like
  // a real key press.
  name.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
  await app.settled()
  const labels = document.querySelectorAll<HTMLInputElement>('[data-nutrition-meal-field=label]')
  // The new meal is added at the end, after the three meals of a new menu.
  expect(Array.from(labels, ({ value }) => value)).toEqual(['Завтрак', 'Обед', 'Ужин', 'После взвешивания'])
  expect(app.find('[data-nutrition-new-meal-label]')).toMatchObject({ value: 'Перекус' })
})

it('can send a menu that was saved while the coach had already opened the next athlete', async () => {
  const app = await openAthlete('timur')
  await fillInLunch(app)
  // Keeps the response back, so that the coach can switch to another athlete while the save is
  // running.
  const answer = app.server.hold(CREATE)
  await app.press(SAVE)
  await openDay(app, 'ruslan')
  answer.release()
  await app.settled()
  // The menu was saved, but its form is no longer open, so the app reports this in the error line.
  expect(app.text('.status-error')).toContain('Рацион сохранён на сервере')

  await openDay(app, 'timur')
  expect(app.find('[data-nutrition-send]')).toMatchObject({ disabled: false })
  // A hidden alert may stay in the form. Only a visible one would mean that the late response was
  // taken for a conflict.
  expect(app.has(`${EDITOR} [role=alert]:not([hidden])`)).toBe(false)
  expect(document.querySelectorAll(EDITOR)).toHaveLength(1)
})

it('shows “Загружаю питание” instead of an empty day while a menu is being loaded', async () => {
  const app = await openAthlete('timur')
  // With the response kept back, the page stays in the loading state long enough to be checked.
  const answer = app.server.hold('GET /nutrition/day')
  app.find('[data-athlete-select]').focus()
  await openDay(app, 'artyom')
  expect(app.text('.empty-state')).toContain('Загружаю питание')

  answer.release()
  await app.settled()
  expect(app.has(CARD)).toBe(true)
})

it('restores an unsaved menu when the coach signs in again after the session has expired', async () => {
  const app = await openAthlete('timur')
  await app.fill(`${EDITOR} ${NAME}`, 'Гречка')
  // The next check of the session fails, and the refresh below triggers that check.
  app.server.refuse('GET /auth/me', 401, 'Session expired or invalid')
  await app.press('[data-refresh]')
  await app.press('[data-logout]')
  await app.fill('[data-login-form] [name=email]', 'trener@kaldrin.example')
  await app.fill('[data-login-form] [name=password]', 'demo')
  await app.press('[data-login-form] [type=submit]')
  await openDay(app, 'timur')

  // The draft has to outlive the expired session and also the logout.
  expect(app.find(`${EDITOR} ${NAME}`)).toMatchObject({ value: 'Гречка' })
})

async function openAthlete(login: string): Promise<TestApp> {
  const app = await startApp({ as: 'coach' })
  await openDay(app, login)
  return app
}

async function openDay(app: TestApp, login: string): Promise<void> {
  // The button is pressed only if another screen is open, so the helper also works for a change of
  // the athlete and after a restart.
  if (!app.has('[data-nutrition-screen]')) await app.press('[data-screen=nutrition]')
  await app.fill('[data-athlete-select]', `athlete-${login}`)
}

/** Reduces the new menu to one meal with one dish, and confirms everything. */
async function fillInLunch(app: TestApp): Promise<void> {
  // A new menu has breakfast, lunch and dinner. Once breakfast is gone, dinner is the second meal,
  // so the next line removes dinner and lunch is left. The order of the two lines matters.
  await app.press('[data-nutrition-remove-meal]')
  await app.press('[data-nutrition-draft-meal]:nth-of-type(2) [data-nutrition-remove-meal]')
  // The keys are the field names in the selectors. The weight has a decimal comma, as a coach
  // would type it.
  const fields = { name: 'Гречка', portionGrams: '150,5', recipeReference: 'Сборник', recipeVersion: '1' }
  for (const [field, value] of Object.entries(fields)) {
    await app.fill(`${EDITOR} [data-nutrition-item-field=${field}]`, value)
  }
  await confirmAll(app)
}

async function confirmAll(app: TestApp): Promise<void> {
  // Finds the boxes of the dishes and those of the whole menu.
  const checkboxes = document.querySelectorAll<HTMLInputElement>(
    `${EDITOR} :is([data-nutrition-item-field$=Confirmed], [data-nutrition-confirmation])`,
  )
  // A click toggles a box, so boxes that are already ticked must be skipped.
  for (const checkbox of checkboxes) if (!checkbox.checked) checkbox.click()
  await app.settled()
}

/** Saves rice for lunch as the next version of the opened order, as another coach would. */
async function reviseAsOtherCoach(app: TestApp, expectedVersion = 1): Promise<void> {
  // Needs an open form that belongs to a saved order. The form of a new menu has no order to
  // revise.
  const orderId = app.find(EDITOR).dataset['nutritionSourceOrderId']
  const rice = { id: 'rice', name: 'Рис', portionGrams: 200, recipeReference: 'Сборник', recipeVersion: '1' }
  const items = [{ ...rice, allergens: [], allergensConfirmed: true, recipeConfirmed: true }]
  const body = {
    confirmations: { allergensConfirmed: true, recipesConfirmed: true, restrictionsConfirmed: true },
    expectedVersion,
    kitchenRestrictionCodes: [],
    menu: { meals: [{ id: 'lunch', kind: 'lunch', label: 'Обед', serviceTime: '13:00', items }] },
    restrictionNotes: [],
  }
  // The request goes straight to the server, so the open app does not learn of the new version.
  // The expected version has to be the current one: 1 for the first revision, 2 for the second.
  const answer = await fetch(`${location.origin}/api/v1/nutrition/orders/${orderId}/versions`, {
    method: 'POST',
    headers: { 'X-Kaldrin-Mobile': '1' },
    body: JSON.stringify(body),
  })
  // Fails here if the revision was refused. Otherwise the test would fail later, with a conflict
  // that never appears.
  expect(answer.status).toBe(200)
}
