import { expect, it } from 'vitest'
import { startApp, type TestApp } from './harness'

const REPORT = 'POST /client-errors'

it('tells the server of an error that nobody caught once a screen, and of ten at most', async () => {
  const app = await startApp({ as: 'athlete', phone: 'android' })
  app.server.isConnected = false
  await fail(app, 'a')
  app.server.isConnected = true
  await fail(app, 'a')
  await fail(app, 'a')
  expect(app.server.seen(REPORT).map(({ body }) => body)).toEqual([
    {
      context: 'dashboard',
      message: 'a',
      platform: navigator.userAgent.slice(0, 128),
      source: 'window-error',
      stack: expect.stringContaining('Error: a'),
    },
  ])

  await app.press('[data-open-privacy]')
  await fail(app, 'a')
  expect(app.server.seen(REPORT)).toHaveLength(2)

  for (const message of 'bcdefghijkl') await fail(app, message)
  expect(app.server.seen(REPORT)).toHaveLength(10)
})

async function fail(app: TestApp, message: string): Promise<void> {
  app.server.refuse(REPORT, 500)
  window.dispatchEvent(new ErrorEvent('error', { error: new Error(message) }))
  await app.settled()
}
