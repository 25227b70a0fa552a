import { expect, it } from 'vitest'
import { startApp, type TestApp } from './harness'

const MENU = '[data-nutrition-athlete-order]'

it.each<[string, (app: TestApp) => Promise<void>]>([
  [
    'the training of another day',
    async app => {
      await app.press('[data-screen=results]')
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
])("today's menu stays on the phone after a look at %s", async (_case, look) => {
  const app = await startApp({ as: 'athlete' })
  await look(app)
  await app.goOffline()
  await app.close()
  await app.open()
  await app.press('[data-screen=nutrition]')
  await app.fill('[data-nutrition-date]', '2026-03-11')
  expect(app.text(MENU)).toContain('Меню на 11')
  expect(app.text('.status-message')).toContain('Показано сохранённое меню от 11 мар')
  expect(app.text('.status-error')).toContain('Нет соединения с сервером')
  // The page says that the phone is offline, and the menu is read below.
  await app.wait(10_000)
  expect(app.has('.status-lines p')).toBe(false)
  // A finger that leaves a field for a button still finds it there.
  const button = app.find('[data-nutrition-view=plan-week]')
  button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await app.fill('[data-nutrition-date]', '2026-03-09')
  expect(button.isConnected).toBe(true)
})

it.each([
  ['', 0],
  [', also after a background refresh has failed in the same way', 65_000],
])(
  'an order that was lost with the network is told of until the next press%s',
  async (_case, milliseconds) => {
    const app = await startApp({ as: 'canteen' })
    app.server.lose('POST /nutrition/orders/*/accept')
    await app.press('[data-nutrition-accept]')
    app.server.lose('GET /auth/me')
    await app.wait(milliseconds)
    await app.goOffline()
    await app.wait(10_000)
    expect(app.text('.status-error')).toContain('Нет соединения с сервером')
  },
)

it("today's menu is one tap away from a day that is not on the phone", async () => {
  const app = await startApp({ as: 'athlete' })
  await app.press('[data-screen=results]')
  await app.fill('[data-athlete-execution-date]', '2026-03-09')
  await app.goOffline()
  await app.press('[data-screen=nutrition]')
  expect(app.text('.empty-state')).toContain('Нет данных за выбранный день')
  await app.press('[data-nutrition-today]')
  expect(app.text(MENU)).toContain('Меню на 11')
})

it('a changed menu of today reaches the phone while the athlete looks at the training of another day', async () => {
  const app = await startApp({ as: 'athlete' })
  await app.press('[data-screen=results]')
  await app.fill('[data-athlete-execution-date]', '2026-03-09')
  await app.wait(130_000)
  const days = app.server.seen('GET /nutrition/day').map(({ query }) => query.get('date'))
  expect(new Set(days)).toEqual(new Set(['2026-03-11']))
})

it('an invitation that is being written stays while another day is read', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=nutrition]')
  const email = '[data-nutrition-invitation-form] [name=email]'
  await app.fill(email, 'povar@kitchen.example')
  const answer = app.server.hold('GET /nutrition/day')
  await app.fill('[data-nutrition-date]', '2026-03-20')
  expect(app.has(email)).toBe(false)
  answer.release()
  await app.settled()
  expect(app.find(email)).toMatchObject({ value: 'povar@kitchen.example' })
})

it('a menu that could not be read anew is as old as it is, however new the rest', async () => {
  const app = await startApp({ as: 'athlete' })
  const { savedAt } = app.stored<{ savedAt: string }>('kaldrin.mobile.snapshot') ?? {}
  app.server.refuse('GET /nutrition/day', 503)
  await app.wait(70_000)
  expect(app.stored('kaldrin.mobile.snapshot')).not.toMatchObject({ savedAt })
  await app.goOffline()
  await app.press('[data-screen=nutrition]')
  expect(app.text('.status-message')).toMatch(/08:00$/)
})
