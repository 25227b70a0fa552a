import { expect, it, vi } from 'vitest'
import type { NutritionWeekWorkspace } from '../../src/types/nutrition-week'
import { MENU } from '../team-at-table'
import { startApp, type TestApp } from './harness'

/**
 * Timur cannot have fish. He ate on Monday, at another kitchen; today is Wednesday, and his first menu here
 * begins.
 */
const MONDAY = '2026-03-09'
const WEDNESDAY = '2026-03-11'
const SATURDAY = '2026-03-14'
const EDITOR = '[data-nutrition-draft-form]'
const NAME = `${EDITOR} [data-nutrition-item-field=name]`
const HINT = '[data-nutrition-restrictions-hint]'
const READ = 'GET /nutrition/week'
const CREATE = 'POST /nutrition/orders'
const DISH = { name: 'Рыба на пару', portionGrams: '200', recipeReference: 'Сборник', recipeVersion: '1' }

const box = (app: TestApp, code: string) =>
  app.find<HTMLInputElement>(`[data-nutrition-kitchen-restriction=${code}]`)

it('a new menu begins with what the athlete could not have at another kitchen, and the coach has the last word', async () => {
  const app = await startApp({ as: 'coach' })
  await forbid(MONDAY, ['fish_free'], await openOtherKitchen())
  await openDay(app, 'timur')
  expect(box(app, 'fish_free').checked).toBe(true)
  expect(app.has(HINT)).toBe(false)

  await fillInLunch(app)
  await app.press(`${EDITOR} .primary-action`)
  expect(app.text('[data-status-error]')).toContain('Блюдо конфликтует с выбранным ограничением')
  box(app, 'fish_free').click()
  await app.wait(1000)
  await app.close()
  await app.open()
  await openDay(app, 'timur')
  expect(box(app, 'fish_free').checked).toBe(false)
})

it('an allergy outlives the weeks at a competition, and asks no more of the server for an athlete who has menus', async () => {
  const app = await startApp({ as: 'coach' })
  const countReads = (athleteId: string) =>
    app.server.seen(READ).filter(({ query }) => query.get('athleteId') === athleteId).length
  await forbid('2026-01-08', ['fish_free'])
  await openDay(app, 'artyom')
  await openDay(app, 'timur')
  expect(['athlete-artyom', 'athlete-timur'].map(countReads)).toEqual([3, 11])
  await app.press('[data-nutrition-view=week]')
  expect([box(app, 'fish_free').checked, app.has(HINT)]).toEqual([true, false])
  await app.fill('[data-nutrition-template-select]', 'template-olimp-1')
  await app.press('[data-nutrition-template-apply]')
  const cod = [...document.querySelectorAll<HTMLInputElement>(NAME)].find(({ value }) =>
    value.startsWith('Треска'),
  )
  const boxes = cod?.closest('[data-nutrition-draft-item]')?.querySelectorAll('[type=checkbox]:not(:checked)')
  expect(boxes).toHaveLength(2)
})

it('after a pause a menu begins as in the last week that had one: what had ended before stays so', async () => {
  const app = await startApp({ as: 'coach' })
  await forbid('2026-02-10', ['fish_free'])
  await forbid('2026-02-17', ['soy_free'])
  await forbid('2026-02-24', ['egg_free'])
  await openDay(app, 'timur')
  const codes = ['fish_free', 'soy_free', 'egg_free']
  expect(codes.filter(code => box(app, code).checked)).toEqual(['soy_free', 'egg_free'])
})

it.each([
  ['has been read', () => {}],
  [
    'could not be read until then',
    (app: TestApp) => {
      for (const _ of [1, 2, 3]) app.server.hold(READ).release()
      app.server.refuse(READ, 500)
    },
  ],
])('the first menu after a competition hides no allergy that %s', async (_name, disturb) => {
  const app = await startApp({ as: 'coach' })
  const ask = vi.fn(() => false)
  vi.stubGlobal('confirm', ask)
  await forbid('2026-01-08', ['fish_free'])
  await app.press('[data-screen=nutrition]')
  disturb(app)
  await app.fill('[data-athlete-select]', 'athlete-timur')
  await forbid(WEDNESDAY, [])
  await app.press('[data-refresh]')
  await app.press('[data-nutrition-send]')
  expect(ask.mock.calls).toEqual([[expect.stringContaining('«Без рыбы» (последний раз — 08.01)')]])
  await app.fill('[data-nutrition-date]', '2026-03-12')
  expect(box(app, 'fish_free').checked).toBe(true)
})

it('a restriction that comes while a menu is written stops it on its way to the server', async () => {
  const app = await startApp({ as: 'coach' })
  await openDay(app, 'timur')
  expect(app.text(HINT)).toContain('Прежних меню спортсмена не найдено.')
  await fillInLunch(app)
  await forbid(MONDAY, ['fish_free'])
  await app.press(`${EDITOR} .primary-action`)
  expect(app.text('[data-status-error]')).toContain('добавлено из других меню спортсмена — Без рыбы.')
  expect(app.server.seen(CREATE)).toHaveLength(1)
  expect(box(app, 'fish_free').checked).toBe(true)
  expect(app.has(`${EDITOR} [type=checkbox][data-nutrition-confirmation][checked]`)).toBe(false)
})

it('a menu from before keeps what is typed and gets the restrictions; nobody is left to guess when they cannot be read', async () => {
  const app = await startApp({ as: 'coach' })
  await openDay(app, 'timur')
  await app.fill(NAME, 'Плов')
  await app.close()
  const key = 'kaldrin.mobile.nutritionCoachDrafts.v1.user-trener'
  const former = app.storage.getItem(key)?.replace(/,"inheritedRestrictionCodes":\[\]/, '') ?? ''
  expect(former).not.toContain('inherited')
  app.storage.setItem(key, former)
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
  app.server.answer(READ, { nutritionWeek: { ...week, days: [{ date: MONDAY, order: { order } }] } })
  await app.press(`${EDITOR} .primary-action`)
  expect([box(app, 'fish_free').checked, box(app, 'keto').checked]).toEqual([true, true])
  expect(app.find(`${EDITOR} fieldset`)).toMatchObject({ disabled: true })
  expect(app.find(NAME)).toMatchObject({ value: 'Плов' })
})

it('each way to fill a day of the week keeps the fish away', async () => {
  const app = await startApp({ as: 'coach' })
  vi.stubGlobal('confirm', () => true)
  await forbid(MONDAY, ['fish_free'])
  // Friday is a draft without restrictions, as menus were begun before.
  await forbid('2026-03-13', [], 'canteen-olimp')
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
  const codes = () => {
    const { workspaces } = app.stored<{ workspaces: NutritionWeekWorkspace[] }>(
      'kaldrin.mobile.nutritionWeeks.v1.user-trener',
    ) ?? { workspaces: [] }
    const drafts = workspaces.flatMap(week => Object.values(week.drafts))
    return Object.fromEntries(drafts.map(draft => [draft.serviceDate, draft.kitchenRestrictionCodes]))
  }
  expect(codes()).toEqual({ [WEDNESDAY]: fish, '2026-03-13': fish, [SATURDAY]: fish })

  await app.fill('[data-nutrition-template-select]', 'template-olimp-1')
  await app.press('[data-nutrition-template-apply]')
  expect(Object.values(codes())).toEqual(Array(7).fill(fish))
  await app.press('[data-nutrition-week-copy]')
  expect(app.text('[data-nutrition-week-dirty]')).toBe('Изменено дней: 7')
  expect(Object.values(codes())).toEqual(Array(14).fill(fish))
})

it('an order without the restriction of another day is named, and no kitchen gets it without a question', async () => {
  const app = await startApp({ as: 'coach' })
  const ask = vi.fn(() => false)
  vi.stubGlobal('confirm', ask)
  await forbid(MONDAY, ['fish_free'])
  await forbid(WEDNESDAY, [])
  await forbid(SATURDAY, [])
  await openDay(app, 'timur')
  const gaps = '[data-nutrition-restrictions-of]'
  expect(app.text(gaps)).toContain('Без рыбы. Отмечены не во всех меню: 11.03, 14.03.')

  await app.press('[data-nutrition-send]')
  expect(ask.mock.calls).toEqual([
    [expect.stringContaining('«Без рыбы» (последний раз — 09.03). Ограничение')],
  ])
  expect(app.text('[data-status-error]')).toContain('Рацион не отправлен.')
  ask.mockReturnValue(true)
  app.server.refuse(READ, 500)
  await app.press('[data-nutrition-send]')
  expect(app.text('[data-status-message]')).toBe('Рацион отправлен в столовую.')
  expect(ask).toHaveBeenCalledTimes(2)
  expect(app.text(gaps)).toContain('11.03, 14.03')
})

it('a coach who cannot check the restrictions any more is told so before the menu leaves', async () => {
  const app = await startApp({ as: 'coach' })
  const ask = vi.fn(() => true)
  vi.stubGlobal('confirm', ask)
  await forbid(WEDNESDAY, [])
  await openDay(app, 'timur')
  await forbid(SATURDAY, ['fish_free'])
  app.server.refuse(READ, 500)
  await app.press('[data-nutrition-send]')
  expect(ask.mock.calls).toEqual([[expect.stringContaining('проверить не удалось. Всё равно отправить')]])
})

it('a restriction that is over is asked about once, until a menu has it again', async () => {
  const app = await startApp({ as: 'coach' })
  const ask = vi.fn(() => true)
  vi.stubGlobal('confirm', ask)
  await forbid(MONDAY, ['dairy_free'])
  const days = [WEDNESDAY, '2026-03-12', '2026-03-13', '2026-03-16', '2026-03-17']
  for (const day of days) await forbid(day, [])
  await openDay(app, 'timur')
  const send = async (day = '') => {
    await app.fill('[data-nutrition-date]', day)
    await app.press('[data-nutrition-send]')
    expect(app.text('[data-status-message]')).toBe('Рацион отправлен в столовую.')
  }
  for (const day of days.slice(0, 4)) await send(day)
  expect(ask.mock.calls).toEqual([[expect.stringContaining('Ограничение закончилось?')]])
  expect(app.text('[data-nutrition-restrictions-of]')).toContain('17.03. Ещё действуют?')
  // A new menu begins without it.
  await app.fill('[data-nutrition-date]', '2026-03-18')
  expect(box(app, 'dairy_free').checked).toBe(false)

  // Those days went to their kitchen without it: whoever writes it anew hears of them.
  await forbid('2026-03-15', ['dairy_free'])
  await app.fill('[data-nutrition-date]', '2026-03-15')
  await app.press('[data-nutrition-send]')
  expect(app.text('[data-status-message]')).toContain('отмечено только в нём: проверьте меню на 11.03, 12.03')
  await send(days[4])
  expect(ask).toHaveBeenCalledTimes(2)
})

it('a question that comes late names its athlete: the coach may look at the next one by then', async () => {
  const app = await startApp({ as: 'coach' })
  const ask = vi.fn(() => false)
  vi.stubGlobal('confirm', ask)
  await forbid(MONDAY, ['fish_free'])
  await forbid(WEDNESDAY, [])
  await openDay(app, 'timur')
  const { release } = app.server.hold(READ)
  await app.press('[data-nutrition-send]')
  await app.fill('[data-athlete-select]', 'athlete-vera')
  release()
  await app.settled()
  expect(ask.mock.calls).toEqual([[expect.stringMatching(/^Тимур Байсангуров, 11\.03: /)]])
})

it('no menu leaves unasked when the phone does not know at which kitchens the athlete eats', async () => {
  const app = await startApp({ as: 'coach' })
  const ask = vi.fn(() => false)
  vi.stubGlobal('confirm', ask)
  await forbid(MONDAY, ['fish_free'], await openOtherKitchen())
  await forbid(WEDNESDAY, [])
  await openDay(app, 'timur')
  await changeDay(app, { facilities: null })
  await app.press('[data-refresh]')
  await app.press('[data-nutrition-send]')
  expect(ask.mock.calls).toEqual([[expect.stringContaining('проверить не удалось')]])
})

it('no menu leaves unasked when it went off the page under the finger', async () => {
  const app = await startApp({ as: 'coach' })
  await forbid(MONDAY, ['fish_free'])
  await forbid(WEDNESDAY, [])
  await openDay(app, 'timur')
  const button = app.find('[data-nutrition-send]')
  button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await changeDay(app, { orders: [] })
  app.find('[data-refresh]').click()
  await app.settled()
  button.click()
  await app.settled()
  expect(app.server.seen('POST /nutrition/orders/*/send')).toEqual([])
})

it('what is written on Sunday is held against the menus of the next week', async () => {
  const app = await startApp({ as: 'coach' })
  const ask = vi.fn(() => false)
  vi.stubGlobal('confirm', ask)
  const [sunday, monday] = ['2026-03-15', '2026-03-16']
  await forbid(sunday, ['fish_free'])
  await forbid(monday, ['soy_free'])
  await openDay(app, 'timur')
  await app.fill('[data-nutrition-date]', sunday)
  expect(app.text('[data-nutrition-restrictions-of]')).toContain('16.03')
  await app.fill('[data-nutrition-date]', monday)
  await app.press('[data-nutrition-send]')
  expect(ask.mock.calls).toEqual([[expect.stringContaining('«Без рыбы» (последний раз — 15.03)')]])
})

it('a coach who sends the first menu with a restriction is told which days were planned without it', async () => {
  const app = await startApp({ as: 'coach' })
  await forbid(MONDAY, [])
  await forbid(SATURDAY, [])
  await forbid('2026-03-15', ['fish_free'])
  await forbid('2026-03-16', [])
  await openDay(app, 'timur')
  await app.fill('[data-nutrition-date]', '2026-03-15')
  await app.press('[data-nutrition-send]')
  expect(app.text('[data-status-message]')).toBe(
    'Рацион отправлен в столовую. «Без рыбы» отмечено только в нём: проверьте меню на 14.03, 16.03.',
  )
})

it('what stands unsaved on the phone forbids as much, on whichever screen it was ticked', async () => {
  const app = await startApp({ as: 'coach' })
  const ask = vi.fn(() => true)
  vi.stubGlobal('confirm', ask)
  await forbid(WEDNESDAY, [])
  await forbid(SATURDAY, [])
  await openDay(app, 'timur')
  await app.press('[data-nutrition-view=week]')
  await app.press('[data-nutrition-confirmation=restrictions]')
  await app.press('[data-nutrition-week-open-day]')
  await app.fill('[data-nutrition-date]', SATURDAY)
  await app.press('[data-nutrition-send]')
  // The edits of another day hold nothing up.
  expect(ask).not.toHaveBeenCalled()
  await app.fill('[data-nutrition-date]', WEDNESDAY)
  await app.press('[data-nutrition-view=week]')
  await app.press('[data-nutrition-kitchen-restriction=fish_free]')
  await app.press('[data-nutrition-week-open-day]')
  await app.press('[data-nutrition-send]')
  expect(ask.mock.calls).toEqual([[expect.stringContaining('правки этого дня (отмечено: Без рыбы)')]])
})

it('the planner fills a day with what its own screen forbids and has not saved', async () => {
  const app = await startApp({ as: 'coach' })
  vi.stubGlobal('confirm', () => true)
  await forbid(WEDNESDAY, [])
  await forbid(SATURDAY, [])
  await openDay(app, 'timur')
  await app.fill('[data-nutrition-date]', SATURDAY)
  await app.press('[data-nutrition-kitchen-restriction=fish_free]')
  await app.fill('[data-nutrition-date]', WEDNESDAY)
  await app.press('[data-nutrition-view=week]')
  await app.fill('[data-nutrition-week-copy-target]', SATURDAY)
  await app.press('[data-nutrition-week-copy-day]')
  await app.press(`[data-nutrition-week-day="${SATURDAY}"]`)
  expect(box(app, 'fish_free').checked).toBe(true)
})

it('food that is copied over an order brings what the other days forbid', async () => {
  const app = await startApp({ as: 'coach' })
  vi.stubGlobal('confirm', () => true)
  await forbid(MONDAY, ['fish_free'])
  await forbid(WEDNESDAY, [])
  await forbid(SATURDAY, [])
  await openDay(app, 'timur')
  await app.press('[data-nutrition-view=week]')
  await app.fill('[data-nutrition-week-copy-target]', SATURDAY)
  await app.press('[data-nutrition-week-copy-day]')
  await app.press(`[data-nutrition-week-day="${SATURDAY}"]`)
  expect(box(app, 'fish_free').checked).toBe(true)
})

it('a planned week waits for what another coach has forbidden meanwhile', async () => {
  const app = await startApp({ as: 'coach' })
  await openDay(app, 'timur')
  await app.press('[data-nutrition-view=week]')
  await app.press(`[data-nutrition-week-day="${SATURDAY}"]`)
  await fillInLunch(app, 'Плов')
  await forbid(MONDAY, ['fish_free'])
  await app.press(`[data-nutrition-week-day="${WEDNESDAY}"]`)
  await app.press('[data-nutrition-week-save]')
  expect(app.text('[data-status-error]')).toMatch(/^14\.03: добавлено из других меню спортсмена — Без рыбы\./)
  expect([app.find(NAME), box(app, 'fish_free')]).toMatchObject([{ value: 'Плов' }, { checked: true }])
  await app.press('[data-nutrition-week-save]')
  expect(app.text('[data-status-message]')).toContain('Неделя сохранена как черновики.')
  const sent = app.server.seen('POST /nutrition/week/drafts')
  expect(sent.map(({ body }) => body)).toMatchObject([{ days: [{ kitchenRestrictionCodes: ['fish_free'] }] }])
})

it('the planner names the days on which the athlete eats at another kitchen', async () => {
  const app = await startApp({ as: 'coach' })
  await forbid(WEDNESDAY, [], await openOtherKitchen())
  await openDay(app, 'timur')
  await app.press('[data-nutrition-view=week]')
  const elsewhere = '[data-nutrition-week-elsewhere]'
  expect(app.text(elsewhere)).toContain('в другой столовой: Столовая Тревосса — 11.03.')
  await app.fill('[data-nutrition-week-athlete]', 'athlete-vera')
  expect(app.has(elsewhere)).toBe(false)
})

async function openDay(app: TestApp, login: string): Promise<void> {
  await app.press('[data-screen=nutrition]')
  await app.fill('[data-athlete-select]', `athlete-${login}`)
}

/** The next read of Timur's Wednesday lacks something. */
async function changeDay(app: TestApp, change: object): Promise<void> {
  const day = `GET /nutrition/day?date=${WEDNESDAY}&athleteId=athlete-timur`
  const { nutrition } = (await app.elsewhere('coach', day)) as { nutrition: object }
  app.server.answer('GET /nutrition/day', { nutrition: { ...nutrition, ...change } })
}

async function fillInLunch(app: TestApp, name = DISH.name): Promise<void> {
  await app.press('[data-nutrition-remove-meal]')
  await app.press('[data-nutrition-draft-meal]:nth-of-type(2) [data-nutrition-remove-meal]')
  for (const [field, value] of Object.entries({ ...DISH, name })) {
    await app.fill(`${EDITOR} [data-nutrition-item-field=${field}]`, value)
  }
}

/** Another coach writes a menu, for Timur if nobody else is named. */
async function forbid(
  serviceDate: string,
  codes: string[],
  canteenId = 'canteen-olimp',
  athleteId = 'athlete-timur',
) {
  const order = {
    ...MENU,
    kitchenRestrictionCodes: codes,
    athleteId,
    canteenId,
    serviceDate,
  }
  await post('orders', order)
}

async function openOtherKitchen(): Promise<string> {
  const { canteen } = await post('canteens', { name: 'Столовая Тревосса', timeZone: 'Europe/Sofia' })
  return canteen.id
}

async function post(path: string, body: object) {
  const answer = await fetch(`${location.origin}/api/v1/nutrition/${path}`, {
    method: 'POST',
    headers: { 'X-Kaldrin-Mobile': '1' },
    body: JSON.stringify(body),
  })
  expect(answer.status).toBe(200)
  return answer.json()
}
