import { expect, it } from 'vitest'
import { startApp, type TestApp } from './harness'

const LINE = '.status-lines.is-expired [data-status-error]'
const DIARY = '[data-execution-session-key]'
const NOTE = `${DIARY} textarea`

/** An athlete is writing a report when the server ends the session. */
async function writeWithoutSession(): Promise<TestApp> {
  const app = await startApp({ as: 'artyom@kaldrin.example' })
  await app.press('[data-screen=results]')
  await app.press(`${DIARY} > summary`)
  await app.press('[data-diary-completion=completed]')
  await app.fill(NOTE, 'Колено не болело')
  app.server.cookie = 'kaldrin_session=ended'
  await app.press('[data-execution-save-session]')
  await app.wait(6000)
  return app
}

async function signIn(app: TestApp, email: string): Promise<void> {
  await app.fill('[data-login-form] [name=email]', email)
  await app.fill('[data-login-form] [name=password]', 'demo')
  await app.press('[data-login-form] [type=submit]')
  await app.wait(6000)
}

it('leads back to everything that was open and typed, with a new sign-in or without one', async () => {
  const app = await writeWithoutSession()
  expect(app.text(LINE)).toBe('Сессия истекла. Войдите снова.')
  await app.press('[data-sign-in-open]')
  expect(app.has('.bottom-nav')).toBe(false)
  await app.press('[data-sign-in-close]')
  expect(app.find<HTMLTextAreaElement>(NOTE).value).toBe('Колено не болело')

  await app.press('[data-sign-in-open]')
  await signIn(app, 'artyom@kaldrin.example')
  expect(app.has(LINE)).toBe(false)
  expect(app.find('[aria-current=page]').dataset['screen']).toBe('results')
  expect(app.find<HTMLDetailsElement>(DIARY).open).toBe(true)
  expect(app.find<HTMLTextAreaElement>(NOTE).value).toBe('Колено не болело')
  await app.press('[data-execution-save-session]')
  expect(app.text(DIARY)).toContain('Отчёт сохранён')
})

it('shows nothing of it to another user who signs in instead, and keeps it for its author', async () => {
  const app = await writeWithoutSession()
  await app.press('[data-sign-in-open]')
  await signIn(app, 'trener@kaldrin.example')
  expect(app.text('.coach-utility-menu')).toContain('Аксёнов')
  expect(app.text()).not.toContain('Колено не болело')

  await app.press('[data-logout]')
  await signIn(app, 'artyom@kaldrin.example')
  await app.press('[data-screen=results]')
  await app.press(`${DIARY} > summary`)
  expect(app.find<HTMLTextAreaElement>(NOTE).value).toBe('Колено не болело')
})
