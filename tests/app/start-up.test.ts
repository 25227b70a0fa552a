import { expect, it, onTestFinished, vi } from 'vitest'
import { startApp, type TestApp } from './harness'

it('shows “-” as the time of a queued write with an invalid timestamp', async () => {
  const app = await startApp({ as: 'athlete', isOffline: true })
  await reopen(app, [{ ...createWrite(app), createdAt: '' }])

  expect(app.has('.bottom-nav')).toBe(true)
  expect(app.text('.queue-panel')).toMatch(/Готовность\s*-\s*Ожидает отправки/)
})

it('removes queued health data if the athlete has not granted the consent', async () => {
  const app = await startApp({ as: 'athlete', isOffline: true })
  const write = createWrite(app)
  const healthWrite = { ...write, id: 'health', kind: 'device-health' }
  const writeOfOtherUser = { ...healthWrite, id: 'health of another', ownerUserId: 'another' }
  await reopen(app, [healthWrite, writeOfOtherUser, write])

  expect(app.stored('kaldrin.mobile.syncQueue')).toEqual([writeOfOtherUser, write])
})

it('shows an error if the secure storage of the phone does not respond', async () => {
  const app = await startApp({ phone: 'android' })
  if (app.phone) app.phone.secureStorage.get = () => new Promise(() => {})
  await reopen(app, [])
  await app.wait(25_000)

  expect(app.text()).toContain('Не удалось открыть защищённое хранилище приложения.')
})

it('asks for a new sign-in if the secure storage fails, and then sends the queue', async () => {
  const app = await startApp({ as: 'athlete', phone: 'android', isOffline: true })
  const store = app.phone?.secureStorage
  if (!store) throw new Error('no phone')
  const refuse = () => Promise.reject(new Error(''))
  const { get } = store
  Object.assign(store, { get: refuse, remove: refuse })
  await reopen(app, [createWrite(app)])
  expect(app.has('[data-login-form]')).toBe(true)

  // Returning to the app, for example with the password from another one, must not reload the sign-in form.
  const reload = vi.spyOn(location, 'reload').mockImplementation(() => {})
  document.dispatchEvent(new Event('visibilitychange'))
  expect(reload).not.toHaveBeenCalled()

  await app.goOnline()
  store.get = get
  await app.fill('[data-login-form] [name=email]', 'artyom@kaldrin.example')
  await app.fill('[data-login-form] [name=password]', 'demo')
  await app.press('[data-login-form] [type=submit]')
  await app.wait(10_000)
  expect(app.has('.bottom-nav')).toBe(true)
  expect(app.server.seen('POST /readiness')).toHaveLength(1)
})

it('sends the queue and loads new data if the stored data can’t be rendered', async () => {
  const app = await startApp({ as: 'athlete', isOffline: true })
  const shell = '../../src/screens/app/shell.view'
  let isValid = false
  vi.doMock(shell, async load => {
    const { renderAppShell } = await load<typeof import('../../src/screens/app/shell.view')>()
    const renderOrThrow: typeof renderAppShell = (...input) => {
      if (!isValid) throw new Error('The stored data can’t be rendered')
      return renderAppShell(...input)
    }
    return { renderAppShell: renderOrThrow }
  })
  onTestFinished(() => void vi.doUnmock(shell))
  app.server.isConnected = true
  const answers = ['POST /readiness', 'GET /plans/assigned'].map(name => app.server.hold(name))
  await reopen(app, [createWrite(app)])
  expect(app.text()).toContain('Не удалось показать сохранённые данные.')
  expect(app.server.seen('POST /readiness')).toHaveLength(1)

  isValid = true
  for (const answer of answers) answer.release()
  await app.settled()
  expect(app.has('.bottom-nav')).toBe(true)
})

async function reopen(app: TestApp, queue: object[]): Promise<void> {
  await app.close()
  app.storage.setItem('kaldrin.mobile.syncQueue', JSON.stringify(queue))
  await app.open()
}

function createWrite(app: TestApp): object {
  return {
    id: 'readiness',
    kind: 'readiness',
    label: 'Готовность',
    endpoint: '/readiness',
    method: 'POST',
    body: { entryDate: '2026-03-11' },
    idempotencyKey: 'key',
    ownerUserId: app.user?.id,
    ownerUserRole: app.user?.role,
    createdAt: '2026-03-11T05:00:00.000Z',
    attempts: 0,
    lastError: null,
    nextAttemptAt: null,
    status: 'pending',
  }
}
