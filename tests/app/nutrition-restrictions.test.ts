/*
 * Checks how a dietary restriction in one menu of an athlete reaches the athlete's other menus:
 * new drafts, copies, imports, templates, and the questions asked before sending. createOrder
 * posts straight to the server, bypassing the screens, so its place in a test matters. Orders made
 * before openDay are there when the app loads the athlete, while those made later act as changes
 * by someone else that the app has yet to notice. The tests use app.server to hold, refuse or
 * replace reads, and a stubbed confirm to record the questions and answer them.
 */
import { expect, it, vi } from 'vitest'
import type { NutritionWeekWorkspace } from '../../src/types/nutrition-week'
import { MENU } from '../team-at-table'
import { startApp, type TestApp } from './harness'

/**
 * Today is Wednesday. The demo data has no menus for the athlete Timur, so each test creates the ones it
 * needs.
 */
const MONDAY = '2026-03-09'
const WEDNESDAY = '2026-03-11'
const SATURDAY = '2026-03-14'
const EDITOR = '[data-nutrition-draft-form]'
const NAME = `${EDITOR} [data-nutrition-item-field=name]`
const HINT = '[data-nutrition-restrictions-hint]'
const READ = 'GET /nutrition/week'
const CREATE = 'POST /nutrition/orders'
/**
 * The dish is fish on purpose: it conflicts with fish_free, which the first test relies on. Tests
 * that need a dish without this conflict pass another name to fillInLunch.
 */
const DISH = { name: 'Рыба на пару', portionGrams: '200', recipeReference: 'Сборник', recipeVersion: '1' }

const getCheckbox = (app: TestApp, code: string) =>
  app.find<HTMLInputElement>(`[data-nutrition-kitchen-restriction=${code}]`)

it('selects the restrictions of another canteen in a new menu, and lets the coach clear them', async () => {
  const app = await startApp({ as: 'coach' })
  // The argument is awaited first, so the other canteen exists before the order that refers to it
  // is posted.
  await createOrder(MONDAY, ['fish_free'], await createOtherCanteen())
  await openDay(app, 'timur')
  expect(getCheckbox(app, 'fish_free').checked).toBe(true)
  expect(app.has(HINT)).toBe(false)

  await fillInLunch(app)
  await app.press(`${EDITOR} .primary-action`)
  expect(app.text('[data-status-error]')).toContain('Блюдо конфликтует с выбранным ограничением')
  getCheckbox(app, 'fish_free').click()
  // The box was clicked directly, so this gives the app time to handle the change before it
  // closes. After the restart, the draft must keep the coach's choice and not select the inherited
  // restriction again.
  await app.wait(1000)
  await app.close()
  await app.open()
  await openDay(app, 'timur')
  expect(getCheckbox(app, 'fish_free').checked).toBe(false)
})

it('selects a restriction from two months ago in a new menu if the athlete has had no menu since', async () => {
  const app = await startApp({ as: 'coach' })
  const countRequests = (athleteId: string) =>
    app.server.seen(READ).filter(({ query }) => query.get('athleteId') === athleteId).length
  // 8 January 2026 is in the week that starts on 5 January, nine weeks before the week of 9 March.
  // The recent weeks alone would not reveal it.
  await createOrder('2026-01-08', ['fish_free'])
  await openDay(app, 'artyom')
  await openDay(app, 'timur')
  // Artyom has recent menus, so that three weeks are enough. For Timur, the app loads eight more.
  expect(['athlete-artyom', 'athlete-timur'].map(countRequests)).toEqual([3, 11])

  // The week planner must show the same inherited restriction as the day screen.
  await app.press('[data-nutrition-view=week]')
  expect([getCheckbox(app, 'fish_free').checked, app.has(HINT)]).toEqual([true, false])
})

it('leaves a dish of a template unconfirmed if it contradicts an old restriction', async () => {
  const app = await startApp({ as: 'coach' })
  await createOrder('2026-01-08', ['fish_free'])
  await openDay(app, 'timur')
  await app.press('[data-nutrition-view=week]')
  await app.fill('[data-nutrition-template-select]', 'template-olimp-1')
  await app.press('[data-nutrition-template-apply]')

  const cod = [...document.querySelectorAll<HTMLInputElement>(NAME)].find(({ value }) =>
    value.startsWith('Треска'),
  )
  const unchecked = cod
    ?.closest('[data-nutrition-draft-item]')
    ?.querySelectorAll('[type=checkbox]:not(:checked)')
  // If the template had no such dish, the optional chain would give undefined and this check would
  // fail, so a missing dish can't pass unnoticed.
  expect(unchecked).toHaveLength(2)
})

it('selects the restrictions of the last week with a menu and the week before it, but no older ones', async () => {
  const app = await startApp({ as: 'coach' })
  // The three dates are Tuesdays of consecutive weeks. The week of 24 February is the last one
  // with a menu and the week of 17 February is the one before it, so only the code of 10 February
  // is left out.
  await createOrder('2026-02-10', ['fish_free'])
  await createOrder('2026-02-17', ['soy_free'])
  await createOrder('2026-02-24', ['egg_free'])
  await openDay(app, 'timur')

  const codes = ['fish_free', 'soy_free', 'egg_free']
  expect(codes.filter(code => getCheckbox(app, code).checked)).toEqual(['soy_free', 'egg_free'])
})

it.each([
  ['that is already loaded', () => {}],
  [
    'that could not be loaded at first',
    (app: TestApp) => {
      // The first three weeks are loaded, an older one is not.
      for (const _ of [1, 2, 3]) app.server.hold(READ).release()
      // Each hold that is released at once uses up one read and lets it through, so this refusal
      // meets the fourth.
      app.server.refuse(READ, 500)
    },
  ],
])('asks about an old restriction %s before the first menu without it is sent', async (_case, disturb) => {
  const app = await startApp({ as: 'coach' })
  const confirm = vi.fn(() => false)
  vi.stubGlobal('confirm', confirm)
  await createOrder('2026-01-08', ['fish_free'])
  await app.press('[data-screen=nutrition]')
  // openDay is not used here, because the disturbance has to be set up after the nutrition screen
  // has opened but before Timur is selected, which starts the reads of his weeks.
  disturb(app)
  await app.fill('[data-athlete-select]', 'athlete-timur')
  // This order appears after Timur's weeks were read, so the refresh below is needed before there
  // is a menu to send.
  await createOrder(WEDNESDAY, [])
  await app.press('[data-refresh]')
  await app.press('[data-nutrition-send]')
  expect(confirm.mock.calls).toEqual([[expect.stringContaining('«Без рыбы» (последний раз — 08.01)')]])

  // The coach declined the question, so the restriction still counts: a new menu for the next day
  // starts with it, although Wednesday's menu lacks it.
  await app.fill('[data-nutrition-date]', '2026-03-12')
  expect(getCheckbox(app, 'fish_free').checked).toBe(true)
})

it('does not save a menu without a restriction that another coach has added in the meantime', async () => {
  const app = await startApp({ as: 'coach' })
  await openDay(app, 'timur')
  expect(app.text(HINT)).toContain('Прежних меню спортсмена не найдено.')
  await fillInLunch(app)
  // The order has to come after the draft was opened and filled in. Created earlier, it would be
  // inherited at once and there would be nothing to discover while saving.
  await createOrder(MONDAY, ['fish_free'])
  await app.press(`${EDITOR} .primary-action`)
  expect(app.text('[data-status-error]')).toContain('добавлено из других меню спортсмена — Без рыбы.')
  // This is the request of the other coach.
  expect(app.server.seen(CREATE)).toHaveLength(1)
  expect(getCheckbox(app, 'fish_free').checked).toBe(true)
  // The [checked] part matches the attribute in the markup, not the live state of a box, so this
  // looks at what the app has rendered.
  expect(app.has(`${EDITOR} [type=checkbox][data-nutrition-confirmation][checked]`)).toBe(false)
})

it('adds the restrictions to a draft from an older app version, even if they could not be loaded at first', async () => {
  const app = await startApp({ as: 'coach' })
  await openDay(app, 'timur')
  await app.fill(NAME, 'Плов')
  await app.close()
  const key = 'kaldrin.mobile.nutritionCoachDrafts.v1.user-trener'
  // Older versions have stored drafts without this field.
  const oldDrafts = app.storage.getItem(key)?.replace(/,"inheritedRestrictionCodes":\[\]/, '') ?? ''
  // The pattern above removes the field only while its list is empty. This guard fails if the
  // field is still there, as the test would then run with a draft in the current format.
  expect(oldDrafts).not.toContain('inherited')

  // The draft is replaced between close and open, so that no running app can overwrite it and the
  // next start reads it.
  app.storage.setItem(key, oldDrafts)
  await app.open()
  app.server.refuse(READ, 500)
  await openDay(app, 'timur')
  expect(app.text(HINT)).toContain('прочитать не удалось')

  await fillInLunch(app, 'Плов')
  const order = {
    id: 'o',
    currentVersion: 1,
    versions: [{ version: 1, kitchenRestrictionCodes: ['fish_free', 'keto'] }],
  }
  const week = { athleteId: 'athlete-timur', canteenId: 'canteen-olimp', startDate: MONDAY }
  // The read that was refused before now gets an answer with two codes. The draft must take on
  // both during the save, while the dish typed by the coach stays.
  app.server.answer(READ, { nutritionWeek: { ...week, days: [{ date: MONDAY, order: { order } }] } })
  await app.press(`${EDITOR} .primary-action`)
  expect([getCheckbox(app, 'fish_free').checked, getCheckbox(app, 'keto').checked]).toEqual([true, true])
  expect(app.find(`${EDITOR} fieldset`)).toMatchObject({ disabled: true })
  expect(app.find(NAME)).toMatchObject({ value: 'Плов' })
})

it('keeps a restriction when days are filled from a table, a copy or a template', async () => {
  const app = await startApp({ as: 'coach' })
  vi.stubGlobal('confirm', () => true)
  await createOrder(MONDAY, ['fish_free'])
  // The draft for Friday has no restrictions yet.
  await createOrder('2026-03-13', [], 'canteen-olimp')
  await openDay(app, 'timur')
  await app.press('[data-nutrition-view=week]')

  await app.fill(
    '[data-nutrition-week-import]',
    `day,meal,time,dish,grams\n1,Обед,13:00,Рис,200\n3,Обед,13:00,Рис,200`,
  )
  await app.press('[data-nutrition-import-preview]')
  await app.press('[data-nutrition-import-apply]')
  await app.fill('[data-nutrition-week-copy-target]', SATURDAY)
  await app.press('[data-nutrition-week-copy-day]')
  const fish = ['fish_free']
  // Collects the drafts of all stored weeks into one map from date to codes. With nothing stored,
  // the map is empty.
  const getCodesByDate = () => {
    const { workspaces } = app.stored<{ workspaces: NutritionWeekWorkspace[] }>(
      'kaldrin.mobile.nutritionWeeks.v1.user-trener',
    ) ?? { workspaces: [] }
    const drafts = workspaces.flatMap(week => Object.values(week.drafts))
    return Object.fromEntries(drafts.map(draft => [draft.serviceDate, draft.kitchenRestrictionCodes]))
  }
  // Friday's order was created without restrictions, yet its draft is expected to have the one
  // from Monday, just like the imported and copied days.
  expect(getCodesByDate()).toEqual({ [WEDNESDAY]: fish, '2026-03-13': fish, [SATURDAY]: fish })

  await app.fill('[data-nutrition-template-select]', 'template-olimp-1')
  await app.press('[data-nutrition-template-apply]')
  expect(Object.values(getCodesByDate())).toEqual(Array(7).fill(fish))
  await app.press('[data-nutrition-week-copy]')
  expect(app.text('[data-nutrition-week-dirty]')).toBe('Изменено дней: 7')
  // The copy adds seven dates to the seven filled by the template. As the map has one entry per
  // date, 14 entries mean 14 different days, while the counter above still says 7.
  expect(Object.values(getCodesByDate())).toEqual(Array(14).fill(fish))
})

it('names the orders that lack a restriction of another day, and asks before one is sent', async () => {
  const app = await startApp({ as: 'coach' })
  const confirm = vi.fn(() => false)
  vi.stubGlobal('confirm', confirm)
  await createOrder(MONDAY, ['fish_free'])
  await createOrder(WEDNESDAY, [])
  await createOrder(SATURDAY, [])
  await openDay(app, 'timur')
  const gaps = '[data-nutrition-restrictions-of]'
  expect(app.text(gaps)).toContain('Без рыбы. Отмечены не во всех меню: 11.03, 14.03.')

  // The first attempt is declined and must end with the error message. The second one below is
  // accepted and must go through even though the read before it fails, with one question for each
  // attempt.
  await app.press('[data-nutrition-send]')
  expect(confirm.mock.calls).toEqual([
    [expect.stringContaining('«Без рыбы» (последний раз — 09.03). Ограничение')],
  ])
  expect(app.text('[data-status-error]')).toContain('Рацион не отправлен.')

  confirm.mockReturnValue(true)
  app.server.refuse(READ, 500)
  await app.press('[data-nutrition-send]')
  expect(app.text('[data-status-message]')).toBe('Рацион отправлен в столовую.')
  expect(confirm).toHaveBeenCalledTimes(2)
  // Sending does not take Wednesday off the list, because its menu still lacks the restriction.
  expect(app.text(gaps)).toContain('11.03, 14.03')
})

it('asks before a menu is sent if the restrictions can’t be checked on the server', async () => {
  const app = await startApp({ as: 'coach' })
  const confirm = vi.fn(() => true)
  vi.stubGlobal('confirm', confirm)
  await createOrder(WEDNESDAY, [])
  await openDay(app, 'timur')
  // Timur's weeks are already loaded, so the app doesn't know this order. With the next read
  // refused it can't find out either, and has to ask because the check itself failed.
  await createOrder(SATURDAY, ['fish_free'])
  app.server.refuse(READ, 500)
  await app.press('[data-nutrition-send]')

  expect(confirm.mock.calls).toEqual([[expect.stringContaining('проверить не удалось. Всё равно отправить')]])
})

it('asks only once whether a restriction has ended, until another menu has it again', async () => {
  const app = await startApp({ as: 'coach' })
  const confirm = vi.fn(() => true)
  vi.stubGlobal('confirm', confirm)
  await createOrder(MONDAY, ['dairy_free'])
  const days = [WEDNESDAY, '2026-03-12', '2026-03-13', '2026-03-16', '2026-03-17']
  for (const day of days) await createOrder(day, [])
  await openDay(app, 'timur')
  // Each send must end with the success message, so a menu that was held back can't pass for one
  // that was sent without a question.
  const send = async (day = '') => {
    await app.fill('[data-nutrition-date]', day)
    await app.press('[data-nutrition-send]')
    expect(app.text('[data-status-message]')).toBe('Рацион отправлен в столовую.')
  }
  // Four menus without the restriction are sent, but only the first raises the question. The
  // fifth, for 17 March, stays unsent for the last step.
  for (const day of days.slice(0, 4)) await send(day)
  expect(confirm.mock.calls).toEqual([[expect.stringContaining('Ограничение закончилось?')]])
  expect(app.text('[data-nutrition-restrictions-of]')).toContain('17.03. Ещё действуют?')

  // The restriction has ended, so a new menu doesn't have it.
  await app.fill('[data-nutrition-date]', '2026-03-18')
  expect(getCheckbox(app, 'dairy_free').checked).toBe(false)

  // If a new menu has the restriction again, the app names the days that were sent without it.
  await createOrder('2026-03-15', ['dairy_free'])
  await app.fill('[data-nutrition-date]', '2026-03-15')
  await app.press('[data-nutrition-send]')
  expect(app.text('[data-status-message]')).toContain('отмечено только в нём: проверьте меню на 11.03, 12.03')

  // The menu of 15 March has brought the restriction back, so the earlier answer no longer counts
  // and the second question is due.
  await send(days[4])
  expect(confirm).toHaveBeenCalledTimes(2)
})

it('names the athlete in the question about a menu, because the coach may have opened another one', async () => {
  const app = await startApp({ as: 'coach' })
  const confirm = vi.fn(() => false)
  vi.stubGlobal('confirm', confirm)
  await createOrder(MONDAY, ['fish_free'])
  await createOrder(WEDNESDAY, [])
  await openDay(app, 'timur')
  // Holding the read keeps the send waiting for its check while the coach switches to another
  // athlete. Only after the release can the question appear, and it must still name Timur and his
  // date.
  const { release } = app.server.hold(READ)
  await app.press('[data-nutrition-send]')
  await app.fill('[data-athlete-select]', 'athlete-vera')
  release()
  await app.settled()

  expect(confirm.mock.calls).toEqual([[expect.stringMatching(/^Тимур Байсангуров, 11\.03: /)]])
})

it('asks before a menu is sent if the list of canteens is missing', async () => {
  const app = await startApp({ as: 'coach' })
  const confirm = vi.fn(() => false)
  vi.stubGlobal('confirm', confirm)
  // The restriction exists only at the other canteen. Without the list of canteens the app can't
  // tell that its check is complete, so it has to say that the check failed.
  await createOrder(MONDAY, ['fish_free'], await createOtherCanteen())
  await createOrder(WEDNESDAY, [])
  await openDay(app, 'timur')
  await changeDay(app, { facilities: null })
  // changeDay only prepares an answer. The refresh fetches it and so brings the missing list into
  // the app.
  await app.press('[data-refresh]')
  await app.press('[data-nutrition-send]')

  expect(confirm.mock.calls).toEqual([[expect.stringContaining('проверить не удалось')]])
})

it('does not send a menu if it was removed from the screen while the finger was on the button', async () => {
  const app = await startApp({ as: 'coach' })
  await createOrder(MONDAY, ['fish_free'])
  await createOrder(WEDNESDAY, [])
  await openDay(app, 'timur')
  const button = app.find('[data-nutrition-send]')
  // Only the press is simulated, with no release, so the finger stays on the button while the
  // refresh takes its menu away.
  button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await changeDay(app, { orders: [] })
  app.find('[data-refresh]').click()
  await app.settled()
  // The variable still refers to the element found before the refresh. Clicking it must not send
  // the order that has gone from the screen.
  button.click()
  await app.settled()

  expect(app.server.seen('POST /nutrition/orders/*/send')).toEqual([])
})

it('compares the restrictions of a Sunday with those of the next Monday', async () => {
  const app = await startApp({ as: 'coach' })
  const confirm = vi.fn(() => false)
  vi.stubGlobal('confirm', confirm)
  // These are neighbouring days in different weeks, so a comparison within a single week would
  // miss the difference. Both directions are checked: first the note on Sunday, then the question
  // on Monday.
  const [sunday, monday] = ['2026-03-15', '2026-03-16']
  await createOrder(sunday, ['fish_free'])
  await createOrder(monday, ['soy_free'])
  await openDay(app, 'timur')
  await app.fill('[data-nutrition-date]', sunday)
  expect(app.text('[data-nutrition-restrictions-of]')).toContain('16.03')

  await app.fill('[data-nutrition-date]', monday)
  await app.press('[data-nutrition-send]')
  expect(confirm.mock.calls).toEqual([[expect.stringContaining('«Без рыбы» (последний раз — 15.03)')]])
})

it('lists the other days whose menus lack a restriction after a menu with this restriction was sent', async () => {
  const app = await startApp({ as: 'coach' })
  await createOrder(MONDAY, [])
  await createOrder(SATURDAY, [])
  await createOrder('2026-03-15', ['fish_free'])
  await createOrder('2026-03-16', [])
  await openDay(app, 'timur')
  await app.fill('[data-nutrition-date]', '2026-03-15')
  await app.press('[data-nutrition-send]')

  // Monday, 9 March, lacks the restriction as well but is not named. It lies before today, while
  // 14 and 16 March are still to come.
  expect(app.text('[data-status-message]')).toBe(
    'Рацион отправлен в столовую. «Без рыбы» отмечено только в нём: проверьте меню на 14.03, 16.03.',
  )
})

it('asks before a menu is sent if the same day has an unsaved restriction in the week planner', async () => {
  const app = await startApp({ as: 'coach' })
  const confirm = vi.fn(() => true)
  vi.stubGlobal('confirm', confirm)
  await createOrder(WEDNESDAY, [])
  await createOrder(SATURDAY, [])
  await openDay(app, 'timur')
  await app.press('[data-nutrition-view=week]')
  // Leaves an unsaved change on Wednesday that has nothing to do with Saturday's menu, which is
  // sent first.
  await app.press('[data-nutrition-confirmation=restrictions]')
  await app.press('[data-nutrition-week-open-day]')
  await app.fill('[data-nutrition-date]', SATURDAY)
  await app.press('[data-nutrition-send]')
  // Unsaved changes of another day don't matter.
  expect(confirm).not.toHaveBeenCalled()

  await app.fill('[data-nutrition-date]', WEDNESDAY)
  await app.press('[data-nutrition-view=week]')
  // This selection exists only in the planner. The day screen would send the order without it, so
  // the question has to mention the unsaved edit.
  await app.press('[data-nutrition-kitchen-restriction=fish_free]')
  await app.press('[data-nutrition-week-open-day]')
  await app.press('[data-nutrition-send]')
  expect(confirm.mock.calls).toEqual([[expect.stringContaining('правки этого дня (отмечено: Без рыбы)')]])
})

it('keeps an unsaved restriction of the day screen when the week planner fills this day', async () => {
  const app = await startApp({ as: 'coach' })
  vi.stubGlobal('confirm', () => true)
  await createOrder(WEDNESDAY, [])
  await createOrder(SATURDAY, [])
  await openDay(app, 'timur')
  await app.fill('[data-nutrition-date]', SATURDAY)
  // The selection is not saved before the planner copies Wednesday over this day. Wednesday has no
  // restriction, so a plain overwrite would lose it.
  await app.press('[data-nutrition-kitchen-restriction=fish_free]')
  await app.fill('[data-nutrition-date]', WEDNESDAY)
  await app.press('[data-nutrition-view=week]')
  await app.fill('[data-nutrition-week-copy-target]', SATURDAY)
  await app.press('[data-nutrition-week-copy-day]')
  await app.press(`[data-nutrition-week-day="${SATURDAY}"]`)

  expect(getCheckbox(app, 'fish_free').checked).toBe(true)
})

it('adds the restrictions of other days when a menu is copied over an order without them', async () => {
  const app = await startApp({ as: 'coach' })
  vi.stubGlobal('confirm', () => true)
  // Neither the copied day nor its target has the restriction. It can only come from Monday.
  await createOrder(MONDAY, ['fish_free'])
  await createOrder(WEDNESDAY, [])
  await createOrder(SATURDAY, [])
  await openDay(app, 'timur')
  await app.press('[data-nutrition-view=week]')
  await app.fill('[data-nutrition-week-copy-target]', SATURDAY)
  await app.press('[data-nutrition-week-copy-day]')
  await app.press(`[data-nutrition-week-day="${SATURDAY}"]`)

  expect(getCheckbox(app, 'fish_free').checked).toBe(true)
})

it('warns outside the collapsed restrictions of a copied day if those of other menus could not be loaded', async () => {
  const app = await startApp({ as: 'coach' })
  vi.stubGlobal('confirm', () => true)
  await createOrder(WEDNESDAY, [])
  await createOrder(SATURDAY, ['fish_free'])
  await openDay(app, 'timur')
  // The week itself is loaded, a week with other menus of the athlete is not.
  app.server.hold(READ).release()
  app.server.refuse(READ, 500)
  await app.press('[data-nutrition-view=week]')
  await app.fill('[data-nutrition-week-copy-target]', SATURDAY)
  await app.press('[data-nutrition-week-copy-day]')
  await app.press(`[data-nutrition-week-day="${SATURDAY}"]`)

  // The value is false only if the box is inside a closed details element; without one it would be
  // undefined. The hint must therefore be outside, where the coach can see it without opening
  // anything.
  expect(getCheckbox(app, 'fish_free').closest<HTMLDetailsElement>('details')?.open).toBe(false)
  expect(app.text(HINT)).toContain('прочитать не удалось')
  expect(app.find(HINT).closest('details')).toBeNull()
})

it('does not save a week before the coach has seen a restriction that another coach has added', async () => {
  const app = await startApp({ as: 'coach' })
  await openDay(app, 'timur')
  await app.press('[data-nutrition-view=week]')
  await app.press(`[data-nutrition-week-day="${SATURDAY}"]`)
  await fillInLunch(app, 'Плов')
  await createOrder(MONDAY, ['fish_free'])
  // The coach leaves Saturday before saving. The refused save has to bring Saturday back, which
  // the check of the dish name and the box below shows.
  await app.press(`[data-nutrition-week-day="${WEDNESDAY}"]`)
  await app.press('[data-nutrition-week-save]')
  expect(app.text('[data-status-error]')).toMatch(/^14\.03: добавлено из других меню спортсмена — Без рыбы\./)
  expect([app.find(NAME), getCheckbox(app, 'fish_free')]).toMatchObject([
    { value: 'Плов' },
    { checked: true },
  ])

  await app.press('[data-nutrition-week-save]')
  expect(app.text('[data-status-message]')).toContain('Неделя сохранена как черновики.')
  const sent = app.server.seen('POST /nutrition/week/drafts')
  // One body in the list means that the refused first save sent nothing and only the second one
  // reached the server.
  expect(sent.map(({ body }) => body)).toMatchObject([{ days: [{ kitchenRestrictionCodes: ['fish_free'] }] }])
})

it('names the days on which the athlete eats at another canteen in the week planner', async () => {
  const app = await startApp({ as: 'coach' })
  await createOrder(WEDNESDAY, [], await createOtherCanteen())
  await openDay(app, 'timur')
  await app.press('[data-nutrition-view=week]')
  const otherCanteenNote = '[data-nutrition-week-elsewhere]'
  expect(app.text(otherCanteenNote)).toContain('в другой столовой: Столовая Тревосса — 11.03.')

  await app.fill('[data-nutrition-week-athlete]', 'athlete-vera')
  expect(app.has(otherCanteenNote)).toBe(false)
})

/**
 * Leaves the date alone, so after a fresh start the day shown is today. Selecting the athlete is
 * the step that loads the menus, so orders the app should know from the start have to be created
 * before this call.
 */
async function openDay(app: TestApp, login: string): Promise<void> {
  await app.press('[data-screen=nutrition]')
  await app.fill('[data-athlete-select]', `athlete-${login}`)
}

/** Changes fields in the next response with Timur's menu for Wednesday. */
async function changeDay(app: TestApp, change: object): Promise<void> {
  const day = `GET /nutrition/day?date=${WEDNESDAY}&athleteId=athlete-timur`
  // Takes the real answer as a base, so the orders it should contain have to exist by now. The
  // merge is shallow: a field in the change replaces the whole original field.
  const { nutrition } = (await app.elsewhere('coach', day)) as { nutrition: object }
  app.server.answer('GET /nutrition/day', { nutrition: { ...nutrition, ...change } })
}

async function fillInLunch(app: TestApp, name = DISH.name): Promise<void> {
  // Once the first meal is gone, the others move up, so the second selector hits what used to be
  // the third. Of three meals, the middle one stays.
  await app.press('[data-nutrition-remove-meal]')
  await app.press('[data-nutrition-draft-meal]:nth-of-type(2) [data-nutrition-remove-meal]')
  // The name comes after the spread and replaces the one in DISH; the other fields stay the same.
  for (const [field, value] of Object.entries({ ...DISH, name })) {
    await app.fill(`${EDITOR} [data-nutrition-item-field=${field}]`, value)
  }
}

/**
 * Creates a menu with these restrictions on the server, as another coach would. The default athlete is Timur.
 */
async function createOrder(
  serviceDate: string,
  codes: string[],
  canteenId = 'canteen-olimp',
  athleteId = 'athlete-timur',
) {
  // The shared menu comes first, so that the fields below it take precedence.
  const order = {
    ...MENU,
    kitchenRestrictionCodes: codes,
    athleteId,
    canteenId,
    serviceDate,
  }
  await post('orders', order)
}

async function createOtherCanteen(): Promise<string> {
  const { canteen } = await post('canteens', { name: 'Столовая Тревосса', timeZone: 'Europe/Sofia' })
  return canteen.id
}

async function post(path: string, body: object) {
  // The request goes to the same server as those of the app, so it also shows up in
  // app.server.seen and has to be counted there.
  const answer = await fetch(`${location.origin}/api/v1/nutrition/${path}`, {
    method: 'POST',
    headers: { 'X-Kaldrin-Mobile': '1' },
    body: JSON.stringify(body),
  })
  // Stops the test right here if the setup fails, before a missing order can look like a fault in
  // the app.
  expect(answer.status).toBe(200)
  return answer.json()
}
