/*
 * Drives the app through its visible controls to check which menu an athlete sees, and which
 * messages stay, when the date changes, the connection drops or a request fails. The current day
 * is 11 March 2026, so 9 and 20 March serve as other days. Every test starts its own app, and
 * server faults are set up before the action that sends the request. Long waits give the
 * background refresh time to run.
 */
import { expect, it } from 'vitest'
import { startApp, type TestApp } from './harness'

const MENU = '[data-nutrition-athlete-order]'

it.each<[string, (app: TestApp) => Promise<void>]>([
  [
    'the results of another day',
    async app => {
      await app.press('[data-screen=results]')
      // The wait after this step lets background refreshes run while the other date is selected.
      // They must not push the menu of the 11th out of the storage.
      await app.fill('[data-athlete-execution-date]', '2026-03-09')
      await app.wait(70_000)
      await app.press('[data-screen=dashboard]')
    },
  ],
  [
    'the menu of another day',
    async app => {
      await app.press('[data-screen=nutrition]')
      await app.fill('[data-nutrition-date]', '2026-03-09')
      await app.wait(70_000)
    },
  ],
])("shows today's stored menu offline after the athlete has opened %s", async (_case, openOtherDay) => {
  const app = await startApp({ as: 'athlete' })
  await openOtherDay(app)
  // The connection is cut before the restart, so the menu that appears after reopening can only
  // come from the storage.
  await app.goOffline()
  await app.close()
  await app.open()
  await app.press('[data-screen=nutrition]')
  await app.fill('[data-nutrition-date]', '2026-03-11')
  expect(app.text(MENU)).toContain('Меню на 11')
  expect(app.text('.status-message')).toContain('Показано сохранённое меню от 11 мар')
  expect(app.text('.status-error')).toContain('Нет соединения с сервером')

  // The messages disappear, so that they don't cover the menu.
  await app.wait(10_000)
  expect(app.has('.status-lines p')).toBe(false)
})

it('keeps a button in place while it is being pressed, even if the date changes at the same time', async () => {
  const app = await startApp({ as: 'athlete' })
  await app.goOffline()
  await app.press('[data-screen=nutrition]')
  const button = app.find('[data-nutrition-view=plan-week]')
  // No pointerup or click follows, so the press is still in progress when the date changes. If the
  // button were replaced now, the click would never reach it.
  button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await app.fill('[data-nutrition-date]', '2026-03-09')

  expect(button.isConnected).toBe(true)
})

it.each([
  ['for more than ten seconds', 0],
  ['even after a background refresh has failed, too', 65_000],
])(
  'keeps the error about an order that could not be accepted on the screen %s',
  async (_case, milliseconds) => {
    const app = await startApp({ as: 'canteen' })
    app.server.lose('POST /nutrition/orders/*/accept')
    await app.press('[data-nutrition-accept]')
    // In the second case, 65 seconds are enough for a background refresh to run into this fault.
    // Its failure must not replace or shorten the earlier error.
    app.server.lose('GET /auth/me')
    await app.wait(milliseconds)
    await app.goOffline()
    await app.wait(10_000)

    expect(app.text('.status-error')).toContain('Нет соединения с сервером')
  },
)

it("opens today's stored menu with one tap if that of the selected date is not on the phone", async () => {
  const app = await startApp({ as: 'athlete' })
  await app.press('[data-screen=results]')
  await app.fill('[data-athlete-execution-date]', '2026-03-09')
  await app.goOffline()
  await app.press('[data-screen=nutrition]')
  expect(app.text('.empty-state')).toContain('Нет данных за выбранный день')

  await app.press('[data-nutrition-today]')
  expect(app.text(MENU)).toContain('Меню на 11')
})

it('refreshes the menu of today while the athlete looks at the results of another day', async () => {
  const app = await startApp({ as: 'athlete' })
  await app.press('[data-screen=results]')
  await app.fill('[data-athlete-execution-date]', '2026-03-09')
  await app.wait(130_000)
  // The set ignores how often the menu was requested, but a single request for the 9th would add a
  // second date. No request at all would fail, too.
  const dates = app.server.seen('GET /nutrition/day').map(({ query }) => query.get('date'))
  expect(new Set(dates)).toEqual(new Set(['2026-03-11']))
})

it('keeps an unsaved invitation while the menus of another date are being loaded', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=nutrition]')
  const email = '[data-nutrition-invitation-form] [name=email]'
  await app.fill(email, 'povar@kitchen.example')
  const answer = app.server.hold('GET /nutrition/day')
  await app.fill('[data-nutrition-date]', '2026-03-20')
  // The form has left the page while the answer is held, so the typed address has to survive
  // outside the input element.
  expect(app.has(email)).toBe(false)

  answer.release()
  await app.settled()
  expect(app.find(email)).toMatchObject({ value: 'povar@kitchen.example' })
})

it('shows when a menu was last loaded, even if the other data were refreshed later', async () => {
  const app = await startApp({ as: 'athlete' })
  const { savedAt } = app.stored<{ savedAt: string }>('kaldrin.mobile.snapshot') ?? {}
  app.server.refuse('GET /nutrition/day', 503)
  await app.wait(70_000)
  // The snapshot was saved again although the menu request failed. The 08:00 expected below
  // therefore can’t be the time of the last save, but must belong to the menu itself.
  expect(app.stored('kaldrin.mobile.snapshot')).not.toMatchObject({ savedAt })

  await app.goOffline()
  await app.press('[data-screen=nutrition]')
  expect(app.text('.status-message')).toMatch(/08:00$/)
})
